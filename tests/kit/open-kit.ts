/*
 * Builds the kit into a temporary folder, serves it with Vite's preview and launches Chromium
 * meanwhile, then hands the browser and the address to a test file. The folder and the browser get
 * their clean-up hooks before the build is awaited, so a failed build leaves neither behind.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright'
import { build, preview } from 'vite'
import { afterAll } from 'vitest'
import { findBrowser } from '../../scripts/find-browser.mjs'

/** Builds the kit's pages and opens a browser for them, until the test file is done. */
export async function openKit() {
  const configFile = fileURLToPath(new URL('vite.config.ts', import.meta.url))
  const outDir = mkdtempSync(join(tmpdir(), 'interface-kit-'))
  afterAll(() => rmSync(outDir, { recursive: true, force: true }))
  const launching = chromium.launch({ executablePath: findBrowser() ?? undefined })
  afterAll(async () => (await launching).close())

  await build({ configFile, build: { outDir, minify: false }, logLevel: 'error' })
  // Port 0 lets the system pick a free port, so the address has to be read from the server.
  const server = await preview({ configFile, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } })
  afterAll(() => server.close())
  return { browser: await launching, address: server.resolvedUrls!.local[0]! }
}
