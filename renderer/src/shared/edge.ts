import { asRecord, firstPresent, str } from './project'

const EDGE_AGENT = 'http://127.0.0.1:63301'
/** An agent that hangs accepts the connection and never answers. */
const LONGEST_WAIT_MS = 8000

/**
 * Whether someone steers the arms from afar right now. An agent that does not answer holds no session, and must not
 * lock the operator out of the arms in front of him.
 */
export async function hasActiveRemoteControlSession(): Promise<boolean> {
  try {
    const response = await fetch(`${EDGE_AGENT}/api/v1/edge/status`, { signal: AbortSignal.timeout(LONGEST_WAIT_MS) })
    const answer = asRecord(await response.json())
    const succeeded = typeof answer.code === 'number' ? [0, 200].includes(answer.code) : response.ok
    return succeeded && isPeerConnected(asRecord(answer.result ?? answer))
  } catch {
    return false
  }
}

/** A connected peer alone is none: the agent keeps one whose connection has failed. */
function isPeerConnected(status: Record<string, unknown>): boolean {
  const text = (...names: string[]) => str(firstPresent(status, ...names), '')
  const hasPeer = status.ready === true || text('peerState', 'peer_state') === 'connected'
  const hasSession =
    text('sessionId', 'session_id') !== '' || text('iceState', 'ice_state').toLowerCase() === 'connected'
  return hasPeer && hasSession
}
