/*
 * Runs the updater bridge against real shell scripts that stand in for the updater, so the process
 * handling is tested together with the reading of its output. First come finding the program and
 * checking the pending record, then whole runs whose exit code, stdout and stderr are turned into
 * an outcome. The scripts need /bin/sh and are deleted when their test finishes.
 */
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { resolveUpdaterBinary, runUpdaterApply, validatePendingForUpdaterApply } from './updater-bridge'
import { writeProgram } from './updater-program.fixture'

const SHA256 = 'a'.repeat(64)

test('the updater program is found where the environment or the installation has it', () => {
  const program = writeProgram('')
  // The made-up HOME keeps an updater that is really installed on the machine from being found
  // through the default path.
  const find = (env: NodeJS.ProcessEnv, platform = 'linux') =>
    resolveUpdaterBinary({ HOME: '/nobody', ...env }, platform)
  expect(find({ WEBUI_UPDATER_BIN: ` ${program} ` }, 'win32')).toBe(program)
  // The switch is read before the override, so even an existing program is ignored; the spaces
  // around 0 are trimmed.
  expect(find({ WEBUI_UPDATER_BIN: program, WEBUI_SHELL_UPDATE_VIA_UPDATER: ' 0 ' })).toBeNull()
  expect(find({ WEBUI_UPDATER_BIN: join(dirname(program), 'missing') })).toBeNull()
  expect(find({})).toBeNull()
})

test.each([
  { pending: { sha256: ` ${SHA256.toUpperCase()}`, version: '2' }, missing: undefined },
  { pending: { sha256: SHA256.slice(1), version: '2' }, missing: ['sha256'] },
  { pending: { version: ' ' }, missing: ['sha256', 'version'] },
])('an archive with $pending lacks $missing', ({ pending, missing }) => {
  // A digest of 63 digits counts as missing just like an absent one, while upper case and a
  // leading space are normalised away.
  const trust = validatePendingForUpdaterApply(pending, 'linux')
  expect(trust).toMatchObject(
    missing ? { ok: false, detail: { code: 1013, context: { missing } } } : { ok: true, sha256: SHA256, version: '2' },
  )
})

// Success needs exit code 0 as well as an ok status: the script that prints ok and then kills
// itself still fails.
test.each([
  { script: `echo '{"status":"ok"}'`, outcome: { ok: true } },
  {
    script: `echo '{"status":"ok","rolled_back":true,"code":"unhealthy","message":"No window"}'`,
    outcome: {
      ok: false,
      detail: { code: 1048, debug_message: 'unhealthy: No window', context: { rolled_back: true } },
    },
  },
  {
    script: 'echo " broken " >&2; exit 3',
    outcome: {
      ok: false,
      detail: { code: 1013, debug_message: 'updater exited 3: broken', context: { reason: 'updater_failed' } },
    },
  },
  { script: `echo '{"status":"ok"}'; kill -9 $$`, outcome: { ok: false, detail: { context: { exit_code: 1 } } } },
  { script: 'sleep 60', outcome: { ok: false, detail: { context: { reason: 'updater_failed' } } } },
  { script: null, outcome: { ok: false, detail: { context: { exit_code: 127 } } } },
])('an updater that does "$script" gives $outcome', async ({ script, outcome }) => {
  const logged: string[] = []
  const updaterPath = script === null ? '/missing/updater' : writeProgram(script)
  const archive = { artifactPath: '/new.tar', version: '2', offlineSha256: SHA256, expectFiles: ['vantorel-robotics'] }
  // The limit of 500 ms is what ends the script that sleeps for 60 seconds.
  const result = await runUpdaterApply({ updaterPath, ...archive, log: (line) => logged.push(line), limitMs: 500 })
  expect(result).toMatchObject(outcome)
  expect(logged[0]).toBe(
    `updater-bridge: ${updaterPath} apply --artifact /new.tar --version 2 --offline-sha256 ${SHA256} --expect-file vantorel-robotics`,
  )
})
