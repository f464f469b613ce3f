/*
 * Runs the support actions against a fake runtime and a temporary log folder, and checks both the
 * answer a caller gets and what the runtime was asked to do. The fake's record works in both
 * directions: a test queues dialog answers in it, and reads the revealed files, the relaunch and
 * the exit code from it.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createBackendStatus } from '../backend/backend-startup-status'
import { createFakeRuntime } from '../desktop-runtime/fake-runtime.fixture'
import { createSupportActions } from './support-actions'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'support-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

function create() {
  const runtime = createFakeRuntime()
  const mainLogPath = join(folder, 'electron-main.log')
  const actions = createSupportActions({
    runtime,
    appVersion: '1.2.3',
    platform: 'linux',
    logsRoot: () => folder,
    mainLogPath: () => mainLogPath,
    status: createBackendStatus(runtime),
    log: () => {},
  })
  return { runtime, actions, mainLogPath }
}

test('the diagnostics go where the operator chooses, and the answer says when they did not', async () => {
  const { runtime, actions } = create()
  // With no answer queued the save dialog yields no path, which counts as canceled.
  expect(await actions.exportStartupDiagnostics()).toEqual({ ok: false, canceled: true })
  const path = join(folder, 'chosen', 'diagnostics.zip')
  // The first path receives a real archive. The second treats that archive as a folder, so writing
  // there must fail, and the failure has to come back as an answer, not as a rejection.
  runtime.record.answers.saveFile.push(path, join(path, 'below-a-file.zip'))
  expect(await actions.exportStartupDiagnostics()).toEqual({ ok: true, path })
  expect(existsSync(path)).toBe(true)
  expect(await actions.exportStartupDiagnostics()).toEqual({ ok: false, error: expect.any(String) })
})

test('the log is shown once it exists', async () => {
  const { runtime, actions, mainLogPath: path } = create()
  expect(await actions.revealDesktopLog()).toEqual({ ok: false, error: 'log_not_available', path })
  writeFileSync(path, '')
  expect(await actions.revealDesktopLog()).toEqual({ ok: true, path })
  // A single entry: the call made before the file existed revealed nothing.
  expect(runtime.record.revealedFiles).toEqual([path])
})

test('a restart goes through the ordinary quit', async () => {
  const { runtime, actions } = create()
  expect(await actions.restartDesktopApp()).toBe(true)
  expect(runtime.record.relaunch).not.toBeNull()
  // Polled, because the quit may still be going on when the action has answered.
  await expect.poll(() => runtime.record.exitCode).toBe(0)
})
