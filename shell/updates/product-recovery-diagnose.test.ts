/*
 * Runs the self-check against small shell scripts that stand for the updater, and compares the
 * verdict. The status is read through the real update service, so the error fields that are judged
 * come from processes that were really started.
 */
import { chmodSync } from 'node:fs'
import { expect, test } from 'vitest'
import { runProductRecoveryDiagnosis } from './product-recovery-diagnose'
import { createProductUpdateService } from './product-update'
import { writeProgram } from './updater-program.fixture'

// Two rows exit with 1 and differ in their output alone: with a code in the answer the verdict is
// state_error, without one it is binary_blocked.
test.each([
  { what: 'a healthy updater', script: `echo '{"status":"ok"}'`, verdict: 'ok' },
  { what: 'no updater', script: null, verdict: 'binary_missing' },
  { what: 'an updater that may not run', script: '', mode: 0o644, verdict: 'binary_blocked' },
  { what: 'an updater that is stopped at once', script: 'exit 1', verdict: 'binary_blocked' },
  { what: 'an updater that hangs', script: 'exec sleep 60', verdict: 'binary_blocked' },
  { what: 'an updater with a complaint', script: `echo '{"code":"state"}'; exit 1`, verdict: 'state_error' },
  { what: 'an updater without a trust file', script: '', trustFile: '', verdict: 'ok' },
])('the self-check finds $what: $verdict', async ({ script, mode = 0o755, trustFile = '/trust', verdict }) => {
  const updaterBinary = script === null ? '/missing/updater' : writeProgram(script)
  if (script !== null) chmodSync(updaterBinary, mode)
  const updater = { updaterBinary, trustFile, platform: 'linux-x64', storeRoot: '/store', shellContract: 2 }
  // The hanging script sleeps for 60 seconds, so limits of two seconds let the service give up
  // long before that.
  const limitsMs = { look: 2000, change: 2000 }
  const answer = await runProductRecoveryDiagnosis({
    packaged: false,
    updaterPath: updaterBinary,
    logPath: '/log',
    components: { updater: script !== null, trust: trustFile !== '', store: true, channel: false },
    readStatus: async () => createProductUpdateService({ ...updater, limitsMs }).status(),
  })
  expect(answer).toMatchObject({ packaged: false, updaterPath: updaterBinary, logPath: '/log', verdict })
})
