/*
 * Drives the updater service with small shell scripts as its program, so arguments, output, exit
 * codes and signals pass through a real process. One script echoes its arguments as JSON, which
 * exposes the command line of an operation; others fail, hang or refuse an option, which shows
 * what error or second run follows.
 */
import { expect, test } from 'vitest'
import { importProductBaseline } from './product-baseline'
import { createProductUpdateService, type Updater } from './product-update'
import { writeProgram } from './updater-program.fixture'

const updater = (script: string): Updater => ({
  updaterBinary: writeProgram(script),
  trustFile: '/trust.json',
  platform: 'linux-x64',
  storeRoot: '/install/product-store',
  shellContract: 2,
})
const service = (script: string, channelUrl = 'https://updates/stable.json') =>
  createProductUpdateService({ ...updater(script), channelUrl })

const OPTIONS = '--trust-file /trust.json --platform linux-x64 --install-root /install --shell-contract 2'
/**
 * The shell joins the arguments with spaces in $*, so their order can be compared as one string.
 * Without status ok the service would reject the answer.
 */
const ECHO = `printf '{"status":"ok","told":"%s"}' "$*"`

test('the updater is told everything it needs, and its answer comes back', async () => {
  const { activate, check, stageAsync } = service(ECHO)
  expect(await activate('abc')).toEqual({ status: 'ok', told: `${OPTIONS} product-activate --release-digest abc` })
  // Options stand before the action. Activating gets no channel URL, while checking and staging
  // do.
  const channel = `${OPTIONS} --channel-url https://updates/stable.json`
  expect(await check()).toMatchObject({ told: `${channel} product-check` })
  const stage = stageAsync({ expectedReleaseDigest: 'abc', progressFile: '/p' })
  expect(await stage.completion).toMatchObject({
    told: `${channel} product-stage --expected-release-digest abc --progress-file /p`,
  })
  const baseline = { ...updater(ECHO), baselineRoot: '/baseline' }
  expect(await importProductBaseline(baseline)).toMatchObject({
    told: `${OPTIONS} product-import-baseline --baseline-root /baseline`,
  })
})

// The message is the first non-empty one of user_message, message, stderr and a general text. A
// digit string may have blanks around it, so " 1013 " becomes 1013, but 1.5 is no integer and
// becomes null. Exit status 0 does not outweigh status error, nor does status ok outweigh a kill,
// which leaves no exit status.
test.each([
  {
    script: `echo '{"user_message":"No space","code":"disk","error_code":" 1013 ","context":{"a":1}}'; exit 1`,
    error: { message: 'No space', updaterCode: 'disk', code: 1013, context: { a: 1 }, exitStatus: 1 },
  },
  {
    script: `echo '{"status":"error","message":"Busy","error_code":1.5}'`,
    error: { message: 'Busy', code: null, exitStatus: 0 },
  },
  {
    script: 'echo " broken " >&2; exit 3',
    error: { message: 'broken', updaterCode: '', code: null, domain: 'system', context: {}, exitStatus: 3 },
  },
  { script: 'true', error: { message: 'Product updater product-rollback returned invalid JSON' } },
  {
    script: `echo '{"status":"ok"}'; kill -9 $$`,
    error: { message: 'Product updater product-rollback failed', exitStatus: null },
  },
])('a run that ends with "$error.message" is an error', async ({ script, error }) => {
  await expect(service(script).rollback()).rejects.toMatchObject(error)
})

test('an updater that is missing is told from one that fails', async () => {
  const missing = createProductUpdateService({ ...updater(''), updaterBinary: '/missing/updater' })
  const error = { message: 'Product updater product-status failed', spawnErrno: 'ENOENT', exitStatus: null }
  await expect(missing.status()).rejects.toMatchObject(error)
})

test.each([
  { run: 'check', errorName: 'system.update.request_timeout' },
  { run: 'status', errorName: 'system.request.timeout' },
  { run: 'rollback', errorName: 'system.request.timeout' },
] as const)('a $run that never answers has an end', async ({ run, errorName }) => {
  // Status falls under the look limit and rollback under the change limit, so both are shortened.
  // Only check passes a channel URL, hence its different error name.
  const limitsMs = { look: 200, change: 200 }
  const hung = createProductUpdateService({ ...updater('exec sleep 60'), channelUrl: 'x', limitsMs })
  await expect(hung[run]()).rejects.toMatchObject({ errorName })
})

test('without a channel nothing is asked of it, and the rest still works', async () => {
  const { check, status, stageAsync } = service(ECHO, '')
  await expect(check()).rejects.toThrow('Product Update channel URL is unavailable')
  // Unlike the async check, stageAsync throws at once, before a run starts, so there is no
  // completion to await.
  expect(() => stageAsync({})).toThrow('Product Update channel URL is unavailable')
  expect(await status()).toMatchObject({ status: 'ok' })
})

test('an updater that does not know the shell contract is asked once more without it', async () => {
  // The first run exits with 2 and the complaint that the service matches; the second lacks the
  // option and reaches the echo.
  const old = service(`
case "$*" in *--shell-contract*) echo "error: Unexpected argument '--shell-contract' found" >&2; exit 2;; esac
${ECHO}`)
  const told = '--trust-file /trust.json --platform linux-x64 --install-root /install product-status'
  expect(await old.status()).toMatchObject({ told })
})
