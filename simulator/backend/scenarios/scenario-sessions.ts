/*
 * Turns a short table into remote sessions that are already over. Each row becomes a finished task
 * with a single phase, and its times are counted back from now.
 */
import type { RemoteSessionData, Task } from '../world/world'

const MINUTE_MS = 60_000

/** Hours since the start, minutes of length, who, how, and why it ended. */
const SESSIONS = [
  [3.2, 24, 'Maya Lindt', 'keyboard', 'user'],
  [5, 11.6, 'Maya Lindt', 'mouse', 'camera_lost'],
  [27, 63, 'Ren Okabe', 'leader', 'user'],
  [29, 0.7, 'Ren Okabe', '', 'webrtc_failed'],
  [52, 18, '', 'drag', 'normal'],
  [74, 41, 'Maya Lindt', 'keyboard', 'backend_shutdown'],
] as const

/** Who has worked with the established workbench from afar, the latest first. */
export function pastSessions(): Task<'remoteSession'>[] {
  return SESSIONS.map(([hoursAgo, minutes, operatorName, controlMode, endReason], index) => {
    // The first row began 192 minutes ago and lasted 24, so it ended 168 minutes ago. The length
    // must stay below the time since the start, or the end would lie in the future.
    const startedAt = Date.now() - hoursAgo * 60 * MINUTE_MS
    const endedAt = startedAt + minutes * MINUTE_MS
    // A session without a name gets the address of a visitor.
    const email = operatorName ? operatorName.split(' ')[0]!.toLowerCase() : 'visitor'
    const data: RemoteSessionData = {
      projectId: 'project_sorting',
      robotType: 'so101_follower',
      ports: ['/dev/ttyACM0'],
      cameras: [],
      edgeSessionId: `${(7_919_831 * (index + 41)).toString(16)}-simulated`,
      deviceId: 'edge-simulated',
      operatorName,
      operatorEmail: `${email}@simulated.example`,
      controlMode,
      endReason,
      heardAt: endedAt,
      drivingSince: null,
      drivenMs: 0,
      lastCommandAt: null,
      streamsStopped: true,
      hardwareLoss:
        endReason === 'camera_lost' ? { at: endedAt, event: endReason, detail: 'Simulated side camera' } : null,
    }
    // The stop, the release and the end of the phase share one time, so the session holds nothing
    // afterwards.
    return {
      id: `remoteSession_${index}_${Math.round(startedAt / 1000).toString(16)}`,
      kind: 'remoteSession',
      startedAt,
      phases: [{ name: 'connected', endsAt: endedAt }],
      stopRequestedAt: endedAt,
      releasedAt: endedAt,
      finished: true,
      data,
    }
  })
}
