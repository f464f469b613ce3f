import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { createProductUpdate, createProductUpdateService } from './product-update'

const folders: string[] = []
afterEach(() => {
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true })
})

function writeUpdater(script: string) {
  const folder = mkdtempSync(join(tmpdir(), 'updater-'))
  folders.push(folder)
  const updaterBinary = join(folder, 'vantorel-updater')
  writeFileSync(updaterBinary, `#!/bin/sh\n${script}\n`)
  chmodSync(updaterBinary, 0o755)
  return updaterBinary
}

const options = {
  trustFile: '/trust.json',
  platform: 'linux-x64',
  storeRoot: '/install/product-store',
  shellContract: 2,
}

test('the updater is told everything it needs, and its answer comes back', () => {
  const updaterBinary = writeUpdater(`printf '{"status":"ok","told":"%s"}' "$*"`)
  expect(createProductUpdateService({ ...options, updaterBinary }).commit('abc')).toEqual({
    status: 'ok',
    told: '--trust-file /trust.json --platform linux-x64 --install-root /install --shell-contract 2 product-commit --release-digest abc',
  })
})

test.each([
  {
    script: `echo '{"status":"failed","user_message":"No space","code":"disk"}'`,
    message: 'No space',
    updaterCode: 'disk',
  },
  { script: 'echo broken >&2; exit 3', message: 'broken', exitStatus: 3 },
  { script: 'echo nonsense', message: 'Product updater product-rollback failed' },
])('a run that ends with "$message" is an error', ({ script, ...error }) => {
  const service = createProductUpdateService({ ...options, updaterBinary: writeUpdater(script) })
  expect(service.rollback).toThrow(expect.objectContaining(error))
})

test.each([
  { what: 'a healthy updater', script: `echo '{"status":"ok"}'`, verdict: 'ok' },
  { what: 'no updater', script: null, verdict: 'binary_missing' },
  { what: 'an updater that may not run', script: '', mode: 0o644, verdict: 'binary_blocked' },
  { what: 'an updater that is stopped at once', script: 'exit 1', verdict: 'binary_blocked' },
  { what: 'an updater with a complaint', script: `echo '{"code":"state"}'; exit 1`, verdict: 'state_error' },
])('the self-check finds $what: $verdict', ({ script, mode = 0o755, verdict }) => {
  const updater = script === null ? '/missing/updater' : writeUpdater(script)
  if (script !== null) chmodSync(updater, mode)
  const update = createProductUpdate({
    packaged: false,
    resourcesPath: null,
    applicationFolder: '/application',
    platform: 'linux',
    arch: 'x64',
    env: { WEBUI_PRODUCT_UPDATER: updater, WEBUI_PRODUCT_TRUST_FILE: '/trust.json' },
    sidecarRoot: () => null,
    storeRoot: () => options.storeRoot,
    shellContract: 2,
    productPointerUrl: () => '',
    logPath: () => '/log',
  })
  expect(update.diagnoseProductRecovery()).toMatchObject({ packaged: false, updaterPath: updater, verdict })
  expect(update.getProductUpdateStatus()).toMatchObject({ status: 'unavailable', available: false })
})
