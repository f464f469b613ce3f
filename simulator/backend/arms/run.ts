/*
 * Lays a policy run out as timed phases, reports on it from those phases, and settles its cost and
 * recorded attempts when it ends. A run prepares first, differently with and without a cloud
 * machine, then goes through its attempts. Network loss, interruption and resumption rewrite the
 * end of the phase list rather than keep a state beside it. A failure named INTERRUPTED_RUN,
 * together with recorded and machineReturned, decides whether a run can go on and whether its
 * machine is still rented.
 */
import { CLOUD_GPUS, ledgerPrice } from '../account/cloud-gpus'
import { addRecordedDataset } from '../library/datasets'
import type { Ending } from '../world/tasks'
import { changedAt, ENDLESS_MS, phaseIndex, taskStatus, tasksOf } from '../world/tasks'
import type { Phase, Task, World } from '../world/world'
import { isOver, workStatus } from './arms-work'

/**
 * canReconnect compares with this name, so work interrupted under another one could not be
 * resumed.
 */
export const INTERRUPTED_RUN = 'run.robot_client.exited'

/** The policy in the cloud is not reached, and the arm holds still. */
const WAITING = 'waiting_for_policy'

const PREPARING = {
  local: [['model_loading', 2500]],
  cloud: [
    ['deployment_creating', 2000],
    ['model_uploading', 2500],
    ['robot_client_starting', 1000],
  ],
} as const

/** Each attempt is a phase of its own. */
export function planRun(now: number, gpu: string, attempts: number, attemptMs: number): Phase[] {
  // Each phase adds its length to a shared end, so the order of the calls matters. In the cloud,
  // from 0, preparing ends at 2000, 4500 and 5500, and two attempts of 60000 ms end at 65500 and
  // 125500.
  let endsAt = now
  const after = (name: string, ms: number) => {
    endsAt += ms
    return { name, endsAt }
  }
  return [
    ...PREPARING[gpu ? 'cloud' : 'local'].map(([name, ms]) => after(name, ms)),
    ...Array.from({ length: attempts }, () => after('running', attemptMs)),
  ]
}

export function runRecord(task: Task<'run'>, now: number) {
  const { data } = task
  const status = workStatus(task, now)
  const stage = task.phases[phaseIndex(task, now)]!.name
  const isHeldUp = stage === WAITING
  // The stage refines the state only while the task runs: waiting for the policy shows as
  // reconnecting, any preparing phase as starting. Once the work is stopping or over, its status
  // is passed on as it is.
  const state = status === 'running' && stage !== 'running' ? (isHeldUp ? 'reconnecting' : 'starting') : status
  return {
    run_id: task.id,
    run_backend: data.gpu ? 'cloud_inference' : 'local_inference',
    model_id: data.modelId,
    policy_type: data.policyType,
    task_text: data.taskText,
    status: state,
    phase: state,
    run_stage: stage === 'running' ? 'robot_client_running' : stage,
    robot_client_status: state,
    robot_client_mode: data.robotClientMode,
    stop_pending: status === 'stopping',
    hardware_ownership_active: !isOver(task, now),
    released: task.releasedAt !== null && !data.failure,
    error: data.failure,
    can_reconnect: canReconnect(task),
    log_path: `simulated/${task.id}.log`,
    robot_client_log_excerpt: runLog(task, now),
    ...((state === 'running' || state === 'reconnecting') && {
      connection_health: isHeldUp
        ? { status: 'stalled', last_latency_ms: null, watchdog_fails: Math.ceil((now - changedAt(task, now)) / 5000) }
        : { status: 'ok', last_latency_ms: data.gpu ? 48 : 3, watchdog_fails: 0 },
    }),
    ...(data.gpu && {
      inference_deployment_id: deploymentId(task),
      inference_deployment_status: deploymentStatus(task, now),
    }),
    created_at: new Date(task.startedAt).toISOString(),
    updated_at: new Date(changedAt(task, now)).toISOString(),
  }
}

/** A run whose backend has ended can go on where it was, in the cloud as long as its machine is there. */
export const canReconnect = ({ data }: Task<'run'>) =>
  data.failure?.name === INTERRUPTED_RUN && !data.recorded && !data.machineReturned

/** The cloud's machine goes on, and costs, also without the backend that has rented it. */
const isMachineLeft = (task: Task<'run'>) => task.data.gpu !== '' && canReconnect(task)

/** Gives back what a run that was interrupted still has in the cloud. */
export function returnMachine(world: World, task: Task<'run'>, now: number) {
  // Marking the machine as returned makes this check fail next time, so it is paid for once here,
  // and the run can no longer be resumed.
  if (!isMachineLeft(task)) return
  payMachine(world, task, now)
  task.data.machineReturned = true
}

/** Runs in the cloud wait while the network is down, and go on when it is back. */
export function followNetwork(world: World, now: number) {
  // Only a run whose last phase has the name in from is changed, so repeated calls with the same
  // network state do nothing.
  const [from, to] = world.cloudNetwork === 'down' ? ['running', WAITING] : [WAITING, 'running']
  for (const task of tasksOf(world, 'run')) {
    const last = task.phases.at(-1)!
    if (!task.data.gpu || taskStatus(task, now) !== 'running' || last.name !== from) continue
    // A run still in an earlier phase is passed over; a later call catches it once its last phase
    // has begun.
    if (task.phases[phaseIndex(task, now)] !== last) continue
    // The last phase is cut at now and its counterpart follows without a planned end, so the log
    // shows each change of the network.
    task.phases = [...task.phases.slice(0, -1), { name: from, endsAt: now }, { name: to, endsAt: now + ENDLESS_MS }]
  }
}

export function resumeRun(task: Task<'run'>, now: number) {
  // Needs the time of the stop, so it must be read before the reset below clears it. The phase
  // that the interruption cut short is dropped, as its planned end lies after the stop.
  const past = task.phases.filter(({ endsAt }) => endsAt <= task.stopRequestedAt!)
  task.phases = [
    ...past,
    { name: 'robot_client_starting', endsAt: now + 1000 },
    { name: 'running', endsAt: now + ENDLESS_MS },
  ]
  Object.assign(task, { stopRequestedAt: null, releasedAt: null, finished: false })
  task.data.failure = null
}

/**
 * One line for each phase that had begun by now or by the stop, whichever came first, so phases
 * planned beyond a stop do not appear.
 */
export function runLog(task: Task<'run'>, now: number) {
  const line = (time: number, text: string) => `${new Date(time).toISOString()} [simulated] ${text}`
  const { phases, startedAt, stopRequestedAt, releasedAt } = task
  const { failure } = task.data
  const until = Math.min(now, stopRequestedAt ?? now)
  const begun = phases.flatMap(({ name }, index) => {
    const from = phases[index - 1]?.endsAt ?? startedAt
    return from <= until ? [line(from, name)] : []
  })
  // A failure replaces the lines about stop and release. It relies on failed work having a stop
  // time, which line() could not do without.
  if (failure) return [...begun, line(stopRequestedAt!, failure.user_message)].join('\n')
  if (stopRequestedAt !== null) begun.push(line(stopRequestedAt, 'stop requested'))
  if (releasedAt !== null) begun.push(line(releasedAt, 'arm released'))
  return begun.join('\n')
}

export const deploymentId = (task: Task<'run'>) => `deployment_${task.id}`

function deploymentStatus(task: Task<'run'>, now: number) {
  // Has to come first: an interrupted run no longer counts as running, yet its machine does until
  // it is given back.
  if (isMachineLeft(task)) return 'RUNNING'
  if (taskStatus(task, now) !== 'running') return 'STOPPED'
  return phaseIndex(task, now) === 0 ? 'CREATING' : 'RUNNING'
}

export function deploymentRecord(task: Task<'run'>, now: number) {
  return {
    inference_deployment_id: deploymentId(task),
    source_model_id: task.data.modelId,
    inference_target: 'cloud',
    policy_type: task.data.policyType,
    policy_device: task.data.gpu,
    status: deploymentStatus(task, now),
    server_address: 'simulated.invalid:443',
    created_at: new Date(task.startedAt).toISOString(),
    updated_at: new Date(changedAt(task, now)).toISOString(),
  }
}

/** What is told of a run in the cloud where no run is looked at. */
export function inferenceSnapshot(world: World, task: Task<'run'>, now: number) {
  const { status, model_id, created_at, updated_at, error } = runRecord(task, now)
  return {
    status,
    updated_at,
    model_name: world.models.find((model) => model.model_id === model_id)?.display_name ?? model_id,
    robot_type: task.data.robotType,
    started_at: created_at,
    finished_at: task.stopRequestedAt === null ? null : new Date(task.stopRequestedAt).toISOString(),
    error_message: error?.user_message ?? '',
  }
}

/** In ledger credits. */
export function hourlyPrice(gpu: string) {
  // Null means that no GPU of this name is on the list; payMachine then charges nothing.
  const price = CLOUD_GPUS.find(({ name }) => name === gpu)?.price
  return price === undefined ? null : ledgerPrice(price)
}

/** Pays for the cloud's machine, and keeps the attempts that came to their end. */
export function finishRun({ world, task }: Ending<'run'>) {
  const { data, phases, startedAt, stopRequestedAt } = task
  // A run that nobody stopped ends with its last planned phase.
  const until = stopRequestedAt ?? phases.at(-1)!.endsAt
  payMachine(world, task, until)
  if (!data.recorded) return
  // An attempt that the stop cut short is left out, as its planned end lies after the stop. The
  // phase before always exists, since preparing comes ahead of the first attempt.
  const lengths = phases.flatMap(({ name, endsAt }, index) =>
    name === 'running' && endsAt <= until ? [endsAt - phases[index - 1]!.endsAt] : [],
  )
  addRecordedDataset(world, startedAt, { ...data, ...data.recorded }, lengths)
}

/** From the start of the run; what was paid before counts. */
function payMachine(world: World, { data, startedAt }: Task<'run'>, until: number) {
  // At 600 credits an hour, 30 minutes cost 300. If the run is paid again at 45 minutes, the price
  // is 450 and only 150 are still due. As the count starts at startedAt, the time between an
  // interruption and a resumption is paid too.
  const price = Math.round(((hourlyPrice(data.gpu) ?? 0) * (until - startedAt)) / 3_600_000)
  const due = price - (data.usedCredits ?? 0)
  data.usedCredits = price
  world.account.credits_remaining -= due
  world.account.credits_used += due
}
