/*
 * Checks the toast store without any rendering: which toasts replace each other, when they close
 * and which fields win. Fake timers stand in for the waiting, and each test leaves an empty list
 * behind for the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { dismissToast, pushErrorToast, pushNoticeToast, pushToast, toastList } from './toast'

const messages = () => toastList().map((toast) => toast.message)

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  // Goes before the real timers return, so that the pending fake ones are cleared by the clock
  // that made them.
  dismissToast()
  vi.useRealTimers()
})

test('a toast with a key takes the place of the earlier one; one without a key stands alone', () => {
  pushToast('first', 'success', { key: 'run' })
  pushToast('loose')
  pushToast('second', 'error', { key: 'run' })
  // The second "run" toast keeps the first place in the list, ahead of the loose one.
  expect(messages()).toEqual(['second', 'loose'])
  pushToast('newer')
  expect(messages()).toEqual(['second', 'newer'])
  dismissToast('unknown')
  dismissToast('run')
  expect(messages()).toEqual(['newer'])
})

test.each([
  { tone: 'success', options: {}, closes: 3600 },
  { tone: 'info', options: {}, closes: 3600 },
  { tone: 'warning', options: {}, closes: 6000 },
  { tone: 'warning', options: { persistent: true }, closes: null },
  { tone: 'error', options: {}, closes: null },
  { tone: 'error', options: { persistent: false }, closes: 3600 },
] as const)('a toast "$tone" with $options closes after $closes ms', ({ tone, options, closes }) => {
  pushToast('text', tone, options)
  // Stops one millisecond short of closing; a toast that never closes is watched for a minute.
  vi.advanceTimersByTime((closes ?? 60_000) - 1)
  expect(messages()).toEqual(['text'])
  vi.advanceTimersByTime(1)
  expect(messages()).toEqual(closes === null ? ['text'] : [])
})

test('a replaced toast does not take the new one along when its time is over', () => {
  pushToast('first', 'success', { key: 'run' })
  vi.advanceTimersByTime(3000)
  pushToast('second', 'success', { key: 'run' })
  // At 6000 ms the first timer, due at 3600, would have fired; the second is due at 6600.
  vi.advanceTimersByTime(3000)
  expect(messages()).toEqual(['second'])
})

test('a notice brings its fields, except for a code that the caller knows better', () => {
  const notice = { code: 1046, message: 'refused', debugMessage: '', errorName: 'a.b' }
  const caller = { code: 7, errorName: 'c.d', debugMessage: 'stack' }
  pushNoticeToast({ ...notice, severity: 'warning' }, caller)
  // The caller's code 7 beats 1046, the notice keeps its own error name, and its blank debug
  // message gives way to the caller's.
  expect(toastList()[0]).toMatchObject({ tone: 'warning', code: 7, errorName: 'a.b', debugMessage: 'stack' })
  pushErrorToast({ ...notice, severity: 'warning' })
  expect(toastList()[0]).toMatchObject({ tone: 'error', code: 1046 })
})
