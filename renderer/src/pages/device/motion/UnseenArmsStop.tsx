import { useCallback, useState } from 'react'
import { api } from '../../../shared/api'
import { insistOnStop } from '../../../shared/arms/armStop'
import {
  askWhatHasArms,
  calibrationHasArms,
  DEVICE_QUESTIONS,
  gravityCompensationHasArms,
  sessionZeroHasArms,
  teleopTestHasArms,
} from '../../../shared/arms/armsQuestion'
import { isDampedHoldRuntime } from '../../../shared/arms/hardwareSafety'
import { StopButton } from '../../../shared/arms/StopButton'
import { sessionZeroId, sessionZeroIsTerminal } from '../../../shared/device/workflowRecords'
import { useSilentObservation } from '../../../shared/hooks/useSilentObservation'
import { useT } from '../../../shared/i18n'

const WORK = [
  { stop: stopActiveSessionZero, hasArms: sessionZeroHasArms, stoppedKey: 'device.sessionZero.stopped' },
  { stop: api.stopActiveCalibration, hasArms: calibrationHasArms, stoppedKey: 'device.stopCalibration.sent' },
  { stop: api.stopActiveMotionVerification, hasArms: teleopTestHasArms, stoppedKey: 'device.stopTeleop.sent' },
  {
    stop: api.stopActiveGravityCompensation,
    hasArms: gravityCompensationHasArms,
    stoppedKey: 'device.gravity.stopped',
  },
] as const

/** The backend stops it by its name only. */
async function stopActiveSessionZero() {
  const session = await api.getActiveSessionZero()
  return sessionZeroId(session) && !sessionZeroIsTerminal(session) ? api.stopSessionZero(sessionZeroId(session)) : null
}

interface UnseenArmsStopProps {
  /** Told as long as the backend says that something has the arms: the screen may show it now. */
  onArmsAtWork: () => unknown
}

/** Before the screen could read whether the arms move, whatever moves them can be stopped. */
export function UnseenArmsStop({ onArmsAtWork }: UnseenArmsStopProps) {
  const t = useT()
  const [underWay, setUnderWay] = useState(0)
  const [outcome, setOutcome] = useState('')

  const look = useCallback(
    async () => (await askWhatHasArms(DEVICE_QUESTIONS)).screen && onArmsAtWork(),
    [onArmsAtWork],
  )
  useSilentObservation(true, 1000, look)

  async function stop() {
    setUnderWay((count) => count + 1)
    setOutcome('')
    const stopped = await Promise.all(
      WORK.map(async ({ stop, hasArms, stoppedKey }) => {
        const answer = await insistOnStop(`unseen ${stoppedKey}`, stop, async () => !(await hasArms()))
        if (answer === null) return []
        return [t(isDampedHoldRuntime(answer) ? 'status.dampedHold' : stoppedKey)]
      }),
    )
    setUnderWay((count) => count - 1)
    setOutcome(stopped.flat().join(' · ') || t('device.unseenStop.nothing'))
  }

  return (
    <div className="unseen-arms">
      <StopButton label={t('run.stop')} stopping={underWay > 0} onStop={stop} />
      <strong role="status">{outcome}</strong>
    </div>
  )
}
