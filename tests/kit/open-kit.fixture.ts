import { chromium } from 'playwright'
import { afterAll } from 'vitest'
import { findBrowser } from '../../scripts/find-browser.mjs'
import { serveKit } from './serve-kit'

/** Opens a browser for the kit's pages, until the test file is done. */
export async function openKit() {
  const launching = chromium.launch({ executablePath: findBrowser() ?? undefined })
  afterAll(async () => (await launching).close())
  const kit = await serveKit()
  afterAll(kit.close)
  return { browser: await launching, address: kit.address }
}
