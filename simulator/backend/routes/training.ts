/*
 * Starts, lists, stops and deletes training jobs on this computer and in the cloud. One set of
 * routes is built twice, with the place fixed in each and a guard around every operation; the
 * cloud alone also has a route to fetch a result again. A job is a task in the world whose phases
 * are laid out at the start, so its record and log follow from the time of the call. Starting one
 * in the cloud also takes its price from the account's credits.
 */
import { isCloudPolicy, trainingPrice } from '../account/cloud-gpus'
import type { Call, Operation, Route } from '../http/operation'
import { positiveNumber, requiredText } from '../http/request-body'
import { findDataset, repairDiagnosis } from '../library/datasets'
import {
  brokenOff,
  modelIdOf,
  pullOf,
  startPull,
  trainingLog,
  trainingPhases,
  trainingRecord,
  trainingsOf,
} from '../library/training'
import { BackendError, invalidRequest } from '../world/backend-error'
import { hasEnded, startTask, stopTask, taskStatus, tasksOf } from '../world/tasks'
import type { TrainingData, World } from '../world/world'
import { signedIn } from './cloud'

const LOCAL_POLICIES = ['act', 'gr00t_n1_7']

type Place = TrainingData['place']

/** Both places offer the same; what the cloud has is there only for who is signed in. */
function jobRoutes(place: Place, guard: (operation: Operation) => Operation): Route[] {
  const jobs = `/api/${place}/train-jobs`
  // Lists the jobs of the active project only, while findJob looks in all projects, so a job can
  // still be opened by its id after the project was changed.
  const list = ({ world, now }: Call) =>
    trainingsOf(world, place)
      .filter(({ data }) => data.projectId === world.activeProjectId)
      .map((task) => trainingRecord(world, task, now))
  const record = (call: Call) => trainingRecord(call.world, findJob(call, place), call.now)
  // The record is made after the stop, so the answer already shows it.
  const stop = (call: Call) => {
    stopTask(findJob(call, place), call.now)
    return record(call)
  }
  return [
    ['GET', jobs, guard(list)],
    ['GET', `${jobs}/{jobId}`, guard(record)],
    ['GET', `${jobs}/{jobId}/logs`, guard((call) => ({ content: trainingLog(findJob(call, place), call.now) }))],
    ['POST', jobs, guard((call) => startTraining(call, place))],
    ['POST', `${jobs}/{jobId}/stop`, guard(stop)],
    ['DELETE', `${jobs}/{jobId}`, guard((call) => deleteJob(call, place))],
  ]
}

export const trainingRoutes: Route[] = [
  ...jobRoutes('local', (operation) => operation),
  ...jobRoutes('cloud', signedIn),
  ['POST', '/api/cloud/train-jobs/{jobId}/pull-to-local', signedIn(pullAgain)],
]

/**
 * A job is looked up within its place: the id of a cloud job is not found through the local
 * routes.
 */
function findJob({ world, path }: Call, place: Place) {
  const task = trainingsOf(world, place).find(({ id }) => id === path.jobId)
  if (!task) throw new BackendError('training.job.not_found', 'The training job no longer exists.', { status: 404 })
  return task
}

function startTraining({ world, body, now }: Call, place: Place) {
  const dataset = findDataset(world, requiredText(body, 'dataset_id'))
  const policyType = requiredText(body, 'policy_type')
  const trainSteps = positiveNumber(body, 'train_steps')
  // Refuses fractions such as 10.5, and whole numbers too large to be held exactly.
  if (!Number.isSafeInteger(trainSteps)) throw invalidRequest('"train_steps" must be a whole number.')
  if (repairDiagnosis(dataset).repairable) {
    throw new BackendError('training.dataset.damaged', 'The dataset is damaged. Repair it first.')
  }
  // Each place takes one job at a time. A local job does not hold up one in the cloud, since only
  // jobs of the same place are looked at.
  if (trainingsOf(world, place).some((task) => !hasEnded(task, now))) {
    throw new BackendError('training.job_already_active', 'Another training job is still running.')
  }
  const isCloud = place === 'cloud'
  if (!isCloud) refuseOnThisComputer(world, now, policyType)
  const gpuType = isCloud ? requiredText(body, 'gpu_type') : ''
  // Holding the credits is the last thing here that refuses a cloud job, so a request turned down
  // by an earlier check costs nothing. The dataset's name and task are copied in, which lets the
  // job show them without looking the dataset up again.
  const data: TrainingData = {
    place,
    projectId: dataset.project_id,
    datasetId: dataset.dataset_id,
    datasetName: dataset.dataset_name,
    taskText: dataset.episodes[0]?.task_text ?? '',
    robotType: dataset.robot_type,
    policyType,
    trainSteps,
    gpuType,
    heldCredits: isCloud ? holdCredits({ world, gpuType, trainSteps, policyType }) : 0,
    usedCredits: null,
    modelId: null,
    ...(world.trainingFault && { fault: world.trainingFault }),
  }
  const phases = trainingPhases(now, place, trainSteps)
  // A job with a fault gets its phases cut by brokenOff in advance, so the failure is settled at
  // the start and only shows as time passes.
  const task = startTask(world, now, 'training', data.fault ? brokenOff(phases) : phases, data)
  return trainingRecord(world, task, now)
}

function refuseOnThisComputer(world: World, now: number, policyType: string) {
  if (!LOCAL_POLICIES.includes(policyType)) throw invalidRequest('This computer does not train this policy.')
  // Only runs without a gpu in their data count as using this computer; the others leave it free
  // for training.
  if (tasksOf(world, 'run').some((task) => !task.data.gpu && !hasEnded(task, now))) {
    throw new BackendError('training.blocked_by_active_inference', 'A run is using this computer.')
  }
}

/** Sets the whole price aside, so that nothing else is paid with it meanwhile. */
function holdCredits(job: { world: Call['world']; gpuType: string; trainSteps: number; policyType: string }) {
  if (!isCloudPolicy(job.policyType)) {
    throw new BackendError('training.cloud.model_unsupported', 'The cloud does not train this policy.')
  }
  const price = trainingPrice(job.gpuType, job.trainSteps, job.policyType)
  if (!price) throw invalidRequest('The cloud does not take on so many steps.')
  const { account } = job.world
  if (account.credits_remaining < price.credits) {
    throw new BackendError('account.credits.insufficient', 'The balance does not cover this training.')
  }
  // Reached only after the checks above, so the balance cannot fall below zero here. With 1000
  // credits and a price of 400, 600 remain and 400 is noted in the job as heldCredits.
  account.credits_remaining -= price.credits
  return price.credits
}

function deleteJob(call: Call, place: Place) {
  const { world, now } = call
  const task = findJob(call, place)
  const pull = pullOf(world, task)
  // A job that has ended is still busy while its model is being pulled, because deleting it would
  // take the pull away with it.
  if (!hasEnded(task, now) || (pull && taskStatus(pull, now) === 'running')) {
    throw new BackendError('training.job.busy', 'The training job is still at work. Stop it first.', {
      status: 409,
    })
  }
  // Without a pull the second comparison is against undefined and holds for every task, so only
  // the job goes.
  world.tasks = world.tasks.filter((other) => other !== task && other !== pull)
}

function pullAgain(call: Call) {
  const { world, now } = call
  const job = findJob(call, 'cloud')
  const pull = pullOf(world, job)
  // Refuses an unfinished job, and also one whose model is already here.
  if (taskStatus(job, now) !== 'completed' || modelIdOf(world, job)) {
    throw new BackendError('training.result.not_ready', 'There is no result to fetch.')
  }
  // Asking again during a pull changes nothing and answers with the present state.
  if (pull && taskStatus(pull, now) === 'running') return trainingRecord(world, job, now)
  // The earlier pull goes first, so that the job does not end up with two.
  world.tasks = world.tasks.filter((task) => task !== pull)
  startPull(world, job, now)
  return trainingRecord(world, job, now)
}
