/*
 * Puts together the remote teleoperation screen. Arm status, camera streams, current control and
 * session records are polled on separate timers, while the service hook supplies the status, the
 * live flag and the actions that open, close or disconnect. The component derives a session id, a
 * controlling flag and one access state from these, then passes plain values and callbacks down to
 * the sections. The screen is held while the service is on, opening, unreachable or live. Closing
 * from the state bar during a live session asks for confirmation first.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { api } from '../../shared/api'
import { useHeldScreen } from '../../shared/arms/useHeldScreen'
import { isEdgeAutoMode } from '../../shared/edge'
import { usePoll } from '../../shared/hooks/usePoll'
import { useResource } from '../../shared/hooks/useResource'
import { useT } from '../../shared/i18n'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'
import { ACTIVE_PROJECT_CHANGED_EVENT } from '../../shared/project/projectEvents'
import { asRecord } from '../../shared/records/record'
import { clockDuration } from '../../shared/remoteSession'
import { RemoteArmSection } from './RemoteArmSection'
import { RemoteCameraSection } from './RemoteCameraSection'
import { RemoteDiagnosticsSection } from './RemoteDiagnosticsSection'
import { RemoteServiceSection } from './RemoteServiceSection'
import { RemoteSessionSection } from './RemoteSessionSection'
import { RemoteStateBar } from './RemoteStateBar'
import { buildRemoteArmSectionViewModel } from './remoteArmViewModel'
import { buildRemoteHeadline, remoteAccess } from './remoteHeadlineViewModel'
import { remoteServiceErrorText } from './remoteServiceErrorText'
import { buildRemoteSessionCells, remoteOperatorName } from './remoteSessionViewModel'
import { useIdleHardwareWatch } from './useIdleHardwareWatch'
import { useInterruptedSessionNotices } from './useInterruptedSessionNotices'
import { useRemoteService } from './useRemoteService'
import { useSessionClock } from './useSessionClock'
import '../../styles/remoteTeleop.css'

const ARM_POLL_MS = 3000
const ARM_MAX_FAILED_POLLS = 5
const CAMERA_STREAM_POLL_MS = 2000
const RECORDS_POLL_MS = 2000

export function RemoteTeleopPage() {
  const t = useT()
  const setup = useProjectSetup()
  const arm = usePoll(api.getArmControlStatus, { intervalMs: ARM_POLL_MS, failureLimit: ARM_MAX_FAILED_POLLS })
  // Only a literal true counts as connected, so a missing answer or field is passed on as false.
  const service = useRemoteService(setup, asRecord(arm.answer).connected === true)
  const { status, serviceOn, live, pending } = service
  // The effect event sees the current poll without making it a dependency, so the effect below
  // restarts the arm poll on mount and when the session id or the pending action changes, not on
  // each render.
  const readArm = useEffectEvent(() => arm.restart())
  // biome-ignore lint/correctness/useExhaustiveDependencies: it has just changed when somebody has come or was sent away.
  useEffect(() => readArm(), [status?.sessionId, pending])
  // Once the poll has stopped, its last answer is no longer shown as current. Null then means that
  // the arm's state is not known, which also turns controlling off.
  const armStatus = arm.answer && !arm.stopped ? asRecord(arm.answer) : null
  const { sessions: streams } = asRecord(
    usePoll(api.listControlVideoRtpSessions, { intervalMs: CAMERA_STREAM_POLL_MS }).answer,
  )
  // Null means no live session, while an empty string means a live one whose id has not arrived.
  // The session cells test for null, so they appear in the second case too.
  const sessionId = live ? (status?.sessionId ?? '') : null
  const answer = usePoll(api.getCurrentControl, { intervalMs: ARM_POLL_MS, subject: sessionId }).answer
  const control = answer ? asRecord(answer) : null
  const records = usePoll(api.getRemoteTeleopSessions, { intervalMs: RECORDS_POLL_MS }).answer
  const { now, connectedAt } = useSessionClock(sessionId, records)

  // An arm without a mode counts as idle: { connected: true } alone gives false.
  const controlling = live && armStatus?.connected === true && (armStatus.mode ?? 'idle') !== 'idle'
  const access = remoteAccess(service, controlling)
  const isOpening = access === 'opening' || access === 'joining'

  useInterruptedSessionNotices(records, serviceOn, service.closedHere)
  // The watch is active only between sessions: a live session or a pending action switches it off.
  useIdleHardwareWatch({ active: serviceOn === true && !live && !pending, setup, close: service.closeService })
  useHeldScreen({
    // An agent that hangs may let somebody in when it wakes up.
    held: serviceOn === true || service.unreachable || live || isOpening,
    task: 'navigationGuard.task.remote',
    quitReason: live ? 'remote' : null,
    bodyKey: 'navigationGuard.bodyService',
    stop: service.closeService,
  })

  const [asksToClose, setAsksToClose] = useState(false)
  // During a live session this only opens the dialog, and the close happens in its onConfirm. The
  // idle watch and the held screen are given closeService itself, so they do not pass through this
  // question.
  function requestCloseService() {
    if (live) setAsksToClose(true)
    else service.closeService()
  }

  // The duration is in whole seconds and cut off at zero, in case the clock value lies before the
  // connection time: now 65900 and connectedAt 1000 give 64.
  return (
    <div className="remote-teleop">
      <h1 className="visually-hidden">{t('nav.remote')}</h1>
      <RemoteStateBar
        access={access}
        headline={buildRemoteHeadline({ access, pending, operator: remoteOperatorName(control, t), t })}
        duration={connectedAt === null ? '' : clockDuration(Math.max(0, Math.floor((now - connectedAt) / 1000)))}
        pending={pending}
        onEndSession={service.disconnectRemote}
        onOpen={() => service.openService(armStatus)}
        onClose={requestCloseService}
      />
      <div className="remote-teleop__main">
        <RemoteServiceSection
          pairingCode={service.pairingCode}
          serviceOn={serviceOn === true}
          invitesOnly={status !== null && !isEdgeAutoMode(status)}
          pending={pending}
          unreachable={service.unreachable}
          error={service.error || remoteServiceErrorText(status, t)}
          onRefreshPairingCode={service.refreshPairingCode}
          onRetryEdgeConnection={service.retryEdgeConnection}
          onConnectInvite={service.connectManual}
        />
        <RemoteSessionSection
          cells={
            sessionId !== null
              ? buildRemoteSessionCells({ sessionId, control, armStatus, controlling, connectedAt, now, t })
              : null
          }
          waiting={access === 'open'}
        />
        <RemoteCameraSection streams={Array.isArray(streams) ? streams : []} setup={setup} />
      </div>
      <div className="remote-teleop__side">
        <RemoteArmSection
          arm={buildRemoteArmSectionViewModel({
            armStatus,
            control,
            serviceOn: serviceOn === true && !service.unreachable,
            live,
            stale: arm.stopped,
            now,
            t,
          })}
          onRetry={arm.stopped ? () => arm.restart() : undefined}
        />
        <RemoteDiagnosticsSection status={status} />
      </div>
      {asksToClose && (
        <ConfirmDialog
          title={t('remote.service.closeConfirmTitle')}
          onClose={() => setAsksToClose(false)}
          onConfirm={() => {
            // The dialog goes first, so it does not stay up while the service is closing.
            setAsksToClose(false)
            service.closeService()
          }}
          confirmLabel={t('remote.disconnect.short')}
          confirmTone="danger"
          stops
        >
          <p>{t('remote.service.closeConfirm')}</p>
        </ConfirmDialog>
      )}
    </div>
  )
}

/** The setup of the project that is open now; null until it is read. */
function useProjectSetup() {
  const { data, reload } = useResource(api.getSetup, [])
  useEffect(() => {
    // The same function has to be added and removed, otherwise the cleanup would leave the
    // listener behind.
    const readAgain = () => void reload({ silent: true })
    window.addEventListener(ACTIVE_PROJECT_CHANGED_EVENT, readAgain)
    return () => window.removeEventListener(ACTIVE_PROJECT_CHANGED_EVENT, readAgain)
  }, [reload])
  return data ? asRecord(data) : null
}
