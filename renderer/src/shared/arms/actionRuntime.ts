import { asRecord, firstPresent, str } from '../records/record'
import { type ActionJob, actionJobIsTerminal, readActionJob } from './actionJob'
import { isGoneWork } from './goneWork'
import { isDampedHoldRuntime } from './hardwareSafety'

/** What the backend's one action runtime does with the follower arm. */
export interface ActionRuntime {
  machineState: string
  job: ActionJob
  dampedHold: boolean
  /** Something moves or holds the arm. */
  active: boolean
  /** It is an action; else other work may have the arm. */
  hasArm: boolean
}

export function readActionRuntime(value: unknown): ActionRuntime {
  const runtime = asRecord(value)
  const state = str(firstPresent(runtime, 'machine_state', 'machineState'), 'unavailable').toLowerCase()
  const busy = runtime.busy === true
  const job = readActionJob(firstPresent(runtime, 'active_job', 'activeJob'))
  // The way home may outlast its job.
  if (isGoneWork(job.id, runtime) && state !== 'homing') return readActionRuntime({ machine_state: 'idle' })
  const dampedHold = isDampedHoldRuntime(runtime)
  const works = ['recording', 'playing_back', 'stopping', 'homing'].includes(state) || (busy && state === 'preparing')
  const hasArm = works || dampedHold || (job.id !== '' && !actionJobIsTerminal(job))
  const active = hasArm || busy || state === 'busy'
  // An arm that something is busy with does not rest, whatever else is said of it.
  return { machineState: active && state === 'idle' ? 'busy' : state, job, dampedHold, active, hasArm }
}

export interface ActionRuntimeObservationState {
  /** The last one read, however long ago. */
  snapshot: ActionRuntime | null
  /** A start was accepted, and no snapshot has been read since. */
  awaitingTruth: boolean
  /** Why the last read failed; empty when the snapshot is of this moment. */
  error: string
  appliedGeneration: number
}

export const NOT_OBSERVED: ActionRuntimeObservationState = {
  snapshot: null,
  awaitingTruth: false,
  error: '',
  appliedGeneration: 0,
}

/** Generations count in the order of asking, so an answer that was overtaken changes nothing. */
export type ActionRuntimeEvent = { generation: number } & (
  | { snapshot: ActionRuntime }
  | { awaitingTruth: true }
  | { error: string }
)

export function actionRuntimeObservationTransition(
  state: ActionRuntimeObservationState,
  event: ActionRuntimeEvent,
): ActionRuntimeObservationState {
  if (event.generation < state.appliedGeneration) return state
  const { generation: appliedGeneration, ...news } = event
  if ('snapshot' in news) return { ...NOT_OBSERVED, ...news, appliedGeneration }
  return { ...state, ...news, appliedGeneration }
}
