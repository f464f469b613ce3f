import { useEffect } from 'react'
import { api } from '../../shared/api'
import { getEdgeStatus, isEdgePeerConnected } from '../../shared/edge'
import { usePoll } from '../../shared/hooks/usePoll'
import { useResource } from '../../shared/hooks/useResource'
import { asRecord, str } from '../../shared/records/record'
import { remoteSessionList } from '../../shared/remoteSession'

const SESSIONS_POLL_MS = 5000
const EDGE_POLL_FAILURE_LIMIT = 5

/** How the remote service stands, for a look in passing. Opening and closing it is up to its own screen. */
export function useRemoteOverview() {
  const identity = useResource(async () => window.webui?.edgeAgentIdentity?.(), []).data
  const agent = usePoll(() => getEdgeStatus(), { intervalMs: SESSIONS_POLL_MS, failureLimit: EDGE_POLL_FAILURE_LIMIT })
  const status = agent.answer
  const connected = !agent.stopped && status !== null && isEdgePeerConnected(status)

  const sessions = useResource(api.getRemoteTeleopSessions, [])
  const { reload } = sessions
  // biome-ignore lint/correctness/useExhaustiveDependencies: the records change when somebody comes or goes.
  useEffect(() => void reload({ silent: true }), [connected, reload])

  const subject = connected ? (status?.sessionId ?? '') : null
  const { mode } = asRecord(usePoll(api.getArmControlStatus, { intervalMs: SESSIONS_POLL_MS, subject }).answer)

  return {
    // The agent's own word is newer than what the shell was told when the screen opened.
    serviceOn: status ? status.remoteEnabled : identity?.remoteEnabled === true,
    pairingCode: identity?.pairingCode ?? '',
    connected,
    controlling: connected && str(mode, 'idle').toLowerCase() !== 'idle',
    deviceId: status?.deviceId ?? '',
    /** Null until the records are known; then these are the latest. */
    recent: sessions.data === null ? null : remoteSessionList(sessions.data).slice(0, 2),
    recordsError: sessions.error,
    rereadRecords: () => void reload(),
    /** The agent has not answered for a while, and is no longer asked. */
    stopped: agent.stopped,
    retry: () => agent.restart(),
  }
}

export type RemoteOverview = ReturnType<typeof useRemoteOverview>
