/*
 * Keeps the device setup of each project: the arms, their ports, the cameras and the run settings.
 * A setup comes into being in saveProfile; the other saving handlers change that same object in
 * the world and answer with its setupRecord. Changes to arms, ports and cameras, like completing
 * or resetting, are refused while the arms are busy, whereas run settings need no more than an
 * existing setup. The handlers read and check the whole request before they write, so a refused
 * request leaves the setup as it was. The motion settings of the RS follower belong to the world,
 * not to a project, and outlive a reset.
 */
import { BENCH_PLATFORM, connectedPorts, isCanChannel, refuseWhileArmsAreBusy } from '../arms/bench'
import { activeSetup, setupProgress, setupRecord } from '../arms/setup'
import { answerText } from '../http/answers'
import type { Call, Route } from '../http/operation'
import { oneOf, positiveNumber, requiredText } from '../http/request-body'
import { BackendError, invalidRequest } from '../world/backend-error'
import { taskStatus } from '../world/tasks'
import type { RsMotion, Setup, World } from '../world/world'

export const deviceSetupRoutes: Route[] = [
  ['GET', '/api/setup', getSetup],
  ['PUT', '/api/setup/profile', saveProfile],
  ['PUT', '/api/setup/ports', savePorts],
  ['PUT', '/api/setup/camera', saveCamera],
  ['PUT', '/api/setup/run-settings', saveRunSettings],
  ['POST', '/api/setup/complete', completeSetup],
  ['DELETE', '/api/setup', resetSetup],
  ['GET', '/api/setup/rs-follower-motion', ({ world }) => rsMotionRecord(world)],
  ['PUT', '/api/setup/rs-follower-motion', updateRsMotion],
  ['POST', '/api/setup/authorize-serial', authorizeDevices],
  ['GET', '/api/setup/diagnostics/export', exportDiagnostics],
]

/**
 * saveProfile accepts these virtual arms beside the real ones below. Each name is put together
 * from the arm and its role, so a new arm needs just its short name here.
 */
const VIRTUAL_FOLLOWERS = ['so100', 'so101', 'k330_dm', 'k330_rs'].map((arm) => `vantorel_virtual_${arm}_follower`)
const VIRTUAL_LEADERS = ['so100', 'so101', 'polvo_arm_q57'].map((arm) => `vantorel_virtual_${arm}_leader`)
const FOLLOWERS = ['so100_follower', 'so101_follower', 'halvek_k330_dm_follower', 'halvek_k330_rs_follower']
const LEADERS = ['so100_leader', 'so101_leader', 'polvo_arm_q57_leader']

function getSetup({ world }: Call) {
  const setup = activeSetup(world)
  // Without a setup the spread adds nothing, so the answer still carries the platform and the
  // authorization status instead of failing.
  return {
    ...(setup && setupRecord(world, setup)),
    platform: BENCH_PLATFORM,
    authorization_status: world.deviceAccess === 'denied' ? 'authorization_required' : 'authorized',
  }
}

/** The setup to be changed; nothing about the arms may change under a task that uses them. */
function setupToChange(call: Call): Setup {
  refuseWhileArmsAreBusy(call)
  return existingSetup(call)
}

/**
 * Narrows the active setup to one that exists; otherwise the request ends with a 409, since the
 * arms have to be chosen before anything else can be saved.
 */
function existingSetup({ world }: Call): Setup {
  const setup = activeSetup(world)
  if (!setup) throw new BackendError('setup.profile.missing', 'Choose the arms first.', { status: 409 })
  return setup
}

function saveProfile(call: Call) {
  const { world, body } = call
  refuseWhileArmsAreBusy(call)
  if (!world.activeProjectId) throw new BackendError('project.not_active', 'Open a project first.', { status: 409 })
  const arms = {
    robot_type: oneOf(body, 'robot_type', [...FOLLOWERS, ...VIRTUAL_FOLLOWERS]),
    robot_model: requiredText(body, 'robot_model'),
    leader_type: oneOf(body, 'leader_type', [...LEADERS, ...VIRTUAL_LEADERS]),
  }
  const known = activeSetup(world)
  // With both types unchanged, the known setup takes over the model name and keeps its ports,
  // cameras and checks. A new robot_type or leader_type alone is enough to fall through to a fresh
  // setup.
  if (known?.robot_type === arms.robot_type && known.leader_type === arms.leader_type) return Object.assign(known, arms)
  // Other arms have to be bound, calibrated and tried anew.
  const setup = { ...newSetup(world.activeProjectId), ...arms }
  // The old setup of this project is filtered out before the new one is put in front, so the
  // project ends up with exactly one. Setups of other projects stay.
  world.setups = [setup, ...world.setups.filter(({ project_id }) => project_id !== setup.project_id)]
  return setupRecord(world, setup)
}

/**
 * The return type leaves out the three arm fields, so the compiler makes the caller supply them.
 * Both cameras start with a size although none is bound, because saveCamera may later bind a
 * camera without being sent one.
 */
function newSetup(project_id: string): Omit<Setup, 'robot_type' | 'robot_model' | 'leader_type'> {
  return {
    project_id,
    robot_port: '',
    leader_port: '',
    fps: 30,
    previews_enabled: true,
    camera_setup_mode: 'front_only',
    camera_setup_skipped: false,
    camera_front_index: null,
    camera_front_stable_id: null,
    camera_front_width: 640,
    camera_front_height: 480,
    camera_front_fps: 30,
    camera_wrist_index: null,
    camera_wrist_stable_id: null,
    camera_wrist_role: null,
    camera_wrist_width: 640,
    camera_wrist_height: 480,
    camera_wrist_fps: 30,
    calibrated_ports: [],
    motion_confirmed: false,
    arm_check: null,
  }
}

function savePorts(call: Call) {
  const { world, body } = call
  const setup = setupToChange(call)
  const follower = readPort(body, 'robot_port')
  const leader = readPort(body, 'leader_port')
  // Two empty texts are equal too, but they mean that neither arm is bound, so they pass.
  if (follower && follower === leader) throw invalidRequest('Both arms cannot be at the same port.')
  // Has to be worked out before the new ports are written below; afterwards each comparison would
  // find no change, and outdated servo checks would survive.
  const isChanged = { follower: follower !== setup.robot_port, leader: leader !== setup.leader_port }
  // A port that stays bound may be unplugged at the moment.
  if (isChanged.follower) refuseUnlessConnected(world, follower, setup.robot_type === 'halvek_k330_rs_follower')
  // The leader is refused on a CAN channel whatever its type; the follower needs one just when it
  // is the RS arm.
  if (isChanged.leader) refuseUnlessConnected(world, leader, false)
  // A servo check belongs to the port it was made at. Moving the follower alone clears its own
  // check and keeps the leader's, while the confirmed motion below depends on both arms and falls
  // with either.
  if (isChanged.follower) setup.follower_servo_check = null
  if (isChanged.leader) setup.leader_servo_check = null
  if (isChanged.follower || isChanged.leader) setup.motion_confirmed = false
  setup.robot_port = follower
  setup.leader_port = leader
  return setupRecord(world, setup)
}

function readPort(body: Record<string, unknown>, field: string) {
  const value = body[field]
  if (typeof value !== 'string') throw invalidRequest(`"${field}" must be a text.`)
  // Trimmed, so a text of blanks counts as empty and unbinds the arm.
  return value.trim()
}

function refuseUnlessConnected(world: World, path: string, needsCan: boolean) {
  // An empty path unbinds the arm, which needs no connected device.
  if (path === '') return
  // The kind of port is compared before the connection: a serial path for an arm that needs CAN is
  // an invalid request, even if something is plugged in there.
  if (isCanChannel(path) !== needsCan) throw invalidRequest(`This arm cannot be bound to "${path}".`)
  if (connectedPorts(world).some((port) => port.path === path)) return
  throw needsCan
    ? new BackendError('device.can.connection_failed', 'The CAN channel is not there.')
    : new BackendError('device.serial.not_found', 'Nothing is connected to this port.')
}

function saveCamera(call: Call) {
  const { world, body } = call
  const setup = setupToChange(call)
  const skipped = readFlag(body, 'camera_setup_skipped')
  const binding = {
    camera_setup_mode: oneOf(body, 'camera_setup_mode', ['front_only', 'front_side']),
    camera_setup_skipped: skipped,
    camera_front_index: readCamera(call, 'camera_front_index'),
    camera_front_stable_id: textOrNull(body, 'camera_front_stable_id'),
    camera_wrist_index: readCamera(call, 'camera_wrist_index'),
    camera_wrist_stable_id: textOrNull(body, 'camera_wrist_stable_id'),
    camera_wrist_role: body.camera_wrist_role === null ? null : oneOf(body, 'camera_wrist_role', ['side', 'gripper']),
  }
  // Yields six field names, from camera_front_width to camera_wrist_fps; they must match the
  // fields of the setup, as they are assigned by name below.
  const sizes = ['front', 'wrist'].flatMap((role) => ['width', 'height', 'fps'].map((size) => `camera_${role}_${size}`))
  // A role without a camera sends no size; it keeps the one it had.
  const sent = sizes.filter((field) => body[field] !== null).map((field) => [field, positiveNumber(body, field)])
  // Runs after every field has been read. Had the camera been written first, a bad size would
  // leave a half-changed setup behind.
  Object.assign(setup, binding, Object.fromEntries(sent))
  return setupRecord(world, setup)
}

/** A camera of this machine. One that is bound already may be unplugged. */
function readCamera({ world, body }: Call, field: string) {
  const source = body[field]
  // Null and an empty text both mean that no camera is bound to this role. The index 0 is neither,
  // so it is looked up like any other.
  if (source === null || source === '') return null
  const camera = world.cameras.find(({ index_or_path }) => index_or_path === source)
  if (!camera) throw new BackendError('device.camera.open_failed', 'There is no such camera.')
  return camera.index_or_path
}

function textOrNull(body: Record<string, unknown>, field: string) {
  return body[field] === null ? null : requiredText(body, field)
}

/**
 * Refuses 0, 1 and "true" instead of converting them, so a flag in the setup stays a real boolean.
 */
function readFlag(body: Record<string, unknown>, field: string) {
  const value = body[field]
  if (typeof value !== 'boolean') throw invalidRequest(`"${field}" must be true or false.`)
  return value
}

/** They count from the next recording on, so they may change at any time. */
function saveRunSettings(call: Call) {
  const { world, body } = call
  const setup = existingSetup(call)
  // The table is both the list of permitted fields and the check for each. The two encoder numbers
  // may be null; fps may not.
  const readers: Record<string, (field: string) => unknown> = {
    fps: (field) => positiveNumber(body, field),
    previews_enabled: (field) => readFlag(body, field),
    recording_encoder_vcodec: (field) => oneOf(body, field, ['auto', 'h264', 'h264_videotoolbox', 'hevc']),
    recording_encoder_queue_maxsize: (field) => (body[field] === null ? null : positiveNumber(body, field)),
    recording_encoder_threads: (field) => (body[field] === null ? null : positiveNumber(body, field)),
  }
  const saved = Object.keys(body).map((field) => {
    // hasOwn looks at the table's own fields, so a name such as "toString", which every object
    // inherits, is refused as well. Fields that are not sent keep their value.
    if (!Object.hasOwn(readers, field)) throw invalidRequest(`There is no setting "${field}".`)
    return [field, readers[field]!(field)]
  })
  Object.assign(setup, Object.fromEntries(saved))
  return setupRecord(world, setup)
}

function completeSetup(call: Call) {
  const { world, body } = call
  const setup = setupToChange(call)
  // stepsDone is worked out anew from the present state, so the page cannot complete a setup by
  // merely asking for it.
  if (!setupProgress(world, setup).stepsDone) {
    throw new BackendError('setup.incomplete', 'A step of the device setup is not finished yet.', { status: 409 })
  }
  // Just a literal true counts; a missing field sets the flag back to false.
  setup.follower_only = body.follower_only === true
  return setupRecord(world, setup)
}

/**
 * Succeeds without a setup too: the filter then finds nothing to remove. The page gets the same
 * empty answer either way.
 */
function resetSetup(call: Call) {
  const { world } = call
  refuseWhileArmsAreBusy(call)
  world.setups = world.setups.filter(({ project_id }) => project_id !== world.activeProjectId)
  return {}
}

/**
 * These names are the keys of mit_kp, both in the default built by rsMotionRecord and in the
 * values that readStiffness accepts.
 */
const RS_JOINTS = ['shoulder_pan', 'shoulder_lift', 'elbow_flex', 'wrist_flex', 'wrist_yaw', 'wrist_roll']
const PRODUCT_STIFFNESS = 60
const PRODUCT_GRIPPER_SPEED = 30

/**
 * Gives each stored value beside the one in effect, so null can mean "not set". For the cap, null
 * and 0 differ: null gives motion_cap_enabled true and stored_configured false, 0 gives false and
 * true, and 15 gives true for both. The defaults use ??, so a stored gripper stiffness of 0 stays
 * 0 and does not become 60.
 */
function rsMotionRecord({ rsMotion }: World) {
  const { max_relative_target_deg, mit_kp, gripper_mit_kp, native_gripper_speed_deg_s } = rsMotion
  return {
    motion_cap_enabled: max_relative_target_deg !== 0,
    stored_configured: max_relative_target_deg !== null,
    stored_max_relative_target_deg: max_relative_target_deg,
    stored_mit_kp: mit_kp,
    effective_mit_kp: mit_kp ?? Object.fromEntries(RS_JOINTS.map((joint) => [joint, PRODUCT_STIFFNESS])),
    stored_gripper_mit_kp: gripper_mit_kp,
    effective_gripper_mit_kp: gripper_mit_kp ?? PRODUCT_STIFFNESS,
    stored_native_gripper_speed_deg_s: native_gripper_speed_deg_s,
    effective_native_gripper_speed_deg_s: native_gripper_speed_deg_s ?? PRODUCT_GRIPPER_SPEED,
  }
}

function updateRsMotion({ world, body }: Call) {
  // The mapped type demands a reader for each field of RsMotion, so a field added there does not
  // compile until its range is settled here. Of the four, the cap alone can be set back to null.
  const readers: { [Field in keyof RsMotion]: (value: unknown) => RsMotion[Field] } = {
    max_relative_target_deg: (value) => (value === null ? null : numberBetween(value, 0, 360)),
    mit_kp: readStiffness,
    gripper_mit_kp: (value) => numberBetween(value, 0, 500),
    // The least value is the smallest positive number, which shuts out a speed of 0 although
    // numberBetween includes its bounds.
    native_gripper_speed_deg_s: (value) => numberBetween(value, Number.MIN_VALUE, 720),
  }
  // Reads each sent field before the first is stored, so one bad number leaves all the settings
  // untouched.
  const saved = Object.entries(body).map(([field, value]) => {
    if (!Object.hasOwn(readers, field)) throw invalidRequest(`There is no setting "${field}".`)
    return [field, readers[field as keyof RsMotion](value)]
  })
  Object.assign(world.rsMotion, Object.fromEntries(saved))
  return rsMotionRecord(world)
}

function readStiffness(value: unknown) {
  const given = typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
  // The count and the reading below work together: six keys with one misspelt pass here, but the
  // joint left out then reads as undefined and is refused. A value that is no object counts as
  // having no joints.
  if (Object.keys(given).length !== RS_JOINTS.length) throw invalidRequest('Every joint needs its stiffness.')
  return Object.fromEntries(RS_JOINTS.map((joint) => [joint, numberBetween(given[joint], 0, 500)]))
}

/**
 * Both bounds are included. NaN fails the comparisons and a text such as "30" fails the type
 * check, so neither gets into the settings.
 */
function numberBetween(value: unknown, least: number, most: number) {
  if (typeof value === 'number' && value >= least && value <= most) return value
  throw invalidRequest('A number is outside its range.')
}

/** The password only has to be there: this machine's real one is none of the simulation's business. */
function authorizeDevices({ world, body }: Call) {
  requiredText(body, 'sudo_password')
  // Lifts the denial for the whole world: getSetup then reports "authorized" and the servo check
  // no longer stops at the permission.
  world.deviceAccess = 'granted'
  return { authorization_status: 'authorized' }
}

/**
 * Builds on getSetup, so a report can be exported before any arms are chosen. The status of each
 * task is worked out for the same moment as created_at.
 */
function exportDiagnostics(call: Call) {
  const { world, now } = call
  const report = {
    simulated: true,
    created_at: new Date(now).toISOString(),
    setup: getSetup(call),
    ports: world.ports,
    cameras: world.cameras,
    can_driver: world.canDriver,
    tasks: world.tasks.map((task) => ({ id: task.id, kind: task.kind, status: taskStatus(task, now) })),
  }
  return answerText('simulated-device-diagnostics.txt', `${JSON.stringify(report, null, 2)}\n`)
}
