/*
 * Checks which screen is named for each state of the backend, and which questions stay open.
 * `answer` replaces the API calls behind the questions with replies at rest, except for those that
 * a test overrides; `ask` then runs the real question code and moves the fake clock to its limit.
 * The small builders turn a status into such an override, so that one kind of work at a time has
 * the arms. The last test does the same for the quick look.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ApiError, api } from '../api'
import { askWhatHasArms, mayArmsBeBusy } from './armsQuestion'
import { rememberGoneWork } from './goneWork'

/**
 * The keys also type `Answers`, so an API call that a new question makes has to be added here
 * before a test can override it.
 */
const AT_REST = {
  getActiveCalibration: { job: null },
  getActiveSessionZero: null,
  getMotionVerificationStatus: null,
  getLatestMotionVerification: null,
  getActiveGravityCompensation: null,
  getRecordings: [],
  getActiveDatasetReplay: null,
  getRuns: [],
  getActionRuntime: { machine_state: 'idle', busy: false, active_job: null },
  getArmControlStatus: { connected: false },
}
type Answers = Partial<Record<keyof typeof AT_REST, unknown>>

const hangs = () => new Promise(() => {})
/**
 * 2500 ms is slow, but within the 3000 ms that a question may take, so the answer still counts.
 */
const late = (answer: unknown) => new Promise((resolve) => setTimeout(resolve, 2500, answer))
const refuses = (code: number) => () => Promise.reject(new ApiError('/', 'refused', 409, null, { code }))

function answer(answers: Answers, identity?: () => Promise<unknown>) {
  for (const [name, value] of Object.entries({ ...AT_REST, ...answers })) {
    // A function is called only when the question is asked, so a refusal does not reject before
    // somebody handles it, and each call gets a fresh promise.
    vi.spyOn(api, name as keyof typeof AT_REST).mockImplementation(async () =>
      typeof value === 'function' ? value() : value,
    )
  }
  vi.stubGlobal('webui', { edgeAgentIdentity: identity })
}

beforeEach(() => {
  // The records here share the id 'w', so anything kept under it in the session storage would
  // reach into the next test.
  sessionStorage.clear()
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

async function ask() {
  const asked = askWhatHasArms()
  // Equals the time limit of a question: one that hangs has failed by then, and without this step
  // the await below would never end.
  await vi.advanceTimersByTimeAsync(3000)
  const { screen, unanswered } = await asked
  return { screen, unanswered }
}

const recording = (status: string) => ({ getRecordings: [{ recording_id: 'w', status }] })
const run = (status: string, more = {}) => ({ getRuns: { items: [{ run_id: 'w', status, ...more }] } })
const calibration = (status: string) => ({ getActiveCalibration: { job: { job_id: 'w', status, phase: 'range' } } })
const teleop = (status: string) => ({ getMotionVerificationStatus: { verification_id: 'w', status } })
const replay = (status: string) => ({ getActiveDatasetReplay: { replay_id: 'w', status } })
const gravity = (status: string) => ({ getActiveGravityCompensation: { session_id: 'w', status } })
const sessionZero = (status: string) => ({ getActiveSessionZero: { session_zero_id: 'w', status } })
const action = (machine_state: string, status: string) => ({
  getActionRuntime: { machine_state, busy: machine_state !== 'idle', active_job: { job_id: 'w', status } },
})

/**
 * One piece of work settles the question, so the teleop test that runs while the latest one hangs
 * still leaves nothing unanswered. A failed run counts as long as it owns the hardware.
 */
const AT_WORK: [screen: string, answers: Answers][] = [
  ['device', calibration('running')],
  ['device', calibration('awaiting_next')],
  ['device', sessionZero('waiting_confirmation')],
  ['device', teleop('running')],
  ['device', teleop('damped_hold')],
  ['device', { getLatestMotionVerification: { session: { verification_id: 'w', status: 'damped_hold' } } }],
  ['device', { ...teleop('running'), getLatestMotionVerification: hangs }],
  ['device', gravity('active')],
  ['collection', recording('recording')],
  ['collection', recording('stopping')],
  ['collection', recording('damped_hold')],
  ['data', replay('running')],
  ['data', replay('damped_hold')],
  ['run', run('starting')],
  ['run', run('reconnecting')],
  ['run', run('damped_hold')],
  ['run', run('failed', { hardware_ownership_active: true })],
  ['activity', action('playing_back', 'running')],
  ['activity', action('homing', 'running')],
  ['activity', action('damped_hold', 'damped_hold')],
  ['remote', { getArmControlStatus: { connected: true } }],
]

test.each(AT_WORK)('the screen "%s" is opened for %o', async (screen, answers) => {
  answer(answers)
  expect(await ask()).toEqual({ screen, unanswered: [] })
})

const ENDS = ['completed', 'done', 'succeeded', 'stopped', 'failed', 'error', 'cancelled', 'canceled', 'interrupted']
const KINDS = { calibration, sessionZero, teleop, gravity, recording, replay, run }

test.each(Object.entries(KINDS))('no word for the end of %s holds anybody', async (_, work) => {
  for (const end of ENDS) {
    answer(work(end))
    // The word is compared as well, so that a failure shows which one it was.
    expect([end, await ask()]).toEqual([end, { screen: null, unanswered: [] }])
  }
})

// Code 7003 counts as an answer, namely that nothing is there. Code 1000, used further down,
// leaves its question open instead.
test.each([
  ['a finished action', action('idle', 'completed')],
  ['other work that keeps the actions waiting', { getActionRuntime: { machine_state: 'busy', busy: true } }],
  ['work that was gone when it was asked about', { getActiveDatasetReplay: refuses(7003) }],
])('%s opens nothing', async (_, answers) => {
  answer(answers)
  expect(await ask()).toEqual({ screen: null, unanswered: [] })
})

// All records have the remembered id, so 'running' alone is not believed. A damped hold or an
// owned hardware outweighs the memory.
test('what was called gone is over although a list names it, unless it says that it has an arm', async () => {
  rememberGoneWork('w')
  const playback = (status: string) => action('playing_back', status)
  for (const work of [calibration, sessionZero, teleop, gravity, recording, replay, run, playback]) {
    answer(work('running'))
    expect((await ask()).screen).toBeNull()
  }
  answer(recording('damped_hold'))
  expect((await ask()).screen).toBe('collection')
  answer(run('running', { hardware_ownership_active: true }))
  expect((await ask()).screen).toBe('run')
})

test('a question that hangs is unknown after its time, and holds back no other one', async () => {
  answer({ getRuns: hangs, getRecordings: refuses(1000) })
  const { screen, unanswered } = await ask()
  expect(screen).toBeNull()
  // In the order of the questions, not of their failures: the refusal comes at once, the hanging
  // one after 3 s.
  expect(unanswered.map((question) => question.screen)).toEqual(['collection', 'run'])

  answer({ getRuns: hangs, ...replay('running') })
  const asked = askWhatHasArms()
  // No time passes, so the replay must settle it while the runs still hang.
  await vi.advanceTimersByTimeAsync(0)
  expect((await asked).screen).toBe('data')
})

// An agent that gives a run mode has the last word, even against a connected backend. One that
// hangs is given up after 1000 ms, which leaves the backend time to answer within the 3000 ms.
test('an open remote service is told by its agent, and by the backend when the agent is silent', async () => {
  answer({}, async () => ({ runMode: 'auto', remoteEnabled: true }))
  expect((await ask()).screen).toBe('remote')
  answer({ getArmControlStatus: { connected: true } }, async () => ({ runMode: 'auto', remoteEnabled: false }))
  expect((await ask()).screen).toBeNull()
  answer({ getArmControlStatus: { connected: true } }, hangs)
  expect((await ask()).screen).toBe('remote')
})

// When the runtime is silent, the session zero question decides: any reply to it, even a refusal,
// shows a living backend and means busy; silence there too means false.
test.each<[string, Answers, boolean]>([
  ['an idle runtime', {}, false],
  ['other work', { getActionRuntime: { machine_state: 'busy', busy: true } }, true],
  ['other work, told late', { getActionRuntime: () => late({ machine_state: 'busy', busy: true }) }, true],
  ['an error', { getActionRuntime: refuses(1000) }, true],
  ['no answer, while others are answered', { getActionRuntime: hangs }, true],
  ['no answer to anything', { getActionRuntime: hangs, getActiveSessionZero: hangs }, false],
])('the quick look spares only a backend at rest, or one that answers nothing: %s', async (_, answers, busy) => {
  answer(answers)
  const looked = mayArmsBeBusy()
  // 3000 ms for the runtime and 1000 ms for the second look, which the last case uses up.
  await vi.advanceTimersByTimeAsync(4000)
  expect(await looked).toBe(busy)
})
