/*
 * Runs the hook in a real page and checks that it takes up an address changed between its first
 * rendering and its listening.
 */
import { useLayoutEffect } from 'react'
import { afterEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { useAppRouter } from './router'

// Without an event: as if it had come before anybody listened.
const changeAddress = (address: string) => window.history.replaceState(null, '', address)

afterEach(() => changeAddress('#'))

function Screen() {
  const { route } = useAppRouter()
  // A layout effect runs before the hook's passive effects, so the change falls exactly into that
  // gap.
  useLayoutEffect(() => changeAddress('#/settings'), [])
  return <p>{route}</p>
}

test('an address that changes while the first screen is being drawn is followed', async () => {
  changeAddress('#/project')
  await render(<Screen />)
  await expect.element(page.getByText('settings')).toBeVisible()
})
