/*
 * Simulates training jobs as timelines: a task's phases carry end times, and its status, steps,
 * loss curve and log are worked out from those and the given time whenever they are asked for.
 * What gets stored is the outcome: finishTraining settles the credits of a cloud job, and
 * registerModel adds the model. A local job registers its model on completion, while a cloud job
 * starts a pull task first, and finishPull registers the model when that completes. Metrics, log
 * and billing all rest on stepsDone, so they agree with each other.
 */
import { numberedName } from '../world/numbered-name'
import { ofProject } from '../world/of-project'
import type { Ending } from '../world/tasks'
import { changedAt, phaseIndex, startTask, stopTask, taskProgress, taskStatus, tasksOf } from '../world/tasks'
import type { Phase, Task, TrainingData, World } from '../world/world'

/** A virtual training takes seconds where a real one takes hours. */
const STEPS_PER_SECOND = { local: 250, cloud: 600 }
const PULL_MS = 7000
/**
 * Upper limit for the points of a loss curve, however many steps the training has.
 */
const CURVE_POINTS = 160

/**
 * Lengths in milliseconds, in running order. The 0 of training stands for a length that
 * trainingPhases derives from the step count. Training needs a phase before it, because stepsDone
 * and brokenOff take its start from the end of the previous one.
 */
const PHASES = {
  local: [
    ['preparing', 2000],
    ['training', 0],
    ['model_register', 1200],
  ],
  cloud: [
    ['dataset_upload', 3000],
    ['queued', 2500],
    ['provisioning', 4000],
    ['training', 0],
    ['artifact', 2500],
  ],
} as const

/**
 * Adds the lengths up to absolute end times. A local training of 10000 steps started at 0 prepares
 * until 2000, trains 10000 / 250 = 40 s until 42000 and registers until 43200. Training lasts at
 * least 4 s, so 1200 cloud steps take 4000 ms instead of 2000.
 */
export function trainingPhases(startedAt: number, place: TrainingData['place'], steps: number) {
  let endsAt = startedAt
  return PHASES[place].map(([name, ms]) => {
    endsAt += ms || Math.max(4000, (1000 * steps) / STEPS_PER_SECOND[place])
    return { name, endsAt }
  })
}

/** A training on this computer ends with the backend that has started it; the cloud's goes on. */
export function endLocalTrainings(world: World, lastAliveAt: number) {
  for (const task of trainingsOf(world, 'local')) stopTask(task, lastAliveAt)
}

/** The phases of a training that ends in the middle of its steps. */
export function brokenOff(phases: Phase[]): Phase[] {
  const training = phases.findIndex(({ name }) => name === 'training')
  // The middle of the training phase becomes its end, and the phases after it are dropped:
  // training from 2000 to 42000 now ends at 22000.
  const endsAt = (phases[training - 1]!.endsAt + phases[training]!.endsAt) / 2
  return [...phases.slice(0, training), { name: 'training', endsAt }]
}

/**
 * Stages that are missing here are either training itself or the work after it, which
 * trainingRecord reports as uploading.
 */
const STATUS = { preparing: 'preparing', dataset_upload: 'preparing', provisioning: 'preparing', queued: 'queued' }

/** Newest first, of this place. */
export const trainingsOf = (world: World, place: TrainingData['place']) =>
  tasksOf(world, 'training').filter(({ data }) => data.place === place)

/** The model that a training has left; null also when it was deleted since. */
export function modelIdOf(world: World, { data }: Task<'training'>) {
  // The task keeps its modelId after the model is deleted, so the id counts only while
  // world.models still holds it.
  return world.models.some(({ model_id }) => model_id === data.modelId) ? data.modelId : null
}

export function trainingRecord(world: World, task: Task<'training'>, now: number) {
  const { data } = task
  const status = taskStatus(task, now)
  const stage = task.phases[phaseIndex(task, now)]!.name
  const running = STATUS[stage as keyof typeof STATUS] ?? (stage === 'training' ? 'running' : 'uploading')
  const completed = data.fault ? 'failed' : 'succeeded'
  // A task's status says only that it completed; whether that is a success or a failure depends on
  // data.fault. While it runs, the stage chooses the word.
  const words = { running, stopping: 'stopping', stopped: 'stopped', damped_hold: 'stopped', completed }
  const isCloud = data.place === 'cloud'
  const modelId = modelIdOf(world, task)
  return {
    job_id: task.id,
    project_id: data.projectId,
    dataset_id: data.datasetId,
    dataset_name: data.datasetName,
    policy_type: data.policyType,
    train_steps: data.trainSteps,
    train_robot_type: data.robotType,
    train_motor_dof: 6,
    train_camera_count: 2,
    status: words[status],
    // A real backend leaves a failed job in the stage in which it failed.
    stage: status === 'completed' && !data.fault ? 'completed' : stage,
    ...(status === 'completed' && data.fault && { error: { message: data.fault } }),
    ...(isCloud ? { gpu_type: data.gpuType } : { device: 'cpu', hardware_id: 'local' }),
    // What is still to come of a finished cloud training is the way of its result to this computer.
    progress_percent: Math.round(100 * taskProgress(modelId ? task : (pullOf(world, task) ?? task), now)),
    progress_message: status === 'running' ? 'Simulated training' : '',
    training_metrics: trainingMetrics(task, now),
    model_registered: modelId !== null,
    model_id: modelId,
    metadata: {
      ...(isCloud && { local_model_pull: pullRecord(world, task, now), billing: billingRecord(data) }),
    },
    created_at: new Date(task.startedAt).toISOString(),
    updated_at: new Date(changedAt(task, now)).toISOString(),
  }
}

/** How many steps are done; nothing of it depends on how often anyone looks. */
function stepsDone(task: Task<'training'>, now: number) {
  const training = task.phases.findIndex(({ name }) => name === 'training')
  const begin = task.phases[training - 1]!.endsAt
  // A requested stop freezes the count at that moment, however much later it is read.
  const until = Math.min(now, task.stopRequestedAt ?? now)
  const part = (until - begin) / (task.phases[training]!.endsAt - begin)
  // Clamping gives 0 before training starts and all steps in later phases. With training from 2000
  // to 42000, time 12000 is a quarter, or 2500 of 10000 steps. A job with a fault reaches only
  // half its steps, which keeps the usual pace when brokenOff has halved the phase.
  return Math.floor(task.data.trainSteps * Math.min(1, Math.max(0, part)) * (task.data.fault ? 0.5 : 1))
}

/** Falls fast, then slowly, with the unrest of small batches; another job has another unrest. */
function lossAt(step: number, { id, data }: Task<'training'>) {
  // The seed comes from the job's id and the noise from the step, so a point has the same loss at
  // every look and the curve never changes behind the reader.
  const seed = id.length + id.charCodeAt(id.length - 1) + id.charCodeAt(id.length - 2)
  const unrest = (Math.sin(step * 12.9898 + seed) * 43758.5453) % 1
  // Two decays over a floor of 0.045: the first is spent within a few percent of the steps, the
  // second shapes the rest. After a fifth of the steps the level is about 0.229, and the noise
  // moves it by less than 12 percent.
  const level =
    0.045 + 2.4 * Math.exp(-step / (0.02 * data.trainSteps)) + 0.5 * Math.exp(-step / (0.2 * data.trainSteps))
  return Number((level * (1 + 0.12 * unrest)).toFixed(4))
}

function lossSeries(task: Task<'training'>, now: number) {
  const done = stepsDone(task, now)
  // Points lie on multiples of a whole distance. For 10000 steps it is 63, so 2500 finished steps
  // give 39 points, the last at step 2457. Short trainings get a point for each step.
  const distance = Math.max(1, Math.ceil(task.data.trainSteps / CURVE_POINTS))
  const steps = Array.from({ length: Math.floor(done / distance) }, (_, index) => (index + 1) * distance)
  return steps.map((step) => [step, lossAt(step, task)] as const)
}

function trainingMetrics(task: Task<'training'>, now: number) {
  const { trainSteps, place } = task.data
  const current_step = stepsDone(task, now)
  const loss_series = lossSeries(task, now)
  const secondsLeft = Math.ceil((trainSteps - current_step) / STEPS_PER_SECOND[place])
  // Time left and rate are shown only while steps are being counted, not during preparation,
  // upload or a stop.
  const isTraining = taskStatus(task, now) === 'running' && current_step > 0 && current_step < trainSteps
  return {
    current_step,
    total_steps: trainSteps,
    progress_percent: (100 * current_step) / trainSteps,
    last_loss: loss_series.at(-1)?.[1] ?? null,
    loss_series,
    ...(isTraining && {
      eta_display: `${Math.floor(secondsLeft / 60)}:${String(secondsLeft % 60).padStart(2, '0')}`,
      rate_display: `${STEPS_PER_SECOND[place]} step/s`,
    }),
  }
}

/**
 * The text is rebuilt from the loss series on each call, so it shows the same numbers as the
 * metrics. The fault appears only once the job has completed.
 */
export function trainingLog(task: Task<'training'>, now: number) {
  const { datasetName, policyType, trainSteps, place, gpuType } = task.data
  const lines = lossSeries(task, now).map(([step, loss]) => `step ${step}/${trainSteps}  loss ${loss.toFixed(4)}`)
  return [
    `Simulated training of ${policyType} on "${datasetName}", ${place === 'cloud' ? gpuType : 'this computer'}`,
    ...lines,
    ...(taskStatus(task, now) === 'stopped' ? ['Stopped'] : []),
    ...(taskStatus(task, now) === 'completed' && task.data.fault ? [task.data.fault] : []),
  ].join('\n')
}

function billingRecord({ heldCredits, usedCredits }: TrainingData) {
  // usedCredits stays null until finishTraining settles the job; from then on, used and released
  // credits add up to the held ones.
  if (usedCredits === null) return { settlement_status: 'pending', release_status: 'pending' }
  return {
    settlement_status: 'published',
    release_status: 'released',
    actual_credits: usedCredits,
    released_credits: heldCredits - usedCredits,
  }
}

/**
 * Several pulls may belong to one job. The first in the order of tasksOf counts.
 */
export const pullOf = (world: World, { id }: Task<'training'>) =>
  tasksOf(world, 'modelPull').find(({ data }) => data.jobId === id)

function pullRecord(world: World, task: Task<'training'>, now: number) {
  const pull = pullOf(world, task)
  // One whose model was deleted can be fetched again.
  if (!pull || (taskStatus(pull, now) === 'completed' && !modelIdOf(world, task))) return null
  // A completed pull is reported as extracting; trainingRecord says through model_registered that
  // the model is there.
  const words = { running: 'downloading', stopping: 'cancelling', completed: 'extracting', stopped: 'cancelled' }
  const percent = Math.round(100 * taskProgress(pull, now))
  return { status: words[taskStatus(pull, now) as keyof typeof words], progress_percent: percent }
}

export function startPull(world: World, job: Task<'training'>, now: number) {
  const phases = [{ name: 'downloading', endsAt: now + PULL_MS }]
  return startTask(world, now, 'modelPull', phases, { projectId: job.data.projectId, jobId: job.id })
}

/** A local training gives its model at once; that of the cloud is settled, and its model has a way to go. */
export function finishTraining({ world, task, status }: Ending<'training'>) {
  // The moment the job really ended, which may lie before this call. Credits, the model's date and
  // the start of the pull are all reckoned from it.
  const endedAt = task.stopRequestedAt ?? task.phases.at(-1)!.endsAt
  const { data } = task
  if (data.place === 'cloud') {
    // Charges the share of steps that were done: 1000 held credits and 2500 of 10000 steps cost
    // 250, and 750 go back. The hold must already be off credits_remaining, and a second call for
    // the same task would pay back twice.
    data.usedCredits = Math.round((data.heldCredits * stepsDone(task, endedAt)) / data.trainSteps)
    world.account.credits_remaining += data.heldCredits - data.usedCredits
    world.account.credits_used += data.usedCredits
  }
  // Comes after the settlement because stopped and failed cloud jobs are charged too, though they
  // leave no model.
  if (status !== 'completed' || data.fault) return
  if (data.place === 'local') registerModel(world, task, endedAt)
  else startPull(world, task, endedAt)
}

export function finishPull({ world, task, status }: Ending<'modelPull'>) {
  // The job may be gone by now, and then the pull ends without a model.
  const job = tasksOf(world, 'training').find(({ id }) => id === task.data.jobId)
  if (job && status === 'completed') registerModel(world, job, task.phases.at(-1)!.endsAt)
}

function registerModel(world: World, { id, data }: Task<'training'>, now: number) {
  // The name only has to be free among the models that ofProject selects for this project.
  const display_name = numberedName(`${data.datasetName} ${data.policyType.toUpperCase()}`, (name) =>
    world.models.filter(ofProject(data.projectId)).some((model) => model.display_name === name),
  )
  // Derived from the job's id, so fetching a deleted model again restores the same id and
  // modelIdOf finds it.
  data.modelId = `model_${id}`
  world.models.unshift({
    model_id: data.modelId,
    project_id: data.projectId,
    display_name,
    task_text: data.taskText,
    policy_type: data.policyType,
    robot_type: data.robotType,
    source_kind: data.place === 'cloud' ? 'cloud_training' : 'local_training',
    train_steps: data.trainSteps,
    status: 'ready',
    created_at: new Date(now).toISOString(),
    archive_id: null,
    dataset_id: data.datasetId,
    dataset_name: data.datasetName,
    source_train_job_id: id,
  })
}
