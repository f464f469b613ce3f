import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { ApiError, api } from '../../../shared/api'
import { writeOrFind } from '../../../shared/api/writeOrFind'
import { releaseArm } from '../../../shared/arms/armStop'
import { motionVerificationConfirmed } from '../../../shared/device/setupGuard'
import {
  motionVerificationId,
  sessionZeroCompletedSuccessfully,
  sessionZeroId,
  sessionZeroIsTerminal,
  sessionZeroNeedsConfirmation,
} from '../../../shared/device/workflowRecords'
import type { AsyncAction, AsyncActionResult } from '../../../shared/hooks/useAsyncAction'
import { useT } from '../../../shared/i18n'
import { pushToast } from '../../../shared/kit/toast'
import { asRecord, firstPresent, type JsonObject } from '../../../shared/records/record'
import type { SetupWork } from './useSetupWork'

interface TeleopOptions {
  action: AsyncAction
  arms: SetupWork
  softwareSetup: boolean
  fps: number
  returnToCalibration: () => void
}

/** Proves that the follower does what the leader does: zero positions first, then the test and the operator's word. */
export function useTeleopWorkflow({ action, arms, softwareSetup, fps, returnToCalibration }: TeleopOptions) {
  const t = useT()
  const [releasing, setReleasing] = useState(false)
  /**
   * The Session Zero after which the arms may move by themselves: only one that the operator asked for on this screen,
   * and only until he stops anything.
   */
  const awaited = useRef({ id: '', wasStopped: (): boolean => false })

  async function startTeleop() {
    if (action.busy || !arms.atRest) return
    arms.motion.keep(null)
    const wasStopped = arms.stops.watch()
    await begin(async () => {
      if (!softwareSetup) {
        const session = await arms.sessionZero.start(() => api.startSessionZero('verify_motion'))
        if (!session) return
        if (!sessionZeroIsTerminal(session)) {
          awaited.current = { id: sessionZeroId(session), wasStopped }
          return
        }
        if (!sessionZeroCompletedSuccessfully(session) || wasStopped()) return
      }
      await startTest()
    })
  }

  async function startTest() {
    await arms.motion.start(() => api.startMotionVerification(fps))
  }

  async function begin(work: () => Promise<void>) {
    const result = await arms.start('device-teleop', work)
    if (!result.ok && needsCalibration(result)) {
      arms.calibration.keep(null)
      returnToCalibration()
    }
  }

  const session = arms.tasks.sessionZero
  const goOn = useEffectEvent(() => {
    const { id, wasStopped } = awaited.current
    if (!id || sessionZeroId(session) !== id || !sessionZeroIsTerminal(session)) return
    awaited.current = { id: '', wasStopped }
    if (sessionZeroCompletedSuccessfully(session) && !wasStopped()) void begin(startTest)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: every news of the session is the reason to look at it.
  useEffect(() => goOn(), [session])

  async function confirmZero() {
    if (action.busy) return
    const id = sessionZeroId(session)
    awaited.current = { id, wasStopped: arms.stops.watch() }
    await action.run(() =>
      arms.sessionZero.command(() =>
        writeOrFind(
          () => api.confirmSessionZero(id),
          async () => {
            const seen = await api.getSessionZero(id)
            return sessionZeroNeedsConfirmation(seen) ? undefined : seen
          },
        ),
      ),
    )
  }

  async function refreshZero() {
    if (action.busy) return
    await action.run(() => arms.sessionZero.command(() => api.getSessionZero(sessionZeroId(session))))
  }

  const test = arms.tasks.motion

  /** Lets go of the follower, once the operator has guided it home. */
  async function confirmRelease() {
    setReleasing(true)
    await action.run(async () => {
      const id = motionVerificationId(test)
      const released = await releaseArm(
        () => api.confirmReleaseMotionVerification(id),
        () => api.getMotionVerification(id),
      )
      arms.motion.keep({ ...test, ...asRecord(released) })
    })
    setReleasing(false)
    void arms.refresh()
  }

  /** The question stays until it is answered, so an answer that was heard must not count as lost. */
  async function giveVerdict(send: (id: string) => Promise<unknown>, isGiven: (test: JsonObject) => boolean) {
    const id = motionVerificationId(test)
    const answer = await writeOrFind(
      () => send(id),
      async () => {
        const seen = asRecord(await api.getMotionVerification(id))
        return isGiven(seen) ? seen : undefined
      },
    )
    return asRecord(answer)
  }

  async function confirmNormal() {
    if (action.busy) return
    await action.run(async () => {
      const answer = await giveVerdict(api.confirmMotionVerification, motionVerificationConfirmed)
      if (motionVerificationId(answer) !== motionVerificationId(test) || !motionVerificationConfirmed(answer)) {
        throw new Error(t('device.teleop.confirmNotConfirmed'))
      }
      const roles = releasedCameraRoles(answer)
      if (roles.length > 0) pushToast(t('device.camera.autoUnbound', { roles: roles.join(', ') }), 'warning')
      await arms.refresh()
      arms.motion.keep(answer)
    })
  }

  async function acknowledgeFailure() {
    if (action.busy) return
    const acknowledged = await action.run(async () => {
      const answer = await giveVerdict(
        api.acknowledgeMotionVerificationFailure,
        (seen) => firstPresent(seen, 'failure_acknowledged', 'failureAcknowledged') === true,
      )
      await arms.refresh()
      arms.motion.keep(answer)
      arms.calibration.keep(null)
    })
    if (acknowledged) returnToCalibration()
  }

  /** The question comes back with the step, unless the backend knows of no such test any more. */
  function postponeVerdict() {
    arms.motion.keep(null)
    void arms.refresh()
    returnToCalibration()
  }

  return {
    startTeleop,
    confirmZero,
    refreshZero,
    releasing,
    confirmRelease,
    confirmNormal,
    acknowledgeFailure,
    postponeVerdict,
  }
}

function needsCalibration(result: Extract<AsyncActionResult, { ok: false }>): boolean {
  const { error } = result
  return error instanceof ApiError && (error.code === 4006 || error.errorName === 'setup.calibration.required')
}

/** The places whose cameras have gone, so that the backend let go of them. */
function releasedCameraRoles({ auto_unbound_camera_roles, autoUnboundCameraRoles }: JsonObject): string[] {
  const roles = [auto_unbound_camera_roles, autoUnboundCameraRoles].flat()
  return [...new Set(roles.filter((role): role is string => typeof role === 'string' && role !== ''))]
}
