/*
 * Runs the storage workspace in a real browser page against a faked backend and a faked desktop
 * shell. A table of answers keyed by method and path stands for the backend, and individual tests
 * replace single entries to bring about a failure, a delay or a change of phase. The tests press
 * the buttons as an operator would and then look at the visible text, the dialog and the calls
 * that reached the shell.
 */
import { StrictMode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { useActionToastFeedback } from '../../shared/kit/toast'
import { connectBackend, later } from '../backend.fixture'
import { SettingsStorageWorkspace } from './SettingsStorageWorkspace'

/**
 * Written in the backend's snake_case. The shell is later expected to get the same identity as
 * `planId` and `digest`.
 */
const PLAN = { plan_id: 'plan', digest: 'd1', candidates: [{ zone: 'cache', path: '/cache/a', size: 2048 }] }
/**
 * The answers of a quiet machine: null stands for no current transaction, so the preview button is
 * enabled. Tests spread this first and their own entries after it, since the later key wins.
 */
const RECORDS = {
  'GET /api/storage/overview': { zones: { cache: { root: '/cache', logical_bytes: 2048 } } },
  'GET /api/storage/policy': { reserve_ratio: 0.05 },
  'GET /api/storage/transactions/current': null,
  'POST /api/storage/cleanup-plans': PLAN,
}

// The tests find buttons and texts by their English wording.
beforeEach(() => setLanguage('en'))
/**
 * `open` takes away the workspace but leaves the ToastPortal, so a message can still be seen after
 * the screen is gone.
 */
function Screen({ open = true }: { open?: boolean }) {
  return (
    <StrictMode>
      {open && <Workspace />}
      <ToastPortal />
    </StrictMode>
  )
}

function Workspace() {
  const action = useAsyncAction()
  useActionToastFeedback(action.errorNotice, action.message, { key: 'test' })
  return <SettingsStorageWorkspace active action={action} />
}

/**
 * `exact` keeps a short name from also matching a longer one that contains it.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

/**
 * The order matters: the second button exists only with a plan, the third only in the open dialog.
 */
async function confirmCleanup() {
  await press('Preview cleanup')
  await press('Review and execute')
  await press('Confirm and execute')
}

test.each([
  {
    answer: { plan_id: 'plan', digest: 'other' },
    shell: { ok: true },
    asked: false,
    error: 'Storage plan confirmation identity mismatch.',
  },
  { answer: PLAN, shell: { ok: false }, asked: true, error: 'Desktop storage execution failed.' },
  { answer: PLAN, shell: { ok: false, error: 'End the running work' }, asked: true, error: 'End the running work' },
])('a cleanup that fails with "$error" stays open', async ({ answer, shell, asked, error }) => {
  // A spy, so that the test can tell "the shell refused" from "the shell was never asked".
  const executeStoragePlan = vi.fn(async () => shell)
  connectBackend({ ...RECORDS, 'POST /api/storage/plans/plan/execute': answer }, { executeStoragePlan })
  await render(<Screen />)
  await confirmCleanup()
  await expect.element(page.getByText(error, { exact: true })).toBeVisible()
  await expect.element(page.getByRole('dialog')).toBeVisible()
  // In the first case the backend answers digest 'other' where 'd1' was sent, so the work must end
  // before the shell and the list stays empty. In the other two the shell is asked exactly once.
  expect(executeStoragePlan.mock.calls).toEqual(asked ? [[{ planId: 'plan', digest: 'd1' }]] : [])
})

test('a cleanup that fails after the screen was made anew is still told of', async () => {
  // Holds the shell's answer back until the test gives it by hand.
  const execution = later()
  connectBackend(
    { ...RECORDS, 'POST /api/storage/plans/plan/execute': PLAN },
    { executeStoragePlan: () => execution.answer },
  )
  const { rerender } = await render(<Screen />)
  await confirmCleanup()
  // The workspace and its toast hook go while the execution still waits. The failure given next
  // has to reach the ToastPortal without them.
  await rerender(<Screen open={false} />)
  execution.give({ ok: false, error: 'The worker could not start.' })
  await expect.element(page.getByText('The worker could not start.', { exact: true })).toBeVisible()
})

test('the screen follows a transaction until it is over', async () => {
  // One object that is changed in place below. The entry is a function, so a later request sees
  // the new phase.
  const transaction = { transaction_id: 'plan', phase: 'copying' }
  connectBackend({ ...RECORDS, 'GET /api/storage/transactions/current': () => transaction })
  await render(<Screen />)
  await expect.element(page.getByText('copying', { exact: true })).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Preview cleanup' })).toBeDisabled()
  transaction.phase = 'completed'
  // The workspace looks again every 1500 ms, so 5000 ms leaves room for about three looks.
  await expect.element(page.getByText('completed', { exact: true }), { timeout: 5000 }).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Preview cleanup' })).toBeEnabled()
})

test('a cleanup waits for nothing that it does not need, and no limits are saved that were not read', async () => {
  // This answer is never given, so the policy stays unread for the whole test.
  connectBackend({ ...RECORDS, 'GET /api/storage/policy': later().answer })
  await render(<Screen />)
  await press('Preview cleanup')
  await expect.element(page.getByRole('button', { name: 'Review and execute' })).toBeVisible()
  await page.getByText('Advanced: physical paths').click()
  await expect.element(page.getByText('Capacity and retention policy · Loading…')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Save' })).not.toBeInTheDocument()
})
