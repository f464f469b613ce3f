import { expect, test } from 'vitest'
import { openKit } from './open-kit.fixture'

const { browser, address } = await openKit()
const page = await browser.newPage({ reducedMotion: 'reduce' })
await page.goto(address)
await page.waitForSelector('.kit')

test.each([
  { window: 'the smallest window', width: 1120, height: 760 },
  { window: 'the smallest window at twice the size', width: 560, height: 380 },
])('$window cuts nothing off, in any language', async (size) => {
  await page.setViewportSize(size)
  expect(await page.evaluate(textsCutOff)).toEqual([])
})

/** Runs in the page: shows each dialog in each language, and measures all that is there. */
async function textsCutOff(): Promise<string[]> {
  const cut: string[] = []
  for (const language of ['简体中文', 'English', '日本語', 'Français']) {
    await press(language)
    await press('toasts')
    for (const dialog of ['delete', 'guide', 'long', 'remedy']) {
      await press(dialog)
      for (const element of document.querySelectorAll<HTMLElement>('html, body *')) {
        if (isCutOff(element)) cut.push(`${language}, ${dialog}: ${element.className || element.tagName}`)
      }
    }
  }
  return cut

  async function press(label: string) {
    const buttons = document.querySelectorAll<HTMLElement>('.kit > .kit__row > button')
    ;[...buttons].find((button) => button.textContent === label)!.click()
    // React draws within the same turn; measuring needs no frame.
    await null
  }

  // What may be cut on purpose says so with an ellipsis or a scroll bar.
  function isCutOff(element: HTMLElement) {
    if (element.clientWidth === 0 || element.scrollWidth <= element.clientWidth + 1) return false
    const { overflowX, textOverflow, clipPath } = getComputedStyle(element)
    return textOverflow !== 'ellipsis' && overflowX !== 'auto' && clipPath === 'none'
  }
}
