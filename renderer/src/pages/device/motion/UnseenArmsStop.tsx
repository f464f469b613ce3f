import { useState } from 'react'
import { api } from '../../../shared/api'
import { insistOnStop } from '../../../shared/arms/armStop'
import { calibrationHasArms, gravityCompensationHasArms, teleopTestHasArms } from '../../../shared/arms/armsQuestion'
import { StopButton } from '../../../shared/arms/StopButton'
import { useT } from '../../../shared/i18n'

const WORK = [
  { stop: api.stopActiveCalibration, hasArms: calibrationHasArms, stoppedKey: 'device.stopCalibration.sent' },
  { stop: api.stopActiveMotionVerification, hasArms: teleopTestHasArms, stoppedKey: 'device.stopTeleop.sent' },
  {
    stop: api.stopActiveGravityCompensation,
    hasArms: gravityCompensationHasArms,
    stoppedKey: 'device.gravity.stopped',
  },
] as const

/** Before the screen could read whether the arms move, whatever moves them can be stopped. */
export function UnseenArmsStop() {
  const t = useT()
  const [underWay, setUnderWay] = useState(0)
  const [outcome, setOutcome] = useState('')

  async function stop() {
    setUnderWay((count) => count + 1)
    setOutcome('')
    const stopped = await Promise.all(
      WORK.map(async ({ stop, hasArms, stoppedKey }) =>
        (await insistOnStop(`unseen ${stoppedKey}`, stop, async () => !(await hasArms()))) ? [t(stoppedKey)] : [],
      ),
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
