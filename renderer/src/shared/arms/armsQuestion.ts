import { ApiError, api, subscribeResourceIndexBootstrap } from '../api'
import { createListeners } from '../api/listeners'
import { asRecord } from '../records/record'
import { isActiveRun } from '../run'
import { readActionRuntime } from './actionRuntime'
import { isFinishedTaskError } from './activeTaskNavigation'
import { currentDeviceTasks, deviceNavigationReason, type ListedDeviceTasks } from './deviceWork'
import { isActiveRecording, loadRecordings } from './recording'
import { replayHasArm } from './replay'
import { loadRuns } from './runs'
import { isUserStoppedRun } from './stoppedRuns'

/** The screens that can stop an arm, or let it go. */
export type ArmsScreen = 'device' | 'collection' | 'data' | 'run' | 'activity' | 'remote'

interface ArmsQuestion {
  screen: ArmsScreen
  /** Fails when nobody can tell. */
  hasArms: () => Promise<boolean>
}

const NOTHING_LISTED: ListedDeviceTasks = {
  calibration: { active: null, latest: null },
  motion: { active: null, latest: null },
  gravityActive: null,
  sessionZero: null,
}
const NOTHING_SEEN = { calibration: null, motion: null, gravity: null, sessionZero: null }

export const calibrationHasArms = async () =>
  deviceHasArms({ calibration: { active: await api.getActiveCalibration(), latest: null } })

export const sessionZeroHasArms = async () => deviceHasArms({ sessionZero: await api.getActiveSessionZero() })

export const teleopTestHasArms = async () =>
  deviceHasArms({ motion: { active: await api.getMotionVerificationStatus(), latest: null } })

/** A held arm may stand only there. */
const lastTeleopTestHasArms = async () =>
  deviceHasArms({ motion: { active: null, latest: await api.getLatestMotionVerification() } })

export const gravityCompensationHasArms = async () =>
  deviceHasArms({ gravityActive: await api.getActiveGravityCompensation() })

export const DEVICE_QUESTIONS: readonly ArmsQuestion[] = [
  { screen: 'device', hasArms: calibrationHasArms },
  { screen: 'device', hasArms: sessionZeroHasArms },
  { screen: 'device', hasArms: teleopTestHasArms },
  { screen: 'device', hasArms: lastTeleopTestHasArms },
  { screen: 'device', hasArms: gravityCompensationHasArms },
]

const QUESTIONS: readonly ArmsQuestion[] = [
  ...DEVICE_QUESTIONS,
  { screen: 'collection', hasArms: async () => (await unlessIndexIsRebuilt(loadRecordings())).some(isActiveRecording) },
  { screen: 'data', hasArms: async () => replayHasArm(asRecord(await api.getActiveDatasetReplay())) },
  {
    screen: 'run',
    hasArms: async () =>
      (await unlessIndexIsRebuilt(loadRuns())).some((run) => isActiveRun(run) && !isUserStoppedRun(run)),
  },
  { screen: 'activity', hasArms: async () => readActionRuntime(await api.getActionRuntime()).hasArm },
  { screen: 'remote', hasArms: somebodyFarAwayHasArms },
]

export const isArmsScreen = (route: string) => QUESTIONS.some(({ screen }) => screen === route)

/** A screen tells that the arms are at work with something that it cannot stop. */
export const armsAreBusyElsewhere = createListeners<[]>()

/** A quick look whether anything at all is at work with the arms; false when nobody can tell. */
export const areArmsBusy = () =>
  api.getActionRuntime().then(
    (runtime) => readActionRuntime(runtime).active,
    () => false,
  )

/** A part of what the device setup reads, judged as the device setup does. */
export function deviceHasArms(listed: Partial<ListedDeviceTasks>): boolean {
  return deviceNavigationReason(currentDeviceTasks({ ...NOTHING_LISTED, ...listed }, NOTHING_SEEN)) !== null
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
  /** What is still open. */
  unanswered: readonly ArmsQuestion[]
}

const QUESTION_LIMIT_MS = 3000

/** Asks the backend what has the arms, everything side by side. The first that has them settles it. */
export async function askWhatHasArms(questions = QUESTIONS): Promise<ArmsAnswer> {
  const answers = questions.map(async (question) => {
    const hasArms = await within(QUESTION_LIMIT_MS, question.hasArms()).catch((error) =>
      isFinishedTaskError(error) ? false : null,
    )
    return { question, hasArms }
  })
  const found = answers.map(async (answer) => {
    const { question, hasArms } = await answer
    if (!hasArms) throw new Error('Not this one')
    return question.screen
  })
  const screen = await Promise.any(found).catch(() => null)
  if (screen) return { screen, unanswered: [] }
  const open = (await Promise.all(answers)).filter(({ hasArms }) => hasArms === null)
  return { screen, unanswered: open.map(({ question }) => question) }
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
