/*
 * Drives the activity page in a browser against a scripted backend and checks both what the user
 * reads and which changing requests go out. Each test prepares the shared `answers`, opens the
 * page, then reassigns `runtime` to play the arm's part; the page finds out because the runtime
 * route is answered by a function that reads the variable on every call. `open` hands back the
 * list of sent operations, and comparing it whole also catches a request too many. The helpers
 * above the first test lead to a started playback, from which tests branch into lost answers,
 * refusals, stops and leaving.
 */
import '../../styles/tokens.css'
import '../../styles/base.css'
import '../../styles/components.css'
import '../../styles/deviceRuntime.css'
import '../../styles/activity.css'
import { StrictMode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ActiveTaskNavigationModal } from '../../app/ActiveTaskNavigationModal'
import { ApiError, api } from '../../shared/api'
import { requestAppNavigation } from '../../shared/arms/activeTaskNavigation'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { connectBackend, leaveInVain, pressAtOnce, refusal } from '../backend.fixture'
import { ActivityPage } from './ActivityPage'

/**
 * Runtime readings that the tests switch between. Those with a job share the id `job`, so a change
 * from one to another is the same job moving on, not a new one.
 */
const IDLE = { machine_state: 'idle', busy: false, active_job: null }
const WAVING = { job_id: 'job', action_id: 'a', mode: 'continuous', rounds_completed: 2, status: 'running' }
const PLAYING = { machine_state: 'playing_back', busy: true, active_job: WAVING }
/**
 * Homing still carries a busy arm and a job whose status is `running`; only the machine state
 * differs from playing back.
 */
const HOMING = { ...PLAYING, machine_state: 'homing' }
const HELD = { machine_state: 'damped_hold', busy: true, active_job: { ...WAVING, status: 'damped_hold' } }

/**
 * One route names the job, the other stops whatever is active. The tests compare them exactly,
 * because a stop pressed before a job id has been heard can only use the second.
 */
const STOP_JOB = 'POST /api/actions/playbacks/job/stop'
const STOP_ACTIVE = 'POST /api/actions/stop-active'
const START = 'POST /api/actions/a/playback/start'

/**
 * Keys are method and path, values a fixed answer or a function run for each request. Entries
 * replaced after `open` still take effect, which several tests need to let a second attempt end
 * differently from the first.
 */
let answers: Parameters<typeof connectBackend>[0]
/** What the arm really does. */
let runtime: object

// Stored notes must go as well as the answers: a started job is remembered in `localStorage`, and
// one left by an earlier test would be reported in the next.
beforeEach(async () => {
  await page.viewport(1120, 760)
  setLanguage('en')
  window.location.hash = '#/activity'
  localStorage.clear()
  runtime = IDLE
  // Starts and stops have no entry here. A request without one is refused with `Refused: ` and its
  // operation as the message, so each test has to allow the changes it expects.
  answers = {
    'GET /api/actions': [
      { action_id: 'a', name: 'Wave', frame_count: 2, created_at: '2026-02-01' },
      { action_id: 'b', name: 'Bow', frame_count: 0 },
    ],
    'GET /api/actions/runtime': () => runtime,
    'GET /api/setup/arm-connection': { status: 'connected' },
    'POST /api/setup/arm-connection/check': {},
    'GET /api/actions/playbacks/job': WAVING,
    'GET /api/actions/a/trajectory': { timestamps_s: [0, 1], series: [{ name: 'elbow', values: [1, 2] }] },
    'GET /api/actions/a/trajectory?live=true': {},
  }
})

/**
 * StrictMode runs effects twice in development, so an effect that sends a request on mounting
 * would show up as a duplicate in `sent`. The navigation question and the toasts are rendered
 * beside the page because they stand outside it.
 */
async function open() {
  const { changes } = connectBackend(answers)
  const setQuitGuard = vi.fn()
  vi.stubGlobal('webui', { ...window.webui, setQuitGuard })
  const { unmount } = await render(
    <StrictMode>
      <div className="page" style={{ paddingTop: 'var(--page-top)' }}>
        <ActivityPage />
      </div>
      <ActiveTaskNavigationModal />
      <ToastPortal />
    </StrictMode>,
  )
  // `sent` is a function, not a list, so that `expect.poll` reads the operations afresh on each
  // try.
  return { setQuitGuard, unmount, sent: () => changes.map(([operation]) => operation) }
}

/**
 * Locators search when they are used, so they can be made before anything is rendered and still
 * fit after a second `open`.
 */
const bar = page.getByRole('region', { name: 'Action runtime' })
/**
 * Searching inside the bar keeps "Stop and leave" of the navigation question from matching the
 * loose pattern.
 */
const stop = bar.getByRole('button', { name: /Stop/ })
/**
 * Without `exact`, "Start" would also match "Start playback".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * For changes that the page can notice only by asking the backend again.
 */
const inTime = { timeout: 5000 }

/**
 * Waiting for "Arm ready" comes first, since the playback buttons are disabled until then. The
 * first row is action `a`, the one that `START` names.
 */
async function startWaving() {
  await expect.element(bar).toHaveTextContent('Arm ready')
  await button('Playback').first().click()
  await button('Start playback').click()
}

test('a stop that overtakes the start is repeated as soon as the arm moves', async () => {
  let accept = (_: object) => {}
  // The start stays open until the test calls `accept`, which leaves time to press stop in
  // between.
  answers[START] = () => new Promise((resolve) => (accept = resolve))
  answers[STOP_ACTIVE] = {} // Nothing runs yet.
  answers[STOP_JOB] = WAVING
  const { sent } = await open()
  await startWaving()
  await expect.element(bar).toHaveTextContent('Preparing action playback')
  await stop.click()
  await expect.poll(sent).toEqual([START, STOP_ACTIVE])
  // The arm must move before the start is answered: the earlier stop hit nothing, so the page has
  // to send another, now with the job id it has learned.
  runtime = PLAYING
  accept(WAVING)
  await expect.poll(sent, inTime).toEqual([START, STOP_ACTIVE, STOP_JOB])
})

test('whoever stops a start of which nothing is heard can leave, and what begins after all is stopped', async () => {
  // This start never settles, so the page can come back to "Arm ready" only by giving it up, hence
  // the longer waits here and for the test as a whole.
  answers[START] = () => new Promise(() => {})
  answers[STOP_ACTIVE] = {}
  const { sent, unmount } = await open()
  await startWaving()
  await stop.click()
  await expect.element(bar, { timeout: 15_000 }).toHaveTextContent('Arm ready')
  await unmount()
  // The arm starts moving only after the screen is gone. The second stop shows that the watch for
  // a late start does not depend on the mounted page.
  runtime = PLAYING
  await expect.poll(sent, inTime).toEqual([START, STOP_ACTIVE, STOP_ACTIVE])
}, 30_000)

test('a start without an answer may have arrived: the arm is not called ready before it is known', async () => {
  // The runtime changes before the throw: the request has arrived and only its answer is lost. A
  // `TypeError` is what `fetch` rejects with when the connection fails.
  answers[START] = () => {
    runtime = PLAYING
    throw new TypeError('the connection broke')
  }
  await open()
  await startWaving()
  await expect.element(bar, inTime).toHaveTextContent('Playing「Wave」')
  await expect.element(bar).toHaveTextContent('Rounds completed 2')
})

test('a start that was refused because somebody else was quicker is not taken for a success', async () => {
  // By the time the refusal arrives, another job is already running. A page that looked only at
  // whether the arm moves would take that job for its own recording.
  answers['POST /api/actions/recordings/start'] = () => {
    runtime = { ...PLAYING, active_job: { ...WAVING, name: 'Wave' } }
    return refusal(5006, 'busy', 'The arm is busy')()
  }
  await open()
  await expect.element(bar).toHaveTextContent('Arm ready')
  await button('Record new action').click()
  await page.getByLabelText('Action name').fill('Pour')
  await button('Start').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('5006')
  await expect.element(bar).toHaveTextContent('Playing「Wave」')
  // The draft is hidden while the other job runs, but what was typed is kept and comes back once
  // the arm rests.
  runtime = IDLE
  await expect.element(page.getByLabelText('Action name'), inTime).toHaveValue('Pour')
})

// `START` has no answer here, so the refusal comes from the fixture and the runtime stays idle
// throughout.
test('a refused start leaves the arm ready', async () => {
  await open()
  await startWaving()
  await expect.element(page.getByRole('alert')).toHaveTextContent(`Refused: ${START}`)
  await expect.element(bar).toHaveTextContent('Arm ready')
})

test('an arm that moves when the page opens can be stopped under any dialog, and once by a double click', async () => {
  runtime = PLAYING
  let attempts = 0
  // Attempts 1 and 2 lose their answer and the third is accepted. Three requests are therefore the
  // repeats of one stop; a double click that counted twice would add more.
  answers[STOP_JOB] = () => {
    if (++attempts < 3) throw new TypeError('the connection broke')
    return {}
  }
  const { sent, setQuitGuard } = await open()
  await expect.element(bar).toHaveTextContent('Playing back')
  await expect.poll(() => setQuitGuard).toHaveBeenLastCalledWith({ active: true, reason: 'action' })
  // The curves dialog is opened first to show that the bar can still be pressed while a dialog
  // lies over the page.
  await button('Joint curves').first().click()
  await expect.element(page.getByRole('dialog')).toBeVisible()
  await stop.dblClick()
  await expect.poll(() => attempts).toBe(3)
  expect(sent()).toEqual(Array(3).fill(STOP_JOB))
  // Accepted is not stopped.
  await expect.element(bar).toHaveTextContent('Playing back')
  // The button stays busy after the accepted stop, until the runtime itself reports something
  // else.
  await expect.element(stop).toHaveAttribute('aria-busy', 'true')
  runtime = HOMING
  await expect.element(bar, inTime).toHaveTextContent('Homing…')
  runtime = IDLE
  await expect.element(bar, inTime).toHaveTextContent('Arm ready')
  await expect.poll(() => setQuitGuard).toHaveBeenLastCalledWith({ active: false, reason: null })
})

test('what cannot be read is not called ready, and can be stopped', async () => {
  answers[STOP_ACTIVE] = {}
  const { sent } = await open()
  await expect.element(bar).toHaveTextContent('Arm ready')
  // Although it says `idle`, this reading lacks `busy` and `active_job`, so it counts as
  // unreadable rather than as rest.
  runtime = { machine_state: 'idle' }
  await expect.element(bar, inTime).toHaveTextContent('Action runtime unavailable')
  await expect.element(button('Playback').first()).toBeDisabled()
  // No job is known here, so the stop goes to the route that needs no id.
  await stop.click()
  expect(sent()).toEqual([STOP_ACTIVE])
  runtime = IDLE
  await expect.element(bar, inTime).toHaveTextContent('Arm ready')
})

test('who leaves while the arm ends in a hold releases it first, and only a confirmed release counts', async () => {
  runtime = PLAYING
  // The stop is accepted at once, but the arm passes through `stopping` and ends in a hold 300 ms
  // later, while the navigation is still waiting.
  answers[STOP_JOB] = () => {
    runtime = { ...PLAYING, machine_state: 'stopping' }
    setTimeout(() => (runtime = HELD), 300)
    return WAVING
  }
  // The request succeeds, yet its answer still describes a held arm and has no `released: true`.
  // The page must report that and stay where it is.
  answers['POST /api/actions/runtime/confirm-release'] = HELD
  await open()
  await expect.element(bar).toHaveTextContent('Playing back')
  requestAppNavigation('#/workspace')
  await button('Stop and leave').click()
  const release = button('Arm is home, confirm release')
  await expect.element(release, inTime).toBeVisible()
  await release.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('did not confirm a safe robot release')
  await expect.element(release).toBeEnabled()
  expect(window.location.hash).toBe('#/activity')
  // Now the answer carries `released: true` and the runtime is idle, so the navigation asked for
  // earlier goes through without being asked again.
  answers['POST /api/actions/runtime/confirm-release'] = () => {
    runtime = IDLE
    return { ...IDLE, released: true }
  }
  await release.click()
  await expect.poll(() => window.location.hash).toBe('#/workspace')
})

test('who leaves an arm on its way home waits until it rests, and sends it no second stop', async () => {
  runtime = PLAYING
  answers[STOP_JOB] = () => {
    runtime = HOMING
    return WAVING
  }
  const { sent } = await open()
  await expect.element(bar).toHaveTextContent('Playing back')
  await stop.click()
  // At once, since somebody who presses a moment later means it.
  await vi.waitFor(() => expect(bar.element().textContent).toContain('Homing…'), { interval: 5, ...inTime })
  ;(stop.element() as HTMLButtonElement).click()
  requestAppNavigation('#/workspace')
  await button('Stop and leave').click()
  // That something does not happen cannot be polled for, so a full second passes before the hash
  // is checked.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  expect(window.location.hash).toBe('#/activity')
  runtime = IDLE
  await expect.poll(() => window.location.hash, inTime).toBe('#/workspace')
  expect(sent().filter((operation) => String(operation).endsWith('stop'))).toEqual([STOP_JOB])
})

test('an arm that does not end gets another stop from who has waited for it in vain, but not on its way home', async () => {
  // The arm is already stopping when the page opens, so the first attempt to leave has nothing to
  // stop.
  runtime = { ...PLAYING, machine_state: 'stopping' }
  answers[STOP_ACTIVE] = WAVING
  const { sent } = await open()
  const stops = () => sent().filter((operation) => operation === STOP_ACTIVE).length
  await expect.element(bar).toHaveTextContent('Stopping')
  requestAppNavigation('#/workspace')
  // The stops counted for three attempts: the first only waits, and the second and third each send
  // one more.
  expect(await leaveInVain(3, stops)).toEqual([0, 1, 2])
  runtime = HOMING
  await expect.element(bar, inTime).toHaveTextContent('Homing…')
  await button('Stop and leave').click()
  await new Promise((resolve) => setTimeout(resolve, 1000))
  runtime = IDLE
  await expect.poll(() => window.location.hash, inTime).toBe('#/workspace')
  // Still the two from before: the attempt made while homing waited without adding a third.
  expect(stops()).toBe(2)
})

test('after a reload the release of a held arm counts though its answer is lost, and leads on', async () => {
  runtime = HELD
  // The release takes effect but its answer is lost. The idle runtime is then the only proof that
  // it worked, and it has to be enough both to lead on and to show no error.
  answers['POST /api/actions/runtime/confirm-release'] = () => {
    runtime = IDLE
    throw new TypeError('the connection broke')
  }
  await open()
  const release = button('Arm is home, confirm release')
  await expect.element(release, inTime).toBeVisible()
  requestAppNavigation('#/workspace')
  // With the release dialog open there is nothing left to stop, so the leaving question does not
  // appear next to it.
  await expect.element(button('Stop and leave')).not.toBeInTheDocument()
  await release.click()
  await expect.poll(() => window.location.hash, inTime).toBe('#/workspace')
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('a name that the backend knows is refused at its field, and a recording that fails is told once', async () => {
  const failure = { job_id: 'r', status: 'failed', error: { user_message: 'The motor is too hot.' } }
  // The runtime stays idle during the whole test, so the failure can be learned only from the
  // recording job.
  answers['GET /api/actions/recordings/r'] = failure
  const { sent } = await open()
  await button('Record new action').click()
  const name = page.getByRole('textbox', { name: 'Action name' })
  // Spaces around the name and its case are ignored, so ` wave ` collides with the existing
  // `Wave`.
  await name.fill(' wave ')
  await expect.element(page.getByText('This name already exists.')).toBeVisible()
  await expect.element(button('Start')).toBeDisabled()
  await name.fill('Pour')
  answers['POST /api/actions/recordings/start'] = () => ({ job_id: 'r', status: 'running' })
  await button('Start').click()
  await expect.element(page.getByRole('alert'), inTime).toHaveTextContent('The motor is too hot.')
  await expect.element(bar, inTime).toHaveTextContent('Arm ready')
  // A recording that failed by itself needs no stop.
  expect(sent()).toEqual(['POST /api/actions/recordings/start'])
})

test('what ended a playback while the screen was away is told when it returns', async () => {
  answers[START] = () => {
    runtime = PLAYING
    return WAVING
  }
  const { unmount } = await open()
  await startWaving()
  await expect.element(bar).toHaveTextContent('Playing「Wave」')
  // The playback fails between the two visits, so the second page never saw it running and must
  // look up how it ended.
  await unmount()
  runtime = IDLE
  answers['GET /api/actions/playbacks/job'] = {
    ...WAVING,
    status: 'failed',
    error: { user_message: 'Power was lost.' },
  }
  await open()
  await expect.element(page.getByRole('alert'), inTime).toHaveTextContent('Power was lost.')
})

test('a playback from before that the backend has forgotten greets nobody', async () => {
  // The note that a started playback leaves behind: which kind of job it was and its id.
  localStorage.setItem('vantorel.robotics.action.started', JSON.stringify({ kind: 'playback', id: 'job' }))
  answers['GET /api/actions/playbacks/job'] = refusal(5030)
  await open()
  // Waiting for the note to vanish shows that the refusal has been dealt with; checking for an
  // alert earlier would prove nothing.
  await expect.poll(() => localStorage.getItem('vantorel.robotics.action.started'), inTime).toBeNull()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

// A new action appears in both cases. Only the error without a status, where no answer came, may
// be read as success; with 422 the backend has spoken, and its message is shown.
test.each([
  { what: 'lost', error: new ApiError('/import', 'Nobody there'), told: 'Action imported' },
  { what: 'refused', error: new ApiError('/import', 'Broken archive', 422), told: 'Broken archive' },
])('an import whose answer was $what while a new action appears tells "$told"', async ({ error, told }) => {
  vi.spyOn(api, 'importActionArchive').mockImplementation(async () => {
    answers['GET /api/actions'] = [{ action_id: 'new', name: 'New' }]
    throw error
  })
  await open()
  // The list must be loaded before the upload. The page compares against the ids it knew, and
  // without them it could not tell that `new` is new.
  await expect.element(page.getByText('Wave')).toBeVisible()
  await userEvent.upload(document.querySelector('input[type=file]')!, new File(['PK'], 'new.zip'))
  await expect.element(page.getByText(told).first()).toBeVisible()
})

test('actions that could not be read are not called missing', async () => {
  const list = answers['GET /api/actions']!
  // Without its entry the list request is refused, so the page has an error and no list, which is
  // different from an empty list.
  delete answers['GET /api/actions']
  await open()
  await expect.element(page.getByText('Refused: GET /api/actions')).toBeVisible()
  await expect.element(page.getByText('No saved actions yet')).not.toBeInTheDocument()
  answers['GET /api/actions'] = list
  pressAtOnce(button('Refresh'))
  await expect.element(page.getByText('Wave')).toBeVisible()
})

test('neither the arm nor a deletion waits for a name that is being saved', async () => {
  // The rename never finishes, so the checks below run while it is still being saved.
  answers['PATCH /api/actions/a'] = () => new Promise(() => {})
  await open()
  await button('Rename').first().click()
  await page.getByRole('textbox', { name: 'Action name' }).fill('Greet')
  await button('Save').click()
  await expect.element(button('Playback').first()).toBeEnabled()
  await expect.element(button('Delete').first()).toBeEnabled()
})
