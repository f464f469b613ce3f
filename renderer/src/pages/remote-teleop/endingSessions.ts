import { api } from '../../shared/api'
import { EdgeApiError, type EdgeStatus, getEdgeStatus, isEdgePeerConnected, leaveEdgeSession } from '../../shared/edge'

const LEAVE_LIMIT_MS = 2000
/** How long a connection may take to come down. */
const SETTLE_LIMIT_MS = 3000
const LOOK_INTERVAL_MS = 150

/** Sends the operator away and keeps the service open. True only when he is really gone. */
export async function endRemoteSession(): Promise<boolean> {
  stopStreams()
  await leaveEdgeSession({ signal: AbortSignal.timeout(LEAVE_LIMIT_MS) }).catch(() => null)
  return agentSettles((status) => !isEdgePeerConnected(status))
}

/** Closes the service with all that it carries. True only when nobody can reach the arm any more. */
export async function closeRemoteService(): Promise<boolean> {
  stopStreams()
  // Side by side: an agent that hangs on the one must not hold up the other.
  const [answer] = await Promise.all([
    Promise.resolve(window.webui?.edgeAgentStop?.()).catch(() => null),
    leaveEdgeSession().catch(() => null),
  ])
  return answer?.ok === true && agentSettles((status) => !status.remoteEnabled && !isEdgePeerConnected(status))
}

/** A stream that was left behind would keep the cameras from every other screen. Nothing waits for it. */
function stopStreams() {
  api.stopActiveControlVideoRtp().catch((error) => console.warn('[remote] the streams were not stopped', error))
}

async function agentSettles(hasSettled: (status: EdgeStatus) => boolean): Promise<boolean> {
  const deadline = AbortSignal.timeout(SETTLE_LIMIT_MS)
  while (!deadline.aborted) {
    try {
      if (hasSettled(await getEdgeStatus({ signal: deadline }))) return true
    } catch (error) {
      if (isAgentGone(error)) return true
    }
    await new Promise((resolve) => setTimeout(resolve, LOOK_INTERVAL_MS))
  }
  return false
}

/** Nobody answers where the agent would. One that only keeps silent may still carry a session. */
export function isAgentGone(error: unknown): boolean {
  return error instanceof EdgeApiError && error.code === 15004 && error.cause instanceof TypeError
}
