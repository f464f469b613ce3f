/*
 * Shows both region hooks in one component and holds the region service's reply back until the
 * first text has been seen. That makes the waiting state observable before the currency changes.
 */
import { StrictMode } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { useRegionCurrency, useRegionCurrencyReady } from './useRegionCurrency'

// Read when the page's code loads.
vi.hoisted(() => vi.stubEnv('VITE_REGION_SERVICE_URL', 'https://region.example'))

function Price() {
  return `${useRegionCurrency()} ${useRegionCurrencyReady() ? 'ready' : 'waiting'}`
}

test('a screen changes to the currency of the region once it is known', async () => {
  // Only a placeholder for the type; the promise below puts its resolver here at once.
  let answer = (_reply: Response) => {}
  const reply = new Promise<Response>((resolve) => {
    answer = resolve
  })
  const ask = vi.spyOn(window, 'fetch').mockReturnValue(reply)
  const screen = await render(
    <StrictMode>
      <Price />
    </StrictMode>,
  )
  await expect.element(screen.getByText('USD waiting')).toBeVisible()
  answer(Response.json({ country: 'CN' }))
  await expect.element(screen.getByText('CNY ready')).toBeVisible()
  // Two hooks, with effects that StrictMode runs twice in development, still share one request.
  expect(ask).toHaveBeenCalledOnce()
})
