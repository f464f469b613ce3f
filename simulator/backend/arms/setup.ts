import type { Setup, World } from '../world/world'

export function activeSetup(world: World) {
  return world.setups.find(({ project_id }) => project_id === world.activeProjectId)
}

/** The SO arms move alike, whatever their generation. */
export const armFamily = (robotType: string) => robotType.replace(/^so(10[01])?_/, 'so_')

type Step = 'model' | 'ports' | 'calibration' | 'teleop' | 'camera'

const NEEDED: Record<World['projects'][number]['project_type'], Step[]> = {
  ai_training: ['model', 'ports', 'calibration', 'teleop', 'camera'],
  action_playback: ['model', 'ports', 'calibration', 'teleop'],
  remote_teleop: ['model', 'ports', 'calibration', 'camera'],
}

/**
 * How far a setup has come, worked out anew each time, so a changed port reopens its step. With remote control the
 * leader stands elsewhere; virtual arms are bound to nothing.
 */
export function setupProgress(world: World, setup: Setup) {
  const purpose =
    world.projects.find(({ project_id }) => project_id === setup.project_id)?.project_type ?? 'ai_training'
  const isVirtual = setup.robot_type.startsWith('vantorel_virtual_')
  const arms = isVirtual ? [] : purpose === 'remote_teleop' ? [setup.robot_port] : [setup.robot_port, setup.leader_port]
  const model = setup.robot_type !== ''
  const ports = model && arms.every((port) => port !== '')
  const calibration = ports && arms.every((port) => setup.calibrated_ports.includes(port))
  const hasCameras = setup.camera_front_index && (setup.camera_setup_mode === 'front_only' || setup.camera_wrist_index)
  const readiness: Record<Step, boolean> = {
    model,
    ports,
    calibration,
    teleop: calibration && setup.motion_confirmed,
    camera: isVirtual || setup.camera_setup_skipped || Boolean(hasCameras),
  }
  const stepsDone = NEEDED[purpose].every((step) => readiness[step])
  return { readiness, stepsDone, completed: stepsDone && (purpose !== 'remote_teleop' || setup.follower_only === true) }
}

/** The cameras that the active project's setup names, with what is plugged in under these names. */
export function boundCameras(world: World) {
  const setup = activeSetup(world)
  if (!setup || setup.camera_setup_skipped) return []
  const bindings = [
    { role: 'front', source: setup.camera_front_index, stableId: setup.camera_front_stable_id },
    { role: 'secondary', source: setup.camera_wrist_index, stableId: setup.camera_wrist_stable_id },
  ]
  return bindings
    .filter(({ source }) => source !== null && source !== '')
    .map((binding) => ({
      ...binding,
      camera: world.cameras.find((camera) =>
        binding.stableId ? camera.stable_id === binding.stableId : camera.index_or_path === binding.source,
      ),
    }))
}

/** The setup as the page reads it. */
export function setupRecord(world: World, setup: Setup) {
  const { calibrated_ports, motion_confirmed, arm_check, ...saved } = setup
  const { readiness, completed } = setupProgress(world, setup)
  return {
    ...saved,
    robot_id: setup.robot_type,
    leader_id: setup.leader_type,
    readiness,
    configured: completed,
    completed,
    calibration_ready: readiness.calibration,
  }
}
