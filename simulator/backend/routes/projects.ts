import { randomUUID } from 'node:crypto'
import { BackendError } from '../backend-error'
import type { Call, Route } from '../operation'
import { oneOf, optionalText, requiredText } from '../request-body'
import type { Project, World } from '../world'

export const projectRoutes: Route[] = [
  ['GET', '/api/projects', listProjects],
  ['GET', '/api/projects/active', getActiveProject],
  ['POST', '/api/projects', createProject],
  ['POST', '/api/projects/{projectId}/open', openProject],
  ['PATCH', '/api/projects/{projectId}', updateProject],
  ['DELETE', '/api/projects/{projectId}', deleteProject],
]

function listProjects({ world }: Call) {
  return world.projects.map((project) => projectRecord(world, project))
}

function getActiveProject({ world }: Call) {
  const active = world.projects.find((project) => project.project_id === world.activeProjectId)
  return active ? projectRecord(world, active) : {}
}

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
  world.projects.unshift(project)
  return projectRecord(world, project)
}

function openProject({ world, path, now }: Call) {
  const project = findProject(world, path.projectId)
  project.last_opened_at = new Date(now).toISOString()
  world.activeProjectId = project.project_id
  return projectRecord(world, project)
}

function updateProject({ world, path, body }: Call) {
  const project = findProject(world, path.projectId)
  const name = requiredText(body, 'name')
  if (name !== project.name) project.name = freeName(world, name)
  project.description = optionalText(body, 'description') ?? project.description
  return projectRecord(world, project)
}

function deleteProject({ world, path }: Call) {
  const { project_id } = findProject(world, path.projectId)
  world.projects = world.projects.filter((project) => project.project_id !== project_id)
  world.setups = world.setups.filter((setup) => setup.project_id !== project_id)
  if (world.activeProjectId === project_id) world.activeProjectId = null
}

function findProject(world: World, id: string | undefined) {
  const project = world.projects.find((candidate) => candidate.project_id === id)
  if (!project) throw new BackendError('project.not_found', 'The project no longer exists.', { status: 404 })
  return project
}

function freeName(world: World, name: string) {
  if (world.projects.some((project) => project.name === name)) {
    throw new BackendError('project.name.duplicate', 'Another project already has this name.')
  }
  return name
}

function projectRecord(world: World, project: Project) {
  const setup = world.setups.find((candidate) => candidate.project_id === project.project_id)
  return {
    ...project,
    dataset_count: 0,
    model_count: 0,
    train_count: 0,
    action_count: 0,
    completed: setup?.completed === true,
  }
}
