/*
 * Runs the whole workspace page in a browser against a table of backend answers and follows the
 * arm re-check through its outcomes: arms missing, arms found, request refused, answer lost,
 * workspace unreadable afterwards. Tests change the table while the page is open, so a later
 * request gets a different answer from the first one. Toasts are rendered beside the page, because
 * the re-check reports through them.
 */
import { StrictMode } from 'react'
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { connectBackend, nobodyThere } from '../backend.fixture'
import { WorkspacePage } from './WorkspacePage'

/**
 * The slash of project id `a/1` must arrive encoded as `%2F`, or the request doesn't match this
 * key.
 */
const CHECK = 'POST /api/setup/arm-connection/check?project_id=a%2F1'

let answers: Parameters<typeof connectBackend>[0]

// The table is built anew for each test, since tests add, replace and delete entries in it.
beforeEach(() => {
  setLanguage('en')
  window.location.hash = '#/workspace'
  answers = {
    'GET /api/projects/workspace': {
      project: { project_id: 'a/1', name: 'Blocks' },
      setup: { completed: true, robot_type: 'so101_follower', robot_port: 'COM4', leader_port: 'COM3' },
    },
    'GET /api/setup/arm-connection': { status: 'connected', ready: true },
  }
})

async function open() {
  const backend = connectBackend(answers)
  await render(
    <StrictMode>
      <WorkspacePage />
      <ToastPortal />
    </StrictMode>,
  )
  return backend
}

const recheck = page.getByRole('button', { name: 'Re-check' })
/**
 * The pattern is anchored, so a longer text that merely contains one of these words, such as a
 * toast, doesn't match.
 */
const armState = page.getByText(/^(Connected|Disconnected|Not checked)$/).last()

test('a check that misses an arm says which one, and shows the new state', async () => {
  const missing = { status: 'disconnected', ready: false, issues: [{ code: 'leader_not_connected' }] }
  // The stored state changes together with the check, so the reload that follows shows the arms as
  // disconnected.
  answers[CHECK] = () => {
    answers['GET /api/setup/arm-connection'] = missing
    return missing
  }
  const { trackAnalyticsEvent } = await open()
  await expect.element(armState).toHaveTextContent('Connected')
  await recheck.click()
  await expect.element(page.getByText('The device is not ready: Leader arm is not connected')).toBeVisible()
  await expect.element(armState).toHaveTextContent('Disconnected')
  // Comparing the whole list also proves that opening the page tracked nothing and that one click
  // started one check.
  expect(trackAnalyticsEvent.mock.calls.map(([name]) => name)).toEqual(['robot_connect_start', 'robot_connect_fail'])
  expect(trackAnalyticsEvent).toHaveBeenLastCalledWith(
    'robot_connect_fail',
    expect.objectContaining({ project_id: 'a/1', robot_type: 'so101_follower', success: false }),
  )

  // Upper case on purpose of the comparison: the workflow lowers the status before it decides on
  // success.
  const found = { status: 'CONNECTED', ready: true }
  answers[CHECK] = found
  await recheck.click()
  await expect.element(page.getByText('Re-checked arm connection')).toBeVisible()
  // The earlier warning is gone because a new re-check dismisses it before asking the backend.
  await expect.element(page.getByText('The device is not ready')).not.toBeInTheDocument()
  expect(trackAnalyticsEvent.mock.lastCall?.[0]).toBe('robot_connect_success')
})

// No answer is set for the check, which is what makes the backend refuse it. The arm connection
// itself still reads as connected.
test('a refused check leaves the state as it was and says so', async () => {
  const { trackAnalyticsEvent } = await open()
  await recheck.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Refused: POST /api/setup/arm-connection/check')
  await expect.element(armState).toHaveTextContent('Connected')
  await expect.element(recheck).toBeEnabled()
  expect(trackAnalyticsEvent).toHaveBeenLastCalledWith(
    'robot_connect_fail',
    expect.objectContaining({ success: false, error_code: 1, error_name: 'test.refused' }),
  )
})

test('a check whose answer got lost is none that failed', async () => {
  // The check takes effect and then its answer is lost. The first connection had no `checked_at`
  // and the one read afterwards has one, so the workflow takes it for the result of this check.
  answers[CHECK] = () => {
    answers['GET /api/setup/arm-connection'] = { status: 'disconnected', checked_at: '2026-01-05T09:00:00Z' }
    return nobodyThere()
  }
  // The page reads the connection without a project id, the search for a new check reads it with
  // one; both must see the same state.
  answers['GET /api/setup/arm-connection?project_id=a%2F1'] = () => answers['GET /api/setup/arm-connection']
  await open()
  await expect.element(armState).toHaveTextContent('Connected')
  await recheck.click()
  await expect.element(armState).toHaveTextContent('Disconnected')
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('when the workspace cannot be read again, no arm is called connected any more', async () => {
  // The check succeeds, but the reload after it fails. The page then drops the connection it has
  // and still keeps its sections on screen.
  answers[CHECK] = () => {
    delete answers['GET /api/projects/workspace']
    return { status: 'connected', ready: true }
  }
  await open()
  await recheck.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Refused: GET /api/projects/workspace')
  await expect.element(armState).toHaveTextContent('Not checked')
  await expect.element(page.getByRole('heading', { name: 'Project status' })).toBeVisible()
})

// The first project has no id and ends at the "no active project" screen; the second has one, but
// its type leads to the remote overview, which has no re-check button.
test.each([
  { project: {}, shows: 'No active project' },
  { project: { id: 'a', project_type: 'remote_teleop' }, shows: 'Setup Progress' },
])('$project has no arms to check: $shows', async ({ project, shows }) => {
  answers['GET /api/projects/workspace'] = { project }
  await open()
  await expect.element(page.getByText(shows)).toBeVisible()
  await expect.element(recheck).not.toBeInTheDocument()
})
