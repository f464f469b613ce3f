/*
 * Types into a small form, takes it down and mounts it anew, to see which text the field then
 * holds.
 */
import { StrictMode } from 'react'
import { afterEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { forgetTyped, useTyped } from './useTyped'

function Form() {
  // "cube" is used only when nothing is stored under "form".
  const [name, setName] = useTyped('form', () => 'cube')
  return <input value={name} onChange={({ currentTarget }) => setName(currentTarget.value)} />
}

const open = () =>
  render(
    <StrictMode>
      <Form />
    </StrictMode>,
  )

// The stored values belong to the module and would otherwise reach the next test.
afterEach(() => {
  window.location.hash = ''
  forgetTyped()
})

test('what was typed outlives its screen, but not the operator’s leaving', async () => {
  window.location.hash = '#/form'
  const first = await open()
  await userEvent.fill(first.getByRole('textbox'), 'cone')
  await first.unmount()

  // The state of the first form is gone, so "cone" can only come from the module's store.
  const again = await open()
  await expect.element(again.getByRole('textbox')).toHaveValue('cone')
  window.location.hash = '#/elsewhere'
  await again.unmount()

  window.location.hash = '#/form'
  const later = await open()
  await expect.element(later.getByRole('textbox')).toHaveValue('cube')
})
