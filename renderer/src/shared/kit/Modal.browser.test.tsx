/*
 * Exercises the dialogs in a real browser: where the focus starts, stays and returns, which dialog
 * a key belongs to, and which presses are ignored as too early or repeated. Small page components
 * hold the state that opens dialogs or makes them busy, and `focused` names the element that has
 * the keyboard. Many tests run under StrictMode, which mounts effects twice in development and so
 * exposes a clean-up that does not restore what it found.
 */
import { StrictMode, useState } from 'react'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { StopButton } from '../arms/StopButton'
import { setLanguage } from '../i18n'
import { Button } from './Button'
import { ConfirmDialog } from './ConfirmDialog'
import { GuidedFlowModal } from './guidedFlow'
import { InlineEditableValue } from './InlineEditableValue'
import { pressOnceWhileEnterIsHeld, submitOnEnter } from './keyboard'
import { Modal } from './Modal'

// The tests find buttons by their English names, such as "Close" and "Cancel".
setLanguage('en')

/**
 * The label goes first, since an icon button is known by it. With nothing focused this is the text
 * of the whole body, which equals none of the expected names.
 */
const focused = () => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent

// One test sets this style itself, and a failure halfway would leave it to the next.
afterEach(() => {
  document.body.style.overflow = ''
})

/** A page with two dialogs; each can be closed while the other is open. */
function TwoDialogs() {
  // Names of the open dialogs. Hiding filters by name instead of taking the last, so the outer one
  // can go while the inner stays.
  const [open, setOpen] = useState<string[]>([])
  const show = (name: string) => setOpen((names) => [...names, name])
  const hide = (name: string) => setOpen((names) => names.filter((other) => other !== name))
  return (
    <>
      <button type="button" onClick={() => show('outer')}>
        open outer
      </button>
      {open.includes('outer') && (
        <Modal title="outer" onClose={() => {}} dismissible={false}>
          <button type="button" onClick={() => show('inner')}>
            open inner
          </button>
          <button type="button" onClick={() => hide('outer')}>
            close outer
          </button>
        </Modal>
      )}
      {open.includes('inner') && (
        <Modal title="inner" onClose={() => {}} dismissible={false}>
          <button type="button" onClick={() => hide('outer')}>
            close the one behind
          </button>
          <button type="button" onClick={() => hide('inner')}>
            close inner
          </button>
        </Modal>
      )}
      <button type="button">behind</button>
    </>
  )
}

// The first row closes from the top down. The second removes the lower dialog first, and with it
// the button that opened the upper one, so the focus has to find its way back to "open outer".
test.each([
  { order: ['close inner', 'close outer'], between: 'open inner' },
  { order: ['close the one behind', 'close inner'], between: 'close the one behind' },
])('two dialogs closed by $order give back focus and scrolling', async ({ order, between }) => {
  // A value other than the default shows that the old style is put back and not merely cleared.
  document.body.style.overflow = 'scroll'
  const screen = await render(<TwoDialogs />, { wrapper: StrictMode })
  await screen.getByText('open outer').click()
  await screen.getByText('open inner').click()
  await vi.waitFor(() => expect(focused()).toBe('close the one behind'))

  await screen.getByText(order[0]!).click()
  // One dialog is still open, whichever went first, so the page must not scroll yet.
  expect(document.body.style.overflow).toBe('hidden')
  // Closing the upper dialog returns the focus to its opener; closing the lower one must leave it
  // on the button just pressed.
  expect(focused()).toBe(between)
  await screen.getByText(order[1]!).click()
  expect(document.body.style.overflow).toBe('scroll')
  expect(focused()).toBe('open outer')
})

test('Tab stays in the last dialog, whatever stands at its edges', async () => {
  await render(
    <StrictMode>
      <button type="button">before</button>
      <Modal title="outer" onClose={() => {}}>
        <button type="button">outer</button>
      </Modal>
      <Modal title="language" onClose={() => {}} dismissible={false}>
        <div inert>
          <input aria-label="locked" data-autofocus />
        </div>
        <input type="radio" name="language" aria-label="one" />
        <input type="radio" name="language" aria-label="two" defaultChecked data-autofocus />
        <button type="button">continue</button>
        <button type="button" disabled>
          disabled
        </button>
        <details>
          <summary>details</summary>
          <button type="button">folded away</button>
        </details>
      </Modal>
      <button type="button">after</button>
    </StrictMode>,
  )
  // "locked" is marked for the first focus too, but lies in an inert part and cannot take it.
  await vi.waitFor(() => expect(focused()).toBe('two'))
  const visited: (string | null | undefined)[] = []
  // Three steps forward pass the end once; four steps back pass the start twice.
  for (const key of ['{Tab}', '{Tab}', '{Tab}', ...Array(4).fill('{Shift>}{Tab}{/Shift}')]) {
    await userEvent.keyboard(key)
    visited.push(focused())
  }
  // Going forward past the end lands on "one", the first radio in the markup, while going back
  // enters the group at the checked "two". The disabled button and the one folded away are left
  // out, so "details" is the last stop.
  expect(visited).toEqual(['continue', 'details', 'one', 'details', 'continue', 'two', 'details'])
})

test('a dialog that nobody asked for takes no key of whoever is typing', async () => {
  // Serves as both close and confirm callback, so one check covers every way the dialog could
  // answer.
  const press = vi.fn()
  const page = (asks: boolean) => (
    <StrictMode>
      <input aria-label="name" />
      {asks && <Modal title="Rebuild?" unasked onClose={press} footer={<Button variant="primary" onClick={press} />} />}
    </StrictMode>
  )
  const screen = await render(page(false))
  await userEvent.type(screen.getByLabelText('name'), 'Red')
  await screen.rerender(page(true))
  // The focus does move into the dialog, but must not rest on a button there.
  await vi.waitFor(() => expect(document.activeElement?.closest('[role="dialog"]')).toBeTruthy())
  // Both the space and the Enter would press a focused button.
  await userEvent.keyboard(' blocks{Enter}')
  expect(press).not.toHaveBeenCalled()
  await userEvent.keyboard('{Tab}')
  // The first Tab goes to the close button, so the dialog can still be used by keyboard.
  expect(focused()).toBe('Close')
  await screen.rerender(page(false))
  // Once the dialog is gone, the typist is back in the field.
  expect(focused()).toBe('name')
})

// The stop button lies outside the dialog and before it in the markup, yet belongs to the round of
// Tab. The ordinary button "behind" must not appear in it.
test('Tab also reaches what stops an arm below the dialog, in both directions', async () => {
  await render(
    <StrictMode>
      <StopButton label="stop" stopping={false} onStop={() => {}} />
      <Modal title="one" onClose={() => {}} footer={<button type="button">inside</button>} />
      <button type="button">behind</button>
    </StrictMode>,
  )
  await vi.waitFor(() => expect(focused()).toBe('Close'))
  const visited: (string | null | undefined)[] = []
  for (const key of [...Array(3).fill('{Tab}'), ...Array(3).fill('{Shift>}{Tab}{/Shift}')]) {
    await userEvent.keyboard(key)
    visited.push(focused())
  }
  // The round is Close, inside, stop; the way back takes the same three in reverse.
  expect(visited).toEqual(['inside', 'stop', 'Close', 'stop', 'inside', 'Close'])
})

/**
 * Confirming makes it busy for good, which disables Cancel and Delete and turns off dismissing.
 */
function Deletion() {
  const [busy, setBusy] = useState(false)
  return (
    <ConfirmDialog
      title="Delete?"
      confirmLabel="Delete"
      busy={busy}
      onConfirm={() => setBusy(true)}
      onClose={() => {}}
    />
  )
}

describe('a dialog', () => {
  test('starts on its close button and goes by Escape, but not while an input method composes', async () => {
    const onClose = vi.fn()
    await render(<Modal title="one" onClose={onClose} />, { wrapper: StrictMode })
    await vi.waitFor(() => expect(focused()).toBe('Close'))
    // This Escape belongs to the input method, which uses it to drop its own suggestion.
    window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', isComposing: true }))
    expect(onClose).not.toHaveBeenCalled()
    await userEvent.keyboard('{Escape}')
    expect(onClose).toHaveBeenCalledOnce()
  })

  test('stays when Escape answers the one above it, however long it is held', async () => {
    const closed = vi.fn()
    await render([
      <Modal key="below" title="below" onClose={() => closed('below')} />,
      <Modal key="above" title="above" onClose={() => closed('above')} />,
    ])
    // Three downs and one up. The callbacks only record, so both dialogs stay mounted, and the
    // repeats must neither reach the lower one nor call the upper one again.
    await userEvent.keyboard('{Escape>3/}')
    expect(closed.mock.calls).toEqual([['above']])
  })

  test('stays when Escape ends the editing of a name inside', async () => {
    const onClose = vi.fn()
    const labels = { ariaLabel: 'name', editLabel: 'edit', saveLabel: 'save', cancelLabel: 'cancel' }
    const screen = await render(
      <Modal title="one" onClose={onClose}>
        <InlineEditableValue value="cube" {...labels} onSave={() => true} />
      </Modal>,
    )
    await screen.getByLabelText('edit').click()
    // The editor handles this Escape first and prevents its default, which the dialog has to
    // respect.
    await userEvent.keyboard('{Escape}')
    await expect.element(screen.getByText('cube')).toBeVisible()
    expect(onClose).not.toHaveBeenCalled()
  })

  test.each([
    { closeOnBackdrop: false, dismissible: true, closes: 0 },
    { closeOnBackdrop: true, dismissible: false, closes: 0 },
    { closeOnBackdrop: true, dismissible: true, closes: 1 },
  ])('a click beside it: $closeOnBackdrop, $dismissible', async ({ closes, ...props }) => {
    const onClose = vi.fn()
    await render(<Modal title="one" onClose={onClose} {...props} />)
    document.querySelector<HTMLElement>('.dialog')!.click()
    // A click on the dialog itself is not one beside it, whatever the row allows.
    expect(onClose).not.toHaveBeenCalled()
    document.querySelector<HTMLElement>('.dialog-backdrop')!.click()
    // Both settings are needed: `closeOnBackdrop` does nothing for a dialog that is not
    // dismissible.
    expect(onClose).toHaveBeenCalledTimes(closes)
  })

  test('without a close callback ignores Escape, and fills its step bar', async () => {
    const screen = await render(
      <GuidedFlowModal title="guide" step={{ current: 2, total: 5, label: 'Progress' }} footer={null} />,
    )
    await userEvent.keyboard('{Escape}')
    await expect.element(screen.getByText('2 / 5')).toBeVisible()
    // Step 2 of 5 is 2 / 5 = 40%.
    expect(screen.getByRole('progressbar').element().innerHTML).toContain('40%')
    // Without a callback there is no close button either, and the footer is empty.
    expect(screen.getByRole('button').query()).toBeNull()
  })

  test('leaves the operator in his field when it can no longer be closed', async () => {
    const dialog = (dismissible: boolean) => (
      <Modal title="one" onClose={() => {}} dismissible={dismissible}>
        <button type="button">other</button>
        <input aria-label="name" />
      </Modal>
    )
    const screen = await render(dialog(true))
    await screen.getByLabelText('name').click()
    await screen.rerender(dialog(false))
    // Lets timers that the change may have started run first, so that a late move of the focus
    // would be noticed.
    await new Promise((resolve) => setTimeout(resolve))
    expect(focused()).toBe('name')
  })

  test('that gets busy keeps the keyboard inside', async () => {
    const screen = await render(<Deletion />, { wrapper: StrictMode })
    // The exact match tells the button from the title "Delete?". The click waits until the button
    // has passed its reading time.
    await screen.getByText('Delete', { exact: true }).click()
    await expect.element(screen.getByText('Cancel')).toBeDisabled()
    // The button that had the focus is disabled now, so the dialog element takes it; otherwise
    // keys would go to the page.
    await expect.element(screen.getByRole('dialog')).toHaveFocus()
  })
})

test.each([
  { question: 'deletes', stops: false, pressesTaken: 0 },
  { question: 'stops an arm', stops: true, pressesTaken: 1 },
])('a question that $question takes $pressesTaken of the presses that opened it', async ({ stops, pressesTaken }) => {
  const onConfirm = vi.fn()
  const screen = await render(
    <ConfirmDialog
      title="?"
      confirmLabel="Yes"
      confirmTone="danger"
      stops={stops}
      onConfirm={onConfirm}
      onClose={() => {}}
    />,
  )
  const yes = screen.getByText('Yes', { exact: true })
  ;(yes.element() as HTMLButtonElement).click()
  // The direct click comes well within `READING_MS`. The deliberate button is still disabled and
  // ignores it, giving 0; with `stops` it is a plain button and takes it, giving 1.
  expect(onConfirm).toHaveBeenCalledTimes(pressesTaken)
  await yes.click() // Waits until the button can be pressed.
  expect(onConfirm).toHaveBeenCalledTimes(pressesTaken + 1)
})

test('an Enter that is held down is one, in a field, on a button and in a form', async () => {
  // Has to run before the keys are pressed, since it is what makes the repeats count as one.
  pressOnceWhileEnterIsHeld()
  const pressed: string[] = []
  const screen = await render(
    <>
      <input aria-label="name" onKeyDown={(event) => submitOnEnter(event, () => pressed.push('field'))} />
      <button type="button" onClick={() => pressed.push('button')}>
        share
      </button>
      <form
        onSubmit={(event) => {
          // Keeps the browser from sending the form and loading another page.
          event.preventDefault()
          pressed.push('form')
        }}
      >
        <input aria-label="place" />
      </form>
    </>,
  )
  await screen.getByLabelText('name').click()
  // Each further "down" without an "up" is what the system repeats.
  await userEvent.keyboard('{Enter>3/}')
  expect(pressed).toEqual(['field'])
  screen.getByText('share').element().focus()
  await userEvent.keyboard('{Enter>3/}')
  // A form with a single text field is submitted by Enter even without a submit button.
  await screen.getByLabelText('place').click()
  await userEvent.keyboard('{Enter>3/}')
  expect(pressed).toEqual(['field', 'button', 'form'])
})

/**
 * The question puts the focus straight into a field that submits on Enter, so a second quick Enter
 * lands there.
 */
function Sharing({ onShare }: { onShare: () => void }) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        share
      </button>
      {open && (
        <Modal title="?" onClose={() => {}}>
          <input aria-label="name" data-autofocus onKeyDown={(event) => submitOnEnter(event, onShare)} />
        </Modal>
      )}
    </>
  )
}

test('an Enter pressed twice opens a question and does not answer it; who has typed has read it', async () => {
  const onShare = vi.fn()
  const screen = await render(<Sharing onShare={onShare} />)
  screen.getByText('share').element().focus()
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(focused()).toBe('name'))
  await userEvent.keyboard('{Enter}')
  // The second Enter reached the field right after it appeared and is dropped.
  expect(onShare).not.toHaveBeenCalled()
  // Typing shows that the question has been seen, so this Enter counts without further waiting.
  await userEvent.keyboard('cube{Enter}')
  expect(onShare).toHaveBeenCalledOnce()
})
