/*
 * Drives the data location screen in a real browser against a stubbed `webui` object, from
 * choosing a folder to the told outcome. The stub reads the variables declared below at the time
 * of each call, so a test changes what the shell reports by plain assignment. Progress is sent by
 * hand through `push`, and the move ends only when a test gives `move` its answer. Toasts are
 * drawn beside the screen, so they can still be seen once the screen itself is gone.
 */
import { StrictMode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { dismissToast } from '../../shared/kit/toast'
import { later } from '../backend.fixture'
import { SettingsDataLocationWorkspace } from './SettingsDataLocationWorkspace'

const GIB = 1024 ** 3
const HERE = 'C:\\Users\\ada\\AppData\\Roaming\\Vantorel Robotics\\backend-storage'
const THERE = 'D:\\Vantorel Robotics'
const PREFLIGHT = { ok: true, target: THERE, currentRoot: HERE, dataBytes: 8 * GIB, freeBytes: 300 * GIB }

let push: (news: object) => void
let move: ReturnType<typeof later>
let dataRoot: string
let migrating: boolean
let choice: object

beforeEach(() => {
  setLanguage('en')
  dataRoot = HERE
  migrating = false
  choice = PREFLIGHT
  // A fresh pending answer for each test; one that never calls `give` plays a shell that stays
  // silent.
  move = later()
  vi.stubGlobal('webui', {
    getDataLocation: async () => ({ platform: 'win32', dataRoot, canChange: true, migrating }),
    chooseDataMigrationTarget: async () => choice,
    startDataMigration() {
      // From here on the stub reports a move under way, until a test sets the flag back.
      migrating = true
      return move.answer
    },
    onDataMigrationProgress(callback: typeof push) {
      // StrictMode runs the effect twice, so the callback of the last subscription is the one
      // kept.
      push = callback
      return () => {}
    },
  })
})
afterEach(() => {
  dismissToast()
  vi.unstubAllGlobals()
})

const Screen = ({ open = true }) => (
  <StrictMode>
    {open && <SettingsDataLocationWorkspace />}
    <ToastPortal />
  </StrictMode>
)
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
const dialog = page.getByRole('dialog')

test('a move is confirmed, followed and told of, and the new folder shows', async () => {
  await render(<Screen />)
  await press('Change folder')
  await expect.element(dialog).toHaveTextContent('Data size 8.0 GB; free space on the target disk 300 GB.')
  await press('Start moving')
  // 2 of 8 GiB makes the 25% expected below.
  push({ phase: 'copying', bytes_done: 2 * GIB, bytes_total: 8 * GIB })
  await expect.element(dialog).toHaveTextContent('Copying data · 25% · 2.0 GB / 8.0 GB')
  window.location.hash = '#/elsewhere'
  // The hash can be checked at once, because the screen cancels the navigate event while a move
  // runs.
  expect(window.location.hash).not.toBe('#/elsewhere')
  // This news carries no byte counts, so the 25% must come from the progress before it.
  push({ phase: 'starting' })
  await expect.element(dialog).toHaveTextContent('Starting the local service · 25%')
  // Set before the answer is given, so that the reading after Close finds the new folder.
  dataRoot = THERE
  move.give({ ok: true, dataRoot: THERE })
  await expect.element(dialog).toHaveTextContent('Move complete')
  await press('Close')
  await expect.element(page.getByText(THERE)).toBeVisible()
})

test('a move that fails after the backend has restarted the screen is still told of', async () => {
  const { rerender } = await render(<Screen />)
  await press('Change folder')
  await press('Start moving')
  await expect.element(dialog).toHaveTextContent('Moving data')
  // Takes away the workspace but leaves the toast portal, the only place left to tell the failure.
  await rerender(<Screen open={false} />)
  move.give({ ok: false, code: 'start_failed', detail: { backendReady: false } })
  await expect.element(page.getByText('The local service failed to start from the new folder.')).toBeVisible()
})

test.each([
  { now: HERE, text: 'Your data is still in the original folder' },
  { now: THERE, text: 'Data has been moved to D:' },
  { now: '', text: 'It isn’t known which folder' },
])('without an answer to the move the shell is asked where the data is: "$now"', async ({ now, text }) => {
  await render(<Screen />)
  await press('Change folder')
  await press('Start moving')
  await expect.element(dialog).toHaveTextContent('Moving data')
  dataRoot = now
  // The move itself is never answered here; only the polled location can end it.
  migrating = false
  await expect.element(dialog, { timeout: 10_000 }).toHaveTextContent(text)
})

test('a folder too deep for Windows offers to lift the limit only where it would help', async () => {
  choice = { ok: false, code: 'path_too_long', detail: {} }
  const { unmount } = await render(<Screen />)
  await press('Change folder')
  await expect.element(dialog).toHaveTextContent('Cannot move data to this location')
  await expect.element(page.getByRole('button', { name: 'Enable long paths' })).not.toBeInTheDocument()
  await unmount()
  // The root is now 3 + 190 = 193 characters long, and the same refusal must offer the button.
  dataRoot = `C:\\${'x'.repeat(190)}`
  await render(<Screen />)
  await press('Change folder')
  await expect.element(page.getByRole('button', { name: 'Enable long paths' })).toBeVisible()
  await press('Close')
  // A canceled choice is no error: the flow goes back to idle without a dialog.
  choice = { ok: false, code: 'canceled' }
  await press('Change folder')
  await expect.element(page.getByRole('button', { name: 'Change folder' })).toBeEnabled()
  await expect.element(dialog).not.toBeInTheDocument()
})
