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
  const [outcomes, setOutcomes] = useState<readonly string[]>([])

  const look = useCallback(
    async () => (await askWhatHasArms(DEVICE_QUESTIONS)).screen && onArmsAtWork(),
    [onArmsAtWork],
  )
  useSilentObservation(true, 1000, look)

  async function stop() {
    // Pressed again, it may find ended what the first press has stopped.
    if (underWay === 0) setOutcomes([])
    setUnderWay((count) => count + 1)
    await Promise.all(
      WORK.map(async ({ stop, hasArms, stoppedKey }) => {
        const answer = await insistOnStop(`unseen ${stoppedKey}`, stop, async () => !(await hasArms()))
        if (answer === null) return
        // At once: another stop may wait long for its answer.
        const outcome = t(isDampedHoldRuntime(answer) ? 'status.dampedHold' : stoppedKey)
        setOutcomes((told) => (told.includes(outcome) ? told : [...told, outcome]))
      }),
    )
    setUnderWay((count) => count - 1)
    setOutcomes((told) => (told.length > 0 ? told : [t('device.unseenStop.nothing')]))
  }

  return (
    <div className="unseen-arms">
      <StopButton label={t('run.stop')} stopping={underWay > 0} onStop={stop} />
      <strong role="status">{outcomes.join(' · ')}</strong>
    </div>
  )
}
