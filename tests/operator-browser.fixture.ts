import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { findBrowser } from '../scripts/find-browser.mjs'

/** Notes what the shell hands to the operator's browser, in place of opening it. */
export function catchOpenedAddresses(folder: string) {
  const list = join(folder, 'opened')
  mkdirSync(join(folder, 'bin'))
  writeFileSync(list, '')
  writeFileSync(join(folder, 'bin', 'xdg-open'), `#!/bin/sh\necho "$1" >> '${list}'\n`, { mode: 0o755 })
  return {
    path: `${join(folder, 'bin')}:${process.env.PATH}`,
    opened: () => readFileSync(list, 'utf8').split('\n').slice(0, -1),
  }
}

/** Does there what the operator would do: presses a button and waits for what the page then says. */
export async function pressInBrowser(address: string, button: string, heading: string) {
  const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined, args: ['--no-sandbox'] })
  try {
    const page = await browser.newPage({ ignoreHTTPSErrors: true })
    await page.goto(address)
    await page.getByRole('button', { name: button }).click()
    await page.getByRole('heading', { name: heading }).waitFor()
  } finally {
    await browser.close()
  }
}
