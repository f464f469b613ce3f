import { AT_ONCE, get, SOON } from './requests'

export interface RemoteTeleopSessionEvent {
  at: string
  event: string
  detail?: string
}

export interface RemoteTeleopSession {
  session_id: string
  /** The room's id, as the screens show it; older records lack it and the three fields of the operator. */
  edge_session_id?: string
  device_id: string
  started_at: string
  /** Null while live. */
  ended_at: string | null
  end_reason: string
  robot_type: string
  operator_name?: string
  operator_email?: string
  control_mode?: string
  events: RemoteTeleopSessionEvent[]
}

export interface RemoteTeleopSessionList {
  sessions: RemoteTeleopSession[]
}

export const getRemoteTeleopSessions = () => get<RemoteTeleopSessionList>('/api/remote-teleop/sessions', SOON)
export const getArmControlStatus = () => get('/api/control/arm/status', AT_ONCE)
export const getCurrentControl = () => get('/api/remote-teleop/current-control', AT_ONCE)
