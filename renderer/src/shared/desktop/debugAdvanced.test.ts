/*
 * Follows the switch through its window controller, with a bare `EventTarget` as the window.
 */
import { afterAll, expect, test, vi } from 'vitest'

afterAll(() => {
  vi.unstubAllGlobals()
})

test('the advanced switch is off at first and tells each change once', async () => {
  const page = new EventTarget() as EventTarget & Pick<Window, 'webuiDebug'>
  vi.stubGlobal('window', page)
  // Loaded only now because the module installs its controller on `window` as it is evaluated; a
  // static import would run before the stub.
  const { DEBUG_ADVANCED_CHANGED_EVENT, advancedSettingsVisible } = await import('./debugAdvanced')
  const changes: unknown[] = []
  page.addEventListener(DEBUG_ADVANCED_CHANGED_EVENT, (event) => {
    changes.push((event as CustomEvent).detail, advancedSettingsVisible())
  })
  const controller = page.webuiDebug!
  expect(controller.hideAdvancedSettings()).toBe(false)
  expect(controller.showAdvancedSettings()).toBe(true)
  expect(controller.enableAdvancedSettings()).toBe(true)
  expect(controller.advancedSettingsVisible()).toBe(true)
  expect(controller.disableAdvancedSettings()).toBe(false)
  // Four setter calls give two events: the first hide and the second show change nothing.
  expect(changes).toEqual([{ enabled: true }, true, { enabled: false }, false])
})
