import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import {
  bridgeWindowsInstallerRelaunch,
  buildLinuxDebUpgradeScript,
  buildMacDmgUpgradeScript,
  buildWindowsInnoInstallArgs,
  classifyLinuxDebApplyExit,
  launchWindowsAppThroughExplorer,
} from './platform-installers'

test('the Windows installer runs by itself, and the new version is started by Explorer', async () => {
  expect(buildWindowsInnoInstallArgs().join(' ')).toBe(
    '/CLOSEAPPLICATIONS /LOG=VantorelRobotics-upgrade.log /FORCECLOSEAPPLICATIONS /SP /NOCANCEL /SILENT /VERYSILENT /SUPPRESSMSGBOXES /RESTARTAFTERUPDATE',
  )
  // Collects the program and its arguments instead of starting them, which shows that Explorer is
  // the program and the application its argument.
  const started: unknown[] = []
  await launchWindowsAppThroughExplorer(
    'D:\\App\\app.exe',
    'C:\\Windows',
    async (...command) => void started.push(command),
  )
  expect(started).toEqual([['C:\\Windows\\explorer.exe', ['D:\\App\\app.exe']]])
})

// With 2 lives, two looks find the installer running and each is followed by a wait; the third
// look ends the loop. With 1000, all 100 attempts are used, but the last is not followed by a
// wait, which makes 99.
test.each([
  { what: 'an installer that ends', lives: 2, waits: 2, relaunched: [] },
  { what: 'an installer that stays', lives: 1000, waits: 99, relaunched: [] },
  { what: 'no Explorer', lives: 0, waits: 0, explorer: false, relaunched: [['--flag']] },
  {
    what: 'an ordinary start',
    lives: 0,
    waits: 0,
    argv: ['node', 'main.js', '--flag'],
    relaunched: [],
    handled: false,
  },
])(
  'the start after an installer, with $what',
  async ({ lives, waits, explorer = true, argv, relaunched, handled = true }) => {
    const calls = { waits: 0, relaunched: [] as unknown[], quit: 0 }
    let looks = 0
    const answer = await bridgeWindowsInstallerRelaunch({
      platform: 'win32',
      argv: argv ?? ['node', 'main.js', '--post-inno-relaunch', '--flag'],
      // Counts the looks, not time: the installer is there for the first `lives` calls and gone
      // afterwards.
      isRunning: () => looks++ < lives,
      async wait() {
        calls.waits += 1
      },
      launchThroughExplorer: async () => (explorer ? {} : Promise.reject(new Error('no Explorer'))),
      // Called only when Explorer fails. The expected `['--flag']` shows that the first two words
      // and the marker flag are dropped; passing the marker on would make the next start wait
      // again.
      relaunch: (args) => calls.relaunched.push(args),
      quit() {
        calls.quit += 1
      },
      log: () => {},
    })
    expect(answer).toBe(handled)
    // A handled start quits exactly once, even when Explorer failed and the application was
    // relaunched directly.
    expect(calls).toEqual({ waits, relaunched, quit: handled ? 1 : 0 })
  },
)

// Exit code 0 is a success even if the text says 'cancelled'. For other codes the wording is
// looked at before 127 is, so 127 with 'Not Authorized' is a refusal by the operator, and 127
// without text is a missing program.
test.each([
  { code: 0, text: 'cancelled', reason: undefined },
  { code: 126, text: '', reason: 'pkexec_cancelled', error: 1008 },
  { code: 127, text: 'Not Authorized', reason: 'pkexec_cancelled', error: 1008 },
  { code: 127, text: '', reason: 'pkexec_missing', error: 1013 },
  { code: 1, text: ' Request dismissed\n', reason: 'pkexec_cancelled', error: 1008 },
  { code: 2, text: 'broken', reason: 'dpkg_failed', error: 1013 },
])('a package installation that ends with $code "$text": $reason', ({ code, text, reason, error }) => {
  const record = classifyLinuxDebApplyExit(code, text)
  expect(record?.context.reason).toBe(reason)
  expect(record?.code).toBe(error)
  // The text is appended trimmed, so ' Request dismissed\n' has to end the message as `(exit 1):
  // Request dismissed`.
  if (text && record) expect(record.debug_message).toMatch(new RegExp(`exit ${code}\\): ${text.trim()}$`))
})

const scriptFolder = () => {
  // The apostrophe and the spaces in the folder's name would break a script that used its paths
  // unquoted.
  const folder = mkdtempSync(join(tmpdir(), "it's an update-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}

test.runIf(process.platform === 'linux')('only the package that was verified is installed', () => {
  const folder = scriptFolder()
  const [deb, tools] = [join(folder, 'new.deb'), join(folder, 'tools')]
  mkdirSync(tools)
  // Prints its first argument and the content of the file it is given, so the output reveals what
  // would have been installed.
  writeFileSync(join(tools, 'dpkg'), '#!/bin/sh\necho "$1 $(cat "$2")"', { mode: 0o755 })
  // `content` is what counts as verified, and only its digest reaches the script. The file on disk
  // is written separately, so the two can differ.
  const run = (content: string) => {
    const sha256 = createHash('sha256').update(content).digest('hex')
    const env = { PATH: `${tools}:${process.env.PATH}` }
    // After `-c` and the script, the next word becomes `$0`; hence 'upgrade' is there to make the
    // package `$1` and the digest `$2`.
    const words = ['-c', buildLinuxDebUpgradeScript(), 'upgrade', deb, sha256]
    const { status, stdout } = spawnSync('/bin/sh', words, { env, encoding: 'utf8' })
    return { status, last: stdout.trim().split('\n').slice(-2) }
  }
  expect(run('')).toMatchObject({ status: 1, last: [expect.any(String), `[linux-deb-upgrade] deb missing: ${deb}`] })
  writeFileSync(deb, 'exchanged')
  expect(run('the package')).toMatchObject({
    status: 1,
    last: [expect.any(String), expect.stringContaining('not the one that was verified')],
  })
  writeFileSync(deb, 'the package')
  // The line before the last comes from the fake `dpkg`: it was called with `-i` and a file
  // holding the verified content.
  expect(run('the package')).toEqual({ status: 0, last: ['-i the package', '[linux-deb-upgrade] done'] })
})

test('the disk image script is one that bash understands, whatever the paths hold', () => {
  const script = buildMacDmgUpgradeScript("/it's/new.dmg", '/Applications/Vantorel Robotics.app', '/log')
  // With `-n` bash reads the script for syntax errors and runs none of it, so no image is mounted.
  expect(spawnSync('bash', ['-n', '-c', script], { encoding: 'utf8' }).stderr).toBe('')
  // A single quote cannot be escaped inside single quotes, so the word is closed, an escaped quote
  // added and the word opened again: `/it's` becomes `'/it'\''s'`.
  expect(script).toContain(`dmg='/it'\\''s/new.dmg'`)
})
