import type { DevicePortBindingRole } from '../../../shared/device/deviceGuide'
import type { DeviceGuideFamily } from '../../../shared/device/guides'
import { useT } from '../../../shared/i18n'
import { Button } from '../../../shared/kit/Button'
import { PanelCard } from '../../../shared/kit/PanelCard'
import { ConnectionDrawing } from '../drawings/SceneDrawings'
import type { ArmConnection } from './portsStepViewModel'
import { ServoCheckStatusLine } from './ServoCheckStatusLine'
import type { DeviceServoChip } from './useServoCheck'

interface DeviceArmCardProps {
  arm: ArmConnection
  family: DeviceGuideFamily
  servoChips: readonly DeviceServoChip[]
  /** Its port is the next to be bound. */
  waiting: boolean
  otherArmIsChecked: boolean
  busy: boolean
  onRebind: (role: DevicePortBindingRole) => void
  onOpenServoCheck: (role: DevicePortBindingRole) => void
}

export function DeviceArmCard({
  arm: { role, port, missing },
  family,
  servoChips,
  waiting,
  otherArmIsChecked,
  busy,
  onRebind,
  onOpenServoCheck,
}: DeviceArmCardProps) {
  const t = useT()
  return (
    <PanelCard as="article" className="device-arm">
      <ConnectionDrawing family={family} arm={role} plugged={port !== '' && !missing} />
      <h3>{t(role === 'leader' ? 'device.ports.leaderUsb' : 'device.ports.followerUsb')}</h3>
      <p className="status-badge" data-waiting={waiting} data-tone={missing ? 'bad' : port ? 'good' : 'neutral'}>
        {port || t(role === 'leader' ? 'device.ports.waitLeader' : 'device.ports.waitFollower')}
      </p>
      {/* What the servos said last counts for nothing once the cable is gone. */}
      {port && !missing && <ServoCheckStatusLine chips={servoChips} />}
      {port && (
        <div className="device-arm__actions">
          <Button variant="secondary" disabled={busy} onClick={() => onRebind(role)}>
            {t('device.ports.rebind')}
          </Button>
          <Button
            variant="secondary"
            disabled={busy || otherArmIsChecked}
            title={otherArmIsChecked ? t('device.servoCheck.running') : undefined}
            onClick={() => onOpenServoCheck(role)}
          >
            {t('device.servoCheck.action')}
          </Button>
        </div>
      )}
    </PanelCard>
  )
}
