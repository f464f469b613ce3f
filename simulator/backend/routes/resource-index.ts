/*
 * Guards reads of the operator's resources behind an index that has to be built first. Other route
 * tables wrap their reads in fromIndex, which refuses them until a rebuild has set the built flag.
 */
import { answerText } from '../http/answers'
import type { Call, Operation, Route } from '../http/operation'
import { BackendError } from '../world/backend-error'

export const resourceIndexRoutes: Route[] = [
  ['POST', '/api/storage/resource-index/rebuild', rebuildIndex],
  ['GET', '/api/storage/resource-index/rebuild-log', getRebuildLog],
]

/** For reads of the operator's resources, which work only with the index over them. */
export function fromIndex(operation: Operation): Operation {
  // The flag is read on each request, not when the route tables are set up, so a rebuild opens the
  // wrapped reads at once.
  return (call) => {
    if (!call.world.resourceIndex.built) {
      throw new BackendError('system.resource_index.rebuild_required', 'The local resource index must be rebuilt.')
    }
    return operation(call)
  }
}

function rebuildIndex({ world, now }: Call) {
  const { projects, datasets, models, actions } = world
  const found = `${projects.length} projects, ${datasets.length} datasets, ${models.length} models, ${actions.length} actions`
  // Rebuilding scans nothing; it marks the index as built and adds a line with the counts to the
  // log, keeping earlier lines.
  world.resourceIndex = { built: true, log: [...world.resourceIndex.log, `${new Date(now).toISOString()} ${found}`] }
  return { projects: projects.length, datasets: datasets.length, models: models.length, actions: actions.length }
}

function getRebuildLog({ world }: Call) {
  const lines = world.resourceIndex.log
  return answerText('resource-index-rebuild.log', `${lines.join('\n') || 'The index has not been rebuilt yet.'}\n`)
}
