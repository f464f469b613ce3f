/*
 * Tells whether the follower and the leader arm answered when they were last looked for, and
 * whether the device setup is finished. Reading the record relies on what the setup has stored;
 * the check route calls `lookForArms` first and then builds the record from that setup. Both
 * routes pick the setup by the same rule, from the optional `project_id` of the query. Without a
 * setup they still answer, with status "unknown" and the issue "setup_incomplete".
 */
import { lookForArms } from '../arms/arms-work'
import { activeSetup, setupRecord } from '../arms/setup'
import type { Call, Route } from '../http/operation'
import { BackendError } from '../world/backend-error'
import type { Setup, World } from '../world/world'

export const armConnectionRoutes: Route[] = [
  ['GET', '/api/setup/arm-connection', (call) => connectionRecord(call.world, setupInQuestion(call))],
  ['POST', '/api/setup/arm-connection/check', checkArms],
]

/** That of the project named in the query, or else of the active one. A new project has none yet. */
function setupInQuestion({ world, query }: Call) {
  // An empty `project_id` counts as none. A project that exists but has no setup gives undefined,
  // not an error, so callers must cope with that.
  const projectId = query.get('project_id')
  if (!projectId) return activeSetup(world)
  if (!world.projects.some(({ project_id }) => project_id === projectId)) {
    throw new BackendError('project.not_found', 'The project no longer exists.', { status: 404 })
  }
  return world.setups.find(({ project_id }) => project_id === projectId)
}

function checkArms(call: Call) {
  const setup = setupInQuestion(call)
  // This has to come before the record, which reads `arm_check` from the same setup.
  if (setup) lookForArms(call.world, setup, call.now)
  return connectionRecord(call.world, setup)
}

const MISSING = {
  follower: { code: 'follower_not_connected', title: 'The follower arm does not answer' },
  leader: { code: 'leader_not_connected', title: 'The leader arm does not answer' },
}

/** What the last check found. It says nothing of a port that was bound since. */
function connectionRecord(world: World, setup: Setup | undefined) {
  const record = setup && setupRecord(world, setup)
  // Answers are kept by port, so each arm has three states: true, false, or undefined when its
  // port was not part of the check.
  const answered = setup?.arm_check?.answered ?? {}
  const arms = { follower: answered[setup?.robot_port ?? ''], leader: answered[setup?.leader_port ?? ''] }
  const missing = (['leader', 'follower'] as const).filter((role) => arms[role] === false)
  const known = arms.follower !== undefined && arms.leader !== undefined
  // One silent arm is enough for "disconnected", even if nothing is known of the other. If the
  // leader answered and the follower's port was not checked, the status is "unknown".
  const status = missing.length > 0 ? 'disconnected' : known ? 'connected' : 'unknown'
  const incomplete = record?.completed ? [] : [{ code: 'setup_incomplete', title: 'The device setup is not finished' }]
  return {
    ready: status === 'connected' && incomplete.length === 0,
    issues: [...incomplete, ...missing.map((role) => MISSING[role])],
    status,
    checked_at: setup?.arm_check?.checked_at ?? null,
    setup: record ?? {},
    actual: {
      follower_connected: arms.follower ?? null,
      leader_connected: arms.leader ?? null,
      follower_status: arms.follower === undefined ? null : arms.follower ? 'connected' : 'disconnected',
    },
  }
}
