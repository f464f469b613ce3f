import { api } from '../../shared/api'
import { delay } from '../../shared/api/delay'
import { EdgeApiError, type EdgeStatus, getEdgeStatus, isEdgePeerConnected, leaveEdgeSession } from '../../shared/edge'
import { asRecord } from '../../shared/records/record'

/** How long the operator may take to leave. Somebody may stand beside the arm that he steers. */
const LEAVE_LIMIT_MS = 2000
/** The shell needs some seconds to end an agent that does not obey. */
const CLOSE_LIMIT_MS = 10_000
/** How long a connection may take to come down. */
const SETTLE_LIMIT_MS = 3000
/** An agent that does not even tell how it stands in this time hangs. */
const LOOK_LIMIT_MS = 1000
const LOOK_INTERVAL_MS = 150
/** The backend notices the loss of an agent by its silence. */
const LET_GO_LIMIT_MS = 10_000

/** Sends the operator away and keeps the service open. True only when he is really gone. */
export async function endRemoteSession(): Promise<boolean> {
  stopStreams()
  void leave()
  return agentSettles((status) => !isEdgePeerConnected(status), LEAVE_LIMIT_MS)
}

const leave = () => leaveEdgeSession({ signal: AbortSignal.timeout(LEAVE_LIMIT_MS) }).catch(() => null)

/** Closes the service with all that it carries. True only when nobody can come to the arm any more. */
export async function closeRemoteService(): Promise<boolean> {
  stopStreams()
  // Side by side: an agent that hangs on the one must not hold up the other.
  const closed = Promise.resolve(window.webui?.edgeAgentStop?.()).catch(() => null)
  const [answer] = await Promise.all([Promise.race([closed, delay(CLOSE_LIMIT_MS)]), leave()])
  if (!answer?.ok) return false
  return agentSettles((status) => !status.remoteEnabled && !isEdgePeerConnected(status))
}

/** The arm may follow on for some seconds after its operator has gone. Only the backend knows when it rests. */
export async function armIsLetGo(): Promise<boolean> {
  const deadline = performance.now() + LET_GO_LIMIT_MS
  while (performance.now() < deadline) {
    const arm = await api.getArmControlStatus().catch(() => null)
    if (arm && asRecord(arm).connected !== true) return true
    await delay(LOOK_INTERVAL_MS)
  }
  return false
}

/** A stream that was left behind would keep the cameras from every other screen. Nothing waits for it. */
function stopStreams() {
  api.stopActiveControlVideoRtp().catch((error) => console.warn('[remote] the streams were not stopped', error))
}

async function agentSettles(hasSettled: (status: EdgeStatus) => boolean, withinMs = SETTLE_LIMIT_MS): Promise<boolean> {
  const deadline = performance.now() + withinMs
  while (performance.now() < deadline) {
    try {
      if (hasSettled(await getEdgeStatus({ signal: AbortSignal.timeout(LOOK_LIMIT_MS) }))) return true
    } catch (error) {
      return isAgentGone(error)
    }
    await delay(LOOK_INTERVAL_MS)
  }
  return false
}

/** Nobody answers where the agent would. One that only keeps silent may still carry a session. */
export function isAgentGone(error: unknown): boolean {
  return error instanceof EdgeApiError && error.code === 15004 && error.cause instanceof TypeError
}
