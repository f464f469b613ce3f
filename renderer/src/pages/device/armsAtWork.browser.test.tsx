/*
 * Runs the device page in a browser against a scripted backend, and checks how it starts, stops,
 * watches and leaves arms when answers come late, get lost or are refused. The tests share
 * answers, a table from operation to reply that is rebuilt before each test and handed to
 * connectBackend. A test goes on changing that table while the page polls, which plays a backend
 * whose state moves on. Replies are plain values, or functions where a request must change the
 * table, hang or fail. What the first load reads has to be in the table before the page is
 * rendered.
 */
import '../../styles/tokens.css'
import '../../styles/base.css'
import '../../styles/components.css'
import '../../styles/screen.css'
import { StrictMode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ActiveTaskNavigationModal } from '../../app/ActiveTaskNavigationModal'
import { delay } from '../../shared/api/delay'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { notifyActiveProjectChanged } from '../../shared/project/projectEvents'
import { connectBackend, later, leaveInVain, nobodyThere, refusal } from '../backend.fixture'
import { DevicePage } from './DevicePage'

/**
 * Calibrated, but not yet through the teleop check. Tests that need arms without a calibration
 * spread this and set calibration to false.
 */
const READY = { model: true, ports: true, calibration: true, teleop: false, camera: true }
/**
 * The base of the other calibration replies. Its job id has to match the c1 in the routes that the
 * tests answer; a test that needs a second job overrides it with c2.
 */
const SCANNING = { job_id: 'c1', status: 'running', phase: 'leader_auto_calibrating', mode: 'auto_feetech' }
const STOPPED = { ...SCANNING, status: 'stopped', phase: 'stopped' }
/**
 * A running teleop session. Its id v1 is the one in the verify-motion/v1 routes, and the tests
 * derive held, ended and failed sessions from it by overriding status and phase.
 */
const MOVING = { verification_id: 'v1', status: 'running', phase: 'running' }

/**
 * A constant because the tests both script the answer to this command and look for its place among
 * the commands that were sent.
 */
const GIVE_UP = 'POST /api/setup/calibration/invalidate'

/**
 * Looked up when a request arrives, so an entry that is changed after the page has been rendered
 * still reaches it on the next read.
 */
let answers: Parameters<typeof connectBackend>[0]

/**
 * Answers the stop and also changes what later reads of c1 return. Without that write the next
 * poll would report the job as still running.
 */
function stopCalibration() {
  answers['GET /api/calibration/c1'] = STOPPED
  return STOPPED
}

beforeEach(() => {
  // The queries below look for English wording, so the language must not depend on the browser.
  setLanguage('en')
  window.location.hash = '#/device'
  // A device at rest: a project and a configured pair of arms, with nothing active and no earlier
  // result. It is a new object for each test, so that the changes of one do not leak into the
  // next.
  answers = {
    'GET /api/projects/active': { project_id: 'p1' },
    'GET /api/setup': { robot_type: 'so101_follower', leader_type: 'so101_leader', fps: 30, readiness: READY },
    'GET /api/setup/camera-access': {},
    'GET /api/calibration/active': {},
    'GET /api/calibration/latest': {},
    'GET /api/setup/verify-motion/active': {},
    'GET /api/setup/verify-motion/latest': {},
    'GET /api/setup/session-zero/active': null,
    'GET /api/setup/gravity-compensation/active': null,
  }
})

/**
 * Waits for the steps to be visible, so it suits tests whose setup can be read. Tests that hold
 * back or refuse a read the steps depend on call connectBackend and render the page themselves.
 */
async function open() {
  // Hands the guard straight back and records it, so that a test can check what the page last
  // reported about being left.
  const setQuitGuard = vi.fn(async (guard) => guard)
  const backend = connectBackend(answers, { setQuitGuard })
  // In development StrictMode runs effects, tears them down and runs them again, so a command that
  // is sent on mounting would show up twice in the recorded changes.
  await render(
    <StrictMode>
      <DevicePage />
      <ActiveTaskNavigationModal />
      <ToastPortal />
    </StrictMode>,
  )
  await expect.element(page.getByRole('navigation', { name: 'Device setup steps' })).toBeVisible()
  return { ...backend, setQuitGuard }
}

/**
 * With a string name exact keeps 'Stop' from also matching 'Stop teleop'. A regular expression is
 * matched as it stands.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
/**
 * The first match is taken because the same words may stand on the screen twice, which would make
 * the query fail. The four seconds leave time for a poll to bring the new state.
 */
const shows = (text: string) =>
  expect.element(page.getByText(text, { exact: true }).first(), { timeout: 4000 }).toBeVisible()

async function openTeleop() {
  const backend = await open()
  await button(/Teleop check/).click()
  return backend
}

/**
 * A recorded change is an operation followed by its body. Dropping the body lets the tests compare
 * order and number alone.
 */
const commands = (changes: unknown[][]) => changes.map(([operation]) => operation)

test('a stop that comes before the backend has named the task stops it as soon as it has a name', async () => {
  answers['GET /api/setup'] = { robot_type: 'so101_follower', readiness: { ...READY, calibration: false } }
  // The start stays open until give() is called, so the page knows no job id when Stop is pressed.
  const start = later()
  answers['POST /api/calibration/start'] = () => start.answer
  // Without an id the stop goes to stop-active. It is refused here, so the wish to stop has to
  // outlive this failed attempt.
  answers['POST /api/calibration/stop-active'] = refusal(4401)
  answers['POST /api/calibration/c1/stop'] = stopCalibration
  const { changes, trackAnalyticsEvent } = await open()
  await button(/Calibration/).click()
  await page.getByRole('checkbox').click()
  await button('Start calibration').click()
  await shows('Preparing')
  await button('Stop').click()
  await expect.poll(() => commands(changes)).toContain('POST /api/calibration/stop-active')
  await shows('Preparing')
  // The id c1 arrives now, and the stop has to follow against it without another press.
  start.give(SCANNING)
  await expect.poll(() => commands(changes)).toContain('POST /api/calibration/c1/stop')
  await shows('Automatic calibration was stopped. Check the devices before starting again.')
  const events = () =>
    trackAnalyticsEvent.mock.calls.map(([event]) => event).filter((event) => event.startsWith('calibration'))
  // One start and one end are tracked, although two stop commands were sent.
  await expect.poll(events).toEqual(['calibration_start', 'calibration_fail'])
})

test('a look at the arms that began before a stop does not show them at work again', async () => {
  answers['GET /api/setup'] = { robot_type: 'so101_follower', readiness: { ...READY, calibration: false } }
  answers['GET /api/calibration/active'] = { job: SCANNING }
  // Holds one read of the job open across the stop, so that its answer describes the time before
  // the stop but arrives after it.
  const look = later()
  answers['GET /api/calibration/c1'] = () => look.answer
  answers['POST /api/calibration/c1/stop'] = { ...SCANNING, status: 'stopping' }
  const { requests } = await open()
  await shows('Calibrating')
  await expect.poll(() => requests, { timeout: 3000 }).toContain('GET /api/calibration/c1')
  await button('Stop').click()
  // No longer busy means that the stop has been answered, which makes the held read older than
  // what the page already knows.
  await expect.element(button('Stop')).toHaveAttribute('aria-busy', 'false')
  await shows('Stopping')
  // Set before the old answer is let go, so that the read after it finds the end of the job.
  answers['GET /api/calibration/c1'] = STOPPED
  look.give(SCANNING)
  // A set keeps the order in which texts first appear. The readout is sampled every 20 ms until it
  // is gone, which counts as an empty text; a return to 'Calibrating' in between would add a third
  // entry and fail the comparison below.
  const seen = new Set<string>()
  await expect
    .poll(
      () => {
        seen.add(document.querySelector('.readout')?.textContent ?? '')
        return [...seen]
      },
      { timeout: 3000, interval: 20 },
    )
    .toContain('')
  expect([...seen]).toEqual(['Stopping', ''])
})

test('a double click is one stop also when it is confirmed between the clicks', async () => {
  answers['GET /api/calibration/active'] = { job: SCANNING }
  answers['GET /api/calibration/c1'] = SCANNING
  const answer = vi.fn(() => ({ ...SCANNING, status: 'stopping' }))
  answers['POST /api/calibration/c1/stop'] = answer
  await open()
  // The element is kept and clicked by its own click(), which does not wait until the button is
  // ready as a locator click would. That keeps the two clicks close together.
  const stop = button('Stop').element() as HTMLButtonElement
  stop.click()
  await vi.waitFor(() => expect(answer).toHaveBeenCalled(), { interval: 5 })
  // The first stop is confirmed before the second click, so being busy can no longer be what holds
  // the second one back.
  await vi.waitFor(() => expect(stop.ariaBusy).toBe('false'), { interval: 5 })
  stop.click()
  // Shows that the second click met a button that was still on the page. On a removed button the
  // single call counted below would prove nothing.
  expect(stop.isConnected).toBe(true)
  // Leaves time for a second request to go out before the calls are counted.
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect(answer).toHaveBeenCalledTimes(1)
})

test('the stop works while another command hangs, and is repeated when it got lost itself', async () => {
  answers['GET /api/calibration/active'] = {
    job: { ...SCANNING, mode: 'manual', phase: 'leader_center', status: 'awaiting_next' },
  }
  answers['GET /api/calibration/c1'] = { ...SCANNING, mode: 'manual', phase: 'leader_center', status: 'awaiting_next' }
  // Makes a new later() that nobody gives, so the step command hangs for the rest of the test and
  // the stop cannot wait for it.
  answers['POST /api/calibration/c1/next'] = () => later().answer
  answers['POST /api/calibration/c1/stop'] = nobodyThere
  const { changes } = await open()
  await button('Confirm and continue').click()
  await button('Stop').click()
  await expect.element(button('Stop')).toHaveTextContent('Not confirmed yet')
  // Takes the place of the unanswered stop. The button is not pressed again, so it is the page
  // that has to repeat the command and reach this reply.
  answers['POST /api/calibration/c1/stop'] = () => {
    answers['GET /api/calibration/active'] = {}
    return STOPPED
  }
  await shows('Calibration complete')
  expect(commands(changes).filter((operation) => operation === 'POST /api/calibration/c1/stop').length).toBeGreaterThan(
    1,
  )
})

test('what sets arms in motion or confirms a pose takes no press that was meant for the button before it', async () => {
  const arms = { robot_type: 'halvek_k330_rs_follower', leader_type: 'halvek_k330_rs_leader', fps: 30 }
  answers['GET /api/setup'] = { ...arms, readiness: { ...READY, calibration: false } }
  const waiting = { ...SCANNING, mode: 'manual', phase: 'leader_center', status: 'awaiting_next' }
  // Phase and status stay the same from pose to pose, so step_index is what tells the page that a
  // new pose is being asked for.
  let step_index = 0
  const job = () => ({ ...waiting, step_index })
  answers['POST /api/calibration/start'] = job
  answers['GET /api/calibration/c1'] = job
  answers['POST /api/calibration/c1/next'] = () => {
    step_index++
    return job()
  }
  const { changes } = await open()
  // Clicks as soon as the button is seen, without waiting for it to accept a press. This stands
  // for the second half of a double click that was meant for the button shown before.
  const pressAtOnce = async (name: string) => {
    await expect.element(button(name)).toBeVisible()
    ;(button(name).element() as HTMLButtonElement).click()
  }
  await button(/Calibration/).click()
  await pressAtOnce('Start calibration')
  // The early press sent nothing. The locator click that follows waits until the button can be
  // pressed, and that one counts.
  expect(changes).toEqual([])
  await button('Start calibration').click()
  await pressAtOnce('Confirm and continue')
  expect(commands(changes)).toEqual(['POST /api/calibration/start'])
  await button('Confirm and continue').click()
  await expect.poll(() => commands(changes)).toEqual(['POST /api/calibration/start', 'POST /api/calibration/c1/next'])
  // Waits until the last command is done, so that the early press meets the button of the next
  // pose and is not dropped merely because the button is busy.
  await expect.element(button('Confirm and continue')).not.toHaveAttribute('aria-busy')
  await pressAtOnce('Confirm and continue')
  // Five presses on the two buttons gave two commands: the three that came too early were dropped.
  expect(changes).toHaveLength(2)
})

test('the stop stays under the pointer when the steps appear', async () => {
  // A fixed size, because the test compares positions in pixels.
  await page.viewport(1120, 760)
  const reading = later()
  // Kept because the entry is replaced by a held read on the next line, and the same setup is
  // given later.
  const setup = answers['GET /api/setup']
  answers['GET /api/setup'] = () => reading.answer
  answers['GET /api/setup/verify-motion/active'] = MOVING
  connectBackend(answers)
  await render(<DevicePage />)
  // Compares the middles because the two buttons may differ in height. A move from 400 to 415
  // passes, one from 400 to 425 does not.
  const middleOf = async (stop: ReturnType<typeof button>) => {
    await expect.element(stop).toBeVisible()
    const { top, height } = stop.element().getBoundingClientRect()
    return top + height / 2
  }
  const before = await middleOf(button('Stop'))
  reading.give(setup)
  expect(Math.abs((await middleOf(button('Stop teleop'))) - before)).toBeLessThan(20)
})

test('a start whose answer got lost counts as running as soon as the backend tells of it', async () => {
  // A skipped zero step asks for no confirmation, so the start of the test follows directly from
  // the same press.
  answers['POST /api/setup/session-zero/start'] = { session_zero_id: 'z1', status: 'skipped' }
  // The arms do start, but the reply gets lost: the request fails while the active read already
  // tells of the session.
  answers['POST /api/setup/verify-motion/start'] = () => {
    answers['GET /api/setup/verify-motion/active'] = MOVING
    return nobodyThere()
  }
  await openTeleop()
  await button('Start teleop').click()
  await shows('Teleop running')
  await expect.element(button('Stop teleop')).toBeVisible()
})

test('a start that takes effect after its answer got lost is seen, and stopped when that was asked for', async () => {
  answers['POST /api/setup/session-zero/start'] = { session_zero_id: 'z1', status: 'skipped' }
  // Unlike in the test before, nothing is active yet when this request fails. The session appears
  // further down, after the stop has been answered.
  answers['POST /api/setup/verify-motion/start'] = nobodyThere
  answers['POST /api/setup/verify-motion/stop-active'] = { performed: false, session: null }
  answers['POST /api/setup/verify-motion/v1/stop'] = { ...MOVING, status: 'stopped', phase: 'stopped' }
  const { changes } = await openTeleop()
  await button('Start teleop').click()
  await button('Stop teleop').click()
  await expect.poll(() => commands(changes)).toContain('POST /api/setup/verify-motion/stop-active')
  // The start takes effect although the stop found nothing to end. The page has to remember that
  // stop and send one to v1 by itself.
  answers['GET /api/setup/verify-motion/active'] = MOVING
  await expect.poll(() => commands(changes), { timeout: 4000 }).toContain('POST /api/setup/verify-motion/v1/stop')
})

test('a start that is never answered holds nobody after its stop, and is stopped when it takes effect later', async () => {
  answers['POST /api/setup/session-zero/start'] = { session_zero_id: 'z1', status: 'skipped' }
  answers['POST /api/setup/verify-motion/start'] = () => later().answer
  answers['POST /api/setup/verify-motion/stop-active'] = { performed: false, session: null }
  answers['POST /api/setup/verify-motion/v1/stop'] = { ...MOVING, status: 'stopped', phase: 'stopped' }
  const { changes } = await openTeleop()
  await button('Start teleop').click()
  await button('Stop teleop').click()
  // The start request is still open here, yet the operator must be able to start again within 14
  // seconds. That wait is why this test has a time limit of its own.
  await expect.element(button('Start teleop'), { timeout: 14_000 }).toBeEnabled()
  answers['GET /api/setup/verify-motion/active'] = MOVING
  await expect.poll(() => commands(changes), { timeout: 4000 }).toContain('POST /api/setup/verify-motion/v1/stop')
}, 30_000)

test('work that the backend tells of does not wait for the late answer to its start', async () => {
  answers['GET /api/setup'] = { robot_type: 'so101_follower', readiness: { ...READY, calibration: false } }
  const start = later()
  const waiting = { ...SCANNING, mode: 'manual', phase: 'leader_center', status: 'awaiting_next' }
  // The work begins, but the answer to the start is not given in this test. The page has to take
  // the job from its reading of the active calibration.
  answers['POST /api/calibration/start'] = () => {
    answers['GET /api/calibration/active'] = { job: waiting }
    answers['GET /api/calibration/c1'] = waiting
    return start.answer
  }
  await open()
  await button(/Calibration/).click()
  await page.getByRole('checkbox').click()
  await button('Start calibration').click()
  await expect.element(button('Confirm and continue'), { timeout: 4000 }).toBeEnabled()
})

/** Arms that are calibrated until the saved calibration is given up. */
async function recalibrate() {
  // Giving up the calibration also changes the next read of the setup, so the page loses the saved
  // calibration only when this command has been answered.
  answers[GIVE_UP] = () => {
    answers['GET /api/setup'] = { robot_type: 'so101_follower', readiness: { ...READY, calibration: false } }
    return {}
  }
  const { changes } = await open()
  await button(/Calibration/).click()
  await button('Recalibrate').click()
  // Servo checks are left out so that the lists hold the commands whose order matters. It is a
  // function because more changes are recorded after this helper returns.
  const written = () => commands(changes).filter((operation) => operation !== 'POST /api/setup/servo-check')
  return { written }
}

test('arms that measure themselves give up the saved calibration right before, once they answer', async () => {
  const start = async () => {
    await page.getByRole('checkbox').click()
    await button('Start calibration').click()
  }
  answers['POST /api/setup/servo-check'] = { responded: false }
  const { written } = await recalibrate()
  await start()
  await expect.element(page.getByText(/Servo communication failed/)).toBeVisible()
  // Next stays enabled as long as the saved calibration counts, which makes it the visible sign
  // that a failed servo check has cost nothing.
  await expect.element(button('Next')).toBeEnabled()
  expect(written()).toEqual([])
  answers['POST /api/setup/servo-check'] = { responded: true }
  answers['POST /api/calibration/start'] = SCANNING
  answers['GET /api/calibration/c1'] = SCANNING
  answers['POST /api/calibration/c1/stop'] = stopCalibration
  await start()
  await shows('Calibrating')
  // The order matters: the calibration is given up after the servos have answered and directly
  // before the start.
  expect(written()).toEqual([GIVE_UP, 'POST /api/calibration/start'])
  await button('Stop').click()
  // Stopping does not bring the saved calibration back, so the way forward is closed.
  await expect.element(button('Next')).toBeDisabled()
})

test('no first pose is confirmed while the saved calibration still counts, and none stopped before costs it', async () => {
  const waiting = { ...SCANNING, mode: 'manual', phase: 'leader_center', status: 'awaiting_next', step_index: 0 }
  const ranging = { ...waiting, phase: 'leader_range', status: 'running', step_index: 1 }
  answers['POST /api/calibration/start'] = waiting
  answers['GET /api/calibration/c1'] = waiting
  answers['POST /api/calibration/c1/stop'] = stopCalibration
  const { written } = await recalibrate()
  await page.getByRole('radio', { name: /Manual/ }).click()
  await button('Start calibration').click()
  await button('Stop').click()
  await expect.element(button('Next')).toBeEnabled()
  // A manual calibration starts without giving anything up. The saved one goes with the first
  // confirmed pose, so a stop before that leaves it in place.
  expect(written()).not.toContain(GIVE_UP)

  // The second attempt gets its own id, so that the stopped state stored for c1 cannot be taken
  // for this job.
  answers['POST /api/calibration/start'] = { ...waiting, job_id: 'c2' }
  answers['GET /api/calibration/c2'] = { ...waiting, job_id: 'c2' }
  answers['POST /api/calibration/c2/next'] = () => {
    answers['GET /api/calibration/c2'] = { ...ranging, job_id: 'c2' }
    return { ...ranging, job_id: 'c2' }
  }
  // Set aside because this reply also changes the readiness, and it is needed again once the
  // refusal has been seen.
  const giveUp = answers[GIVE_UP]
  answers[GIVE_UP] = refusal(1000)
  await button('Start calibration').click()
  await button('Confirm and continue').click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  // The refused command is the last one sent. No next command follows it, so the pose is not
  // confirmed.
  expect(written().at(-1)).toBe(GIVE_UP)
  answers[GIVE_UP] = giveUp
  await button('Confirm and continue').click()
  await shows('Calibrating')
  // Pressing again repeats both in order: first give up, then confirm the pose.
  expect(written().slice(-2)).toEqual([GIVE_UP, 'POST /api/calibration/c2/next'])
})

test('a backend that gives nothing up while a calibration waits is asked before the next one', async () => {
  const waiting = { ...SCANNING, mode: 'manual', phase: 'leader_center', status: 'awaiting_next', step_index: 0 }
  answers['POST /api/setup/servo-check'] = { responded: true }
  answers['POST /api/calibration/start'] = waiting
  answers['GET /api/calibration/c1'] = waiting
  answers['POST /api/calibration/c1/stop'] = stopCalibration
  const { written } = await recalibrate()
  const giveUp = answers[GIVE_UP]
  // Refuses at the first pose, while the new calibration is waiting. The page has to learn from
  // this refusal for the start after it.
  answers[GIVE_UP] = refusal(4007)
  await page.getByRole('radio', { name: /Manual/ }).click()
  await button('Start calibration').click()
  await button('Confirm and continue').click()
  await expect.element(page.getByText(/Stop the current task first/)).toBeVisible()
  await button('Stop').click()
  answers[GIVE_UP] = giveUp
  await button('Start calibration').click()
  // The calibration is now given up before the start and not at the first pose, where it was
  // refused the time before.
  await expect.poll(() => written().slice(-2)).toEqual([GIVE_UP, 'POST /api/calibration/start'])
})

test('zero positions that are confirmed after the operator has cancelled do not set the arms in motion', async () => {
  const waiting = { session_zero_id: 'z1', status: 'waiting_confirmation' }
  answers['POST /api/setup/session-zero/start'] = waiting
  answers['GET /api/setup/session-zero/z1'] = waiting
  // The stop comes too late and is answered with completed, as though the positions had been
  // confirmed. The page has to go by the cancelling and not by this status.
  answers['POST /api/setup/session-zero/z1/stop'] = { session_zero_id: 'z1', status: 'completed' }
  const { changes } = await openTeleop()
  await button('Start teleop').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  await shows('Device ready')
  // No start of verify-motion is among the commands, so the arms were not set in motion.
  expect(commands(changes)).toEqual(['POST /api/setup/session-zero/start', 'POST /api/setup/session-zero/z1/stop'])
})

test('confirmed zero positions start the test once', async () => {
  const waiting = { session_zero_id: 'z1', status: 'waiting_confirmation' }
  answers['POST /api/setup/session-zero/start'] = waiting
  answers['GET /api/setup/session-zero/z1'] = waiting
  // The confirmation answers running and the next read says completed, so the page learns of the
  // end by polling.
  answers['POST /api/setup/session-zero/z1/confirm'] = () => {
    answers['GET /api/setup/session-zero/z1'] = { session_zero_id: 'z1', status: 'completed' }
    return { session_zero_id: 'z1', status: 'running' }
  }
  answers['POST /api/setup/verify-motion/start'] = MOVING
  answers['GET /api/setup/verify-motion/v1'] = MOVING
  const { changes } = await openTeleop()
  await button('Start teleop').click()
  await button('Confirm zero and start teleop').click()
  await shows('Teleop running')
  // Gives the page time for further polls, in which a completed session that is read again could
  // lead to a second start.
  await new Promise((resolve) => setTimeout(resolve, 1200))
  // The fps of 30 comes from the setup that the page has read.
  expect(changes.at(-1)).toEqual(['POST /api/setup/verify-motion/start', { fps: 30 }])
  // The start of the zero step, its confirmation and a single start of the test.
  expect(commands(changes)).toHaveLength(3)
})

test('who leaves arms that are already ending waits, and sends them no second stop', async () => {
  answers['GET /api/setup/verify-motion/active'] = MOVING
  answers['GET /api/setup/verify-motion/v1'] = MOVING
  // The session keeps reading as stopping until the test changes it, so leaving meets arms that
  // are already on their way to rest.
  answers['POST /api/setup/verify-motion/v1/stop'] = () => {
    const ending = { ...MOVING, status: 'stopping', phase: 'stopping' }
    answers['GET /api/setup/verify-motion/v1'] = ending
    return ending
  }
  const { changes } = await open()
  await button('Stop teleop').click()
  await shows('Stopping safely')
  await button(/Bind cameras/).click()
  await button('Stop and leave').click()
  // For this second the arms have not ended. A stop sent again on leaving would be recorded in the
  // meantime and counted below.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  answers['GET /api/setup/verify-motion/v1'] = { ...MOVING, status: 'stopped', phase: 'stopped' }
  answers['GET /api/setup/verify-motion/active'] = {}
  // The step that was asked for opens by itself once the arms are at rest.
  await expect.element(button(/Bind cameras/), { timeout: 4000 }).toHaveAttribute('aria-current', 'step')
  expect(changes.filter(([operation]) => operation === 'POST /api/setup/verify-motion/v1/stop')).toHaveLength(1)
})

test('arms that do not end get another stop from who has waited for them in vain', async () => {
  const ending = { ...MOVING, status: 'stopping', phase: 'stopping' }
  answers['GET /api/setup/verify-motion/active'] = ending
  answers['GET /api/setup/verify-motion/v1'] = ending
  answers['POST /api/setup/verify-motion/v1/stop'] = ending
  const { changes } = await open()
  await shows('Stopping safely')
  await button(/Bind cameras/).click()
  // Over three attempts the number of commands reads 0, 1, 2. Arms that are already ending are
  // waited for first, and a wait in vain is what brings another stop.
  expect(await leaveInVain(3, () => changes.length)).toEqual([0, 1, 2])
})

test('who leaves moving arms gets away only when the backend has let go of them', async () => {
  answers['GET /api/setup/verify-motion/active'] = MOVING
  answers['GET /api/setup/verify-motion/v1'] = MOVING
  // The reply says stopping, while the reads already say that the arm is held and still active.
  // Leaving has to wait for the release and not merely for the stop.
  answers['POST /api/setup/verify-motion/v1/stop'] = () => {
    const held = { ...MOVING, status: 'damped_hold', phase: 'damped_hold' }
    answers['GET /api/setup/verify-motion/v1'] = held
    answers['GET /api/setup/verify-motion/active'] = held
    return { ...MOVING, status: 'stopping', phase: 'stopping' }
  }
  // The request succeeds but released is false, so the page must look at the body and not take the
  // answer itself for a release.
  answers['POST /api/setup/verify-motion/v1/confirm-release'] = { verification_id: 'v1', released: false }
  const { setQuitGuard } = await open()
  await shows('Teleop running')
  await expect.poll(() => setQuitGuard).toHaveBeenLastCalledWith({ active: true, reason: 'device-teleop' })
  await button(/Bind cameras/).click()
  await button('Stop and leave').click()
  const release = button('Arm is home, confirm release')
  await expect.element(release, { timeout: 4000 }).toBeVisible()
  // A held arm must not be announced as an ended session.
  await expect.element(page.getByText('Teleop ended')).not.toBeInTheDocument()
  await release.click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  // After the failed release the button has to work again, since it is the way on from here.
  await expect.element(release).toBeEnabled()

  // Now the backend lets go, and the active read becomes empty as well. The step asked for before
  // the stop opens without another press, and the quit guard is lifted.
  answers['POST /api/setup/verify-motion/v1/confirm-release'] = () => {
    answers['GET /api/setup/verify-motion/active'] = {}
    return { verification_id: 'v1', released: true, status: 'released', phase: 'released' }
  }
  await release.click()
  await expect.element(button(/Bind cameras/)).toHaveAttribute('aria-current', 'step')
  await expect.poll(() => setQuitGuard).toHaveBeenLastCalledWith({ active: false, reason: null })
})

// Either end opens a dialog with a question of its own. The key that pressed the stop must not
// answer it by accident.
test.each([
  { status: 'damped_hold', asks: 'Arm is home, confirm release' },
  { status: 'stopped', asks: /Confirm teleop is normal/ },
])('the key of the stop, pressed once more, answers nothing when the arm is then $status', async ({ status, asks }) => {
  answers['GET /api/setup/verify-motion/active'] = MOVING
  answers['GET /api/setup/verify-motion/v1'] = MOVING
  answers['POST /api/setup/verify-motion/v1/stop'] = () => {
    const ended = { ...MOVING, status, phase: status }
    answers['GET /api/setup/verify-motion/v1'] = ended
    answers['GET /api/setup/verify-motion/active'] = ended
    return ended
  }
  const { changes } = await open()
  await shows('Teleop running')
  // The button is focused and pressed by key, so that the second Enter goes wherever the focus has
  // moved by then.
  button('Stop teleop').element().focus()
  await userEvent.keyboard('{Enter}')
  // Checks every 5 ms, so that the second Enter falls as close as possible to the moment the
  // dialog takes the focus.
  await vi.waitFor(() => expect(document.activeElement?.closest('.dialog')).toBeTruthy(), { interval: 5 })
  await userEvent.keyboard('{Enter}')
  await expect.element(button(asks)).toBeEnabled()
  // The stop is the one command sent: the second Enter neither released the arm nor confirmed the
  // test.
  expect(commands(changes)).toEqual(['POST /api/setup/verify-motion/v1/stop'])
})

test('arms that nobody can see any more are said to be unseen, and seen again', async () => {
  answers['GET /api/setup/verify-motion/active'] = MOVING
  // The active read still names the session, but its state cannot be read.
  answers['GET /api/setup/verify-motion/v1'] = nobodyThere
  await open()
  await shows('Teleop running')
  const notice = page.getByRole('alert')
  await expect.element(notice, { timeout: 3000 }).toHaveTextContent('The local backend is unavailable')
  // Not knowing the state must not take away the means to stop.
  await expect.element(button('Stop teleop')).toBeEnabled()
  answers['GET /api/setup/verify-motion/v1'] = MOVING
  await expect.element(notice, { timeout: 3000 }).not.toBeInTheDocument()
})

test('another project takes the stop away only when the arms rest', async () => {
  answers['GET /api/setup/verify-motion/active'] = MOVING
  answers['GET /api/setup/verify-motion/v1'] = MOVING
  const { requests } = await open()
  await shows('Teleop running')
  // Kept as an element, so that isConnected tells whether this very button has stayed. A query
  // would also find a new one after a reload.
  const stop = button('Stop teleop').element()
  const projectReads = () => requests.filter((operation) => operation === 'GET /api/projects/active').length
  const readsBefore = projectReads()
  notifyActiveProjectChanged('p2')
  // Time in which a reload that does not wait for the arms would show, as a removed button or
  // another read of the project.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect([stop.isConnected, projectReads()]).toEqual([true, readsBefore])
  answers['GET /api/setup/verify-motion/active'] = {}
  answers['GET /api/setup/verify-motion/v1'] = { ...MOVING, status: 'completed', phase: 'completed' }
  // The change of project was put off and not dropped: it is read once the session has ended, and
  // then the old button goes.
  await expect.poll(projectReads).toBeGreaterThan(readsBefore)
  expect(stop.isConnected).toBe(false)
})

test('a setup that cannot be read still stops the arms, and tells what was stopped', async () => {
  answers['GET /api/setup'] = refusal(1000)
  // Calibration and gravity compensation refuse their stops, so the teleop session is the one that
  // reports something stopped.
  answers['POST /api/calibration/stop-active'] = refusal(4401)
  answers['POST /api/setup/verify-motion/stop-active'] = { ...MOVING, status: 'stopping' }
  answers['POST /api/setup/gravity-compensation/stop-active'] = refusal(4302)
  connectBackend(answers)
  const pressAgain = async () => {
    await new Promise((resolve) => setTimeout(resolve, 700)) // Sooner it would be a double click.
    await button('Stop').click()
  }
  await render(<DevicePage />)
  await button('Stop').click()
  await shows('Teleop ended')
  // In the second round teleop has nothing to stop either. What is left is the zero session, which
  // is found by its active read and stopped by its id.
  answers['POST /api/setup/verify-motion/stop-active'] = { performed: false, session: null }
  answers['POST /api/setup/session-zero/z1/stop'] = () => {
    answers['GET /api/setup/session-zero/active'] = null
    return { session_zero_id: 'z1', status: 'stopped' }
  }
  // Any earlier the screen would see it, and show it in place of this stop.
  const begin = () => {
    answers['GET /api/setup/session-zero/active'] = { session_zero_id: 'z1', status: 'waiting_confirmation' }
  }
  // The pointerdown event comes before the click, so the session exists when the stop is handled.
  // With once, later presses do not bring it back.
  button('Stop').element().addEventListener('pointerdown', begin, { once: true })
  await pressAgain()
  await shows('Zero workflow cancelled')
  await pressAgain()
  await shows('Nothing of the device setup has the arms')
  // This read hangs from now on, and must not keep the page from telling that the calibration was
  // stopped.
  answers['GET /api/setup/session-zero/active'] = () => later().answer
  answers['POST /api/calibration/stop-active'] = STOPPED
  await pressAgain()
  await shows('Calibration stop sent')
})

test('a stop of unseen arms whose answer got lost is not sent again to an arm on its way home', async () => {
  answers['GET /api/setup'] = refusal(1000)
  answers['POST /api/calibration/stop-active'] = refusal(4401)
  answers['POST /api/setup/gravity-compensation/stop-active'] = refusal(4302)
  // The stop takes effect but its reply gets lost. The active read shows the arm as stopping,
  // which is the page's evidence that no repetition is needed.
  answers['POST /api/setup/verify-motion/stop-active'] = () => {
    answers['GET /api/setup/verify-motion/active'] = { ...MOVING, status: 'stopping' }
    return nobodyThere()
  }
  const { changes } = connectBackend(answers)
  await render(<DevicePage />)
  await button('Stop').click()
  await shows('Teleop ended')
  // Leaves time for a repeated stop to be recorded. The filter then leaves out the stops for the
  // other kinds of work.
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect(commands(changes).filter((command) => String(command).includes('verify-motion'))).toHaveLength(1)
})

// In each case one read fails or hangs while the arm is held. The value of after is the button
// expected once the arm is released; an empty one means that the page goes on loading.
test.each([
  { unread: 'GET /api/setup', how: 'is refused', answer: refusal(1000), after: 'Reconfigure' },
  { unread: 'GET /api/calibration/latest', how: 'hangs', answer: () => later().answer, after: 'Stop' },
  { unread: 'GET /api/projects/active', how: 'is refused', answer: refusal(1000), after: 'Refresh' },
  { unread: 'GET /api/projects/active', how: 'hangs', answer: () => later().answer, after: '' },
])('an arm that is held can be released while $unread $how', async ({ unread, answer, after }) => {
  answers[unread] = answer
  // Both the latest read and the read of v1 return this variable, so a release changes what the
  // two of them say at the same moment.
  let session: object = { ...MOVING, status: 'damped_hold' }
  answers['GET /api/setup/verify-motion/latest'] = () => ({ session })
  answers['GET /api/setup/verify-motion/v1'] = () => session
  answers['POST /api/setup/verify-motion/v1/confirm-release'] = () => {
    session = { ...MOVING, status: 'released', released: true }
    return session
  }
  connectBackend(answers)
  await render(<DevicePage />)
  const release = button('Arm is home, confirm release')
  await expect.element(release, { timeout: 3000 }).toBeVisible()
  await release.click()
  if (after) await expect.element(button(after), { timeout: 4000 }).toBeVisible()
  else await shows('Device setup · Loading…')
})

test('an arm at work has its stop as soon as the backend tells of it, however late, and waits for nothing else', async () => {
  // The session is told of after 1.8 seconds, while the read of the latest calibration hangs for
  // good. The stop has to appear without waiting for that second read.
  answers['GET /api/setup/verify-motion/active'] = () => delay(1800).then(() => MOVING)
  answers['GET /api/calibration/latest'] = () => later().answer
  connectBackend(answers)
  await render(<DevicePage />)
  await expect.element(button('Stop teleop'), { timeout: 4000 }).toBeVisible()
})

test('a stop that leaves the arm held does not look like its end, and is followed by the release', async () => {
  const unreadable = ['GET /api/setup', 'GET /api/setup/verify-motion/latest', 'GET /api/setup/verify-motion/active']
  // A copy taken before the refusals go in, so that the readable replies can be put back later.
  const readable = { ...answers }
  for (const read of unreadable) answers[read] = refusal(1000)
  answers['POST /api/calibration/stop-active'] = refusal(4401)
  answers['POST /api/setup/gravity-compensation/stop-active'] = refusal(4302)
  answers['POST /api/setup/verify-motion/stop-active'] = {
    performed: true,
    session: { ...MOVING, status: 'damped_hold' },
  }
  answers['GET /api/setup/verify-motion/v1'] = { ...MOVING, status: 'damped_hold' }
  connectBackend(answers)
  await render(<DevicePage />)
  await button('Stop').click()
  // The page can read hardly anything here, so this status comes from what the stop answered or
  // from the session it named.
  await shows('Damped hold')
  // Writes into the table that connectBackend was given; assigning a new object to answers would
  // not reach it. The last argument wins, so the active read tells of the held arm.
  Object.assign(answers, readable, { 'GET /api/setup/verify-motion/active': { ...MOVING, status: 'damped_hold' } })
  await expect.element(button('Arm is home, confirm release'), { timeout: 3000 }).toBeVisible()
})

test('a trial that a loose cable has ended can be made again without giving anything up', async () => {
  const failed = { ...MOVING, status: 'failed', phase: 'failed', error: { code: 4004 } }
  answers['GET /api/setup/verify-motion/latest'] = { session: failed, proof_matches_current_binding: true }
  // The first new attempt is refused. The offer to try again has to remain, because the second
  // attempt uses the same button.
  answers['POST /api/setup/session-zero/start'] = refusal(4007)
  const { changes } = await openTeleop()
  await shows('Error')
  await button('Teleop again').click()
  await expect.element(page.getByText(/The hardware is in use by another task/)).toBeVisible()
  answers['POST /api/setup/session-zero/start'] = { session_zero_id: 'z1', status: 'skipped' }
  // The new session has its own id, so 'Teleop running' cannot stem from the failed v1.
  answers['POST /api/setup/verify-motion/start'] = { ...MOVING, verification_id: 'v2' }
  answers['GET /api/setup/verify-motion/v2'] = { ...MOVING, verification_id: 'v2' }
  await button('Teleop again').click()
  await shows('Teleop running')
  expect(commands(changes)).not.toContain('POST /api/setup/verify-motion/v1/acknowledge-failure')
})

test('a verdict that the backend does not take locks nobody up', async () => {
  const stopped = { ...MOVING, status: 'stopped', phase: 'stopped' }
  answers['GET /api/setup/verify-motion/latest'] = { session: stopped, proof_matches_current_binding: true }
  answers['POST /api/setup/verify-motion/v1/confirm'] = refusal(4203)
  await openTeleop()
  // While the question is open and no answer has been refused, the dialog offers no way to close
  // it.
  await expect.element(page.getByRole('dialog').getByRole('button', { name: 'Close' })).not.toBeInTheDocument()
  await button(/Confirm teleop is normal/).click()
  // After the refusal Close is there and leads to the calibration step.
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  await expect.element(button(/Calibration/)).toHaveAttribute('aria-current', 'step')
  await button(/Teleop check/).click()
  // Closing did not answer the question: it is asked again when the operator comes back.
  await expect.element(button(/Confirm teleop is normal/)).toBeVisible()
})

test('a task that the backend no longer knows does not look like a running one', async () => {
  answers['GET /api/calibration/active'] = { job: SCANNING }
  // The read that fails also empties the active entry, so both agree that the job is gone.
  // refusal() makes a reply function, which is why it is called once more here.
  answers['GET /api/calibration/c1'] = () => {
    answers['GET /api/calibration/active'] = {}
    return refusal(4401)()
  }
  await open()
  await shows('Calibrating')
  await shows('Calibration complete')
  await expect.element(page.getByRole('alert')).toHaveTextContent('The calibration task was not found.')
})

test('a start that needs another calibration first leads there', async () => {
  answers['POST /api/setup/session-zero/start'] = refusal(4006)
  await openTeleop()
  await button('Start teleop').click()
  // The refused start moves the operator to the calibration step, and the alert with the reason is
  // still visible there.
  await expect.element(button(/Calibration/)).toHaveAttribute('aria-current', 'step')
  await expect.element(page.getByRole('alert')).toBeVisible()
})

test('arms that could not be reached are not called ready, until the operator has gone on', async () => {
  answers['POST /api/setup/session-zero/start'] = refusal(4004)
  await openTeleop()
  await button('Start teleop').click()
  await shows('Error')
  // The readiness from the setup has not changed and would still say ready, so the failed start
  // has to outweigh it.
  await expect.element(page.getByText('Device ready')).not.toBeInTheDocument()
  await button(/Bind Serial Port/).click()
  await button(/Teleop check/).click()
  // Going to another step and back clears the failure, and the readiness counts again.
  await shows('Device ready')
})

test('what was learned of other arms is forgotten with them', async () => {
  const failed = { ...MOVING, status: 'failed', phase: 'failed', error: { code: 4015 } }
  answers['POST /api/setup/session-zero/start'] = { session_zero_id: 'z1', status: 'skipped' }
  answers['POST /api/setup/verify-motion/start'] = failed
  // Stores the profile that was sent as the new setup, so the page reads back the arms just
  // chosen. Object() makes the untyped body spreadable.
  answers['PUT /api/setup/profile'] = (body) => {
    answers['GET /api/setup'] = { ...Object(body), readiness: READY }
    return {}
  }
  await openTeleop()
  await button('Start teleop').click()
  await shows('Error')
  await button(/Pair device/).click()
  await button(/K330 RS/).click()
  await button('Reconfigure').click()
  await button(/K330 RS.*Selected/).click()
  await button(/Teleop check/).click()
  // The failure belonged to the first pair of arms and must not be shown for the one chosen since.
  await shows('Device ready')
})
