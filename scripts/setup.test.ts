/*
 * Runs the real set-up in a child process and checks that each hopeless situation ends with status
 * 1 and one sentence on stderr. The helper builds a temporary search path out of small shell
 * scripts, so the programs of the computer stay invisible. Code placed before the import can fake
 * the Node.js version or the platform.
 */
import { spawnSync } from 'node:child_process'
import { chmodSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'

const SETUP = pathToFileURL(join(import.meta.dirname, 'setup.mjs')).href

interface Given {
  environment?: Record<string, string>
  programs?: Record<string, string>
  before?: string
}

/** Runs the set-up as a command would, on a search path that holds only these programs, each a shell script. */
function setUp({ environment = {}, programs = {}, before = '' }: Given = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'setup-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const path = join(folder, 'bin')
  mkdirSync(path)
  symlinkSync('/bin/sh', join(path, 'sh'))
  for (const [name, script] of Object.entries(programs)) {
    writeFileSync(join(path, name), `#!/bin/sh\n${script}\n`)
    chmodSync(join(path, name), 0o755)
  }
  // The import is dynamic because static ones are loaded before any other code runs, and the faked
  // properties must be in place by then.
  const program = `${before}; const { setUp } = await import('${SETUP}'); await setUp({ forTests: true })`
  // Node.js is named by its full path, as PATH does not hold it. The given env replaces the
  // inherited one, so a WEBUI_BROWSER of the developer has no influence.
  const { status, stderr } = spawnSync(process.execPath, ['--input-type=module', '-e', program], {
    env: { PATH: path, ...environment },
    encoding: 'utf8',
  })
  return { status, sentence: stderr.trim() }
}

test('an old Node.js is refused before anything is installed', () => {
  // The whole versions object is replaced by a copy with another node entry; 20.18.3 lies just
  // below the limit of 20.19.
  const before = `Object.defineProperty(process, 'versions', { value: { ...process.versions, node: '20.18.3' } })`
  expect(setUp({ before })).toEqual({ status: 1, sentence: 'Node.js 20.19 or later is needed; this is 20.18.3.' })
})

test.runIf(process.platform === 'linux').each([
  {
    what: 'a browser that is named wrongly',
    given: { environment: { WEBUI_BROWSER: '/nowhere/browser' } },
    sentence: /^WEBUI_BROWSER names "\/nowhere\/browser", which is not a program that can be run\.$/,
  },
  {
    what: 'a folder named as the browser',
    given: { environment: { WEBUI_BROWSER: tmpdir() } },
    sentence: /^WEBUI_BROWSER names ".+", which is not a program that can be run\.$/,
  },
  {
    what: 'a browser that is named wrongly on another system',
    given: {
      environment: { WEBUI_BROWSER: '/nowhere/browser' },
      before: `Object.defineProperty(process, 'platform', { value: 'darwin' })`,
    },
    sentence: /^WEBUI_BROWSER names "\/nowhere\/browser", which is not a program that can be run\.$/,
  },
  {
    what: 'missing programs that nobody may install',
    given: {},
    sentence: /^Missing: .*a virtual display.*\. Install with "sudo apt-get install .*xvfb.*" or .*\.$/,
  },
  {
    what: 'an installation that fails',
    given: { programs: { 'apt-get': 'exit 100', sudo: 'exit 0' } },
    sentence: /^Missing: .*a virtual display.*\.$/,
  },
])('$what: one sentence, and the command fails', ({ given, sentence }) => {
  // Comparing the whole of stderr also catches extra output, such as a stack trace. In the failing
  // installation either apt-get exits with 100 or the fake sudo succeeds without installing
  // anything; both must end in the same sentence.
  expect(setUp(given)).toEqual({ status: 1, sentence: expect.stringMatching(sentence) })
})
