/*
 * Runs the update code against small shell scripts that play the updater, so real processes, exit
 * codes and output are exercised. The service tests check the command line and how failures become
 * errors; the later ones go through createProductUpdate, with environment variables pointing it at
 * the script. Scripts, store and state files lie in temporary folders, which are removed after
 * each test.
 */
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { createProductUpdate, createProductUpdateService } from './product-update'

const folders: string[] = []
afterEach(() => {
  // splice empties the shared list while handing over its entries, so the next clean-up does not
  // remove the same folders again, which rmSync without force would answer with an error.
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

/**
 * The changes are spread last, so what a test passes wins over these defaults.
 */
const createUpdate = (changes: Partial<Parameters<typeof createProductUpdate>[0]>) =>
  createProductUpdate({
    packaged: false,
    resourcesPath: null,
    applicationFolder: '/application',
    platform: 'linux',
    arch: 'x64',
    env: {},
    sidecarRoot: () => null,
    storeRoot: () => options.storeRoot,
    shellContract: 2,
    productPointerUrl: () => '',
    logPath: () => '/log',
    ...changes,
  })

test('the updater is told everything it needs, and its answer comes back', () => {
  // $* joins the arguments with spaces, so one string shows their order. The install root /install
  // is the parent of the given store root.
  const updaterBinary = writeUpdater(`printf '{"status":"ok","told":"%s"}' "$*"`)
  expect(createProductUpdateService({ ...options, updaterBinary }).commit('abc')).toEqual({
    status: 'ok',
    told: '--trust-file /trust.json --platform linux-x64 --install-root /install --shell-contract 2 product-commit --release-digest abc',
  })
})

// Three ways to fail: a reported failure despite exit code 0, a non-zero exit whose error output
// becomes the message, and unreadable output with exit code 0, which leaves a general message
// naming the command.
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
  // Handed over unbound, so rollback must work without its object as this.
  expect(service.rollback).toThrow(expect.objectContaining(error))
})

test('a start forgets the runtimes that neither the active nor the previous release uses', async () => {
  const updater = writeUpdater(`echo '{"status":"ok"}'`)
  const installRoot = dirname(updater)
  const write = (path: string, content: unknown = '') => {
    mkdirSync(dirname(join(installRoot, path)), { recursive: true })
    writeFileSync(join(installRoot, path), JSON.stringify(content))
  }
  const digest = (digit: string) => digit.repeat(64)
  const payload = (digit: string) => ({ sha256: digest(digit) })
  // Release a uses runtime c and b uses d, while both share frontend and backend. Marker e belongs
  // to neither.
  for (const [release, runtime] of [
    ['a', 'c'],
    ['b', 'd'],
  ] as const) {
    write(`product-store/releases/${digest(release)}/release.json`, {
      schema: 3,
      payloads: { frontend: payload('1'), backend: payload('2'), runtime: payload(runtime) },
    })
  }
  write(`product-store/blobs/${digest('1')}/expanded/frontend/index.html`)
  write(`product-store/blobs/${digest('2')}/expanded/backend/__init__.py`)
  const marker = (digit: string) => `product-runtime-${digest(digit)}.prepared.json`
  for (const digit of 'cde') write(`state/${marker(digit)}`)

  const update = createUpdate({
    packaged: true,
    env: { WEBUI_PRODUCT_UPDATER: updater, WEBUI_PRODUCT_BASELINE_ROOT: installRoot },
    sidecarRoot: () => installRoot,
    storeRoot: () => join(installRoot, 'product-store'),
  })
  const state = { schema: 2, active_release: digest('a') }
  write('product-store/state.json', { ...state, previous_release: digest('b') })
  await update.reconcileStoreBeforeStartup()
  expect(readdirSync(join(installRoot, 'state'))).toEqual([marker('c'), marker('d')])

  // The store holds no release 9, so no release in use names runtime d any longer and its marker
  // goes too, although release b is still on disk.
  write('product-store/state.json', { ...state, previous_release: digest('9') })
  await update.reconcileStoreBeforeStartup()
  expect(readdirSync(join(installRoot, 'state'))).toEqual([marker('c')])
})

// Exit code 1 alone reads as blocked; the same code with a JSON complaint on the output reads as a
// state error.
test.each([
  { what: 'a healthy updater', script: `echo '{"status":"ok"}'`, verdict: 'ok' },
  { what: 'no updater', script: null, verdict: 'binary_missing' },
  { what: 'an updater that may not run', script: '', mode: 0o644, verdict: 'binary_blocked' },
  { what: 'an updater that is stopped at once', script: 'exit 1', verdict: 'binary_blocked' },
  { what: 'an updater with a complaint', script: `echo '{"code":"state"}'; exit 1`, verdict: 'state_error' },
])('the self-check finds $what: $verdict', ({ script, mode = 0o755, verdict }) => {
  const updater = script === null ? '/missing/updater' : writeUpdater(script)
  // Overrides the executable mode given by writeUpdater; 0o644 leaves a file that exists but
  // cannot be started.
  if (script !== null) chmodSync(updater, mode)
  const update = createUpdate({ env: { WEBUI_PRODUCT_UPDATER: updater, WEBUI_PRODUCT_TRUST_FILE: '/trust.json' } })
  expect(update.diagnoseProductRecovery()).toMatchObject({ packaged: false, updaterPath: updater, verdict })
  expect(update.getProductUpdateStatus()).toMatchObject({ status: 'unavailable', available: false })
})
