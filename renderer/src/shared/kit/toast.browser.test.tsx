/*
 * Drives the toast store through a rendered ToastPortal in a real browser and checks what a reader
 * of the page gets: roles, names, details, copying and layout. The toasts live in module state
 * that outlives a render, so the setup empties them before each test and fixes the language on
 * which the expected words depend. The stylesheets are loaded because some tests measure real
 * boxes.
 */
import '../../styles/tokens.css'
import '../../styles/components.css'
import { StrictMode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLanguage } from '../i18n'
import { detailJson, ToastPortal } from './ToastPortal'
import { dismissToast, pushNoticeToast, pushToast, useActionToastFeedback } from './toast'

const notice = { code: 1046, message: 'refused', debugMessage: 'stack', errorName: 'system.backend.response_invalid' }

beforeEach(() => {
  setLanguage('en')
  dismissToast()
})

test('an error toast tells its code and carries the details, to be copied', async () => {
  const screen = await render(<ToastPortal />, { wrapper: StrictMode })
  // The first write is refused and later ones succeed, so one button is seen both failing and
  // working.
  const write = vi
    .spyOn(navigator.clipboard, 'writeText')
    .mockRejectedValueOnce(new Error('denied'))
    .mockResolvedValue()
  pushNoticeToast({ ...notice, retryable: false, context: { port: 7 } })
  const toast = screen.getByRole('alert')
  await expect.element(toast).toHaveTextContent(/^Error1046/)
  await screen.getByText('View details').click()
  await expect.element(toast).toHaveTextContent('RetryableNo')
  // Label texts match by substring, so "Cop" finds the button both as "Copy" and as "Copied".
  const copy = screen.getByLabelText('Context: Cop')
  await copy.click()
  await expect.element(copy).toHaveAccessibleName('Context: Copy')
  await copy.click()
  await expect.element(copy).toHaveAccessibleName('Context: Copied')
  expect(write).toHaveBeenLastCalledWith('{\n  "port": 7\n}')
  await screen.getByLabelText('Close').click()
  expect(screen.getByRole('alert').query()).toBeNull()
})

test('a code alone needs no details', async () => {
  const screen = await render(<ToastPortal />, { wrapper: StrictMode })
  // Zero is a real code: a check for truthiness would drop it from the heading.
  pushToast('full', 'warning', { code: 0 })
  await expect.element(screen.getByRole('status')).toHaveTextContent(/^Warning0/)
  expect(screen.getByText('View details').query()).toBeNull()
})

function Feedback({ error, message }: { error?: typeof notice | string; message?: string }) {
  useActionToastFeedback(error, message, { key: 'run' })
  return <ToastPortal />
}

test('an action speaks through one toast, which leaves with the screen', async () => {
  // Both are given, and the error wins.
  const screen = await render(<Feedback error={notice} message="saved" />, { wrapper: StrictMode })
  await expect.element(screen.getByRole('alert')).toHaveTextContent('refused')
  // The success goes out under the same key, so it replaces the error instead of standing beside
  // it.
  await screen.rerender(<Feedback message="saved" />)
  await expect.element(screen.getByRole('status')).toHaveTextContent('saved')
  expect(screen.getByRole('alert').query()).toBeNull()
  await screen.rerender(<Feedback />)
  expect(screen.getByRole('status').query()).toBeNull()
  await screen.rerender(<Feedback error="gone" />)
  await screen.unmount()
  // The toasts would show again in a fresh portal if the unmounted hook had left one in the store.
  const next = await render(<ToastPortal />)
  expect(next.getByRole('alert').query()).toBeNull()
})

test('a toast covers no choice, however small its box is', async () => {
  // The hidden checkbox has next to no box of its own, so the toast has to keep clear of its
  // label, which fills the upper half of the window.
  const screen = await render(
    <>
      <label style={{ position: 'fixed', inset: '0 0 50%' }}>
        <input type="checkbox" className="visually-hidden" /> Towels
      </label>
      <ToastPortal />
    </>,
  )
  pushToast('refused', 'error')
  const row = screen.getByText('Towels').element().getBoundingClientRect()
  const toast = screen.getByRole('alert')
  await expect.poll(() => toast.element().getBoundingClientRect().top).toBeGreaterThan(row.bottom)
})

test('a toast fits its box from the first moment, so that no scroll bar comes and goes', async () => {
  const screen = await render(<ToastPortal />, { wrapper: StrictMode })
  pushToast('saved')
  await expect.element(screen.getByRole('status')).toBeVisible()
  const stack = screen.getByRole('status').element().parentElement!
  // Winds the entry animations back to their first frame, where a shifted toast would overflow the
  // stack.
  for (const appearing of stack.getAnimations({ subtree: true })) appearing.currentTime = 0
  expect(stack.scrollHeight).toBe(stack.clientHeight)
})

test('long and unwritable details', () => {
  // Two quotes belong to the JSON.
  expect(detailJson('x'.repeat(3998))).toHaveLength(4000)
  // With its quotes the text has 4001 characters; the first 4000 stay, which drops the closing
  // quote, and a line break and an ellipsis follow.
  expect(detailJson('x'.repeat(3999))).toBe(`"${'x'.repeat(3999)}\n…`)
  // JSON.stringify throws on a bigint, so its plain text is expected instead.
  expect(detailJson(10n)).toBe('10')
})
