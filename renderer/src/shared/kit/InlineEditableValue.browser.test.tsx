/*
 * Runs the inline editor in a real browser, where focus, selection and disabled inputs behave as
 * they do for an operator. `renderEditor` opens the editor, each test types into it, and the
 * mocked `onSave` plays the owner who accepts, refuses or delays.
 */
import { StrictMode } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { InlineEditableValue, type InlineEditSaveResult } from './InlineEditableValue'

/**
 * Starts with the editor open and "cube" selected, so the first typed key replaces the old text.
 * `show` passes a new value, as an owner would after reading it again.
 */
async function renderEditor(save: (text: string) => InlineEditSaveResult | Promise<InlineEditSaveResult>) {
  const onSave = vi.fn(save)
  const editor = (value: string) => (
    <StrictMode>
      <InlineEditableValue
        value={value}
        ariaLabel="name"
        editLabel="edit"
        saveLabel="save"
        cancelLabel="cancel"
        onSave={onSave}
      />
    </StrictMode>
  )
  const screen = await render(editor('cube'))
  await screen.getByLabelText('edit').click()
  return { screen, onSave, input: screen.getByRole('textbox'), show: (value: string) => screen.rerender(editor(value)) }
}

test('a saved name stays until the owner has it, and then follows the owner', async () => {
  const { screen, onSave, show } = await renderEditor(() => true)
  await userEvent.keyboard('  red cube {Enter}')
  expect(onSave).toHaveBeenCalledExactlyOnceWith('red cube')
  await expect.element(screen.getByText('red cube')).toBeVisible()
  // The focus returns to the edit button in a timeout, hence the waiting.
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByLabelText('edit').element()))
  // This value is not the saved one, so the saved text still covers it. Only an equal value ends
  // that, and "blue cube" then shows.
  await show('cube, renamed elsewhere')
  await expect.element(screen.getByText('red cube')).toBeVisible()
  await show('red cube')
  await show('blue cube')
  await expect.element(screen.getByText('blue cube')).toBeVisible()
})

test('a refused name keeps the editor open, shows why, and is selected to be typed over', async () => {
  const { screen, input } = await renderEditor(async () => ({ ok: false, fieldError: 'taken' }))
  await userEvent.keyboard('cone{Enter}')
  await expect.element(screen.getByRole('alert')).toHaveTextContent('taken')
  await expect.element(input).toHaveAccessibleDescription('taken')
  // Replaces the selected "cone" instead of adding to it, and the first change clears the error.
  await userEvent.keyboard('cylinder')
  await expect.element(input).toHaveValue('cylinder')
  expect(screen.getByRole('alert').query()).toBeNull()
})

test('while saving, nothing cancels or saves again; a blank name is for the owner to judge', async () => {
  // Holds the save open until the test calls it with an answer.
  let finish = (_result: boolean) => {}
  const { screen, onSave, input } = await renderEditor(
    () =>
      new Promise<boolean>((resolve) => {
        finish = resolve
      }),
  )
  await userEvent.keyboard(' ')
  await expect.element(screen.getByLabelText('save')).toBeDisabled()
  // The button refuses a blank text but Enter does not: the first one saves the trimmed "", and
  // the other keys meet a save under way.
  await userEvent.keyboard('{Enter}{Enter}{Escape}')
  expect(onSave).toHaveBeenCalledExactlyOnceWith('')
  await expect.element(input).toBeDisabled()
  finish(false)
  await expect.element(input).toBeEnabled()
  // A refusal leaves the draft as typed, not trimmed.
  await expect.element(input).toHaveValue(' ')
  await expect.element(input).toHaveFocus()
})

test('keys of an input method are its own', async () => {
  const { onSave, input } = await renderEditor(() => true)
  for (const key of ['Enter', 'Escape']) {
    // It has to bubble, because React listens at the root and not on the input.
    input.element().dispatchEvent(new KeyboardEvent('keydown', { key, isComposing: true, bubbles: true }))
  }
  expect(onSave).not.toHaveBeenCalled()
  await expect.element(input).toBeVisible()
})
