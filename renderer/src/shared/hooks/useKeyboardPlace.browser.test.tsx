/*
 * Mounts a small screen that uses the hook and works it with key presses and clicks, to see where
 * the focus ends up when the pressed button is disabled for a while, removed, disabled for good or
 * left on purpose.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { useKeyboardPlace } from './useKeyboardPlace'

function Screen() {
  useKeyboardPlace()
  const [step, setStep] = useState('first')
  const [busy, setBusy] = useState(false)
  // Never goes back to false, so the button stays disabled without being marked as busy.
  const [begun, setBegun] = useState(false)

  function scan() {
    setBusy(true)
    // Longer than the 100 ms between two looks of the hook, yet far below the 2000 ms after which
    // it gives up on a resting button.
    setTimeout(() => setBusy(false), 250)
  }

  // The key makes React replace the whole `main` at a new step, so the pressed button leaves the
  // document.
  return (
    <main key={step}>
      <h1>{step}</h1>
      <button type="button" disabled={busy} onClick={scan}>
        Scan
      </button>
      <button type="button" onClick={() => setStep('second')}>
        Next
      </button>
      <button type="button" disabled={begun} onClick={() => setBegun(true)}>
        Begin
      </button>
      <p>Beside everything</p>
    </main>
  )
}

const button = (name: string) => page.getByRole('button', { name })

test('the keyboard goes on where it was, or from the headline of what is there now', async () => {
  await render(<Screen />)
  await userEvent.keyboard('{Tab}{Enter}')
  await expect.element(button('Scan')).toBeDisabled()
  await expect.element(button('Scan')).toHaveFocus()
  await userEvent.keyboard('{Tab}{Enter}')
  await expect.element(page.getByRole('heading', { name: 'second' })).toHaveFocus()
  // The heading was focused by script, so Tab goes on from there to the first button of the new
  // screen.
  await userEvent.keyboard('{Tab}')
  await expect.element(button('Scan')).toHaveFocus()
})

test('from a button that rests while its work goes on, the keyboard goes to the headline', async () => {
  await render(<Screen />)
  await userEvent.keyboard('{Tab}{Tab}{Tab}{Enter}')
  await expect.element(button('Begin')).toBeDisabled()
  // The hook waits more than 2000 ms before it turns to the heading, hence the longer timeout.
  await expect.element(page.getByRole('heading', { name: 'first' }), { timeout: 5000 }).toHaveFocus()
})

test('a press beside everything takes the focus away for good', async () => {
  await render(<Screen />)
  await button('Next').click()
  await page.getByText('Beside everything').click()
  // Gives the hook about three looks in which it could wrongly take the focus back.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(document.activeElement).toBe(document.body)
})
