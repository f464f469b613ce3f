/*
 * Keeps a remote driving session alive through repeated reports and derives from it what the arm,
 * the streams and the session list show. The first report with an unknown session id opens a task
 * without a planned end; later ones refresh heardAt and add up the time driven. A report with an
 * end reason, lost hardware or too long a silence closes it through endSession. The status
 * functions look at the live session alone and fall back to idle or empty answers when there is
 * none.
 */
import type { Call } from '../http/operation'
import { optionalText, requiredText } from '../http/request-body'
import { ENDLESS_MS, startTask, taskStatus, tasksOf } from '../world/tasks'
import type { RemoteSessionData, Task, World } from '../world/world'
import { armsToWorkWith, endWork } from './arms-work'
import { connectedPorts } from './bench'
import { guidedMotion, SAMPLES_A_SECOND } from './motion'
import { activeSetup, boundCameras } from './setup'

type Session = Task<'remoteSession'>

const LONGEST_SILENCE_MS = 5000
/**
 * The motion repeats after this time, that is after 1200 samples.
 */
const MOTION_S = 120

export const liveSession = (world: World, now: number) =>
  tasksOf(world, 'remoteSession').find((session) => taskStatus(session, now) === 'running')

/** Opens a session, keeps it open or ends it. The answer says whether it goes on, and if not, why. */
export function reportSession(call: Call) {
  const { world, now, body } = call
  const edgeSessionId = requiredText(body, 'session_id')
  // Ended sessions are searched too, so a late report with an old id does not open a second
  // session but gets the reason for which the first one ended.
  const known = tasksOf(world, 'remoteSession').find(({ data }) => data.edgeSessionId === edgeSessionId)
  const session = known ?? openSession(call, edgeSessionId)
  if (taskStatus(session, now) === 'running') {
    const { data } = session
    data.heardAt = now
    data.controlMode = optionalText(body, 'control_mode') ?? data.controlMode
    // Anything but a literal true counts as not driving. This runs before a possible end, which
    // then closes the stretch of driving.
    drive(data, body.driving === true, now)
    const endReason = optionalText(body, 'end_reason')
    if (endReason) endSession(session, endReason, now)
  }
  return { open: taskStatus(session, now) === 'running', end_reason: session.data.endReason }
}

/**
 * Arms and cameras are noted down once, at the opening, and endLostSessions checks against these.
 * A binding without a matching camera is left out, so it cannot end the session later.
 */
function openSession(call: Call, edgeSessionId: string): Session {
  const { world, now, body } = call
  const { setup, work } = armsToWorkWith(call)
  return startTask(world, now, 'remoteSession', [{ name: 'connected', endsAt: now + ENDLESS_MS }], {
    projectId: setup.project_id,
    robotType: setup.robot_type,
    ports: work.ports,
    cameras: boundCameras(world).flatMap(({ camera }) => (camera ? [camera.stable_id] : [])),
    edgeSessionId,
    deviceId: requiredText(body, 'device_id'),
    operatorName: optionalText(body, 'operator_name') ?? '',
    operatorEmail: optionalText(body, 'operator_email') ?? '',
    controlMode: '',
    endReason: '',
    heardAt: now,
    drivingSince: null,
    drivenMs: 0,
    lastCommandAt: null,
    streamsStopped: false,
    hardwareLoss: null,
  })
}

/**
 * Keeps closed stretches in drivenMs and the start of an open one in drivingSince. Driving
 * reported at 1000 and 3000 and stopped at 4000 adds 3000 ms; the repeated report leaves the start
 * alone and moves only lastCommandAt. A second stop adds nothing.
 */
function drive(data: RemoteSessionData, driving: boolean, now: number) {
  if (driving) {
    data.drivingSince ??= now
    data.lastCommandAt = now
  } else if (data.drivingSince !== null) {
    data.drivenMs += now - data.drivingSince
    data.drivingSince = null
  }
}

function endSession(session: Session, reason: string, now: number) {
  drive(session.data, false, now)
  session.data.endReason = reason
  endWork(session, now)
}

/** A session ends with the hardware that it needs, and with the agent that carries it. */
export function endLostSessions(world: World, now: number) {
  const session = liveSession(world, now)
  if (!session) return
  const { data } = session
  // Looks for a port noted at the opening that is no longer among the connected ones. If a camera
  // is gone as well, the arm is the reason given.
  const port = data.ports.find((path) => !connectedPorts(world).some((connected) => connected.path === path))
  const camera = world.cameras.find(({ stable_id, connected }) => !connected && data.cameras.includes(stable_id))
  if (port || camera) {
    const event = port ? 'arm_lost' : 'camera_lost'
    data.hardwareLoss = { at: now, event, detail: port ?? camera!.name }
    // The loss is written down before the end, so that the record can tell it between connected
    // and disconnected.
    endSession(session, event, now)
  } else if (now - data.heardAt > LONGEST_SILENCE_MS) {
    // Only a silence longer than 5000 ms ends the session; exactly 5000 does not.
    endSession(session, 'signaling_unreachable', now)
  }
}

/**
 * The time of the stop request serves as the end, so a session still going on has a null ended_at
 * and no disconnected event.
 */
export function sessionRecord({ id, startedAt, stopRequestedAt, data }: Session) {
  const time = (at: number) => new Date(at).toISOString()
  return {
    session_id: id,
    edge_session_id: data.edgeSessionId,
    device_id: data.deviceId,
    started_at: time(startedAt),
    ended_at: stopRequestedAt === null ? null : time(stopRequestedAt),
    end_reason: data.endReason,
    robot_type: data.robotType,
    operator_name: data.operatorName,
    operator_email: data.operatorEmail,
    control_mode: data.controlMode,
    events: [
      { at: time(startedAt), event: 'connected' },
      ...(data.hardwareLoss ? [{ ...data.hardwareLoss, at: time(data.hardwareLoss.at) }] : []),
      ...(stopRequestedAt === null ? [] : [{ at: time(stopRequestedAt), event: 'disconnected' }]),
    ],
  }
}

export function currentControl(world: World, now: number) {
  const data = liveSession(world, now)?.data
  if (!data) return {}
  return { operatorUserId: data.operatorEmail, operatorName: data.operatorName, controlMode: data.controlMode }
}

/** The arm as the one who drives it from afar finds it. Between sessions nobody is connected to it. */
export function armControlStatus(world: World, now: number) {
  const session = liveSession(world, now)
  const robot_type = session?.data.robotType ?? activeSetup(world)?.robot_type ?? ''
  if (!session) return { connected: false, mode: 'idle', error: null, robot_type, joints: [], last_command: null }
  const { drivingSince, drivenMs, lastCommandAt } = session.data
  // Only time spent driving moves the arm, so it holds its pose in a pause and goes on from there.
  // After 125300 ms driven, sample 1253 wraps round to 53. The session id is the seed, which gives
  // each call the same motion to pick from.
  const driven = drivenMs + (drivingSince === null ? 0 : now - drivingSince)
  const sample = Math.floor((driven / 1000) * SAMPLES_A_SECOND) % (MOTION_S * SAMPLES_A_SECOND)
  return {
    connected: true,
    mode: drivingSince === null ? 'idle' : 'following',
    error: null,
    robot_type,
    joints: guidedMotion(session.id, MOTION_S).series.map(({ name, values }) => ({ name, position: values[sample] })),
    last_command: lastCommandAt === null ? null : { type: 'joint_target', at: lastCommandAt / 1000 },
  }
}

/** The pictures that leave this computer. */
export function streamSessions(world: World, now: number) {
  const session = liveSession(world, now)
  if (!session || session.data.streamsStopped) return []
  return session.data.cameras.map((camera) => ({ session_id: `${session.id}-${camera}`, state: 'streaming' }))
}

/**
 * The flag stays set for the rest of this session, while the session itself goes on; a new one
 * begins with its streams on.
 */
export function stopStreams({ world, now }: Call) {
  const session = liveSession(world, now)
  if (session) session.data.streamsStopped = true
  return {}
}
