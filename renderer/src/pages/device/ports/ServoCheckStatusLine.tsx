/*
 * Turns the states of one arm's servo chips into a single status message, and renders nothing
 * while servoVerdict returns null.
 */
import { useT } from '../../../shared/i18n'
import { type DeviceServoChip, servoVerdict } from './useServoCheck'

export function ServoCheckStatusLine({ chips }: { chips: readonly DeviceServoChip[] }) {
  const t = useT()
  const verdict = servoVerdict(chips)
  if (!verdict) return null
  return (
    <p className="servo-verdict" data-verdict={verdict} role="status">
      {t(verdict === 'ok' ? 'device.servoCheck.allGood' : 'device.servoCheck.faultHint')}
    </p>
  )
}
