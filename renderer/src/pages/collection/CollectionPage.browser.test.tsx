/*
 * Runs the collection page in a real browser against a faked backend and faked live channels, and
 * checks what the operator sees and which writes are sent. A test sets `listed` and `answers`,
 * calls `open`, then acts by mouse, keyboard or `tell`. The page learns of a recording in three
 * ways, from the list it reads again and again, from the channel and from the answer to a command,
 * and many tests let these disagree or come late. `listed` and `answers` may change while the page
 * is open, as both are looked up at each request. `beforeEach` renews the shared state, so no test
 * builds on another.
 */
import { StrictMode } from 'react'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ActiveTaskNavigationModal } from '../../app/ActiveTaskNavigationModal'
import { requestActiveTaskAction, stopActiveTaskAndLeave } from '../../shared/arms/activeTaskNavigation'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { connectBackend, later, refusal, stubChannels } from '../backend.fixture'
import { CollectionPage } from './CollectionPage'

const SETUP = { robot_type: 'so101_follower', fps: 30, previews_enabled: false, configured: true, completed: true }
/**
 * Preferences that say the default rate has been dealt with already. With them the page has
 * nothing to migrate, so tests about other things see no extra writes.
 */
const MIGRATED = {
  collection_sampling_defaults_version: 'sampling-defaults-v0.7.5',
  collection_sampling_robot_family: 'soarm',
}
/**
 * Has neither a revision nor an end time; tests that depend on these add them by spreading.
 */
const RECORDING = { recording_id: 'r1', status: 'running', phase: 'record', current_episode: 1, total_episodes: 2 }
/**
 * The recording has ended but the arm is still held, until the operator confirms its release.
 */
const HELD = { ...RECORDING, status: 'damped_hold', phase: 'damped_hold' }

/**
 * Written just as the faked backend names a request, so that one string serves both as a key of
 * `answers` and for counting in `sent`.
 */
const STOP = 'POST /api/recordings/r1/stop'
const ADVANCE = 'POST /api/recordings/r1/advance-current-phase'
const RERECORD = 'POST /api/recordings/r1/rerecord-current-episode'
const RELEASE = 'POST /api/recordings/r1/confirm-release'

const NOT_RELEASED = 'The backend did not confirm a safe robot release. Keep the area safe and try again.'

/** What the backend lists at the moment. */
let listed: object[]
/**
 * Handed to the backend by reference: an entry that a test replaces after `open` counts from the
 * next request on.
 */
let answers: Parameters<typeof connectBackend>[0]
/**
 * Every channel opened since the start of the test; the last one is taken as the live one.
 */
let channels: EventTarget[]

// A stored recording id would make the next test begin with a recording to look for, hence the
// cleared storage. The list is answered by a function because `listed` is reassigned, and a plain
// value would stay the first empty array.
beforeEach(() => {
  setLanguage('en')
  window.location.hash = '#/collection'
  localStorage.clear()
  listed = []
  answers = {
    'GET /api/recordings': () => listed,
    'GET /api/setup': SETUP,
    'GET /api/datasets': [{ dataset_name: 'Morning' }],
    'GET /api/setup/rs-follower-motion': {},
    'GET /api/preferences': MIGRATED,
    'GET /api/projects/active': { project_id: 'p1' },
    'POST /api/setup/camera-preview/release': {},
  }
  channels = stubChannels()
})

/**
 * Strict mode mounts effects twice in development, so an effect that is not undone properly shows
 * up here as a doubled request or channel. The dialog and the toasts are rendered beside the page
 * because they are not part of it.
 */
async function open() {
  const backend = connectBackend(answers)
  await render(
    <StrictMode>
      <CollectionPage />
      <ActiveTaskNavigationModal />
      <ToastPortal />
    </StrictMode>,
  )
  // Counts writes by method and path, whatever their body.
  const sent = (operation: string) => backend.changes.filter(([name]) => name === operation).length
  return { ...backend, sent }
}

/** What the live channel of the running recording says. */
const tell = (recording: object) =>
  channels
    .at(-1)!
    .dispatchEvent(new MessageEvent('message', { data: JSON.stringify({ type: 'recording_state', recording }) }))

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Looks inside the status region alone, so that the same word elsewhere on the page does not
 * count.
 */
const state = (name: string) => page.getByRole('status').getByText(name, { exact: true })
/**
 * For what may come only with a later reading of the list, which can take longer than the default
 * wait.
 */
const soon = { timeout: 5000 }

/** Holds the page's time, so that a slow machine is as quick as the operator; the function given back moves it on. */
function holdTime() {
  // Starts from the real time, so that the page sees no jump. Timers go on running; just what is
  // measured with `performance.now` stands still. `connectBackend` restores the clock when the
  // test ends.
  let now = performance.now()
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  return (ms: number) => {
    now += ms
  }
}

/**
 * Fills both required fields first, since the button stays disabled without them.
 */
async function start() {
  await page.getByLabelText('Dataset name *').fill('Noon')
  await page.getByLabelText('Task description *').fill('Sort')
  await button('Start recording').click()
}

test('a stop that comes before the recording has a name is sent as soon as it has one', async () => {
  const started = later()
  // A promise as an answer is awaited by the backend, so the start stays open and the page has no
  // id to stop by until `give` is called.
  answers['POST /api/recordings/start'] = started.answer
  answers[STOP] = () => {
    // Changed together with the answer, or the next reading of the list would bring the recording
    // back as running.
    listed = [{ ...RECORDING, status: 'stopped', phase: 'stopped' }]
    return listed[0]!
  }
  const { sent } = await open()
  await start()
  await button('Stop recording').click()
  // Has to be checked before the start is answered: it shows that the press was kept, not sent
  // without an id.
  expect(sent(STOP)).toBe(0)
  started.give(RECORDING)
  await expect.poll(() => sent(STOP), soon).toBe(1)
  await expect.element(button('Start recording')).toBeVisible()
})

test('a start whose answer is lost shows as soon as the backend lists it, and can be commanded and stopped', async () => {
  // Nobody ever resolves this one, so the list is the sole source of the recording's id.
  answers['POST /api/recordings/start'] = later().answer
  answers[ADVANCE] = () => {
    listed = [{ ...RECORDING, phase: 'rest', phase_revision: 1 }]
    return {}
  }
  answers[STOP] = later().answer
  const { sent } = await open()
  await start()
  listed = [RECORDING]
  await expect.element(state('Recording')).toBeVisible()
  await userEvent.keyboard(' ')
  await expect.element(state('Resting')).toBeVisible()

  // Neither the stop that hangs nor anything else keeps a second one back.
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Stop recording')).toHaveTextContent('Not confirmed yet')
  await button('Stop recording').click()
  // One from Escape and one from the button, although the first is still unanswered.
  await expect.poll(() => sent(STOP)).toBe(2)
  listed = [{ ...RECORDING, status: 'stopped', phase: 'stopped' }]
  await expect.element(state('Finishing collection')).toBeVisible()
})

// In both cases the list holds "noon" while "Noon" was typed, so the recording shows either way.
// What differs is whether the refusal has to be told as well.
test.each([
  { what: 'refused because somebody else was quicker', answer: refusal(5006), told: true },
  {
    what: 'accepted under a name that the backend has tidied',
    answer: () => ({ ...RECORDING, dataset_name: 'noon' }),
    told: false,
  },
])('a start that is $what', async ({ answer, told }) => {
  answers['POST /api/recordings/start'] = () => {
    listed = [{ ...RECORDING, dataset_name: 'noon' }]
    return answer()
  }
  await open()
  await start()
  await expect.element(state('Recording')).toBeVisible()
  // An error that must not come cannot be waited for, so both cases give it a fixed time to
  // appear.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(page.getByText('5006').elements().length > 0).toBe(told)
})

test('what a lost channel said last gives way to what the backend lists', async () => {
  listed = [RECORDING]
  await open()
  await expect.element(state('Recording')).toBeVisible()
  // The recording may show from the list before its channel is open, and `tell` needs a channel to
  // speak through.
  await expect.poll(() => channels.length).toBeGreaterThan(0)
  tell({ ...RECORDING, phase: 'rest' })
  // Three phases for three sources: the list said `record`, the channel `rest`, and now the list
  // says `saving`. Seeing the last one proves that the channel's word was dropped with it.
  listed = [{ ...RECORDING, phase: 'saving' }]
  channels.at(-1)!.dispatchEvent(new Event('close'))
  await expect.element(state('Saving')).toBeVisible()
})

test('a recording that its channel calls gone twice is over, although the backend goes on listing it', async () => {
  listed = [RECORDING]
  await open()
  await expect.element(state('Recording')).toBeVisible()
  await expect.poll(() => channels.length).toBeGreaterThan(0)
  const gone = JSON.stringify({ type: 'recording_missing', recording_id: 'r1' })
  const tellGone = () => channels.at(-1)!.dispatchEvent(new MessageEvent('message', { data: gone }))
  // Counted rather than assumed to be 1, as strict mode may have opened more than one. The first
  // "gone" must lead to exactly one more, and the recording stays until the new channel says the
  // same.
  const opened = channels.length
  tellGone()
  await expect.poll(() => channels.length, soon).toBe(opened + 1)
  await expect.element(button('Stop recording')).toBeVisible()
  tellGone()
  await expect.element(button('Start recording')).toBeVisible()
  await new Promise((resolve) => setTimeout(resolve, 2000)) // The next look at the list.
  await expect.element(button('Start recording')).toBeVisible()
})

test('a double press changes the phase once, and keys in a field or on a button are left to these', async () => {
  listed = [RECORDING]
  answers[ADVANCE] = {}
  const { sent } = await open()
  await expect.element(state('Recording')).toBeVisible()
  // Three presses in a row, by both keys that mean "next", must give one request.
  await userEvent.keyboard('{ArrowRight}{ArrowRight} ')
  expect(sent(ADVANCE)).toBe(1)
  listed = [{ ...RECORDING, phase: 'rest', phase_revision: 1 }]
  // Once this is enabled a "next" would be taken again. Otherwise the arrow key below could be
  // ignored for that reason, and not for the focus.
  await expect.element(button('Next episode')).toBeEnabled()

  ;(button('Stop recording').element() as HTMLElement).focus()
  await userEvent.keyboard('{ArrowRight}')
  expect(sent(ADVANCE)).toBe(1)
})

test('a double click does not end the next phase, however soon that has begun', async () => {
  listed = [RECORDING]
  answers[ADVANCE] = () => {
    listed = [{ ...RECORDING, phase: 'rest', phase_revision: 1 }]
    return listed[0]!
  }
  const { sent } = await open()
  await button('Next episode').click()
  await expect.element(state('Resting')).toBeVisible()
  await expect.element(button('Next episode')).toBeEnabled()
  // `detail` is the browser's count of clicks in a row, so 2 marks the second half of a double
  // click. It is dispatched by hand to land after the button is enabled again, when nothing but
  // this count can tell it from a new press.
  const second = new MouseEvent('click', { bubbles: true, detail: 2 })
  button('Next episode').element().dispatchEvent(second)
  expect(sent(ADVANCE)).toBe(1)
})

test('a "next" that also ends the phase after it is told, so that the episode can be taken again', async () => {
  listed = [RECORDING]
  answers[ADVANCE] = () => {
    // The phase is `record` before and after, so it alone would look as if nothing had happened.
    // The revision has gone up by two for one press, which shows that the rest phase was ended
    // too.
    listed = [{ ...RECORDING, phase_revision: 2, current_episode: 2 }]
    return {}
  }
  await open()
  await button('Next episode').click()
  await expect.element(page.getByText('A phase was skipped.')).toBeVisible()
})

test('a "next" that comes just when the phase has ended by itself does not end the one after it', async () => {
  listed = [RECORDING]
  answers[ADVANCE] = {}
  const { sent } = await open()
  await expect.element(state('Recording')).toBeVisible()
  // Held from before the phase changes, so that the key comes at the very moment of the change,
  // however slow the machine is.
  const pass = holdTime()
  // The list has to agree with the channel, or its next reading would put the old phase back.
  listed = [{ ...RECORDING, phase: 'rest', phase_revision: 1 }]
  tell(listed[0]!)
  await expect.element(state('Resting')).toBeVisible()
  await userEvent.keyboard('{ArrowRight}')
  expect(sent(ADVANCE)).toBe(0)
  // After 700 ms the operator has had time to see the new phase, and the same key counts.
  pass(700)
  await userEvent.keyboard('{ArrowRight}')
  expect(sent(ADVANCE)).toBe(1)
})

test('a "re-record" that comes just when the episode has ended by itself counts, but not once the next has begun', async () => {
  listed = [RECORDING]
  answers[RERECORD] = () => {
    listed = [{ ...RECORDING, phase: 'rest', phase_revision: 2 }]
    return listed[0]!
  }
  const { sent } = await open()
  await expect.element(state('Recording')).toBeVisible()
  // The time is not moved on in this test. The arrow key thus comes at the same moment at which a
  // "next" would be ignored, yet a re-record is sent, because the rest phase still belongs to the
  // episode just taken.
  holdTime()
  listed = [{ ...RECORDING, phase: 'rest', phase_revision: 1 }]
  tell(listed[0]!)
  await expect.element(state('Resting')).toBeVisible()
  await userEvent.keyboard('{ArrowLeft}')
  expect(sent(RERECORD)).toBe(1)
  await expect.element(button('Re-record')).toBeEnabled()

  // Revision 3 with episode 2: a re-record would now throw away the new episode instead of the one
  // meant, so the page says so and sends nothing.
  listed = [{ ...RECORDING, phase_revision: 3, current_episode: 2 }]
  tell(listed[0]!)
  await expect.element(state('Recording')).toBeVisible()
  await userEvent.keyboard('{ArrowLeft}')
  await expect.element(page.getByText('Too late to re-record')).toBeVisible()
  expect(sent(RERECORD)).toBe(1)
})

describe('a phase change that takes its time', () => {
  const CLOCK = 1_000_000
  // A recording as seen at that second of the server's clock. The page is given both the server's
  // present time and the end of the phase, so the countdown does not rest on the two clocks
  // agreeing.
  const at = (second: number, more: object) => ({ ...RECORDING, server_now_ms: CLOCK + 1000 * second, ...more })
  // Ends 59 seconds after it is first seen, far beyond the length of these tests, so that the
  // phase does not run out by itself.
  const episode = at(1, { phase_ends_at_ms: CLOCK + 60_000 })

  test('lets no other be sent until it is seen, and the next one as soon as it is', async () => {
    listed = [episode]
    answers[ADVANCE] = later().answer
    const { sent } = await open()
    await button('Next episode').click()
    // Longer than an ordinary answer may take.
    await new Promise((resolve) => setTimeout(resolve, 3500))
    await expect.element(button('Next episode')).toHaveAttribute('aria-busy', 'true')
    await expect.element(button('Re-record')).toBeDisabled()
    await expect.element(page.getByText('Phase change sent')).toBeVisible()
    // Both keys are tried, and the sum stays at the one request of the click: a pending change
    // blocks the other kind too.
    await userEvent.keyboard('{ArrowRight}{ArrowLeft}')
    expect(sent(ADVANCE) + sent(RERECORD)).toBe(1)

    // The raised revision in the list is what settles the change; its own request is still
    // unanswered.
    listed = [at(5, { phase: 'rest', phase_revision: 1, phase_ends_at_ms: CLOCK + 65_000 })]
    await expect.element(state('Resting')).toBeVisible()
    await userEvent.keyboard('{ArrowRight}')
    expect(sent(ADVANCE)).toBe(2)
  })

  test('is waited for beyond a phase that ends by itself, and tells what it has hit', async () => {
    // Seen at second 1 and ending at second 2, so one second is left and the phase may well run
    // out before the command arrives.
    listed = [{ ...episode, phase: 'rest', phase_ends_at_ms: CLOCK + 2000 }]
    const answer = later()
    answers[RERECORD] = answer.answer
    await open()
    await button('Re-record').click()
    // Revision 1 is the phase ending by itself, not the effect of the command, so the button has
    // to stay busy. Revision 2 is the command, and as episode 2 had begun by then, it has hit the
    // wrong one.
    const next = { phase_revision: 1, current_episode: 2, phase_ends_at_ms: CLOCK + 62_000 }
    listed = [at(3, next)]
    await expect.element(state('Recording')).toBeVisible()
    await expect.element(button('Re-record')).toHaveAttribute('aria-busy', 'true')
    listed = [at(8, { ...next, phase: 'rerecord', phase_revision: 2 })]
    answer.give(listed[0])
    await expect.element(page.getByText('Too late to re-record')).toBeVisible()
    await expect.element(button('Next episode')).toBeEnabled()
  })

  test('holds up neither the stop nor the next recording, and says nothing there', async () => {
    listed = [episode]
    const answer = later()
    answers[ADVANCE] = answer.answer
    answers[STOP] = () => {
      listed = [{ ...episode, status: 'stopped', phase: 'stopped' }]
      return listed[0]!
    }
    await open()
    await button('Next episode').click()
    await userEvent.keyboard('{Escape}')
    await expect.element(button('Start recording')).toBeVisible()
    // The old recording stays in the list behind the new one, so the page has to tell them apart
    // by id.
    listed = [{ ...episode, recording_id: 'r2' }, ...listed]
    await expect.element(button('Next episode')).toBeEnabled()
    // The command belonged to r1. Its late refusal must neither show a message nor disturb r2,
    // whose button is already enabled.
    answer.give(refusal(1, 'test', 'No such phase')())
    await new Promise((resolve) => setTimeout(resolve, 500))
    await expect.element(page.getByText('No such phase')).not.toBeInTheDocument()
    await expect.element(page.getByText('Phase change sent')).not.toBeInTheDocument()
  })
})

test('answers that take long leave the countdown where it is', async () => {
  const recording = { ...RECORDING, phase_ends_at_ms: 61_000, server_now_ms: 1000 }
  // Each answer takes 1.5 seconds and carries the same server time, so what it says is old by the
  // time it arrives.
  answers['GET /api/recordings'] = () => new Promise((resolve) => setTimeout(() => resolve([recording]), 1500))
  await open()
  await expect.element(state('Recording'), soon).toBeVisible()
  // Forty looks 100 ms apart cover about four seconds, long enough for more than one slow answer.
  // A single look at the end could miss a text that comes and goes.
  for (let look = 0; look < 40; look++) {
    expect(page.getByText('1040').elements()).toHaveLength(0)
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
})

test('keys that belong to the browser or to a dialog command nothing, and after the dialog Escape stops', async () => {
  listed = [{ ...RECORDING, phase: 'rest' }]
  answers[STOP] = { ...RECORDING, status: 'stopping' }
  const { sent, changes } = await open()
  await expect.element(state('Resting')).toBeVisible()
  // Without the modifiers, each of these would be a command in the rest phase.
  await userEvent.keyboard('{Alt>}{ArrowLeft}{/Alt}{Control>} {/Control}{Shift>}{ArrowRight}{/Shift}')
  requestActiveTaskAction(() => {})
  await expect.element(button('Stop and leave')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Stop and leave')).not.toBeInTheDocument()
  // Compares all writes, so it also shows that the Escape that closed the dialog did not reach the
  // page as a stop.
  expect(changes).toEqual([])
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => sent(STOP)).toBe(1)
})

test('a recording from before a reload can be stopped while nothing can be read', async () => {
  // The stored id is all that the page has to go by, as the list is refused until the stop has
  // been answered.
  localStorage.setItem('vantorel.robotics.recording.active', 'r1')
  answers['GET /api/recordings'] = refusal(1049)
  answers[STOP] = () => {
    listed = [HELD]
    answers['GET /api/recordings'] = () => listed
    return HELD
  }
  await open()
  await button('Stop recording').click()
  await expect.element(button('Arm is home, confirm release'), soon).toBeVisible()
})

test('whoever leaves goes on only when the backend has let go of the arm, whichever word of it comes first', async () => {
  listed = [RECORDING]
  // The answer says `stopping` while the list already says held: the page must offer the release
  // from the list alone.
  answers[STOP] = () => {
    listed = [HELD]
    return { ...RECORDING, status: 'stopping' }
  }
  const released = later()
  answers[RELEASE] = { ...HELD, released: false }
  await open()
  await expect.element(state('Recording')).toBeVisible()
  const leave = vi.fn()
  requestActiveTaskAction(leave)
  // True means that the stop went through, not that `leave` has run; that still waits for the
  // release.
  expect(await stopActiveTaskAndLeave()).toBe(true)

  const confirm = button('Arm is home, confirm release')
  await confirm.click()
  await expect.element(page.getByText(NOT_RELEASED, { exact: true })).toBeVisible()
  expect(leave).not.toHaveBeenCalled()

  answers[RELEASE] = released.answer
  await confirm.click()
  // The list reports the release while the second confirmation is still open. Leaving goes ahead
  // on that word, and the answer given afterwards must not cause it a second time.
  listed = [{ ...RECORDING, status: 'stopped', phase: 'stopped', released: true }]
  await expect.poll(() => leave.mock.calls.length, soon).toBe(1)
  released.give(listed[0]!)
  await expect.element(button('Start recording')).toBeVisible()
  expect(leave).toHaveBeenCalledTimes(1)
})

test('whoever stops a recording by leaving learns on the next screen what was saved', async () => {
  listed = [RECORDING]
  answers[STOP] = () => {
    listed = [{ ...RECORDING, status: 'stopped', phase: 'stopped', dataset_id: 'd1' }]
    return listed[0]!
  }
  // Rendered without `open`, because the test needs `rerender` to swap the page for another
  // screen.
  connectBackend(answers)
  const screen = await render(<CollectionPage />)
  await expect.element(state('Recording')).toBeVisible()
  // Has the same `dataset_id` as the stopped recording; the name and the number of episodes in the
  // message come from here.
  answers['GET /api/datasets'] = [{ dataset_id: 'd1', dataset_name: 'Noon', episode_count: 2 }]
  requestActiveTaskAction(() => void screen.rerender(<ToastPortal />))
  expect(await stopActiveTaskAndLeave()).toBe(true)
  await expect.element(page.getByText('Saved as “Noon” with 2 episodes.'), soon).toBeVisible()
  await expect.element(button('Start recording')).not.toBeInTheDocument()
})

test('the dataset of a recording that was started here is handed over once, another one is not', async () => {
  listed = [RECORDING]
  const done = { status: 'completed', phase: 'completed', dataset_id: 'd1' }
  answers['POST /api/recordings/start'] = () => {
    listed = [{ ...RECORDING, recording_id: 'r2' }, ...listed]
    return listed[0]!
  }
  const { trackAnalyticsEvent } = await open()
  await expect.element(state('Recording')).toBeVisible()
  // r1 is over before anything was started here. Were it handed over too, the hash would have
  // changed before the check further down.
  listed = [{ ...RECORDING, ...done }]
  await start()
  await expect.element(state('Recording')).toBeVisible()
  listed = [{ ...RECORDING, ...done, recording_id: 'r2', frame_count: 120 }]
  await expect.element(state('Collection complete')).toBeVisible()
  // The finished state shows first and the page moves on a little later, so this has to be read at
  // once.
  expect(window.location.hash).toBe('#/collection')
  await expect.poll(() => window.location.hash, soon).toBe('#/data?dataset_id=d1')
  // r1 has a completion but no start, since this page did not start it. The exact list also rules
  // out an event sent twice.
  const events = trackAnalyticsEvent.mock.calls.map(([name, { recording_id }]) => [name, recording_id])
  expect(events.filter(([name]) => String(name).startsWith('data_collect'))).toEqual([
    ['data_collect_complete', 'r1'],
    ['data_collect_start', 'r2'],
    ['data_collect_complete', 'r2'],
  ])
})

test('a recording that breaks off says why, and what of it was saved', async () => {
  listed = [{ ...RECORDING, dataset_name: 'Noon' }]
  await open()
  await expect.element(state('Recording')).toBeVisible()
  const error = { code: 5019, user_message: 'The arm was unplugged' }
  // Without a dataset id, the saved dataset has to be found by its name. Until "Noon" appears
  // among the datasets, the page says that it is still saving.
  listed = [{ ...listed[0], status: 'failed', phase: 'failed', frame_count: 300, error }]
  await expect.element(page.getByText('5019')).toBeVisible()
  await expect.element(page.getByText('Saving dataset. Do not close the app')).toBeVisible()
  answers['GET /api/datasets'] = [{ dataset_id: 'd', dataset_name: 'Noon', episode_count: 1 }]
  await expect.element(page.getByText('Saved as “Noon” with 1 episode.'), soon).toBeVisible()
  await expect.element(page.getByLabelText('Dataset name *')).toHaveValue('')
})

test('what was saved is told, too, when the stop finds the recording gone', async () => {
  listed = [{ ...RECORDING, dataset_name: 'Morning', frame_count: 300 }]
  answers[STOP] = () => {
    listed = [{ ...listed[0], status: 'completed', phase: 'completed' }]
    return refusal(5025)()
  }
  await open()
  await button('Stop recording').click()
  // The "Morning" of the default answers has no episode count, so the expected text stops at the
  // name.
  await expect.element(page.getByText('Saved as “Morning”'), soon).toBeVisible()
})

test('a recording that ended while nobody looked is told of afterwards', async () => {
  localStorage.setItem('vantorel.robotics.recording.active', 'r1')
  // Already failed at the first reading; the stored id is what links it to this operator. It
  // carries no frames and no dataset, and the page says that nothing was saved.
  listed = [{ ...RECORDING, status: 'failed', phase: 'failed', error: { code: 5019 } }]
  await open()
  await expect.element(page.getByText('5019')).toBeVisible()
  await expect.element(page.getByText('No episode was saved.')).toBeVisible()
})

test('a recording starts while what it does not need is still being read, but not before its rate is known', async () => {
  // Neither of these two is ever answered, so the button can become enabled only if it does not
  // wait for them.
  answers['GET /api/datasets'] = later().answer
  answers['GET /api/setup/rs-follower-motion'] = later().answer
  const preferences = later()
  answers['GET /api/preferences'] = preferences.answer
  await open()
  await page.getByLabelText('Dataset name *').fill('Noon')
  await page.getByLabelText('Task description *').fill('Sort')
  await expect.element(page.getByText('Collection settings are still being prepared')).toBeVisible()
  await expect.element(button('Start recording')).toBeDisabled()
  preferences.give(MIGRATED)
  await expect.element(button('Start recording')).toBeEnabled()
})

test('an old default rate becomes the present one before a recording can start, and only once', async () => {
  answers['GET /api/setup'] = { ...SETUP, fps: 120 }
  answers['GET /api/preferences'] = { language: 'en' }
  // Answers with the setup as the write has changed it, so the page reads back the rate it asked
  // for.
  answers['PUT /api/setup/run-settings'] = (settings) => ({ ...SETUP, ...(settings as object) })
  const confirmed = later()
  answers['PATCH /api/preferences'] = confirmed.answer
  const { changes } = await open()
  await expect.element(page.getByText('Collection settings are still being prepared')).toBeVisible()
  answers['GET /api/setup'] = SETUP
  answers['GET /api/preferences'] = MIGRATED
  confirmed.give(MIGRATED)
  // This message means that just the name is missing, so the settings no longer hold the start
  // back.
  await expect.element(page.getByText('Enter a dataset name.')).toBeVisible()
  // The rate is written before the mark that it has been done. The other way round, a failure in
  // between would leave the old rate marked as migrated. Exactly two writes also show that strict
  // mode does not double them.
  expect(changes).toEqual([
    ['PUT /api/setup/run-settings', { fps: 30 }],
    ['PATCH /api/preferences', MIGRATED],
  ])
})

test('a recording need not wait for good because its settings could not be saved once', async () => {
  answers['GET /api/preferences'] = { language: 'en' }
  answers['PATCH /api/preferences'] = refusal(1000)
  await open()
  await expect.element(page.getByText('1000', { exact: true })).toBeVisible()
  // Nothing is pressed from here on: the page has to try again by itself and take its error back.
  answers['PATCH /api/preferences'] = () => {
    answers['GET /api/preferences'] = MIGRATED
    return MIGRATED
  }
  await expect.element(page.getByText('Enter a dataset name.'), { timeout: 8000 }).toBeVisible()
  await expect.element(page.getByText('1000', { exact: true })).not.toBeInTheDocument()
}, 15_000)

test('a refused sampling rate leaves the one from before, with which a recording can start', async () => {
  // Built by hand because `refusal` answers with status 500, and this is to be a 422.
  answers['PUT /api/setup/run-settings'] = () => Response.json({ code: 422, msg: 'No', result: null }, { status: 422 })
  await open()
  await page.getByText('Advanced settings').click()
  await page.getByRole('button', { name: '60 FPS' }).click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  await expect.element(page.getByText('Enter a dataset name.')).toBeVisible()
})

test('a recording that something else has made leaves the name that was typed for the next one', async () => {
  await open()
  await page.getByLabelText('Dataset name *').fill('Evening')
  listed = [{ ...RECORDING, dataset_name: 'Noon' }]
  await expect.element(state('Recording')).toBeVisible()
  // The form returns after a recording that was not started from it, so the typed name was not
  // used up and must still be there.
  listed = [{ ...listed[0], status: 'stopped', phase: 'stopped', frame_count: 300 }]
  await expect.element(page.getByLabelText('Dataset name *')).toHaveValue('Evening')
})

test('a setup of which a part is missing changes no rate', async () => {
  // The old rate and the unmarked preferences would otherwise start the migration; the warning is
  // the one thing that holds it back.
  answers['GET /api/setup'] = { ...SETUP, fps: 120, warnings: [{ key: 'setup.cameras', message: 'One is missing' }] }
  answers['GET /api/preferences'] = { language: 'en' }
  const { changes, requests } = await open()
  await expect.element(page.getByText('device readiness could not be confirmed').first()).toBeVisible()
  // Waits for another reading of the setup, so that the page has had its chance to write before
  // the empty list is checked.
  await expect.poll(() => requests.filter((request) => request === 'GET /api/setup').length, soon).toBeGreaterThan(1)
  expect(changes).toEqual([])
})
