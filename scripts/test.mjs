import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { root, setUp } from './setup.mjs'

await setUp({ forTests: true })

const failed = []

/** Runs one step and shows its output in one piece, so that steps side by side stay readable. */
function step(name, script, ...args) {
  const started = performance.now()
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [join(root, script), ...args], {
      cwd: root,
      // Some tools take any FORCE_COLOR, even "0", for a yes.
      env: { ...process.env, ...(process.stdout.isTTY ? { FORCE_COLOR: '1' } : { NO_COLOR: '1' }) },
    })
    let output = ''
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => (output += text))
    child.on('close', (code) => {
      const seconds = ((performance.now() - started) / 1000).toFixed(1)
      console.log(`${code === 0 ? '✓' : '✗'} ${name} (${seconds} s)`)
      if (code !== 0) {
        console.log(output)
        failed.push(name)
      }
      resolve(code === 0)
    })
  })
}

const vitest = 'node_modules/vitest/vitest.mjs'
const typescript = 'node_modules/typescript/bin/tsc'

const [built] = await Promise.all([
  step('build', 'scripts/build.mjs'),
  step('format, lint and import directions', 'node_modules/@biomejs/biome/bin/biome', 'ci', '--error-on-warnings', '.'),
  step('types of the page', typescript, '-p', '.'),
  step('types of shell and simulator', typescript, '-p', 'tsconfig.node.json'),
])
const tests = (name, ...args) =>
  step(`tests: ${name}`, vitest, 'run', '--reporter=minimal', '--silent=passed-only', ...args)

// One after another: side by side they only take the processor from each other, and time limits run out.
// The page's rules are pure, so their files can share a process, which saves most of their time.
await tests('rules of the page', '--project', 'unit', '--no-isolate', 'renderer/', 'contract/')
await tests('pieces of the page in a browser', '--project', 'browser')
if (process.platform === 'linux') {
  await tests('shell, simulator and scripts', '--project', 'unit', 'shell/', 'simulator/', 'scripts/')
  if (built) await tests('the application in its window', '--project', 'application')
} else {
  console.log(
    'Left out: the tests of shell, simulator and the whole application. They need /proc, Xvfb and shell scripts, which only Linux has.',
  )
}

if (failed.length > 0) console.log(`\nFailed: ${failed.join('; ')}`)
process.exit(failed.length > 0 ? 1 : 0)
