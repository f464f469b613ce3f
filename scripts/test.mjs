import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { root, setUp } from './setup.mjs'

setUp({ forTests: true })

let failed = false

/** Runs one step and shows its output in one piece, so that steps side by side stay readable. */
function step(name, script, ...args) {
  const started = Date.now()
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [join(root, script), ...args], {
      cwd: root,
      env: { ...process.env, FORCE_COLOR: process.stdout.isTTY ? '1' : '0' },
    })
    let output = ''
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => (output += text))
    child.on('close', (code) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(1)
      console.log(`${code === 0 ? '✓' : '✗'} ${name} (${seconds} s)`)
      if (code !== 0 || name.startsWith('tests')) console.log(output)
      if (code !== 0) failed = true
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
await step('tests: rules, services and pieces of the page', vitest, 'run', '--project', 'unit', '--project', 'browser')
if (built) await step('tests: the application in its window', vitest, 'run', '--project', 'application')

process.exit(failed ? 1 : 0)
