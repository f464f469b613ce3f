import { DEFAULT_EDGE_BASE_URL } from '../../../contract/shared-facts'
import { asRecord, firstPresent, type JsonObject, parseJson } from './records/record'

const EDGE_BASE_URL = String(import.meta.env.VITE_EDGE_BASE_URL ?? '').replace(/\/+$/, '') || DEFAULT_EDGE_BASE_URL

/** An agent that hangs accepts the connection and never answers. */
const LONGEST_WAIT_MS = 8000
/** For a question that keeps the operator from the arms beside him. */
const SHORT_WAIT_MS = 2000
const UNREACHABLE = 15004
const INVALID_ANSWER = 1003

/** What the program that carries remote sessions refused, or why it gave no answer. */
export class EdgeApiError extends Error {
  override readonly name = 'EdgeApiError'

  constructor(
    message: string,
    readonly path: string,
    readonly code: number,
    readonly detail: unknown = null,
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}

export type EdgeRunMode = 'auto' | 'manual'

export interface EdgeStatus {
  runMode: EdgeRunMode
  phase: string
  step: string
  deviceId: string
  /** Whoever has the pairing code may come in. */
  remoteEnabled: boolean
  pairingCode: string
  audience: string
  /** What became of the connection to the remote side; 0 is well. */
  code: number
  lastError: string | null
  sessionId: string
  ready: boolean
  peerState: string
  iceState: string
  hasTicket: boolean
}

interface Limit {
  signal?: AbortSignal
}

export const getEdgeHealth = (limit?: Limit) => request('/api/health', undefined, limit)
export const getEdgeStatus = async (limit?: Limit) =>
  normalizeEdgeStatus(await request('/api/v1/edge/status', undefined, limit))
export const leaveEdgeSession = async (limit?: Limit) =>
  normalizeEdgeStatus(await request('/api/v1/edge/leave', {}, limit))

export async function joinEdgeSession(invite: string, limit?: Limit): Promise<EdgeStatus> {
  const ticket = invite.trim()
  return normalizeEdgeStatus(await request('/api/v1/edge/join', ticket ? { invite: ticket } : {}, limit))
}

async function request(path: string, body?: JsonObject, { signal }: Limit = {}): Promise<unknown> {
  const limit = AbortSignal.timeout(LONGEST_WAIT_MS)
  let response: Response
  let text: string
  try {
    response = await fetch(`${EDGE_BASE_URL}${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { Accept: 'application/json', ...(body && { 'Content-Type': 'application/json' }) },
      body: body && JSON.stringify(body),
      signal: signal ? AbortSignal.any([signal, limit]) : limit,
    })
    text = await response.text()
  } catch (error) {
    const reason = (error instanceof Error && error.message) || 'Zozo Zidaz unreachable'
    throw new EdgeApiError(reason, path, UNREACHABLE, null, { cause: error })
  }

  const answer = parseJson(text) ?? null
  if (answer === null) {
    throw new EdgeApiError(`Zozo Zidaz returned non-JSON (HTTP ${response.status})`, path, INVALID_ANSWER)
  }
  const envelope = asRecord(answer)
  if (!hasSucceeded(path, response, envelope)) {
    const code = typeof envelope.code === 'number' ? envelope.code : INVALID_ANSWER
    const message = firstPresent(envelope, 'msg', 'message')
    const words = typeof message === 'string' ? message : `Zozo Zidaz error ${code}`
    throw new EdgeApiError(words, path, code, firstPresent(envelope, 'detail', 'details') ?? null)
  }
  return envelope.result ?? answer
}

/** Its own code counts, whatever the HTTP status says. */
function hasSucceeded(path: string, response: Response, { code, status }: JsonObject): boolean {
  if (typeof code === 'number') return code === 200 || code === 0
  const isHealthy = path === '/api/health' && ['ok', 'healthy', true].some((word) => word === status)
  return isHealthy || response.ok
}

export function normalizeEdgeStatus(payload: unknown): EdgeStatus {
  const record = Array.isArray(payload) ? {} : asRecord(payload)
  const text = (...names: string[]) => {
    const value = firstPresent(record, ...names)
    return typeof value === 'string' ? value : ''
  }
  const flag = (...names: string[]) => names.some((name) => record[name] === true)
  const lastError = [record.lastError, record.last_error].find((value) => typeof value === 'string')
  return {
    runMode: text('runMode', 'run_mode').trim().toLowerCase() === 'auto' ? 'auto' : 'manual',
    phase: text('phase'),
    step: typeof record.step === 'string' ? record.step : 'idle',
    deviceId: text('deviceId', 'device_id'),
    remoteEnabled: flag('remoteEnabled', 'remote_enabled'),
    pairingCode: text('pairingCode', 'pairing_code'),
    audience: text('audience'),
    code: typeof record.code === 'number' ? record.code : 0,
    lastError: lastError ?? null,
    sessionId: text('sessionId', 'session_id'),
    ready: flag('ready'),
    peerState: text('peerState', 'peer_state'),
    iceState: text('iceState', 'ice_state'),
    hasTicket: flag('hasTicket', 'has_ticket'),
  }
}

export const isEdgeAutoMode = (status: EdgeStatus | null) => status?.runMode === 'auto'

/** Whether somebody is really there. A connected peer alone is none: the agent keeps one whose connection has failed. */
export function isEdgePeerConnected({ peerState, ready, sessionId, iceState }: EdgeStatus): boolean {
  const hasPeer = ready || peerState === 'connected'
  return hasPeer && (sessionId.trim() !== '' || iceState.trim().toLowerCase() === 'connected')
}

export function isEdgeSessionActive(status: EdgeStatus): boolean {
  return isEdgePeerConnected(status) || !['', 'idle', 'failed', 'error'].includes(status.step.toLowerCase())
}

export type RemoteUiPhase = 'idle' | 'connecting' | 'connected' | 'failed'

export function remoteUiPhaseFromEdgeStatus(
  status: EdgeStatus | null,
  fallback: RemoteUiPhase = 'idle',
): RemoteUiPhase {
  if (!status) return fallback
  if (isEdgePeerConnected(status)) return 'connected'
  // While the service is open the agent tries again and again: its errors are passing ones.
  if (status.remoteEnabled) return 'connecting'
  const hasFailed = ['failed', 'error'].includes(status.step.toLowerCase()) || status.phase.toLowerCase() === 'failed'
  if (hasFailed || status.lastError) return 'failed'
  return isEdgeSessionActive(status) ? 'connecting' : 'idle'
}

/**
 * Whether someone steers the arms from afar right now. An agent that does not answer holds no session, and must not
 * lock the operator out of the arms in front of him.
 */
export async function hasActiveRemoteControlSession(): Promise<boolean> {
  try {
    return isEdgePeerConnected(await getEdgeStatus({ signal: AbortSignal.timeout(SHORT_WAIT_MS) }))
  } catch {
    return false
  }
}

const ERROR_TOKENS: Readonly<Record<number, string>> = {
  15011: 'remote_not_auto',
  15012: 'audience_invalid',
  15013: 'already_in_room',
  15021: 'channel_unreachable',
  15022: 'channel_rejected',
  15023: 'pairing_conflict',
  15024: 'setup_incomplete',
  15025: 'device_join_failed',
  15026: 'session_ready_timeout',
  15027: 'signaling_unreachable',
  15028: 'webrtc_failed',
  15029: 'media_nego_failed',
  15001: 'invite_unavailable',
  15002: 'connect_timeout',
  15003: 'session_exists',
  15004: 'edge_unavailable',
  1007: 'invite_invalid',
}

/** A token that screens have words for, or what the failure says of itself. */
export function describeEdgeError(error: unknown, fallback: string): string {
  const token = error instanceof EdgeApiError ? ERROR_TOKENS[error.code] : undefined
  return token ?? ((error instanceof Error && error.message.trim()) || fallback)
}
