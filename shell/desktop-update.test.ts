/*
 * Runs the desktop update against a real HTTP server on this machine, which gives the answer that
 * the test has chosen. Requests and the steps passed in as dependencies go into one shared list,
 * so a test can check their order across both. Each test gets a new server, folder and list, but
 * the answer carries over until it is set again.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createDesktopUpdate } from './desktop-update'

let backend: Server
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
  // Port 0 lets the system choose a free one; create reads it from the server, so listening must
  // have begun.
  await new Promise<void>((resolve) => backend.listen(0, '127.0.0.1', resolve))
})
afterEach(() => {
  backend.close()
  rmSync(updatesRoot, { recursive: true })
})

function create({ baseUrl = `http://127.0.0.1:${(backend.address() as AddressInfo).port}` } = {}) {
  const step = (name: string) => () => void calls.push(name)
  return createDesktopUpdate({
    platform: 'linux',
    updatesRoot: () => updatesRoot,
    backendBaseUrl: () => baseUrl,
    shutdownSidecar: async () => step('stop backend')(),
    prepareForQuit: step('prepare'),
    recoverAfterFailedApply: async () => step('recover')(),
    relaunch: step('relaunch'),
    quit: step('quit'),
    log: () => {},
  })
}

const success = (result: object) => ({ status: 200, body: { code: 200, msg: 'success', result, detail: null } })
const APPLY = 'POST /api/desktop/update/apply'

test('an update without an installer restarts the application', async () => {
  answer = success({ apply_mode: 'relaunch' })
  expect(await create().restartToApplyDesktopUpdate()).toEqual({ applied: true, apply_mode: 'relaunch', kind: '' })
  // The backend is stopped before the relaunch, and the next quit is cleared before quit is
  // called.
  expect(calls).toEqual([APPLY, 'stop backend', 'prepare', 'relaunch', 'quit'])
})

test('an installer that cannot be run is never reported as applied, and the backend comes back', async () => {
  answer = success({ installer_path: '/update.deb', kind: ' DEB ' })
  // The kind arrives with spaces and capitals, and is reported trimmed and in small letters.
  expect(await create().restartToApplyDesktopUpdate()).toMatchObject({
    applied: false,
    kind: 'deb',
    error: { code: 1013, context: { reason: 'no_apply_handler' } },
  })
  // Recovery follows the stop; with no relaunch or quit in the list, this process goes on running.
  expect(calls).toEqual([APPLY, 'stop backend', 'recover'])
})

test('a refusal of the backend is passed on, and nothing is stopped', async () => {
  // It brings no debug_message, so that one is made from the status, 409.
  const detail = { code: 1008, name: 'system.update.apply_permission_denied', user_message: 'No.', context: { a: 1 } }
  answer = { status: 409, body: { code: 1008, msg: 'no', result: null, detail } }
  expect(await create().restartToApplyDesktopUpdate()).toEqual({
    applied: false,
    apply_mode: 'installer',
    kind: '',
    error: { ...detail, debug_message: 'apply update failed: 409' },
  })
  expect(calls).toEqual([APPLY])
  // An empty address fails before a request is sent or the backend is stopped.
  await expect(create({ baseUrl: '' }).restartToApplyDesktopUpdate()).rejects.toThrow('backend is not ready')
})

test('the marker of a finished update is gone after the next start', () => {
  writeFileSync(join(updatesRoot, 'upgraded.marker'), '{}')
  create().consumeUpgradeMarker()
  expect(existsSync(join(updatesRoot, 'upgraded.marker'))).toBe(false)
})
