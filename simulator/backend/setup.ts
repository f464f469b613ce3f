import type { Setup, World } from './world'

export function activeSetup(world: World) {
  return world.setups.find(({ project_id }) => project_id === world.activeProjectId)
}

/** The setup as the page reads it. How far it has come is worked out anew each time, so a changed port reopens its step. */
export function setupRecord({ calibrated_ports, motion_confirmed, arm_check, ...setup }: Setup) {
  const ports = [setup.robot_port, setup.leader_port]
  const model = setup.robot_type !== ''
  const bound = model && ports.every((port) => port !== '')
  const camera = setup.camera_setup_skipped || Boolean(setup.camera_front_index)
  const calibration = bound && ports.every((port) => calibrated_ports.includes(port))
  const readiness = { model, ports: bound, camera, calibration, teleop: calibration && motion_confirmed }
  const completed = Object.values(readiness).every(Boolean)
  return {
    ...setup,
    robot_id: setup.robot_type,
    leader_id: setup.leader_type,
    platform: process.platform,
    readiness,
    configured: completed,
    completed,
    calibration_ready: calibration,
  }
}
