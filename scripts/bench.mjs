/*
 * Prepares and builds everything, then runs the TypeScript benchmark through Vite's module runner.
 */
import { join } from 'node:path'
import { build } from './build.mjs'
import { root, setUp } from './setup.mjs'

await setUp()
await build()
const { runnerImport } = await import('vite')
const { module } = await runnerImport(join(root, 'tests/bench.ts'))
await module.bench()
process.exit(0)
