/*
 * Bundles the page's API module into one script in memory, puts it into the page as a global when
 * it is missing there, and calls its functions by name.
 */
import { join } from 'node:path'
import type { Page } from 'playwright'
import { build } from 'vite'
import type { api } from '../renderer/src/shared/api'

let script: Promise<string> | null = null

async function bundle() {
  const result = await build({
    configFile: false,
    logLevel: 'error',
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      write: false,
      minify: false,
      lib: {
        entry: join(import.meta.dirname, '../renderer/src/shared/api/index.ts'),
        formats: ['iife'],
        name: 'pageApi',
      },
    },
  })
  const [output] = Array.isArray(result) ? result : [result]
  return 'output' in output! ? output.output[0].code : ''
}

/** Calls the page's own backend client inside the window's page. */
export async function callApi<Name extends keyof typeof api>(page: Page, name: Name, ...args: unknown[]) {
  // The promise is kept, so later calls share one build.
  script ??= bundle()
  // A reload takes the global away, so each call looks for it first.
  if (!(await page.evaluate('typeof pageApi !== "undefined"')))
    await page.evaluate(`${await script}; globalThis.pageApi = pageApi`)
  // The arguments travel as JSON, which cannot carry functions or abort signals.
  return page.evaluate(`pageApi.api[${JSON.stringify(name)}](...${JSON.stringify(args)})`)
}
