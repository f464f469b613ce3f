import { ApiError, api, isUnanswered, subscribeResourceIndexBootstrap } from '../api'
import { createListeners } from '../api/listeners'
import { asRecord } from '../records/record'
import { isActiveRun } from '../run'
import { readActionRuntime } from './actionRuntime'
import { isFinishedTaskError } from './activeTaskNavigation'
import { type ArmsWork, actionWork, deviceTaskWork, recordingWork, replayWork, runWork } from './armsWork'
import { currentDeviceTasks, DEVICE_TASKS, deviceNavigationReason, HOLDERS, type ListedDeviceTasks } from './deviceWork'
import { isActiveRecording, loadRecordings } from './recording'
import { loadRuns } from './runs'
import { isUserStoppedRun } from './stoppedRuns'

/** The screens that can stop an arm, or let it go. */
export type ArmsScreen = 'device' | 'collection' | 'data' | 'run' | 'activity' | 'remote'

interface ArmsQuestion {
  screen: ArmsScreen
  /** Null when the arms have nothing to do with it. Fails when nobody can tell. */
  find: () => Promise<ArmsWork | null>
}

const NOTHING_LISTED: ListedDeviceTasks = {
  calibration: { active: null, latest: null },
  motion: { active: null, latest: null },
  gravityActive: null,
  sessionZero: null,
}
const NOTHING_SEEN = { calibration: null, motion: null, gravity: null, sessionZero: null }

/** What a part of the device setup's readings tells, judged as the device setup does. */
function findDeviceWork(listed: Partial<ListedDeviceTasks>): ArmsWork | null {
  const tasks = currentDeviceTasks({ ...NOTHING_LISTED, ...listed }, NOTHING_SEEN)
  const reason = deviceNavigationReason(tasks)
  return reason && deviceTaskWork(DEVICE_TASKS[HOLDERS[reason]], tasks[HOLDERS[reason]])
}

export const deviceHasArms = (listed: Partial<ListedDeviceTasks>) => findDeviceWork(listed) !== null

export const DEVICE_QUESTIONS: readonly ArmsQuestion[] = [
  async () => findDeviceWork({ calibration: { active: await api.getActiveCalibration(), latest: null } }),
  async () => findDeviceWork({ sessionZero: await api.getActiveSessionZero() }),
  async () => findDeviceWork({ motion: { active: await api.getMotionVerificationStatus(), latest: null } }),
  // A held arm may stand only there.
  async () => findDeviceWork({ motion: { active: null, latest: await api.getLatestMotionVerification() } }),
  async () => findDeviceWork({ gravityActive: await api.getActiveGravityCompensation() }),
].map((find) => ({ screen: 'device', find }))

const QUESTIONS: readonly ArmsQuestion[] = [
  ...DEVICE_QUESTIONS,
  {
    screen: 'collection',
    async find() {
      const recording = (await unlessIndexIsRebuilt(loadRecordings())).find(isActiveRecording)
      return recording ? recordingWork(recording) : null
    },
  },
  { screen: 'data', find: async () => replayWork(await api.getActiveDatasetReplay()) },
  {
    screen: 'run',
    async find() {
      const runs = await unlessIndexIsRebuilt(loadRuns())
      const run = runs.find((run) => isActiveRun(run) && !isUserStoppedRun(run))
      return run ? runWork(run) : null
    },
  },
  { screen: 'activity', find: async () => actionWork(readActionRuntime(await api.getActionRuntime())) },
  {
    screen: 'remote',
    // Only its own screen closes the service.
    find: async () => ((await somebodyFarAwayHasArms()) ? { id: '', isEnding: true, stop: async () => {} } : null),
  },
]

/** As `askWhatHasArms`, for the work of one screen alone. */
export const askWhetherAtWork = (screen: ArmsScreen) =>
  askWhatHasArms(QUESTIONS.filter((question) => question.screen === screen))

export const isArmsScreen = (route: string) => QUESTIONS.some(({ screen }) => screen === route)

/** A screen tells that the arms are at work with something that it cannot stop. */
export const armsAreBusyElsewhere = createListeners<[]>()

const QUESTION_LIMIT_MS = 3000
const SECOND_LOOK_MS = 1000

/**
 * A quick look. Where this question alone fails or hangs, anything may be at work with the arms. A backend that answers
 * nothing at all cannot tell more when it is asked more.
 */
export async function mayArmsBeBusy(): Promise<boolean> {
  try {
    return readActionRuntime(await within(QUESTION_LIMIT_MS, api.getActionRuntime())).active
  } catch (error) {
    if (!isUnanswered(error)) return true
    return within(SECOND_LOOK_MS, api.getActiveSessionZero()).then(
      () => true,
      (error) => !isUnanswered(error),
    )
  }
}

/** The agent's program may hang; its silence is no answer, and the backend knows as well whether the arm is driven. */
const AGENT_LIMIT_MS = 1000

async function somebodyFarAwayHasArms(): Promise<boolean> {
  const identity = await within(AGENT_LIMIT_MS, window.webui?.edgeAgentIdentity?.()).catch(() => null)
  if (identity?.runMode) return identity.remoteEnabled
  return asRecord(await api.getArmControlStatus()).connected === true
}

export interface ArmsAnswer {
  /** Where the arms can be stopped; null when nothing is known to have them. */
  screen: ArmsScreen | null
  work: ArmsWork | null
  /** What is still open. */
  unanswered: readonly ArmsQuestion[]
}

/** Asks the backend what has the arms, everything side by side. The first that has them settles it. */
export async function askWhatHasArms(questions = QUESTIONS): Promise<ArmsAnswer> {
  const answers = questions.map(async (question) => {
    const work = await within(QUESTION_LIMIT_MS, question.find()).catch((error) =>
      isFinishedTaskError(error) ? null : undefined,
    )
    return { question, work }
  })
  const found = answers.map(async (answer) => {
    const { question, work } = await answer
    if (!work) throw new Error('Not this one')
    return { screen: question.screen, work }
  })
  const first = await Promise.any(found).catch(() => null)
  if (first) return { ...first, unanswered: [] }
  const open = (await Promise.all(answers)).filter(({ work }) => work === undefined)
  return { screen: null, work: null, unanswered: open.map(({ question }) => question) }
}

async function within<Answer>(limitMs: number, answer: Promise<Answer> | undefined): Promise<Answer | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new ApiError('', 'No answer in time', null, null)), limitMs)
  })
  return Promise.race([answer, limit]).finally(() => clearTimeout(timer))
}

/** A list that waits for the rebuild of the index says nothing until then, and nobody waits for it. */
function unlessIndexIsRebuilt<Answer>(list: Promise<Answer>): Promise<Answer> {
  let unsubscribe = () => {}
  const rebuild = new Promise<never>((_, reject) => {
    unsubscribe = subscribeResourceIndexBootstrap((event) => {
      if (event === 'started') reject(new Error('The index is being rebuilt'))
    })
  })
  return Promise.race([list, rebuild]).finally(unsubscribe)
}
