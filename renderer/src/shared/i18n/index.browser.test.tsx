/*
 * Renders one label, switches the language and expects the text and the document's `lang` to
 * follow.
 */
import { StrictMode } from 'react'
import { beforeEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLanguage, useT } from '.'

beforeEach(() => setLanguage('zh'))

function CloseLabel() {
  return useT()('common.close')
}

test('a screen and the document follow the language', async () => {
  const screen = await render(<CloseLabel />, { wrapper: StrictMode })
  await expect.element(screen.getByText('关闭')).toBeVisible()
  // Called outside React and without a rerender, so `useT` itself must bring about the new
  // rendering.
  setLanguage('en')
  await expect.element(screen.getByText('Close')).toBeVisible()
  expect(document.documentElement.lang).toBe('en')
})
