/*
 * Drives a whole packaged application through start, update, rollback and quit, with simulated
 * updater tools and a local HTTP server as the update channel. A fixture publishes one release as
 * the bundled baseline and a later one to the channel; the tests then send requests as the page
 * would and look at the pushes, the shown page, the processes and the store. A restart is played
 * by waiting until one shell has ended and starting another on the same folder, which carries the
 * state over.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import {
  chmodSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { JsonRecord } from '../../contract/webui'
import { isProcessAlive } from '../backend/port-ownership'
import { BACKEND, isReady, type StartedShell, startShell, temporaryFolder } from '../started-shell.fixture'
import { writeProgram } from './updater-program.fixture'

// Each of these starts the application several times.
vi.setConfig({ testTimeout: 120_000 })

/**
 * Holds both the tool that publishes releases and the updater that the application runs.
 */
const updaterFolder = join(import.meta.dirname, '../../simulator/updater')

/** An installed application with the release 1.0.0, and an update channel that offers 2.0.0. */
async function installApplication({ brokenUpdate = false } = {}) {
  const folder = temporaryFolder()
  const place = (...path: string[]) => join(folder, ...path)

  // Lays out three source folders and has the tool publish them. The frontend and backend files
  // contain just the version, so the shown page tells which release is active; the runtime's
  // python is the given script. The tool's trimmed output is the release digest that the tests
  // compare with.
  function publish(to: string, version: string, backend: string, keys = place('keys')) {
    const sources = { frontend: 'index.html', backend: '__init__.py', runtime: 'bin/python' }
    for (const [name, file] of Object.entries(sources)) {
      mkdirSync(join(place('sources', version, name, file), '..'), { recursive: true })
      writeFileSync(place('sources', version, name, file), name === 'runtime' ? backend : version)
    }
    // The python file is started as a program, and writeFileSync does not set the execute bit.
    chmodSync(place('sources', version, 'runtime/bin/python'), 0o755)
    writeFileSync(place('sources', version, 'runtime/bin/conda-unpack'), '')
    const folders = Object.keys(sources).flatMap((name) => [`--${name}`, place('sources', version, name)])
    const options = ['--to', to, '--keys', keys, '--version', version, ...folders]
    return execFileSync(join(updaterFolder, 'publish-release'), options, { encoding: 'utf8' }).trim()
  }

  // Both releases are published with the same keys folder, so the one trust file copied below
  // vouches for the baseline and for the update.
  const first = publish(place('product-baseline/linux-x64'), '1.0.0', BACKEND)
  // The broken script exits with 1 when its first argument is -m and with 0 otherwise, so running
  // a module with it fails at once.
  const second = publish(place('channel'), '2.0.0', brokenUpdate ? '#!/bin/sh\ntest "$1" != -m' : BACKEND)
  mkdirSync(place('desktop-sidecar/linux'), { recursive: true })
  // The keys folder starts out missing and is filled by publishing, so this copy has to come after
  // it.
  cpSync(place('keys/release-trust.json'), place('desktop-sidecar/linux/release-trust.json'))
  // A packaged application looks for its updater in product-updater below the resources, and the
  // link puts the simulated one there.
  symlinkSync(updaterFolder, place('product-updater'))

  // Set as soon as a start has shown its page. The channel reads it while serving a payload, to
  // see whether that shell has reported progress yet.
  let running: StartedShell | undefined
  const channel = createServer(async (request, response) => {
    const content = readFileSync(place('channel', request.url!))
    // Sending the content in two parts makes a state between 0 and 100 percent observable, which a
    // small local file would otherwise rush past.
    const half = Math.ceil(content.length / 2)
    response.write(content.subarray(0, half))
    // The rest comes when the page has been told of the first half, however busy this computer is.
    if (request.url!.includes('payload'))
      await vi.waitFor(() => expect(isHalfway(running!)).toBe(true), 10_000).catch(() => {})
    response.end(content.subarray(half))
  }).listen(0, '127.0.0.1')
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await once(channel, 'listening')
  onTestFinished(() => void channel.close())
  const address = `http://127.0.0.1:${(channel.address() as AddressInfo).port}`

  // The caller's knobs are spread last, so a test can replace the updater or a time limit.
  async function start(knobs: NodeJS.ProcessEnv = {}) {
    const shell = await startShell({
      folder,
      packaged: true,
      knobs: {
        WEBUI_DESKTOP_RUNTIME_PYTHON: undefined,
        WEBUI_DESKTOP_BACKEND_REPO_ROOT: undefined,
        WEBUI_PRODUCT_CHANNEL_URL: `${address}/stable.json`,
        WEBUI_DESKTOP_UPDATE_MANIFEST_URL: `${address}/latest.json`,
        ...knobs,
      },
    })
    await shell.shown
    running = shell
    return shell
  }

  const store = (...path: string[]) => place('local/Vantorel Robotics/product-store', ...path)
  return {
    place,
    publish,
    start,
    store,
    first,
    second,
    // Read from disk on each call, so it shows what the updater last wrote and not what the shell
    // believes.
    activeRelease: () => JSON.parse(readFileSync(store('state.json'), 'utf8')).active_release,
  }
}

/**
 * Taken from the window's own request handler, so a member that is renamed there no longer
 * compiles here.
 */
type Member = Parameters<ReturnType<StartedShell['window']>['options']['onRequest']>[0]
const ask = (shell: StartedShell, member: Member) =>
  shell.window().options.onRequest(member, undefined) as Promise<JsonRecord>
/**
 * A window may load several pages in its life. The last load counts, and its value is the path of
 * a file.
 */
const shownPage = (shell: StartedShell) => readFileSync(shell.window().loads.at(-1)!.value, 'utf8')
const pushed = (shell: StartedShell) =>
  shell
    .window()
    .pushes.filter(({ subscription }) => subscription === 'onProductUpdateStatusChanged')
    .map(({ value }) => value as JsonRecord & { progress: JsonRecord | null })
/**
 * Without progress the percentage becomes NaN, which fails both comparisons, so such pushes do not
 * count as halfway.
 */
const isHalfway = (shell: StartedShell) =>
  pushed(shell).some(({ progress }) => Number(progress?.percent) > 0 && Number(progress?.percent) < 100)

/**
 * The request is answered when the download has begun, so its end is awaited in the pushes. A
 * failed download ends the wait as well; callers must check the returned phase.
 */
async function download(shell: StartedShell) {
  await ask(shell, 'startProductUpdateDownload')
  await vi.waitFor(() => expect(pushed(shell).at(-1)).toMatchObject({ downloading: false }), 40_000)
  return pushed(shell).at(-1)!
}

async function quit(shell: StartedShell) {
  shell.runtime.quit()
  await shell.hasEnded()
}

test('a packaged application starts the release it came with, updates itself and goes back', async () => {
  const application = await installApplication()
  const { first, second, store } = application
  const fresh = await application.start()
  expect(shownPage(fresh)).toBe('1.0.0')
  await isReady(fresh)
  expect(fresh.log()).toContain(`Product Release packaged baseline activated digest=${first}`)
  expect(fresh.log()).toContain(`Product Release health committed digest=${first}`)
  // Once the release has been committed as healthy, no journal may be left behind.
  expect(existsSync(store('journal.json'))).toBe(false)

  expect(await ask(fresh, 'checkProductUpdate')).toMatchObject({
    available: true,
    update_available: true,
    product_version: '2.0.0',
    actions: { can_download: true, can_apply: false },
  })
  expect(await download(fresh)).toMatchObject({ update_phase: 'ready', staged_release_digest: second, error: null })
  expect(isHalfway(fresh)).toBe(true)
  // Downloading only stages the new release. The active one stays until the restart is asked for.
  expect(application.activeRelease()).toBe(first)

  expect(await ask(fresh, 'restartToApplyProductUpdate')).toEqual({
    status: 'ok',
    release_digest: second,
    restarting: true,
  })
  await fresh.hasEnded()
  expect(fresh.runtime.record.relaunch).not.toBeNull()

  const updated = await application.start()
  expect(shownPage(updated)).toBe('2.0.0')
  await isReady(updated)
  expect(updated.log()).toContain(`Product Release activation startup accepted digest=${second}`)
  await quit(updated)

  // The marker of the last imported baseline becomes invalid JSON. The next start must cope with
  // that and stay at 2.0.0, not fall back to the bundled 1.0.0.
  writeFileSync(application.place('local/Vantorel Robotics/state/packaged-product-baseline.json'), '{')
  const damaged = await application.start()
  expect(shownPage(damaged)).toBe('2.0.0')
  await isReady(damaged)
  expect(await ask(damaged, 'rollbackProductUpdate')).toMatchObject({ active_release: first, restarting: true })
  await damaged.hasEnded()

  const back = await application.start()
  expect(shownPage(back)).toBe('1.0.0')
  await isReady(back)
  await quit(back)
  // Covers the backends that were started along the way, of which none may outlive the last quit.
  expect(back.backends().filter(isProcessAlive)).toEqual([])
})

test('a release whose backend does not come up gives way to the one before, with its page', async () => {
  const application = await installApplication({ brokenUpdate: true })
  const fresh = await application.start()
  await isReady(fresh)
  await download(fresh)
  await ask(fresh, 'restartToApplyProductUpdate')
  await fresh.hasEnded()

  // Its backend ends at once, which need not be waited out.
  const broken = await application.start({ WEBUI_DESKTOP_RUNTIME_IMPORT_TIMEOUT_MS: '600000' })
  expect(shownPage(broken)).toBe('2.0.0')
  // A function, because the notices change while the shell runs: empty at first, one warning after
  // the fallback.
  const notices = () => broken.window().options.bridgeValues().startupNotices
  expect(notices()).toEqual([])
  // The backend of 2.0.0 cannot come up, so readiness is reached through the earlier release, in
  // the same run and without a restart.
  await isReady(broken)
  expect(shownPage(broken)).toBe('1.0.0')
  expect(notices()).toMatchObject([{ level: 'warning', code: 1048 }])
  expect(application.activeRelease()).toBe(application.first)
  await quit(broken)
})

test('an update that cannot be activated leaves everything running, and can be tried again', async () => {
  const application = await installApplication()
  const shell = await application.start()
  await isReady(shell)
  await download(shell)
  // Moving release.json away makes the activation fail after the download has succeeded. Putting
  // it back lets the second attempt pass without another download.
  const release = application.store('releases', application.second, 'release.json')
  renameSync(release, `${release}.away`)
  await expect(ask(shell, 'restartToApplyProductUpdate')).rejects.toThrow('The release is not in the store.')
  // The failed attempt must leave a ready backend and a staged release that can still be applied.
  expect(shell.application.status.rendererBackendStatus()).toMatchObject({ ready: true })
  expect(pushed(shell).at(-1)).toMatchObject({ update_phase: 'ready', actions: { can_apply: true } })
  renameSync(`${release}.away`, release)
  await ask(shell, 'restartToApplyProductUpdate')
  await shell.hasEnded()
  expect(application.activeRelease()).toBe(application.second)
})

test.each([
  { answer: 'is lost', after: 'exit 1' },
  { answer: 'is cut off', after: `echo '{"status"'` },
])('an update that was activated, but whose answer $answer, is started', async ({ after }) => {
  const application = await installApplication()
  const updater = join(updaterFolder, 'vantorel-updater')
  // The wrapper runs the real updater first and passes its failures on. After a successful
  // product-activate it exits with 1 or prints half a JSON text, so the store has already changed
  // when the shell receives a useless answer. Other commands get their answer unaltered.
  const script = `answer=$('${updater}' "$@") || exit; case "$*" in *product-activate*) ${after};; *) echo "$answer";; esac`
  const shell = await application.start({ WEBUI_PRODUCT_UPDATER: writeProgram(script) })
  await isReady(shell)
  await download(shell)
  // The shell has to find out that the activation took place, and restart as if the answer had
  // arrived.
  expect(await ask(shell, 'restartToApplyProductUpdate')).toMatchObject({ restarting: true })
  await shell.hasEnded()
  expect(shell.runtime.record.relaunch).not.toBeNull()
  const updated = await application.start()
  expect(shownPage(updated)).toBe('2.0.0')
  await isReady(updated)
  await quit(updated)
})

test('whoever quits while an update waits for the end of the backend has quit', async () => {
  const application = await installApplication()
  const shell = await application.start()
  await isReady(shell)
  await download(shell)
  // The rejection is caught right here and turned into its message, since it can arrive during the
  // quit, before anything awaits it.
  const applied = ask(shell, 'restartToApplyProductUpdate').catch(({ message }: Error) => message)
  // No living backend means that the update has got as far as stopping it, which is the moment the
  // quit must hit.
  await vi.waitFor(() => expect(shell.backends().filter(isProcessAlive)).toEqual([]), 5000)
  await quit(shell)
  expect(await applied).toContain('quit meanwhile')
  expect(shell.runtime.record.relaunch).toBeNull()
  // The quit wins: there is no relaunch, and the staged release was not activated.
  expect(application.activeRelease()).toBe(application.first)
  expect(shell.backends().filter(isProcessAlive)).toEqual([])
})

test('a training on this computer is ended by no update, rollback or cleanup', async () => {
  const application = await installApplication()
  const shell = await application.start()
  await isReady(shell)
  // This entry is what makes the requests below be refused.
  writeFileSync(application.place('tasks'), '[{ "kind": "local_training" }]')
  const refusal = { errorName: 'desktop.training.running' }
  for (const member of ['restartToApplyProductUpdate', 'rollbackProductUpdate', 'restartToApplyDesktopUpdate'] as const)
    await expect(ask(shell, member)).rejects.toMatchObject(refusal)
  // The cleanup reports its refusal in the answer, whereas the three requests above reject.
  const cleanup = await shell.window().options.onRequest('executeStoragePlan', { planId: 'plan' })
  expect(cleanup).toMatchObject({ ok: false, error_name: refusal.errorName })
  // Ended backends stay in this list, so a length of one also shows that none was stopped and
  // replaced.
  expect(shell.backends()).toHaveLength(1)
  writeFileSync(application.place('tasks'), '[]')
  await quit(shell)
})

test('while work with the arms is running, no update takes the backend away', async () => {
  const application = await installApplication()
  const shell = await application.start()
  await isReady(shell)
  // The guard is set by the page, and must hold back rollback and desktop update alike.
  await shell.window().options.onRequest('setQuitGuard', { active: true, reason: 'recording' })
  await expect(ask(shell, 'rollbackProductUpdate')).rejects.toThrow('End the running work with the arms first')
  await expect(ask(shell, 'restartToApplyDesktopUpdate')).rejects.toThrow('End the running work with the arms first')
  expect(shell.backends().filter(isProcessAlive)).toHaveLength(1)

  // With the guard lifted, the same rollback gets past it and fails for a different reason.
  await shell.window().options.onRequest('setQuitGuard', { active: false })
  // There is nothing to go back to, and the backend that was stopped for it comes back.
  await expect(ask(shell, 'rollbackProductUpdate')).rejects.toThrow('There is no earlier release to return to.')
  expect(shell.application.status.rendererBackendStatus()).toMatchObject({ ready: true })
  // Filtered by living processes, because the list still contains the backend that was stopped.
  expect(shell.backends().filter(isProcessAlive)).toHaveLength(1)
  await quit(shell)
})

test('nothing that was tampered with reaches the store', async () => {
  const application = await installApplication()
  const { place, store, first } = application
  const shell = await application.start()
  await isReady(shell)

  // The payloads are replaced after publishing, while the signed description stays as it was. The
  // check therefore still offers the update, and the damage is noticed during the download.
  for (const digest of readdirSync(place('channel/blobs'))) {
    writeFileSync(place('channel/blobs', digest, 'payload.tar.gz'), 'something else')
  }
  expect(await download(shell)).toMatchObject({
    update_phase: 'failed',
    staged: false,
    error: expect.stringContaining('is damaged and was not installed'),
  })
  // Another keys folder means a signature by a key that the installed trust file does not contain.
  application.publish(place('channel'), '3.0.0', BACKEND, place('stolen'))
  await expect(ask(shell, 'checkProductUpdate')).rejects.toMatchObject({
    message: expect.stringContaining('not signed by a trusted key'),
    updaterCode: 'release_untrusted',
  })
  // The failed check is also kept in the status, so a page that asks later sees the same reason.
  expect(await ask(shell, 'getProductUpdateStatus')).toMatchObject({
    update_phase: 'failed',
    error: expect.stringContaining('not signed by a trusted key'),
  })
  expect(readdirSync(store('releases'))).toEqual([first])
  await quit(shell)
})

test('a quit ends the updater that a start is waiting for', async () => {
  const folder = temporaryFolder()
  // Empty folders suffice, as the script that replaces the updater reads nothing from them.
  for (const path of ['desktop-sidecar/linux', 'product-baseline/linux-x64'])
    mkdirSync(join(folder, path), { recursive: true })
  // The script notes its process id, ignores TERM and turns into sleep. exec keeps both the id and
  // the ignored signal, so a polite request to end has no effect and the quit has to use force.
  const shell = await startShell({
    folder,
    packaged: true,
    knobs: { WEBUI_PRODUCT_UPDATER: writeProgram(`echo $$ >> '${folder}/started'; trap '' TERM; exec sleep 600`) },
  })
  await vi.waitFor(() => expect(shell.backends()).toHaveLength(1), 5000)
  await quit(shell)
  // The start must settle after the quit instead of waiting on, and the updater's forced end must
  // not be shown as an error.
  await shell.shown
  expect(shell.backends().filter(isProcessAlive)).toEqual([])
  expect(shell.runtime.record.errorBoxes).toEqual([])
})
