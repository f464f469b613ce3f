import { mkdtempSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { startBrowser, WindowClosed } from './browser-process'
import boxPage from './message-box.html?raw'
import type { MessageBoxOptions } from './port'

const WIDTH = 520

/**
 * Shows the box in a small browser of its own, so that it also appears before, beside or instead of the main window.
 * Closing it counts as its cancel button; so does `signal`, when the question has settled itself.
 */
export async function showMessageBox(options: MessageBoxOptions, language: string, signal?: AbortSignal) {
  const profile = mkdtempSync(join(tmpdir(), 'vantorel-box-'))
  const firstPage = join(profile, 'message-box.html')
  writeFileSync(firstPage, boxPage)
  try {
    const { browser, page, pageId, exited, end } = await startBrowser({ profile, firstPage, width: WIDTH, height: 240 })
    browser.on('Target.targetDestroyed', ({ targetId }) => {
      if (targetId === pageId) void end()
    })
    signal?.addEventListener('abort', end)
    if (signal?.aborted) void end()

    const evaluate = async (expression: string) => {
      const { result } = await page.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
      return result.value
    }
    const place = async () => {
      const bounds = await evaluate('fittingBounds()')
      const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId: pageId })
      await browser.send('Browser.setWindowBounds', { windowId, bounds })
    }
    const askInPage = async (): Promise<number> => {
      while ((await evaluate('typeof ask')) !== 'function') await delay(20)
      const pressed = evaluate(`ask(${JSON.stringify({ ...options, language })})`)
      await place()
      return pressed
    }
    const dismissed = exited.then(() => options.cancelId)
    const choice = await Promise.race([askInPage().catch(() => dismissed), dismissed])
    await end()
    return choice
  } catch (error) {
    if (error instanceof WindowClosed) return options.cancelId
    throw error
  } finally {
    // A folder that cannot be removed yet must not cost the operator's answer.
    await rm(profile, { recursive: true, force: true, maxRetries: 5 }).catch(() => {})
  }
}
