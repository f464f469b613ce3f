/*
 * Mounts small tasks in a real browser and follows what the page's one guard does with a step or
 * an address that would leave them. The guard lives in the module, not in the component, so the
 * tests reach it through the exported functions while rendering arms, renames or disarms it.
 */
import { StrictMode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import {
  interceptExternalHashChange,
  requestActiveTaskAction,
  requestAppNavigation,
  stopActiveTaskAndLeave,
  useActiveTaskNavigationGuard,
} from './activeTaskNavigation'

interface TaskProps {
  active?: boolean
  reason?: string
  stop?: () => Promise<boolean>
}

function Task({ active = true, reason = 'task', stop = async () => true }: TaskProps) {
  useActiveTaskNavigationGuard({ active, reason, stop })
  return null
}

beforeEach(() => {
  window.location.hash = '#/data'
})

test.each(['device', '#device', '/device', '#/device'])('without a task, "%s" is entered at once', (target) => {
  requestAppNavigation(target)
  expect(window.location.hash).toBe('#/device')
})

// A new reason arms the guard again under the same owner, which keeps the waiting step, and the
// stop is looked up only when it is called. Strict mode also runs the effects twice on mounting.
test('what waits for a task survives its new name and stop, and is dropped with the task', async () => {
  const firstStop = vi.fn(async () => true)
  const latestStop = vi.fn(async () => true)
  const step = vi.fn()
  const screen = await render(<Task stop={firstStop} />, { wrapper: StrictMode })
  requestActiveTaskAction(step)
  await screen.rerender(<Task reason="live session" stop={latestStop} />)
  await stopActiveTaskAndLeave()
  expect(firstStop).not.toHaveBeenCalled()
  expect(latestStop).toHaveBeenCalledOnce()
  expect(step).toHaveBeenCalledOnce()

  // The task is still active after its stop, so this step waits again until disarming drops it.
  requestActiveTaskAction(step)
  await screen.rerender(<Task active={false} />)
  await stopActiveTaskAndLeave()
  expect(step).toHaveBeenCalledOnce()
})

test('the end of one task leaves the guard of the next in place', async () => {
  const step = vi.fn()
  const screen = await render([<Task key="first" />, <Task key="second" />])
  // The second task armed last and owns the guard, so the first one's disarming finds another
  // owner and changes nothing.
  await screen.rerender([<Task key="first" active={false} />, <Task key="second" />])
  requestActiveTaskAction(step)
  expect(step).not.toHaveBeenCalled()
})

test('an address that was granted once is asked about the next time', async () => {
  await render(<Task />)
  requestAppNavigation('#/run?model=a b')
  await stopActiveTaskAndLeave()
  const granted = window.location.hash
  // The pass is compared with the escaped address, as the browser gives it back. The first change
  // uses it up, so the second is refused and `#/data` restored.
  expect(granted).toBe('#/run?model=a%20b')
  expect(interceptExternalHashChange(granted, '#/data')).toBe(false)
  expect(interceptExternalHashChange(granted, '#/data')).toBe(true)
  expect(window.location.hash).toBe('#/data')
})
