import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { api } from '../../shared/api'
import { delay } from '../../shared/api/delay'
import { trackAnalyticsEvent } from '../../shared/desktop/analytics'
import type { SetupRecord } from '../../shared/device/setup'
import {
  describeEdgeError,
  type EdgeStatus,
  getEdgeHealth,
  getEdgeStatus,
  isEdgeAutoMode,
  isEdgePeerConnected,
  joinEdgeSession,
} from '../../shared/edge'
import { usePoll } from '../../shared/hooks/usePoll'
import { useT } from '../../shared/i18n'
import { pushToast } from '../../shared/kit/toast'
import type { JsonObject } from '../../shared/records/record'
import { checkArmPresence } from './armPresence'
import { deviceHash } from './deviceHash'
import { edgeErrorText } from './edgeErrorText'
import { armIsLetGo, closeRemoteService, endRemoteSession, isAgentGone } from './endingSessions'
import { armsNotWiredText, hardwareObstacle, type OpeningObstacle, setupObstacle } from './openingObstacle'

const POLL_MS = 500
const STATUS_LIMIT_MS = 3000
const EDGE_MAX_FAILED_POLLS = 5
/** Looking for devices takes some seconds; what takes longer hangs. */
const CHECK_LIMIT_MS = 20_000

/** Who has the agent's port, so that this workbench cannot open its service. */
const PORT_HOLDERS = {
  'another-workbench': 'remote.error.anotherWorkbench',
  'another-program': 'remote.error.anotherProgram',
} as const

/** What the operator waits for. */
export type PendingStep = 'cameras' | 'arm' | 'starting' | 'joining' | 'refreshing' | 'ending' | 'stopping'

export type RemoteService = ReturnType<typeof useRemoteService>

/**
 * The service that lets somebody far away at the arm: how it stands, and all that opens and closes it. Its agent tells
 * who comes; that the arm is free again is the backend's word, and so is everything while the agent keeps silent.
 */
export function useRemoteService(setup: SetupRecord, armIsTaken: boolean) {
  const t = useT()
  const poll = usePoll(readAgent, { intervalMs: POLL_MS, failureLimit: EDGE_MAX_FAILED_POLLS })
  const { answer, stopped: unreachable } = poll
  const isGone = answer === 'gone'
  const status = isGone ? null : answer
  /** As far as this screen knows without the agent's own word; null when it does not. */
  const [presumedOn, setPresumedOn] = useState<boolean | null>(null)
  const [pairingCode, setPairingCode] = useState('')
  const [pending, setPending] = useState<PendingStep | null>(null)
  const [error, setError] = useState('')
  /** What should have ended and may still go on. */
  const [unended, setUnended] = useState<'session' | 'service' | null>(null)
  /** Set while the service goes off because this screen wants it to. */
  const closedHere = useRef(false)
  /** Each thing that the operator asks for calls off what went before. */
  const request = useRef(0)
  /** What may still let somebody in after it was called off. */
  const letsIn = useRef<Promise<string> | null>(null)

  // Without an agent there is no service; opening it starts one.
  const serviceOn = isGone ? false : status ? status.remoteEnabled : presumedOn
  const [wasLive, setWasLive] = useState(false)
  const live = status && !unreachable ? isEdgePeerConnected(status) || (wasLive && armIsTaken) : armIsTaken
  if (live !== wasLive) setWasLive(live)

  const makeFirstCode = useEffectEvent(() => makePairingCode())
  useEffect(() => {
    const asked = request.current
    // What the operator has done in the meantime is newer.
    const isOutdated = () => request.current !== asked
    async function readIdentity() {
      const identity = await window.webui?.edgeAgentIdentity?.()
      // The shell calls a service off whose agent did not answer. One that hangs may have it open.
      const isOn = identity?.runMode === '' && (await isAgentHanging()) ? null : identity?.remoteEnabled === true
      if (isOutdated()) return
      setPresumedOn(isOn)
      setPairingCode(identity?.pairingCode ?? '')
      if (identity && !identity.pairingCode && isOn === false) await makeFirstCode()
    }
    readIdentity().catch(() => {
      if (!isOutdated()) setPresumedOn(false)
    })
    return () => {
      request.current++
    }
  }, [])

  function begin(step: PendingStep) {
    const mine = ++request.current
    setPending(step)
    setError('')
    setUnended(null)
    return { isCalledOff: () => request.current !== mine }
  }

  function refuse({ reason, message }: OpeningObstacle) {
    pushToast(message, 'warning')
    reportOpening(reason)
  }

  /** Takes the last that was heard of the arm: asking the arm itself would take hold of it. */
  async function openService(armStatus: JsonObject | null) {
    if (pending) return
    const unready = setupObstacle(setup, t)
    if (unready) return refuse(unready)

    const { isCalledOff } = begin('cameras')
    // A check that cannot run stands in nobody's way: the backend watches the hardware during each session.
    const cameraCheck = await inTime(api.checkCameraStableIds({ thorough: true }).catch(() => null))
    if (isCalledOff()) return
    const obstacle = hardwareObstacle(cameraCheck, armStatus, t)
    if (obstacle) {
      setPending(null)
      return refuse(obstacle)
    }
    setPending('arm')
    const { missing = [] } = (await inTime(checkArmPresence(setup))) ?? {}
    if (isCalledOff()) return
    if (missing.length > 0) pushToast(armsNotWiredText(missing, t), 'warning')

    setPending('starting')
    const failure = await letIn(startService())
    if (isCalledOff()) return
    setPending(null)
    setError(failure)
  }

  async function letIn(attempt: Promise<string>): Promise<string> {
    letsIn.current = attempt
    const failure = await attempt
    letsIn.current = null
    return failure
  }

  /** Why it did not start; empty when it did. */
  async function startService(): Promise<string> {
    const unavailable = t('remote.error.edgeUnavailable')
    try {
      const answer = await window.webui?.edgeAgentStart?.()
      if (!answer) {
        reportOpening('bridge_missing')
        return `${unavailable} (bridge missing)`
      }
      if (!answer.ok) {
        reportOpening('edge_refused')
        const reason = 'reason' in answer ? answer.reason : answer.message
        if (Object.hasOwn(PORT_HOLDERS, reason)) return t(PORT_HOLDERS[reason as keyof typeof PORT_HOLDERS])
        return `${unavailable} (${reason || 'edge refused'})`
      }
      if (answer.pairingCode) setPairingCode(answer.pairingCode)
      setPresumedOn(true)
      poll.restart({ forget: true })
      window.webui?.edgeAgentIdentity?.().then(
        ({ deviceId }) =>
          trackAnalyticsEvent('remote_service_result', { success: true, device_hash: deviceHash(deviceId) }),
        () => {
          // The service is open all the same.
        },
      )
      return ''
    } catch {
      reportOpening('unexpected')
      return t('remote.error.unknown')
    }
  }

  /** True only when the service is closed. Asked again while it closes, it tries again. */
  async function closeService(): Promise<boolean> {
    const { isCalledOff } = begin('stopping')
    closedHere.current = true
    const underway = letsIn.current
    let closed = await closeRemoteService()
    if (underway) {
      await underway
      closed = await closeRemoteService()
    }
    if (closed) {
      setPresumedOn(false)
      poll.restart({ forget: true })
      if (live) closed = await armIsLetGo()
    }
    if (isCalledOff()) return closed
    setPending(null)
    if (!closed) {
      closedHere.current = false
      setUnended('service')
    }
    return closed
  }

  async function disconnectRemote(): Promise<boolean> {
    const { isCalledOff } = begin('ending')
    if (!(await endRemoteSession())) {
      // Who cannot be sent away loses the whole service.
      return isCalledOff() ? false : closeService()
    }
    poll.restart()
    const letGo = await armIsLetGo()
    if (isCalledOff()) return letGo
    setPending(null)
    if (!letGo) setUnended('session')
    return letGo
  }

  async function refreshPairingCode() {
    if (!pending && serviceOn === false) await makePairingCode()
  }

  async function makePairingCode() {
    const { isCalledOff } = begin('refreshing')
    const answer = await Promise.resolve(window.webui?.edgeAgentRefreshIdentity?.()).catch(() => null)
    if (answer?.ok && answer.pairingCode) setPairingCode(answer.pairingCode)
    if (isCalledOff()) return
    setPending(null)
    if (!answer?.ok) setError(t('remote.error.unknown'))
  }

  async function connectManual(invite: string) {
    if (pending || isEdgeAutoMode(status) || !invite.trim()) return
    const { isCalledOff } = begin('joining')
    const failure = await letIn(joinWith(invite))
    poll.restart()
    if (isCalledOff()) return
    setPending(null)
    setError(failure)
  }

  async function joinWith(invite: string): Promise<string> {
    try {
      await getEdgeHealth()
      await joinEdgeSession(invite)
      return ''
    } catch (failure) {
      return edgeErrorText(describeEdgeError(failure, ''), t)
    }
  }

  const goesOn = live ? unended !== null : unended === 'service' && serviceOn !== false
  // Who comes next has nothing to do with it.
  if (unended !== null && !goesOn) setUnended(null)

  return {
    status,
    serviceOn,
    /** The agent has not answered for a while, so nobody knows who is at the arm. */
    unreachable: unreachable && serviceOn !== false,
    live,
    pending,
    pairingCode,
    error: goesOn ? t('navigationGuard.stopFailed') : error,
    closedHere,
    openService,
    closeService,
    disconnectRemote,
    refreshPairingCode,
    connectManual,
    retryEdgeConnection: () => poll.restart(),
  }
}

/** Null for a check that hangs. */
const inTime = <Found>(check: Promise<Found>) => Promise.race([check, delay(CHECK_LIMIT_MS).then(() => null)])

const readStatus = () => getEdgeStatus({ signal: AbortSignal.timeout(STATUS_LIMIT_MS) })

const readAgent = (): Promise<EdgeStatus | 'gone'> =>
  readStatus().catch((error) => {
    if (isAgentGone(error)) return 'gone'
    throw error
  })

const isAgentHanging = () =>
  readStatus().then(
    () => false,
    (error) => !isAgentGone(error),
  )

function reportOpening(failure_reason: string) {
  trackAnalyticsEvent('remote_service_result', { success: false, failure_reason })
}
