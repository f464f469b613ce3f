/*
 * Connects the addresses of remote teleoperation and arm control to the functions that do the work
 * on remote sessions. The handlers written here only pick world and now from the call and wrap
 * lists in an object under sessions.
 */
import {
  armControlStatus,
  currentControl,
  reportSession,
  sessionRecord,
  stopStreams,
  streamSessions,
} from '../arms/remote-session'
import type { Route } from '../http/operation'
import { tasksOf } from '../world/tasks'

export const remoteTeleopRoutes: Route[] = [
  // How the simulated edge agent tells of the operator it has let in.
  ['PUT', '/api/remote-teleop/session', reportSession],
  [
    'GET',
    '/api/remote-teleop/sessions',
    ({ world }) => ({ sessions: tasksOf(world, 'remoteSession').map(sessionRecord) }),
  ],
  ['GET', '/api/remote-teleop/current-control', ({ world, now }) => currentControl(world, now)],
  ['GET', '/api/control/arm/status', ({ world, now }) => armControlStatus(world, now)],
  ['GET', '/api/control/video/rtp/sessions', ({ world, now }) => ({ sessions: streamSessions(world, now) })],
  ['POST', '/api/control/video/rtp/stop-active', stopStreams],
]
