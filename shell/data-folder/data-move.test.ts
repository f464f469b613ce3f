/*
 * Tries out moving a data folder on real directories: moves that succeed, are refused, or are cut
 * short by a dead shell, a power cut, a full disk or a missing disk. Calling `start` again on the
 * same folder plays the next launch of the shell, which has to find its way from the record,
 * journal and manifest left on disk. The usual path is to install, move or interrupt, start again,
 * wait until the leftovers are settled, and check that one whole copy remains. Some tests run the
 * whole application instead. Replaced fs functions are shared by the process and must be restored
 * before later steps rely on them.
 */
import { spawn } from 'node:child_process'
import fs, { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { DataMigrationProgress, JsonRecord, StartupNotice } from '../../contract/webui'
import { createBackendStatus } from '../backend/backend-startup-status'
import { isProcessAlive } from '../backend/port-ownership'
import { createFakeRuntime } from '../desktop-runtime/fake-runtime.fixture'
import { openStorage, resolveStorageLayout } from '../installation/storage-layout'
import { STANDARD_MANIFEST } from '../python/prepared-runtime'
import { isReady, startShell, temporaryFolder } from '../started-shell.fixture'
import { createDataFolder } from './data-folder'
import { dataLocationFiles } from './data-location'
import { createDataMigratorProcess } from './data-migrator-process'
import { MIGRATOR_MODULE } from './interrupted-migration'
import { preflightMigration, RESERVE_BYTES } from './migration-preflight'
import { createOldRootCleaner } from './old-root-cleaner'

// Real child processes run here, and the first test repeats a whole move for each point at which
// it can be cut.
vi.setConfig({ testTimeout: 120_000 })

const LAUNCHER = join(import.meta.dirname, '../../simulator/runtime/bin/python')

type Rebuilt = { ok: true } | { ok: false; error: string }
const rebuilt = async (): Promise<Rebuilt> => ({ ok: true })

/** One start of the shell's data side on real folders and with the real copying program; only the backend is played. */
async function start(
  folder: string,
  { ready = true, rebuild = rebuilt, answers = {}, dies = false, restarts = true } = {},
) {
  // Both roots derive from `folder` alone, so a second start on the same folder finds what the
  // first one left.
  const bases = { appDataRoot: join(folder, 'roaming'), localDataRoot: join(folder, 'local') }
  const storage = openStorage({ layout: resolveStorageLayout(bases), dataLocationManaged: true, env: {} })
  const runtime = createFakeRuntime()
  Object.assign(runtime.record.answers, answers)
  const status = createBackendStatus(runtime)
  status.replaceBackendStartupStatus({ ready, managed: true })
  // Notes the data root at each backend start that the data folder asks for. The backend assumed
  // at startup is not counted, so an empty list means that no restart was requested.
  const backendRoots: string[] = []
  const runtimeFiles = { manifest: STANDARD_MANIFEST, runtimeRoot: '', runtimePython: LAUNCHER, logPath: '' }
  const context = { payloadRoot: folder, runtime: runtimeFiles, backendLogPath: '', env: process.env }
  const log: string[] = []
  const notices: StartupNotice[] = []
  const data = createDataFolder({
    ...createDataMigratorProcess({
      context: () => context,
      logsRoot: () => storage.layout.logsRoot,
      log: () => {},
    }),
    managed: true,
    platform: process.platform,
    runtime,
    // Read anew at each call, because the data root changes while a start is in use. `root` and
    // `record` below do the same.
    layout: () => storage.layout,
    activateDataRoot: storage.activateDataRoot,
    installRoot: null,
    status,
    mainWindow: () =>
      ({ push: (_: string, { notice }: DataMigrationProgress) => notice && notices.push(notice) }) as never,
    hasBackendRuntime: () => true,
    fetchActiveTasks: async () => [],
    stopBackend: async () => {},
    async startBackend() {
      backendRoots.push(storage.layout.dataRoot)
      return { ready: restarts, error: null }
    },
    rebuildIndex: rebuild,
    moveEnded: () => {},
    log: (message) => log.push(message),
  })
  // False when the operator quits instead of giving a folder, and then no background work may
  // begin.
  const confirmed = await data.prepareDataLocationAtStartup()
  // A shell can die in the instant in which its backend is there.
  if (confirmed && !dies) data.startDataLocationBackgroundWork({ ready })

  const place = (...path: string[]) => join(folder, ...path)
  const local = (name: string) => join(storage.layout.manifestPath, '..', name)
  return {
    data,
    runtime,
    confirmed,
    backendRoots,
    log,
    notices,
    place,
    root: () => storage.layout.dataRoot,
    record: () => JSON.parse(readFileSync(local('data-location.json'), 'utf8')),
    manifest: () => JSON.parse(readFileSync(storage.layout.manifestPath, 'utf8')),
    journal: local('data-migration-journal.json'),
    // Queues the folder for the picker, then chooses and starts as the page would. A refusal by
    // the chooser is returned as it is, so a test can match its code without knowing which step
    // refused.
    async move(picked: string) {
      runtime.record.answers.folder.push(picked)
      const chosen = await data.chooseDataMigrationTarget({ title: 'Where?' })
      return chosen.ok ? data.startDataMigration({ target: chosen.target }) : chosen
    },
    /** Until nothing of an earlier move is left to do. */
    settled: () =>
      vi.waitFor(() => {
        // Both must hold: the journal is gone once the move has ended, and the record names no old
        // folder that still waits for removal. A file that cannot be read yet throws, which
        // waitFor treats as one more reason to try again.
        expect(existsSync(local('data-migration-journal.json'))).toBe(false)
        expect(JSON.parse(readFileSync(local('data-location.json'), 'utf8')).pending_cleanup).toBeNull()
      }, 10_000),
  }
}

/** An installation with data, and an empty disk beside it. */
async function install() {
  const folder = temporaryFolder()
  const first = await start(folder)
  mkdirSync(join(first.root(), 'datasets/fold/latest'), { recursive: true })
  writeFileSync(join(first.root(), 'datasets/fold/episode'), 'sixty seconds')
  writeFileSync(
    join(first.root(), 'datasets/fold/index.json'),
    JSON.stringify({ path: join(first.root(), 'datasets') }),
  )
  // Like the path in index.json, this link is absolute and names the old root. A plain copy would
  // leave both pointing at the old folder, which expectWhole would notice.
  symlinkSync(join(first.root(), 'datasets/fold/episode'), join(first.root(), 'datasets/fold/latest/link'))
  mkdirSync(join(folder, 'disk'))
  return { folder, first }
}

/** Everything is where the records say, once, and names its own place. */
function expectWhole({ root, record, manifest, place }: Awaited<ReturnType<typeof start>>) {
  const current = root()
  const fold = (name: string) => join(current, 'datasets/fold', name)
  expect(record().data_root).toBe(current)
  expect(JSON.parse(readFileSync(join(current, '.vantorel-data-root.json'), 'utf8')).root_id).toBe(record().root_id)
  expect(readFileSync(fold('latest/link'), 'utf8')).toBe('sixty seconds')
  expect(JSON.parse(readFileSync(fold('index.json'), 'utf8')).path).toBe(join(current, 'datasets'))
  // The original place and the one that results from picking 'disk'. Exactly one may exist, and it
  // must be the current root, so a leftover copy fails as surely as a lost one.
  const copies = [place('roaming/Vantorel Robotics/backend-storage'), place('disk/Vantorel Robotics')]
  expect(copies.filter(existsSync)).toEqual([current])
  expect(existsSync(`${copies[1]}.migrating`)).toBe(false)
  expect(manifest()).toMatchObject({ roots: { data: current }, policy: { data_location: { data_root: current } } })
  // The folder in use must not be listed as one that data has left, which matters after a move has
  // been sent back.
  expect(manifest().zone_migrations.map((entry: JsonRecord) => entry.source_root)).not.toContain(current)
}

/** From its n-th change on, the disk stays as it is: what a power cut leaves. */
function cutPower(changes: number) {
  // Only these calls within this process count as changes. What the copying program does runs in a
  // process of its own and is not affected. With `changes` at 2, two calls go through, and the
  // third and all later ones throw.
  const names = ['renameSync', 'rmdirSync', 'rmSync'] as const
  let left = changes
  for (const name of names) {
    const change = fs[name] as (...args: unknown[]) => unknown
    vi.spyOn(fs, name).mockImplementation((...args: unknown[]) => {
      if (left <= 0) throw new Error('power cut')
      // Clearing away a temporary file is no step.
      if (!String(args[0]).endsWith('.tmp') || name === 'renameSync') left -= 1
      return change(...args) as never
    })
  }
  // Named imports from node:fs keep the old functions until the exports are synchronised, both
  // after replacing them and after restoring them.
  syncBuiltinESMExports()
  return {
    // Also true when the last permitted change was the last one needed and nothing threw. The loop
    // below then makes one more round, which ends it.
    happened: () => left <= 0,
    restore() {
      vi.restoreAllMocks()
      syncBuiltinESMExports()
    },
  }
}

const noIndex = async (): Promise<Rebuilt> => ({ ok: false, error: 'no index' })

test('a move that is cut short at any step leaves all data in one place, and what is made afterwards stays', async ({
  signal,
}) => {
  const outcomes = new Set<string>()
  // Moves the cut one change further in each round, from before the first change to a move that
  // runs through, so no number of steps has to be kept up to date here.
  for (let changes = 0; ; changes += 1) {
    const { folder, first } = await install()
    first.runtime.record.answers.folder.push(join(folder, 'disk'))
    const { target } = await first.data.chooseDataMigrationTarget({})
    signal.throwIfAborted() // Out of time, it must not take the disk away from the tests behind it.
    // Begins after the target has been chosen, so that just the changes of the move itself are
    // counted.
    const power = cutPower(changes)
    onTestFinished(power.restore)
    await first.data.startDataMigration({ target })
    const cut = power.happened()
    power.restore()

    // Confirms a folder but dies before its background work. The file made next must survive
    // wherever this start has settled, even though the two starts after it have a backend that is
    // not ready and an index that fails.
    const next = await start(folder, { dies: true })
    const made = join(next.root(), 'datasets/made-since')
    writeFileSync(made, 'new')
    await start(folder, { ready: false })
    const later = await start(folder, { rebuild: noIndex })
    // The background work goes on after `start` has returned, and the next start must not overlap
    // with it.
    await vi.waitFor(() => expect(later.data.isMoving()).toBe(false))
    const last = await start(folder)
    await last.settled()
    expectWhole(last)
    expect(readFileSync(made, 'utf8')).toBe('new')
    outcomes.add(last.root() === target ? 'moved' : 'stayed')
    rmSync(folder, { recursive: true })
    // Leaves after the checks, so the round without a cut is verified as well.
    if (!cut) break
  }
  // Guards against a loop that proves too little: an early cut has to leave the data in the old
  // place, and a late one in the new.
  expect(outcomes).toEqual(new Set(['stayed', 'moved']))
})

test('an index that cannot be rebuilt sends the data back, with the backend on it', async () => {
  const { folder, first } = await install()
  const old = first.root()
  const later = await start(folder, {
    rebuild() {
      later.data.pageLoaded() // Its page has crashed.
      return noIndex()
    },
  })
  expect(await later.move(join(folder, 'disk'))).toMatchObject({
    ok: false,
    code: 'rebuild_failed',
    detail: { error: 'no index', backendReady: true, rollback: { complete: true } },
  })
  // The order shows the way back: first a backend on the new folder, then one on the old folder
  // again.
  expect(later.backendRoots).toEqual([join(folder, 'disk/Vantorel Robotics'), old])
  expect(later.notices).toMatchObject([{ name: 'desktop.data_move.failed' }])
  expectWhole(later)
})

test.each([
  { ready: true, ends: 'on the new folder' },
  { ready: false, ends: 'on the old one' },
])('a move that was cut short after its switch ends $ends when the backend starts there: $ready', async ({ ready }) => {
  const { folder, first } = await install()
  const old = first.root()
  const reached = new Promise<void>((resolve) => {
    // The rebuild signals that it was reached and then never settles, so this move hangs after its
    // switch for good. That is how a shell that died there is played without ending the test
    // process.
    void start(folder, { rebuild: () => new Promise(() => resolve()) }).then(({ move }) => move(join(folder, 'disk')))
  })
  await reached
  const next = await start(folder, { ready })
  expect(next.root()).toBe(join(folder, 'disk/Vantorel Robotics'))
  await next.settled()
  // Either way the start begins on the new folder. Without a ready backend the background work
  // returns to the old one, which is why the root is compared again once everything is settled.
  expect(next.root() === old).toBe(!ready)
  await vi.waitFor(() => expectWhole(next), 5000)
})

/** A start that goes on with a move whose shell died between the switch and the new index. */
async function interruptedAfterSwitch() {
  const { folder, first } = await install()
  await new Promise<void>((resolve) => {
    void start(folder, { rebuild: () => new Promise(() => resolve()) }).then(({ move }) => move(join(folder, 'disk')))
  })
  return { folder, old: first.root(), moved: join(folder, 'disk/Vantorel Robotics') }
}

test('what was made on the new folder stays when its index cannot be rebuilt, and each start tries again', async () => {
  const { folder, old, moved } = await interruptedAfterSwitch()
  // A start with a ready backend accepts the new folder, although its rebuild never ends. From
  // here on, returning to the old one could lose what was made since. The move still counts as
  // going on, but leaving is not blocked.
  const endless = await start(folder, { rebuild: () => new Promise(() => {}) })
  expect(endless.data.isMoving()).toBe(true)
  expect(endless.data.blockLeavingDuringDataMigration({ prevent: () => {} })).toBe(false)
  const next = await start(folder, { rebuild: noIndex })
  writeFileSync(join(moved, 'datasets/made-since'), 'new')
  // The notice is the sign that the background rebuild has failed. Up to then the assertions below
  // could pass too early.
  await vi.waitFor(() => expect(next.notices).toMatchObject([{ code: 1049 }]), 5000)
  expect([next.root(), next.backendRoots]).toEqual([moved, []])

  // Not even a backend that fails to start there, or a disk that is not connected, sends the data back any more.
  const failed = await start(folder, { ready: false })
  expect([failed.root(), failed.backendRoots]).toEqual([moved, []])
  fs.renameSync(moved, `${moved}-away`)
  // Answer 1 quits, so this start confirms no folder and must leave the record alone for the time
  // when the disk is back.
  const away = await start(folder, { answers: { messageBox: [1] } })
  expect(away.confirmed).toBe(false)
  fs.renameSync(`${moved}-away`, moved)

  const last = await start(folder)
  await last.settled()
  expect([readFileSync(join(moved, 'datasets/made-since'), 'utf8'), existsSync(old)]).toEqual(['new', false])
  expectWhole(last)
})

test.each([{ starts: false }, { starts: true }])(
  'a move without its index ends when the next one begins, not when its target is chosen: $starts',
  async ({ starts }) => {
    const { folder, old, moved } = await interruptedAfterSwitch()
    const next = await start(folder, { rebuild: noIndex })
    await vi.waitFor(() => expect(next.data.isMoving()).toBe(false), 5000)
    mkdirSync(join(folder, 'other'))
    next.runtime.record.answers.folder.push(join(folder, 'other'))
    const { target } = (await next.data.chooseDataMigrationTarget({})) as { target: string }
    // Choosing a target commits to nothing: the journal and the old folder of the earlier move are
    // both still there.
    expect([existsSync(next.journal), existsSync(old)]).toEqual([true, true])

    // Without a new move, a rebuild that works is what finishes the old one. With a new move the
    // rebuild keeps failing, so that beginning it must be what ends the earlier move.
    const last = await start(folder, { rebuild: starts ? noIndex : rebuilt })
    if (starts) {
      await vi.waitFor(() => expect(last.data.isMoving()).toBe(false), 5000)
      last.runtime.record.answers.folder.push(join(folder, 'other'))
      await last.data.chooseDataMigrationTarget({})
      // The new move fails for want of an index as well and goes back to `moved`, the folder it
      // came from, and not to `old`. Both cases therefore end with the same expectations.
      expect(await last.data.startDataMigration({ target })).toMatchObject({ code: 'rebuild_failed' })
    }
    await last.settled()
    expect([last.root(), existsSync(old), existsSync(target)]).toEqual([moved, false, false])
  },
)

test('where no backend starts any more, the operator can go back to the old folder, and the new one is kept', async () => {
  const { folder, old, moved } = await interruptedAfterSwitch()
  await start(folder, { dies: true })
  writeFileSync(join(moved, 'datasets/made-since'), 'new')
  // Here the operator asks for the old folder, but no backend starts on that one either, so the
  // record has to stay on the new folder.
  const broken = await start(folder, { ready: false, restarts: false, answers: { messageBox: [1] } })
  await vi.waitFor(() => expect(broken.log.join()).toContain('new one stays'))
  expect([broken.root(), broken.record().data_root]).toEqual([moved, moved])
  // The same answer with a backend that does start on the old folder. Now the change is kept, and
  // the last start finds it in the record.
  const back = await start(folder, { ready: false, answers: { messageBox: [1] } })
  await vi.waitFor(() => expect(back.backendRoots).toEqual([old]))
  const last = await start(folder)
  await last.settled()
  expect([last.root(), last.manifest().zone_migrations]).toEqual([old, []])
  expect(readFileSync(join(moved, 'datasets/made-since'), 'utf8')).toBe('new')
})

test.each(['with the shell off', 'during the move'])(
  'a move is not undone when the old disk is gone: %s',
  async (when) => {
    const { folder, first } = await install()
    const [old, moved] = [first.root(), join(folder, 'disk/Vantorel Robotics')]
    // Renaming the folder makes its path vanish, as a disk that was pulled out would, while its
    // contents survive under another name.
    const unplug = () => fs.renameSync(old, join(folder, 'unplugged'))
    if (when === 'during the move') {
      // Unplugs after the switch and just before the failure that would otherwise send the data
      // back, so there is no old folder to return to.
      const rebuild = () => {
        unplug()
        return noIndex()
      }
      const later = await start(folder, { rebuild })
      expect(await later.move(join(folder, 'disk'))).toMatchObject({ code: 'rebuild_failed', currentRoot: moved })
    } else {
      await new Promise<void>((resolve) => {
        void start(folder, { rebuild: () => new Promise(() => resolve()) }).then(({ move }) =>
          move(join(folder, 'disk')),
        )
      })
      unplug()
      // A backend that is not ready would normally lead back to the old folder. As that is gone,
      // another start on the new one is tried instead.
      const failed = await start(folder, { ready: false })
      await vi.waitFor(() => expect(failed.backendRoots).toEqual([moved]))
    }
    const last = await start(folder)
    await last.settled()
    expectWhole(last)
    expect(last.root()).toBe(moved)
  },
)

test('a journal that was written by half costs nothing, and is kept', async () => {
  const { folder, moved } = await interruptedAfterSwitch()
  // Dies before its background work, which might otherwise finish the move and remove the journal
  // before it can be cut.
  const { journal } = await start(folder, { dies: true })
  fs.truncateSync(journal, 100)
  writeFileSync(join(moved, 'datasets/made-since'), 'new')
  await start(folder, { ready: false })
  const last = await start(folder)
  await last.settled()
  expectWhole(last)
  expect(readFileSync(join(moved, 'datasets/made-since'), 'utf8')).toBe('new')
  // settled() has shown that no journal is left under its own name, so the one file found here is
  // the damaged one, set aside.
  expect(readdirSync(join(journal, '..')).filter((name) => name.includes('journal'))).toHaveLength(1)
})

test('a move that a full disk keeps from being undone is final', async () => {
  const { folder, first } = await install()
  const open = fs.openSync
  // Passed as the rebuild, so the disk fills up after the switch, when the move has already
  // written what it needed, and the undoing is what fails.
  async function fillDisk() {
    vi.spyOn(fs, 'openSync').mockImplementation((path, ...rest) => {
      // Only paths with '.data-' in them fail. Other opens go to the function saved above, since
      // calling fs.openSync here would end in the mock itself.
      if (String(path).includes('.data-')) throw Object.assign(new Error('no space'), { code: 'ENOSPC' })
      return open(path, ...rest)
    })
    syncBuiltinESMExports()
    return noIndex()
  }
  const later = await start(folder, { rebuild: fillDisk })
  const moved = join(folder, 'disk/Vantorel Robotics')
  try {
    const result = await later.move(join(folder, 'disk'))
    expect(result).toMatchObject({ ok: false, code: 'rebuild_failed', currentRoot: moved })
  } finally {
    vi.restoreAllMocks()
    syncBuiltinESMExports()
  }
  writeFileSync(join(moved, 'datasets/made-since'), 'new')
  // Even this failing rebuild lets everything settle, because the failed undoing has made the move
  // final. The old folder is then removed, and the file made since stays.
  const next = await start(folder, { rebuild: noIndex })
  await next.settled()
  expect(existsSync(first.root())).toBe(false)
  expect(readFileSync(join(moved, 'datasets/made-since'), 'utf8')).toBe('new')
})

test.each([
  { picked: 'roaming', code: 'same_location' },
  { picked: 'roaming/Vantorel Robotics/backend-storage/datasets', code: 'target_inside_current' },
  { picked: 'link', code: 'target_inside_current' },
  { picked: 'local/Vantorel Robotics/cache', code: 'inside_app_dir' },
  { picked: 'missing', code: 'target_not_writable' },
  { picked: 'full', code: 'target_not_empty' },
  { picked: 'linked', code: 'target_not_empty' },
  { picked: 'left', code: 'staging_exists' },
])('"$picked" is refused as a new place: $code', async ({ picked, code }) => {
  const { folder, first } = await install()
  // Lies outside the data folder by its path but leads into it, so a comparison of plain path text
  // would not refuse it.
  symlinkSync(join(first.root(), 'datasets'), join(folder, 'link'))
  mkdirSync(join(folder, 'full/Vantorel Robotics/mine'), { recursive: true })
  mkdirSync(join(folder, 'linked'))
  mkdirSync(join(folder, 'empty'))
  // The place that would be used exists as a link to an empty folder. It is refused all the same,
  // as though it had contents.
  symlinkSync(join(folder, 'empty'), join(folder, 'linked/Vantorel Robotics'))
  mkdirSync(join(folder, 'left/Vantorel Robotics.migrating'), { recursive: true })
  expect(await first.move(join(folder, picked))).toMatchObject({ ok: false, code })
  // The chooser never handed this folder out, so it is turned down although nothing is wrong with
  // the folder itself.
  expect(await first.data.startDataMigration({ target: join(folder, 'disk') })).toEqual({
    ok: false,
    code: 'invalid_target',
  })
  expectWhole(first)
})

test('a copying program of an interrupted move is ended, and another program with its number is not', async () => {
  const { folder, first } = await install()
  const staging = join(folder, 'disk/Vantorel Robotics.migrating')
  const journal = {
    migration_id: 'move',
    source_root: first.root(),
    source_root_id: first.record().root_id,
    target_root: join(folder, 'disk/Vantorel Robotics'),
    staging_root: staging,
    new_root_id: 'new',
  }
  // The pid alone does not decide. A noted process ends only if its command line names the
  // migrator module, and one that was not noted only if it also names the staging folder of this
  // move.
  for (const { name, noted, lives } of [
    { name: [MIGRATOR_MODULE], noted: true, lives: false },
    { name: ['somebody-else'], noted: true, lives: true },
    // Its shell died before it could write the number down.
    { name: [MIGRATOR_MODULE, '--staging', staging], noted: false, lives: false },
    { name: [MIGRATOR_MODULE, '--staging', '/elsewhere'], noted: false, lives: true },
  ]) {
    // An idle Node process stands in for the copying program. The extra arguments do nothing but
    // appear in its command line, where the start can tell the cases apart.
    const stray = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)', ...name], { stdio: 'ignore' })
    onTestFinished(() => void stray.kill('SIGKILL'))
    // Made anew in each round, because the start removes it, as expectWhole checks.
    mkdirSync(staging, { recursive: true })
    writeFileSync(first.journal, JSON.stringify({ ...journal, migrator_pid: noted ? stray.pid : null }))
    const next = await start(folder)
    expect(isProcessAlive(stray.pid!)).toBe(lives)
    expectWhole(next)
  }
})

test('a data folder that was moved by hand is asked for, and only the right one is taken', async () => {
  const { folder, first } = await install()
  const [old, moved] = [first.root(), join(folder, 'disk/backend-storage')]
  fs.renameSync(old, moved)
  const quit = await start(folder, { answers: { messageBox: [1] } })
  expect(quit.confirmed).toBe(false)
  expect(quit.runtime.record.messageBoxes[0]).toMatchObject({ message: 'Data folder not found' })
  expect(quit.runtime.record.exitCode).toBe(0)
  // Quitting must not put an empty folder where the missing one was, since a later start could
  // take it for the real data.
  expect(existsSync(old)).toBe(false)

  // The first picker is cancelled, which brings the same warning back. The second folder holds no
  // matching data, which brings an error. The third is the parent of the moved folder and is
  // accepted, so three boxes appear in all.
  const answers = { messageBox: [0, 0, 0], folder: [null, join(folder, 'roaming'), join(folder, 'disk')] }
  const next = await start(folder, { answers })
  expect(next.runtime.record.messageBoxes.map(({ type }) => type)).toEqual(['warning', 'warning', 'error'])
  expect(next.root()).toBe(moved)
  expect(next.manifest().zone_migrations).toMatchObject([{ source_root: old, destination_root: moved }])
})

test('a damaged record of the data folder is kept beside the one that the operator gives anew', async () => {
  const { folder, first } = await install()
  const local = join(first.journal, '..')
  fs.truncateSync(join(local, 'data-location.json'), 40)
  const next = await start(folder, { answers: { messageBox: [0], folder: [join(first.root(), '..')] } })
  expect(next.runtime.record.messageBoxes[0]).toMatchObject({ message: 'Data location record is damaged' })
  expectWhole(next)
  // The unreadable record is kept under another name, while expectWhole has read a new one in its
  // place.
  expect(readdirSync(local).filter((name) => name.startsWith('data-location.json.damaged-'))).toHaveLength(1)
})

test('in the running application a move keeps the page, refuses a quit and ends on the new folder', async () => {
  const shell = await startShell({ dataLocationManaged: true })
  await shell.shown
  await isReady(shell)
  const { onRequest } = shell.window().options
  const disk = temporaryFolder()
  shell.runtime.record.answers.folder.push(disk)
  const { target, currentRoot } = (await onRequest('chooseDataMigrationTarget', {})) as JsonRecord
  // Not awaited, so that the requests and events below arrive while the move is running.
  const moving = onRequest('startDataMigration', { target })
  expect(await onRequest('getDataLocation', undefined)).toMatchObject({ migrating: true, canChange: true })
  shell.runtime.quit()
  const prevent = vi.fn()
  shell.window().fire('reload', { prevent })
  expect(prevent).toHaveBeenCalled()
  // Showing the window again must not load the page anew, since that would drop the page that is
  // following the move.
  const { length: loads } = shell.window().loads
  await shell.application.mainWindow.showAgain({ started: true })
  expect(shell.window().loads).toHaveLength(loads)
  // A crash is undone by a page that knows nothing of the move.
  const shownStatus = () => onRequest('getBackendStartupStatus', undefined)
  expect(await shownStatus()).toMatchObject({ ready: true })
  shell.window().fire('load-finished', 'file:///index.html')
  expect(await shownStatus()).toMatchObject({ ready: false, starting: true, phase: 'data-migration' })
  expect(await onRequest('executeStoragePlan', { planId: 'plan' })).toMatchObject({ ok: false })
  expect(await moving).toEqual({ ok: true, dataRoot: target })

  const pushes = (name: string) => shell.window().pushes.filter(({ subscription }) => subscription === name)
  // One push for the quit and one for the reload, with `attempt` at 1 in both.
  expect(pushes('onQuitBlocked').map(({ value }) => value)).toEqual(
    Array(2).fill({ reason: 'data_migration', attempt: 1, forceNext: false }),
  )
  const phases = pushes('onDataMigrationProgress').map(({ value }) => (value as JsonRecord).phase)
  // A phase is reported repeatedly as it advances. The set drops repeats but keeps the order of
  // first appearance, so the sequence is checked as well as the names.
  expect([...new Set(phases)].join()).toBe(
    'preflight,stopping,scanning,copying,verifying,linking,rewriting,switching,starting,rebuilding,done',
  )
  const states = pushes('onBackendStartupStatusChanged').map(({ value }) => value as JsonRecord)
  const sinceCrash = states.slice(states.findIndex(({ phase }) => phase === 'data-migration'))
  // Only the very last state may be ready. One in between would let the page use a backend that
  // the move is about to stop.
  expect(sinceCrash.map(({ ready }) => ready)).toEqual([...Array(sinceCrash.length - 1).fill(false), true])
  expect(shell.backends().filter(isProcessAlive)).toHaveLength(1)
  // The old folder is removed after the move has already answered, so its absence has to be waited
  // for.
  await vi.waitFor(() => expect(existsSync(String(currentRoot))).toBe(false), 5000)
  expect(readdirSync(join(shell.localRoot, 'state/storage-leases'))).toEqual([])
  shell.runtime.quit()
  await shell.hasEnded()
})

test('a quit while the backend starts on the new folder undoes no move', async () => {
  const folder = temporaryFolder()
  const first = await startShell({ folder, dataLocationManaged: true })
  await isReady(first)
  first.runtime.quit()
  await first.hasEnded()
  const [record, journal] = ['data-location.json', 'data-migration-journal.json'].map((name) =>
    join(first.localRoot, name),
  ) as [string, string]
  const { data_root, root_id } = JSON.parse(readFileSync(record, 'utf8'))
  // Together with the target and id added below, which match the current record, this describes a
  // move that has switched but not finished.
  const move = {
    migration_id: 'move',
    source_root: join(folder, 'old'),
    source_root_id: 'old',
    staging_root: '/staging',
  }
  writeFileSync(journal, JSON.stringify({ ...move, target_root: data_root, new_root_id: root_id }))

  const next = await startShell({ folder, dataLocationManaged: true, knobs: { BACKEND_DELAY_MS: '60000' } })
  await vi.waitFor(() => expect(next.backends()).toHaveLength(2), 10_000)
  next.runtime.quit()
  await next.hasEnded()
  // A backend stopped by the quit has not failed to start. Treating it as a failure would send the
  // data back, so the record and the journal must both be unchanged.
  expect(JSON.parse(readFileSync(record, 'utf8')).data_root).toBe(data_root)
  expect(existsSync(journal)).toBe(true)
})

test('a disk must have room for the data and a reserve', async () => {
  const { folder, first } = await install()
  const files = dataLocationFiles(resolveStorageLayout({ appDataRoot: folder, localDataRoot: folder }))
  // Calls the check directly with a measured size of 10 bytes, so that the free space is the one
  // thing that varies.
  const check = (freeBytes: number) =>
    preflightMigration(join(folder, 'disk/Vantorel Robotics'), {
      files,
      currentRoot: first.root(),
      installRoot: null,
      cleaner: createOldRootCleaner(files, () => {}),
      fetchActiveTasks: async () => [],
      measureSource: async () => ({ bytes: 10, error: null }),
      readFreeSpace: async () => freeBytes,
      log: () => {},
    })
  // One byte short of reserve plus data is refused, and the exact sum is accepted, so the limit
  // itself counts as enough.
  expect(await check(RESERVE_BYTES + 9)).toMatchObject({ code: 'insufficient_space', detail: { dataBytes: 10 } })
  expect(await check(RESERVE_BYTES + 10)).toMatchObject({ ok: true, requiredBytes: RESERVE_BYTES + 10 })
})
