/*
 * Keeps the projects of the world and decides which one is active, which other handlers rely on to
 * choose models, datasets and setups. Project records are put together on each request from the
 * project and everything that carries its id, so no counts are stored that could go stale. The
 * workspace covers the active project alone, while the workflow status looks at cloud work across
 * all projects. Deleting a project takes its belongings along, but only when none of them is in
 * use.
 */
import { randomUUID } from 'node:crypto'
import { inferenceSnapshot } from '../arms/run'
import { activeSetup, setupRecord } from '../arms/setup'
import type { Call, Route } from '../http/operation'
import { oneOf, optionalText, requiredText } from '../http/request-body'
import { datasetRecord } from '../library/datasets'
import { trainingRecord, trainingsOf } from '../library/training'
import { BackendError } from '../world/backend-error'
import { ofProject } from '../world/of-project'
import { isInUse, taskStatus, tasksOf } from '../world/tasks'
import type { Project, World } from '../world/world'
import { modelRecord } from './models'
import { fromIndex } from './resource-index'

export const projectRoutes: Route[] = [
  ['GET', '/api/projects', fromIndex(listProjects)],
  ['GET', '/api/projects/active', getActiveProject],
  ['GET', '/api/projects/workspace', fromIndex(getWorkspace)],
  ['GET', '/api/projects/workflow-status', getWorkflowStatus],
  ['POST', '/api/projects', createProject],
  ['POST', '/api/projects/{projectId}/open', openProject],
  ['PATCH', '/api/projects/{projectId}', updateProject],
  ['DELETE', '/api/projects/{projectId}', deleteProject],
]

function listProjects({ world, now }: Call) {
  return world.projects.map((project) => projectRecord(world, project, now))
}

/**
 * With no project open the answer is an empty object, not an error.
 */
function getActiveProject({ world, now }: Call) {
  const active = world.projects.find((project) => project.project_id === world.activeProjectId)
  return active ? projectRecord(world, active, now) : {}
}

function getSetup(world: World) {
  const setup = activeSetup(world)
  return setup ? setupRecord(world, setup) : {}
}

function getWorkspace(call: Call) {
  const { world } = call
  const isOpen = ofProject(world.activeProjectId)
  return {
    project: getActiveProject(call),
    setup: getSetup(world),
    assets: {
      datasets: world.datasets.filter(isOpen).map(datasetRecord),
      models: world.models.filter(isOpen).map(modelRecord),
      train_jobs: tasksOf(world, 'training')
        .filter(({ data }) => data.projectId === world.activeProjectId)
        .map((task) => trainingRecord(world, task, call.now)),
    },
  }
}

/**
 * Reports the first cloud training and the first cloud run, whichever project they belong to.
 * Where there is none, known is false, which tells the client that idle is only a placeholder.
 */
function getWorkflowStatus({ world, now }: Call) {
  const unknown = { known: false, status: 'idle', updated_at: null }
  // Local runs rent no GPU and are passed over.
  const run = tasksOf(world, 'run').find(({ data }) => data.gpu !== '')
  // The list may be empty; task is then undefined and the line below passes that on.
  const [task] = trainingsOf(world, 'cloud')
  const training = task && trainingRecord(world, task, now)
  return {
    cloud_training: training ? { known: true, status: training.status, updated_at: training.updated_at } : unknown,
    cloud_inference: run ? { known: true, ...inferenceSnapshot(world, run, now) } : unknown,
  }
}

/**
 * The new project isn't opened: last_opened_at stays null and the active project doesn't change
 * until openProject is called.
 */
function createProject({ world, body, now }: Call) {
  const project: Project = {
    project_id: `project_${randomUUID()}`,
    name: freeName(world, requiredText(body, 'name')),
    description: optionalText(body, 'description') ?? '',
    project_type: oneOf(body, 'project_type', ['ai_training', 'action_playback', 'remote_teleop']),
    robot_model: optionalText(body, 'robot_model') ?? '',
    created_at: new Date(now).toISOString(),
    last_opened_at: null,
  }
  // Every field has been checked by now, so a bad request adds nothing to the list.
  world.projects.unshift(project)
  return projectRecord(world, project, now)
}

function openProject({ world, path, now }: Call) {
  const project = findProject(world, path.projectId)
  project.last_opened_at = new Date(now).toISOString()
  // From here on, requests that name no project work on this one.
  world.activeProjectId = project.project_id
  return projectRecord(world, project, now)
}

function updateProject({ world, path, body, now }: Call) {
  const project = findProject(world, path.projectId)
  // A name is required even when only the description changes.
  const name = requiredText(body, 'name')
  // An unchanged name must skip freeName, which would find this very project and refuse its own
  // name.
  if (name !== project.name) project.name = freeName(world, name)
  project.description = optionalText(body, 'description') ?? project.description
  return projectRecord(world, project, now)
}

function deleteProject({ world, path, now }: Call) {
  const { project_id } = findProject(world, path.projectId)
  const datasets = world.datasets.filter(ofProject(project_id))
  const models = world.models.filter(ofProject(project_id))
  // Tasks don't all carry a projectId: packaging a model stores only the modelId. The datasets and
  // models of the project are therefore asked about one by one as well.
  const inUse =
    isInUse(world, now, 'projectId', project_id) ||
    datasets.some(({ dataset_id }) => isInUse(world, now, 'datasetId', dataset_id)) ||
    models.some(({ model_id }) => isInUse(world, now, 'modelId', model_id))
  if (inUse) {
    throw new BackendError('project.in_use', 'Something is still at work for this project. Stop it first.', {
      status: 409,
    })
  }
  // One test serves all five lists, since each of their records carries project_id. It runs only
  // after the check above, so nothing is removed from a project that is still at work.
  const remains = (record: { project_id: string | null }) => record.project_id !== project_id
  world.projects = world.projects.filter(remains)
  world.setups = world.setups.filter(remains)
  world.datasets = world.datasets.filter(remains)
  world.models = world.models.filter(remains)
  world.actions = world.actions.filter(remains)
  // Tasks keep their project inside data, and some kinds have none there. Those stay in the list,
  // which is why the key is tested before it is compared.
  world.tasks = world.tasks.filter(({ data }) => !('projectId' in data && data.projectId === project_id))
  // Leaves no project active rather than an id that leads nowhere.
  if (world.activeProjectId === project_id) world.activeProjectId = null
}

function findProject(world: World, id: string | undefined) {
  const project = world.projects.find((candidate) => candidate.project_id === id)
  if (!project) throw new BackendError('project.not_found', 'The project no longer exists.', { status: 404 })
  return project
}

/**
 * Returns the name so it can be used right where it is assigned. The comparison is exact, unlike
 * the one for models: "Arm" and "arm" can exist side by side.
 */
function freeName(world: World, name: string) {
  if (world.projects.some((project) => project.name === name)) {
    throw new BackendError('project.name.duplicate', 'Another project already has this name.')
  }
  return name
}

/**
 * The robot of the setup takes precedence over the one given when the project was created.
 * Trainings count only once completed, and a project without a setup is never completed.
 */
function projectRecord(world: World, project: Project, now: number) {
  const isOwn = ofProject(project.project_id)
  const setup = world.setups.find(isOwn)
  return {
    ...project,
    robot_model: setup?.robot_model ?? project.robot_model,
    dataset_count: world.datasets.filter(isOwn).length,
    model_count: world.models.filter(isOwn).length,
    train_count: tasksOf(world, 'training').filter(
      (task) => task.data.projectId === project.project_id && taskStatus(task, now) === 'completed',
    ).length,
    action_count: world.actions.filter(isOwn).length,
    completed: setup !== undefined && setupRecord(world, setup).completed,
  }
}
