/*
 * Drives the update code from `createDesktopUpdate` against a real HTTP server on this machine and
 * a temporary updates folder. Requests and the steps of a restart go into the same list, `calls`,
 * so a test can check their order across both. `stage` puts an installer on disk and makes the
 * server hand it over; `create` wires the code under test to the server, the folder and the
 * recording steps. The tests then compare the answer, the recorded steps and the files left in the
 * folder.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createDesktopUpdate } from './desktop-update'
import { writeProgram } from './updater-program.fixture'

let backend: Server
/**
 * Not reset between tests, so a test must set it, directly or through `stage`, before it asks for
 * an update. The server reads it when a request arrives.
 */
let answer = { status: 200, body: {} as object }
let calls: string[]
let updatesRoot: string

beforeEach(async () => {
  calls = []
  updatesRoot = mkdtempSync(join(tmpdir(), 'updates-'))
  backend = createServer((request, response) => {
    calls.push(`${request.method} ${request.url}`)
    response.writeHead(answer.status).end(JSON.stringify(answer.body))
  })
  // Port 0 lets the system pick a free port, which `create` reads from the server's address. That
  // works only once listening has begun, hence the wait.
  await new Promise<void>((resolve) => backend.listen(0, '127.0.0.1', resolve))
})
afterEach(() => {
  backend.close()
  rmSync(updatesRoot, { recursive: true })
})

function create({
  baseUrl = `http://127.0.0.1:${(backend.address() as AddressInfo).port}`,
  platform = 'linux',
  env = {} as NodeJS.ProcessEnv,
  assertAllowed = async () => {},
} = {}) {
  // Looks up `calls` when the step runs, so a test may replace the list halfway and still see
  // later steps.
  const step = (name: string) => () => void calls.push(name)
  // The given `env` is spread last and can add to or override the default. Without
  // `WEBUI_UPDATER_BIN`, as in the table of installers that cannot be run, no updater is found.
  return createDesktopUpdate({
    platform,
    env: { HOME: '/nobody', ...env },
    updatesRoot: () => updatesRoot,
    backendBaseUrl: () => baseUrl,
    restart: {
      assertAllowed,
      shutdownSidecar: async () => step('stop backend')(),
      recoverBackend: async () => step('recover')(),
      leave: ({ relaunch }) => step(relaunch ? 'relaunch' : 'quit')(),
    },
    log: () => {},
  })
}

const success = (result: object) => ({ status: 200, body: { code: 200, msg: 'success', result, detail: null } })
const APPLY = 'POST /api/desktop/update/apply'
const markerFile = () => join(updatesRoot, 'upgraded.marker')
const pendingFile = () => join(updatesRoot, 'pending-install.json')

/** An update that the backend has made ready, in its file and in its answer. */
function stage(kind: string, changes: object = {}) {
  // The digest is taken from the very text written to the file, so an unchanged stage passes
  // verification. `changes` come last and reach both the pending file and the answer, for example
  // a path where no file exists or an empty `sha256`.
  const installer = join(updatesRoot, 'new-version')
  writeFileSync(installer, 'the new version')
  const sha256 = createHash('sha256').update('the new version').digest('hex')
  const pending = { installer_path: installer, kind, version: '2.0.0', sha256, ...changes }
  writeFileSync(pendingFile(), JSON.stringify(pending))
  answer = success(pending)
}

test('an update without an installer restarts the application', async () => {
  answer = success({ apply_mode: 'relaunch' })
  expect(await create().restartToApplyDesktopUpdate()).toEqual({ applied: true, apply_mode: 'relaunch', kind: '' })
  expect(calls).toEqual([APPLY, 'stop backend', 'relaunch'])
})

test.each([
  { kind: ' DEB ', platform: 'win32', reason: 'no_apply_handler' },
  { kind: 'inno', platform: 'linux', reason: 'no_apply_handler' },
  { kind: 'shell-archive', platform: 'linux', reason: 'no_apply_handler' },
  { kind: 'inno', platform: 'win32', change: { installer_path: '/missing.exe' }, reason: 'no_apply_handler' },
  { kind: 'deb', platform: 'linux', change: { installer_path: '/missing.deb' }, reason: 'installer_missing' },
  // No bundle runs here that it could replace.
  { kind: 'dmg', platform: 'darwin', reason: 'unknown', keeps: false },
])('an installer "$kind" that cannot be run on $platform is never reported as applied: $reason', async (given) => {
  // A row keeps its pending file unless it says otherwise. Only the disk image loses it, because
  // that file is removed before the installer is started.
  const { kind, platform, change, reason, keeps = true } = given
  stage(kind, change)
  expect(await create({ platform }).restartToApplyDesktopUpdate()).toMatchObject({
    applied: false,
    kind: kind.trim().toLowerCase(),
    error: { code: 1013, context: { reason } },
  })
  // These failures come after the shutdown, so the backend has to be recovered.
  expect(calls).toEqual([APPLY, 'stop backend', 'recover'])
  expect(existsSync(pendingFile())).toBe(keeps)
})

test.each([
  { what: 'changed after its download', change: { sha256: 'b'.repeat(64) }, reason: 'artifact_verification_failed' },
  { what: 'never verified', change: { sha256: '' }, reason: 'pending_trust_metadata_missing' },
])('an installer that was $what is not run, and nothing is stopped for it', async ({ change, reason }) => {
  stage('deb', change)
  expect(await create().restartToApplyDesktopUpdate()).toMatchObject({ applied: false, error: { context: { reason } } })
  // Verification comes before the shutdown, so there is neither a stop nor a recovery to record.
  expect(calls).toEqual([APPLY])
})

test.each([
  { script: `echo '{"status":"ok"}'`, applied: true, keeps: false },
  { script: `echo '{"rolled_back":true}'; exit 1`, applied: false, keeps: false },
  { script: 'exit 1', applied: false, keeps: true },
])('an archive goes to the updater, which does "$script"', async ({ script, applied, keeps }) => {
  stage('shell-archive')
  const update = create({ env: { WEBUI_UPDATER_BIN: writeProgram(script) } })
  expect(await update.restartToApplyDesktopUpdate()).toMatchObject({ applied, apply_mode: 'updater' })
  // The three scripts stand for success, a rollback and a plain failure. After a rollback the
  // pending file goes, so that the archive is fetched anew; after a plain `exit 1` it stays.
  const after = applied ? ['relaunch'] : ['recover']
  expect(calls).toEqual([APPLY, 'stop backend', ...after])
  expect(existsSync(pendingFile())).toBe(keeps)
  expect(existsSync(markerFile())).toBe(applied)

  // Runs for the failed rows too, where there is no marker and the call has to do nothing.
  update.consumeDesktopUpdateMarkerAtStartup()
  expect(existsSync(markerFile())).toBe(false)
})

test('two presses install once, and nothing is stopped for whoever has begun work with the arms meanwhile', async () => {
  answer = success({ apply_mode: 'relaunch' })
  const update = create()
  await Promise.all([update.restartToApplyDesktopUpdate(), update.restartToApplyDesktopUpdate()])
  // The filter leaves out the stop of the backend and looks at what must not happen twice: the
  // request and the relaunch.
  expect(calls.filter((call) => [APPLY, 'relaunch'].includes(call))).toEqual([APPLY, 'relaunch'])

  calls = []
  // Passes the first check, when `calls` is still empty, and rejects the second, made after the
  // backend has answered. This shows that the check is repeated just before the shutdown.
  const assertAllowed = async () => {
    if (calls.includes(APPLY)) throw new Error('An arm is at work.')
  }
  await expect(create({ assertAllowed }).restartToApplyDesktopUpdate()).rejects.toThrow('An arm is at work.')
  expect(calls).toEqual([APPLY])
})

test.each([
  { what: 'in an envelope', wrap: (body: object) => body },
  { what: 'in an envelope within its detail', wrap: (body: object) => ({ detail: body }) },
])('a refusal of the backend $what is passed on, and nothing is stopped', async ({ wrap }) => {
  // Has no `debug_message`, so the expected answer contains the one built from status 409, while
  // the other fields come through unchanged.
  const detail = { code: 1008, name: 'system.update.apply_permission_denied', user_message: 'No.', context: { a: 1 } }
  answer = { status: 409, body: wrap({ code: 1008, msg: 'no', result: null, detail }) }
  expect(await create().restartToApplyDesktopUpdate()).toEqual({
    applied: false,
    apply_mode: 'installer',
    kind: '',
    error: { ...detail, debug_message: 'apply update failed: 409' },
  })
  expect(calls).toEqual([APPLY])
  // An empty base URL rejects instead of giving an answer with `applied: false`.
  await expect(create({ baseUrl: '' }).restartToApplyDesktopUpdate()).rejects.toThrow('backend is not ready')
})
