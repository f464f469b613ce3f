/*
 * Builds the kit into a fresh temporary folder and serves it from there on a free local port. The
 * caller has to call `close`, as no test hook is registered here.
 */
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build, preview } from 'vite'

/** Builds the kit's pages and serves them, until they are closed. */
export async function serveKit() {
  const configFile = fileURLToPath(new URL('vite.config.ts', import.meta.url))
  const outDir = mkdtempSync(join(tmpdir(), 'interface-kit-'))
  await build({ configFile, build: { outDir, minify: false }, logLevel: 'error' })
  const server = await preview({ configFile, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } })
  return {
    address: server.resolvedUrls!.local[0]!,
    // The server goes first, since it serves out of the folder that is then removed.
    async close() {
      await server.close()
      await rm(outDir, { recursive: true, force: true })
    },
  }
}
