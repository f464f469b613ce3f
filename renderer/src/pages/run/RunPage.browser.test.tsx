/*
 * Drives the run screen in a browser against a stubbed backend. Three shared variables are set
 * anew before each test: `answers` holds the replies to requests, `listed` the runs that the
 * backend names at the moment, and `channels` the stubbed live connections. A test prepares the
 * answers, calls `open` to render the screen, and then changes these variables to let the backend
 * move on. News reaches the screen through the run list, which it reads again, or through `tell`,
 * which pushes a message over the newest channel. Many tests turn on answers that are lost, late
 * or refused, and check that the state and the stop stay right.
 */
import { StrictMode } from 'react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ActiveTaskNavigationModal } from '../../app/ActiveTaskNavigationModal'
import { BackendStartupProvider } from '../../app/contexts/BackendStartupContext'
import { CloudAccountProvider } from '../../app/contexts/CloudAccountContext'
import { api } from '../../shared/api'
import { requestActiveTaskAction } from '../../shared/arms/activeTaskNavigation'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { connectBackend, later, nobodyThere, refusal, stubChannels } from '../backend.fixture'
import { makeDataset } from '../dataset/makeDataset'
import { RunPage } from './RunPage'

/**
 * The base of the other run records: they spread it and change a few fields, so they share the id
 * `r1` and the same times unless a test sets others.
 */
const RUNNING = {
  run_id: 'r1',
  status: 'running',
  run_backend: 'local_inference',
  model_id: 'm',
  task_text: 'Sort',
  robot_client_status: 'running',
  run_stage: 'running',
  created_at: '2026-01-01T12:00:00Z',
  updated_at: '2026-01-01T12:00:00Z',
}
const STOPPING = { ...RUNNING, status: 'stopping', stop_pending: true }
/**
 * The run has ended its motion but still owns the arm, so the screen asks for a confirmed release
 * instead of offering a stop.
 */
const HELD = { ...RUNNING, status: 'damped_hold', hardware_ownership_active: true }
/**
 * `released` is what sets this apart from a run that merely says it has stopped; the way out of
 * the screen is tested against it.
 */
const STOPPED = { ...RUNNING, status: 'stopped', released: true }

const START = 'POST /api/runs'
const STOP = 'POST /api/runs/r1/stop'
const RELEASE = 'POST /api/runs/r1/confirm-release'

/** What the backend lists at the moment. */
let listed: object[]
/**
 * Keyed by method and path. A value is given as it stands, a function is called for its reply.
 * Tests replace entries after `open` too, and the next request gets the new one.
 */
let answers: Parameters<typeof connectBackend>[0]
let channels: EventTarget[]

// The storages are cleared because the screen keeps things there between mounts, such as the
// chosen mode and the runs the operator has stopped. Left over, they would change which buttons
// the next test finds.
beforeEach(() => {
  setLanguage('en')
  sessionStorage.clear()
  localStorage.clear()
  window.location.hash = '#/run'
  listed = []
  // The least that lets a local run start: one model, one local computer and a virtual arm. With
  // this arm no confirmation is asked, so `start` needs just two clicks.
  answers = {
    'GET /api/cloud/auth/me': { authenticated: false, user: null },
    'GET /api/runs': () => listed,
    'GET /api/models': [{ model_id: 'm', display_name: 'Sorter', policy_type: 'act' }],
    'GET /api/account/compute-hardware': [{ hardware_id: 'local' }],
    'GET /api/preferences': {},
    'GET /api/setup': { robot_type: 'vantorel_virtual_so101_follower', previews_enabled: false },
    'GET /api/setup/rs-follower-motion': {},
    'GET /api/media/video/status': {},
    'POST /api/setup/camera-preview/release': {},
  }
  // Starts out without a channel and grows as the screen connects, which is why tests wait for its
  // length before they call `tell`.
  channels = stubChannels()
})

/**
 * Can be called twice in one test to act out a reload: the storages are left alone, so the second
 * screen finds what the first one kept. The modal and the toasts are rendered beside the page
 * because some tests act on them or read from them.
 */
async function open() {
  const backend = connectBackend(answers)
  const { unmount } = await render(
    <StrictMode>
      <BackendStartupProvider>
        <CloudAccountProvider>
          <RunPage onOpenCloudAuth={() => {}} />
          <ActiveTaskNavigationModal />
          <ToastPortal />
        </CloudAccountProvider>
      </BackendStartupProvider>
    </StrictMode>,
  )
  // Counts the requests sent so far under one method and path, so a test can tell one stop from
  // two, and a stop from none.
  const sent = (operation: string) => backend.changes.filter(([name]) => name === operation).length
  return { sent, unmount }
}

/**
 * Needs an open channel: with an empty array, `at(-1)` is undefined and the call throws. The
 * message does not touch `listed`, so the list may go on telling something older.
 */
const tell = (run: object) =>
  channels.at(-1)!.dispatchEvent(new MessageEvent('message', { data: JSON.stringify({ type: 'run_state', run }) }))

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Looks inside the status element only, since the same word may stand elsewhere on the page.
 */
const state = (name: string) => page.getByRole('status').getByText(name, { exact: true })
/**
 * Locators are looked up anew at each use, so this one can be made before anything is rendered.
 */
const release = button('Arm is home, confirm release')
/**
 * Leaves time for the screen to ask the backend again by itself, which many expectations here wait
 * for.
 */
const soon = { timeout: 6000 }

/**
 * Picks the local mode and starts. On a setup that asks for confirmation this ends at the open
 * question, and the test has to click on.
 */
async function start() {
  await button('Run locally').click()
  await button('Start local inference').click()
}

test('a stop that comes before the run has a name is sent as soon as it has one', async () => {
  const started = later()
  // The answer stays open until `give` is called, so the test decides what happens between the
  // request and its reply.
  answers[START] = started.answer
  answers[STOP] = () => {
    listed = [HELD]
    return HELD
  }
  const { sent } = await open()
  await start()
  await expect.element(state('Starting')).toBeVisible()
  // The start must be on its way before the click on Stop. Otherwise this would test a start that
  // was called off before it was sent, which is the next case.
  await expect.poll(() => sent(START)).toBe(1)
  await button('Stop').click()
  // Without a run id there is no address to send the stop to, so it has to wait for the answer.
  expect(sent(STOP)).toBe(0)
  started.give(RUNNING)
  await expect.element(release, soon).toBeVisible()
  expect(sent(STOP)).toBe(1)
})

test('a run that was stopped before it was asked for never begins', async () => {
  const cameras = later()
  // The screen gives the cameras back before it asks for the run. Holding this answer opens the
  // gap in which the stop arrives.
  answers['POST /api/setup/camera-preview/release'] = cameras.answer
  const { sent } = await open()
  await start()
  await button('Stop').click()
  cameras.give({})
  await expect.element(button('Start local inference'), soon).toBeVisible()
  // Checked after the start button has come back, when the cameras are long released and a start
  // would have gone out.
  expect(sent(START)).toBe(0)
})

test('a start of which nothing is heard is told so, holds nobody who has stopped it, and is stopped when it comes after all', async () => {
  const started = later()
  answers[START] = started.answer
  answers[STOP] = STOPPED
  const { sent } = await open()
  await start()
  await button('Stop').click()
  // The waits in this test can add up to 18 seconds, 12 here and 6 below, hence the raised limit
  // of 30 seconds at its end.
  await expect.element(page.getByText('Nothing heard of the start yet'), { timeout: 12_000 }).toBeVisible()
  await expect.element(button('Start local inference'), soon).toBeEnabled()
  expect(sent(STOP)).toBe(0)
  // The late answer finds a form that is free again. The earlier stop must still count, or the arm
  // would move after the operator had called it off.
  started.give(RUNNING)
  await expect.poll(() => sent(STOP)).toBe(1)
}, 30_000)

test('a start whose answer is lost shows as soon as the backend lists it', async () => {
  answers[START] = () => {
    // The run turns up in the list 1.5 seconds after the answer was lost, so for that time the
    // screen can only say that it is starting.
    setTimeout(() => (listed = [RUNNING]), 1500)
    return nobodyThere()
  }
  await open()
  await start()
  await expect.element(state('Starting')).toBeVisible()
  await expect.element(state('Running'), soon).toBeVisible()
  await expect.element(button('Stop')).toBeVisible()
})

test('a run that is taken up again, here or elsewhere, shows its stop at once', async () => {
  listed = [{ ...STOPPED, can_reconnect: true }]
  answers['POST /api/runs/r1/reconnect'] = () => {
    // Each piece of news in this test is later than the one before: 12:00 for the stopped run,
    // then 12:05, 12:06 and 12:10.
    setTimeout(() => (listed = [{ ...RUNNING, updated_at: '2026-01-01T12:05:00Z' }]), 300)
    return nobodyThere()
  }
  await open()
  await button('Run locally').click()
  await button('Reconnect').click()
  await expect.element(state('Starting')).toBeVisible()
  await expect.element(state('Running'), soon).toBeVisible()
  await expect.element(button('Stop')).toBeVisible()
  await expect.poll(() => channels.length).toBeGreaterThan(0)
  // The list still names the run as running at 12:05. The message of 12:06 is newer, so the stop
  // has to go in spite of the list.
  tell({ ...STOPPED, updated_at: '2026-01-01T12:06:00Z' })
  await expect.element(button('Stop')).not.toBeInTheDocument()

  // Nobody has clicked anything here: the run was taken up elsewhere, and the list alone brings
  // the stop back.
  listed = [{ ...RUNNING, updated_at: '2026-01-01T12:10:00Z' }]
  await expect.element(button('Stop'), soon).toBeVisible()
})

test('what an earlier run still has in the cloud can be given back, also when the answer is lost', async () => {
  const inCloud = { ...RUNNING, run_id: 'r0', status: 'failed', run_backend: 'cloud_inference' }
  // Reconnectable and with its machine still running, which together make the page treat it as
  // something left in the cloud.
  const left = { ...inCloud, can_reconnect: true, inference_deployment_status: 'RUNNING' }
  // The local run is five minutes newer, so it is the one whose details are shown. The cloud run
  // has to be found behind it.
  listed = [{ ...STOPPED, updated_at: '2026-01-01T12:05:00Z' }, left]
  answers['POST /api/runs/r0/stop'] = () => {
    // The stop has worked although its answer is lost. The list is the only place where the screen
    // can see that the machine is gone.
    listed = [STOPPED, { ...inCloud, inference_deployment_status: 'STOPPED' }]
    return nobodyThere()
  }
  await open()
  await button('Run locally').click()
  await expect.element(page.getByText(/still has a machine in the cloud/)).toBeVisible()
  // It would move the arm for a run that nobody sees.
  await expect.element(button('Reconnect')).not.toBeInTheDocument()
  await button('Stop').click()
  await expect.element(page.getByText('Stop sent')).toBeVisible()
  await expect.element(button('Stop')).not.toBeInTheDocument()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('what was open of a run in the cloud goes with its account', async () => {
  listed = [{ ...STOPPED, run_backend: 'cloud_inference', inference_deployment_id: 'd1' }]
  answers['GET /api/cloud/auth/me'] = { authenticated: true, user: { id: 'u' }, account: 'o@example.org' }
  answers['GET /api/inference/d1/logs'] = { text: 'GPU is warm' }
  await open()
  await page.getByText('Run diagnostics').click()
  await button('View deployment logs').click()
  await expect.element(page.getByText('GPU is warm')).toBeVisible()
  // Changed before the refused call below, so that whoever asks again for the account finds nobody
  // signed in.
  answers['GET /api/cloud/auth/me'] = { authenticated: false, user: null }
  answers['GET /api/account'] = refusal(3101, 'cloud.auth.required')
  // Any call that needs the account would do; this one fails with the sign-in error, and the
  // screen has to drop the logs because of it.
  await expect(api.getAccount()).rejects.toThrow()
  await expect.element(page.getByText('GPU is warm')).not.toBeInTheDocument()
})

test('a start that the browser has sent twice is one start, and its end is the end', async () => {
  answers[START] = () => {
    listed = [RUNNING]
    // `refusal` makes a function that fits into `answers`. Inside another answer it has to be
    // called at once, hence the second pair of brackets.
    return refusal(6029, 'run.already_active', 'Busy')()
  }
  await open()
  await start()
  await expect.element(state('Running'), soon).toBeVisible()
  // The listed run matches what was asked for, so the refusal is no trouble to the operator and no
  // alert may show.
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  listed = [STOPPED]
  await expect.element(button('Start local inference'), soon).toBeEnabled()
  await expect.element(button('Stop')).not.toBeInTheDocument()
})

test('whoever was refused because somebody else was quicker is told so, can stop that run, and finds his own task again', async () => {
  answers['GET /api/models'] = [{ model_id: 'm', display_name: 'Sorter', policy_type: 'pi05' }]
  // The different task is what shows that this run belongs to somebody else. With the same task it
  // could pass for the operator's own start, as in the test before.
  const other = { ...RUNNING, policy_type: 'pi05', task_text: 'Pour' }
  answers[START] = () => {
    listed = [other]
    return refusal(6029, 'run.already_active', 'Busy')()
  }
  await open()
  const task = page.getByLabelText('Task', { exact: true })
  await button('Run locally').click()
  await task.fill('Take the blue one')
  await start()
  await button('Confirm start').click()
  await expect.element(state('Running'), soon).toBeVisible()
  await expect.element(button('Stop')).toBeVisible()
  // While the other run is at work the field shows its task; the operator's own text is kept aside
  // and comes back after the end.
  await expect.element(task).toHaveValue('Pour')
  await expect.element(page.getByRole('alert').first()).toHaveTextContent('6029')
  listed = [{ ...other, status: 'stopped' }]
  await expect.element(button('Start local inference'), soon).toBeEnabled()
  await expect.element(task).toHaveValue('Take the blue one')
})

test('a question about one model is never answered for another, and a new model takes no place of the chosen one', async () => {
  const [sorter, other] = ['Sorter', 'Other'].map((display_name) => ({
    model_id: display_name,
    display_name,
    policy_type: 'act',
  }))
  // Not the virtual arm of the other tests, so a start opens the question first.
  answers['GET /api/setup'] = { robot_type: 'so101_follower', previews_enabled: false }
  answers['GET /api/models'] = [sorter]
  // A refused start makes the page read its parts again, which is how the changed model list below
  // gets to the screen.
  answers[START] = refusal(6030, 'run.source.not_ready', 'Gone')
  const { sent } = await open()
  const ask = async () => {
    await start()
    await expect.element(button('Confirm start')).toBeEnabled()
  }
  await ask()
  // The new model is put first, so a choice by position would jump from Sorter to Other. The
  // unpressed button shows that it did not.
  answers['GET /api/models'] = [other, sorter]
  await button('Confirm start').click()
  await expect.element(page.getByRole('button', { name: /^Other/ })).toHaveAttribute('aria-pressed', 'false')
  await ask()
  // Now the chosen model vanishes while the question about it is open. The request behind the
  // question changes with that, and the page closes it.
  answers['GET /api/models'] = [other]
  await api.updatePreferences({}).catch(() => {}) // After a failed write, the screen reads again.
  await expect.element(button('Confirm start')).not.toBeInTheDocument()
  // One start from the first confirmation and none from the second question, which was never
  // answered.
  expect(sent(START)).toBe(1)
})

/**
 * Brings an evaluation to the running state. The dataset `Old` is there from the beginning and
 * must not be taken for the result; `save` adds `New` to the same array, so the next read of the
 * list has it.
 */
async function evaluate() {
  const datasets: object[] = [{ dataset_id: 'd1', dataset_name: 'Old' }]
  answers['GET /api/datasets'] = () => datasets
  answers[START] = () => {
    listed = [RUNNING]
    return RUNNING
  }
  const screen = await open()
  await button('Run locally').click()
  await button('Evaluate & collect').click()
  await button('Start evaluate & collect').click()
  await expect.element(state('Running'), soon).toBeVisible()
  return { ...screen, save: () => datasets.unshift({ dataset_id: 'd2', dataset_name: 'New', episode_count: 3 }) }
}
/**
 * Put together from the name and the episode count that `save` gives, so it also proves that the
 * right dataset was found.
 */
const saved = page.getByText('Saved as “New” with 3 episodes.')

test('an evaluation says what it has saved', async () => {
  const { save } = await evaluate()
  // The dataset is listed before the end of the run is told, so it is there to be found when the
  // screen looks for it.
  save()
  tell({ ...RUNNING, status: 'completed', updated_at: '2026-01-01T12:05:00Z' })
  await expect.element(saved, soon).toBeVisible()
})

test('whoever stops an evaluation by leaving learns on the next screen what was saved', async () => {
  const { save, unmount } = await evaluate()
  answers[STOP] = () => {
    listed = [STOPPED]
    return STOPPED
  }
  // The order matters: the page is gone before the dataset exists, so nothing the page itself had
  // seen can explain the message. Only the toasts are rendered on the next screen.
  const leave = vi.fn(async () => {
    await unmount()
    await render(<ToastPortal />)
    save()
  })
  requestActiveTaskAction(leave)
  await button('Stop and leave').click()
  await expect.element(saved, soon).toBeVisible()
  // Leaving twice would unmount and render twice, so the number of calls is checked as well.
  expect(leave).toHaveBeenCalledOnce()
})

test.each([
  {
    which: 'of a project that is opened next',
    // The dataset appears, but by then another project is the active one, so it cannot be the
    // result of this run.
    appear(save: () => void) {
      answers['GET /api/projects/active'] = { project_id: 'other' }
      save()
    },
  },
  // Last: the name is known from then on.
  { which: 'that its operator makes next', appear: (save: () => void) => makeDataset('New', async () => save()) },
])('an evaluation that saved nothing claims no dataset $which', async ({ appear }) => {
  const { save, unmount } = await evaluate()
  await unmount()
  await render(<ToastPortal />)
  await appear(save)
  // Wrapped only now, so the count leaves out what was read before the dataset appeared.
  const list = vi.fn(answers['GET /api/datasets'] as () => object)
  answers['GET /api/datasets'] = list
  // Absence proves nothing until somebody has looked. Two reads of the list make sure that the
  // search has met the new dataset before the message is found missing.
  await expect.poll(() => list.mock.calls.length, soon).toBe(2)
  await expect.element(saved).not.toBeInTheDocument()
})

test('a refused start leaves everything as it was', async () => {
  // The same refusal as for a doubled start, but `listed` stays empty. No run explains it, so the
  // error has to be shown.
  answers[START] = refusal(6029, 'run.already_active', 'Busy')
  await open()
  await start()
  await expect.element(page.getByRole('alert').first()).toBeVisible()
  await expect.element(button('Start local inference'), soon).toBeEnabled()
})

test('a run is stopped while everything else of the screen still hangs', async () => {
  // These answers never come, so the stop may depend on neither the model, the setup nor the
  // preferences.
  for (const path of ['/api/models', '/api/setup', '/api/preferences']) answers[`GET ${path}`] = later().answer
  listed = [RUNNING]
  answers[STOP] = () => {
    listed = [HELD]
    // The answer says stopping while the list already says held. The release is offered once the
    // list has been read again.
    return STOPPING
  }
  await open()
  await button('Stop').click()
  await expect.element(release, soon).toBeVisible()
  await expect.element(button('Stop')).not.toBeInTheDocument()
})

test('after a reload the run can be stopped before the backend has told of it', async () => {
  listed = [RUNNING]
  const { unmount } = await open()
  await expect.element(state('Running')).toBeVisible()
  await unmount()
  // From here on the list stays silent, so the second screen knows of the run only what the first
  // one left in the storage.
  answers['GET /api/runs'] = later().answer
  // With the list silent, the answer to the stop is the only source from which the screen can
  // learn that the arm is held.
  answers[STOP] = HELD
  const { sent } = await open()
  await button('Stop').click()
  await expect.element(release, soon).toBeVisible()
  expect(sent(STOP)).toBe(1)
})

test('what a lost channel said last stays until the backend is asked, and counts as unconfirmed', async () => {
  listed = [RUNNING]
  await open()
  await expect.poll(() => channels.length).toBeGreaterThan(0)
  tell({ ...RUNNING, status: 'reconnecting' })
  await expect.element(state('Reconnecting')).toBeVisible()
  // The list fails before the channel closes. In the other order a quick read could replace the
  // state that this test wants to see kept.
  answers['GET /api/runs'] = nobodyThere
  channels.at(-1)!.dispatchEvent(new Event('close'))
  await expect.element(page.getByText(/The local backend is unavailable/).first()).toBeVisible()
  // The word stays but the tone turns neutral, because the page takes the tone for the unknown
  // while the backend cannot be read.
  await expect.element(state('Reconnecting')).toHaveAttribute('data-tone', 'neutral')
  // An unconfirmed run may still move the arm, so its stop must not go away with the connection.
  await expect.element(button('Stop')).toBeVisible()
  listed = [STOPPED]
  answers['GET /api/runs'] = () => listed
  await expect.element(state('Stopped'), soon).toBeVisible()
})

test('a stop is sent again when no answer comes, but not to a run that is already ending', async () => {
  listed = [RUNNING]
  let attempts = 0
  answers[STOP] = () => {
    // The first stop is lost and the run goes on, so it has to be sent again. The second is lost
    // too, but now the list says stopping, and a third would be one too many.
    if (++attempts === 2) listed = [STOPPING]
    return nobodyThere()
  }
  await open()
  const stop = button('Stop')
  // Both clicks of the double click count as one stop; otherwise the total of two below would not
  // hold.
  await stop.dblClick()
  await expect.element(state('Stopping'), soon).toBeVisible()
  await stop.click()
  await expect.element(stop).toHaveAttribute('aria-busy', 'true')
  expect(attempts).toBe(2)
  listed = [STOPPED]
  await expect.element(state('Stopped'), soon).toBeVisible()
  await expect.element(stop).not.toBeInTheDocument()
})

test('a harder stop is sent beside one without an answer, and again when it got lost', async () => {
  listed = [RUNNING]
  let attempts = 0
  answers[STOP] = () => {
    listed = [{ ...STOPPING, force_stop_available: true }]
    // The first stop hangs, the second, from Force stop, gets lost, and its repeat makes the
    // third. Had the hanging one blocked the others, the count would stay at 1.
    return ++attempts === 2 ? nobodyThere() : later().answer
  }
  await open()
  await button('Stop').click()
  await button('Force stop').click(soon)
  await expect.poll(() => attempts, soon).toBe(3)
})

test('the way out leads over stop and release, and only a confirmed release opens it', async () => {
  listed = [RUNNING]
  answers[STOP] = () => {
    listed = [HELD]
    return STOPPING
  }
  // Answers without an error but with the arm still held. An answered request is not yet a
  // release, so the way out stays shut.
  answers[RELEASE] = () => HELD
  const leave = vi.fn()
  const { sent } = await open()
  await expect.element(state('Running')).toBeVisible()
  requestActiveTaskAction(leave)
  await button('Stop and leave').click()
  await release.click(soon)
  await expect.element(page.getByText(/did not confirm a safe robot release/).first()).toBeVisible()
  expect(leave).not.toHaveBeenCalled()

  // Now the answer carries `released`, and the list agrees with it.
  answers[RELEASE] = () => {
    listed = [STOPPED]
    return STOPPED
  }
  await release.click()
  await expect.poll(() => leave.mock.calls.length).toBe(1)
  expect(sent(STOP)).toBe(1)
  // A cloud that lags behind brings no second stop.
  await expect.element(release).not.toBeInTheDocument()
  await expect.element(button('Stop')).not.toBeInTheDocument()
})

test('a run that the operator has stopped is offered no second stop, unless it says that it has the arm', async () => {
  // Stands for a stop in an earlier visit: run id against the time of the stop. It has to be
  // stored before `open`, as the page reads it on its way in.
  const mark = JSON.stringify({ r1: Date.now() })
  sessionStorage.setItem('vantorel.robotics.run.userStoppedTimestamps', mark)
  listed = [RUNNING]
  await open()
  await expect.element(state('Running')).toBeVisible()
  await expect.element(button('Stop')).not.toBeInTheDocument()
  await expect.poll(() => channels.length).toBeGreaterThan(0)
  // The message outweighs the mark: a run that says it owns the arm must be stoppable whatever the
  // operator did before.
  tell({ ...RUNNING, hardware_ownership_active: true })
  await expect.element(button('Stop')).toBeVisible()
})

test('without an open project the screen leads to the projects, but a run at work comes first', async () => {
  answers['GET /api/projects/active'] = {}
  listed = [RUNNING]
  await open()
  await expect.element(button('Stop')).toBeVisible()
  await expect.element(state('Running')).toBeVisible()
  // The list and the channel both tell the end, so neither can bring the running state back.
  listed = [STOPPED]
  tell(STOPPED)
  await expect.element(page.getByRole('link', { name: 'Go to project list' })).toBeVisible()
})

test('what could not be read at first is read again by itself', async () => {
  // Kept so that the good answer can be put back after the refusal.
  const models = answers['GET /api/models']
  answers['GET /api/models'] = refusal(1000)
  await open()
  await expect.element(page.getByText('Model list unavailable')).toBeVisible()
  answers['GET /api/models'] = models
  await expect.element(button('Run locally'), { timeout: 8000 }).toBeVisible()
})

test('the form waits only for what a run needs, and says for what', async () => {
  const setup = later()
  // Neither of these is needed by this run, so the form has to open up although they never answer.
  for (const path of ['/api/preferences', '/api/setup/rs-follower-motion']) answers[`GET ${path}`] = later().answer
  answers['GET /api/setup'] = setup.answer
  await open()
  await button('Run locally').click()
  await expect.element(page.getByText('Device Setup · Loading…')).toBeVisible()
  await expect.element(button('Start local inference')).toBeDisabled()
  // The setup was the last thing missing. The same button that was disabled a moment ago has to
  // open without another click.
  setup.give({ robot_type: 'vantorel_virtual_so101_follower' })
  await expect.element(button('Start local inference')).toBeEnabled()
})

test('no GPU is rented in place of the preferred one that could not be read', async () => {
  answers['GET /api/cloud/auth/me'] = { authenticated: true, user: { id: 'u', email: 'u@example.com' } }
  // Two options, so that there is a real choice. The screen must not take the first one when it
  // does not know which is preferred.
  answers['GET /api/cloud/training-gpu-options'] = ['A', 'B'].map((name) => ({ name, credits_per_hour: 10 }))
  answers['GET /api/account/billing/wallet'] = { credits_remaining: 100 }
  answers['GET /api/preferences'] = refusal(1000)
  answers['PATCH /api/preferences'] = later().answer // To remember the choice is not what the run waits for.
  await open()
  await expect.element(button('Start cloud inference')).toBeDisabled()
  await page.getByRole('combobox', { name: 'Inference hardware' }).selectOptions('cloud:B')
  await expect.element(button('Start cloud inference')).toBeEnabled()
  await button('Start cloud inference').click()
  // The question names the hardware that was picked by hand, not the first of the list.
  await expect.element(page.getByRole('dialog').getByText('B · ')).toBeVisible()
})

test('a run that fails before the eyes of the operator says why', async () => {
  listed = [RUNNING]
  await open()
  await expect.poll(() => channels.length).toBeGreaterThan(0)
  // The run was seen at work first. One that is already failed when it is first listed would raise
  // no toast.
  tell({ ...RUNNING, status: 'failed', error: { user_message: 'The motor is too hot.' } })
  await expect.element(page.getByText('The motor is too hot.').last()).toBeVisible()
  await expect.element(state('Error')).toHaveAttribute('data-tone', 'bad')
})

test('the next run begins with what the arm was told last', async () => {
  // The model brings its own task, `Sort`. Seeing another text at the end shows that it comes from
  // the run and not from the model.
  answers['GET /api/models'] = [{ model_id: 'm', display_name: 'Sorter', policy_type: 'pi05', task_text: 'Sort' }]
  const told = { ...RUNNING, policy_type: 'pi05', task_text: 'Take the blue one' }
  listed = [told]
  answers['PATCH /api/runs/r1/task'] = () => {
    // A new record takes the place of the old one, so the change is seen in the list as well as in
    // the answer.
    listed = [{ ...told, task_text: 'Take the green one' }]
    return listed[0]!
  }
  const { sent } = await open()
  const task = page.getByLabelText('Task', { exact: true })
  await expect.element(task).toHaveValue('Take the blue one')
  await task.fill('Take the green one')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => sent('PATCH /api/runs/r1/task')).toBe(1)
  await expect.poll(() => channels.length).toBeGreaterThan(0)
  tell({ ...STOPPED, policy_type: 'pi05', task_text: 'Take the green one' })
  await expect.element(state('Stopped'), soon).toBeVisible()
  await expect.element(task).toHaveValue('Take the green one')
})

test('typed motor gains stay while none can be read, and while others are told anew', async () => {
  const MOTION = 'GET /api/setup/rs-follower-motion'
  const motion = (shoulder_pan: number) => ({ effective_mit_kp: { shoulder_pan, shoulder_lift: 20 } })
  answers['GET /api/setup'] = { robot_type: 'halvek_k330_rs_follower', previews_enabled: false }
  answers[MOTION] = motion(10)
  answers['PUT /api/setup/rs-follower-motion'] = {}
  // Sets the mode beforehand, which saves the click on Run locally.
  sessionStorage.setItem('vantorel.robotics.run.mode', 'local')
  // The motor settings are rendered only in the advanced view. The handler below runs after a
  // failed test as well, so the view is put back either way.
  window.webuiDebug!.showAdvancedSettings()
  onTestFinished(() => void window.webuiDebug!.hideAdvancedSettings())
  await open()
  const section = page.getByText('K330 RS motion cap').first()
  await section.click()
  const [pan, lift] = [page.getByLabelText('shoulder pan'), page.getByLabelText('shoulder lift')]
  // Typed but never saved. This is the value that has to survive the section going away and coming
  // back.
  await lift.fill('99')
  answers[MOTION] = refusal(1000)
  // Saving works, but the read that follows is refused. The page then counts the values as unread,
  // and the section disappears.
  await page.getByRole('combobox', { name: 'K330 RS motion cap' }).selectOptions('12')
  await expect.element(section).not.toBeVisible()
  answers[MOTION] = motion(11)
  await expect.element(section, { timeout: 8000 }).toBeVisible()
  // The backend now says 11 and 20. The untouched field follows from 10 to 11, while the typed 99
  // stays over the 20.
  await expect.element(pan).toHaveValue(11)
  await expect.element(lift).toHaveValue(99)
})
