import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { type Browser, chromium } from 'playwright'
import { build, type PreviewServer, preview } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../../scripts/find-browser.mjs'

const configFile = fileURLToPath(new URL('vite.config.ts', import.meta.url))
const outDir = mkdtempSync(join(tmpdir(), 'interface-kit-'))
let server: PreviewServer
let browser: Browser

beforeAll(async () => {
  await build({ configFile, build: { outDir }, logLevel: 'error' })
  server = await preview({ configFile, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } })
  browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
})

afterAll(async () => {
  await browser?.close()
  await server?.close()
  rmSync(outDir, { recursive: true, force: true })
})

// The page itself stands behind each of them.
const views = ['dialog=delete', 'dialog=guide', 'dialog=remedy', 'dialog=long&toasts']

test.each(['zh', 'en', 'ja', 'fr'])('the smallest window cuts nothing off in "%s"', async (language) => {
  const page = await browser.newPage({ viewport: { width: 1120, height: 760 } })
  const cut: string[] = []
  for (const view of views) {
    await page.goto(`${server.resolvedUrls!.local[0]}?language=${language}&${view}`)
    await page.waitForSelector('.kit')
    cut.push(...(await page.evaluate(textsCutOff)).map((text) => `${view}: ${text}`))
  }
  await page.close()
  expect(cut).toEqual([])
})

/** Runs in the page. What may be cut on purpose says so with an ellipsis or a scroll bar. */
function textsCutOff(): string[] {
  return [...document.querySelectorAll<HTMLElement>('html, body *')]
    .filter((element) => {
      const { overflowX, textOverflow, clipPath } = getComputedStyle(element)
      const onPurpose = textOverflow === 'ellipsis' || overflowX === 'auto' || clipPath !== 'none'
      const inline = element.clientWidth === 0
      return !onPurpose && !inline && element.scrollWidth > element.clientWidth + 1
    })
    .map((element) => `${element.className || element.tagName}: ${element.textContent?.slice(0, 60)}`)
}
