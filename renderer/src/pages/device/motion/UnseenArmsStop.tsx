import { useState } from 'react'
import { api, describeApiErrorNotice } from '../../../shared/api'
import { settleTaskStop } from '../../../shared/arms/activeTaskNavigation'
import { StopButton } from '../../../shared/arms/StopButton'
import { useT } from '../../../shared/i18n'
import { pushErrorToast } from '../../../shared/kit/toast'

const STOPS = [api.stopActiveCalibration, api.stopActiveMotionVerification, api.stopActiveGravityCompensation]

/** Before the screen could read whether the arms move, whatever moves them can be stopped. */
export function UnseenArmsStop() {
  const t = useT()
  const [underWay, setUnderWay] = useState(0)

  async function stop() {
    setUnderWay((count) => count + 1)
    const outcomes = await Promise.allSettled(STOPS.map(settleTaskStop))
    setUnderWay((count) => count - 1)
    const failure = outcomes.find((outcome) => outcome.status === 'rejected')
    if (failure) pushErrorToast(describeApiErrorNotice(failure.reason), { key: 'device:unseen-stop' })
  }

  return (
    <div className="unseen-arms">
      <StopButton label={t('run.stop')} stopping={underWay > 0} onStop={stop} />
    </div>
  )
}
