/*
 * Shows one arm of the connection step: its drawing, its port, what its servos last said, and the
 * buttons to rebind it or check its servos. It keeps no state; the parent decides what is busy,
 * and both callbacks return the arm's role.
 */
import type { DevicePortBindingRole } from '../../../shared/device/deviceGuide'
import type { DeviceGuideFamily } from '../../../shared/device/guides'
import { useT } from '../../../shared/i18n'
import { Button } from '../../../shared/kit/Button'
import { PanelCard } from '../../../shared/kit/PanelCard'
import { ConnectionDrawing } from '../drawings/SceneDrawings'
import type { ArmConnection } from './portsStepViewModel'
import { ServoCheckStatusLine } from './ServoCheckStatusLine'
import type { DeviceServoChip } from './useServoCheck'

/**
 * 'unseen' stays neutral because a cable nobody has looked for is not a fault; 'missing' is the
 * one state shown as bad.
 */
const TONES = { unbound: 'neutral', unseen: 'neutral', found: 'good', missing: 'bad' } as const

interface DeviceArmCardProps {
  arm: ArmConnection
  family: DeviceGuideFamily
  servoChips: readonly DeviceServoChip[]
  /**
   * Matters only while the arm is 'unseen': a 'found' arm shows its servo line regardless, and a
   * 'missing' or 'unbound' one never does.
   */
  servosAsked: boolean
  /** Its port is the next to be bound. */
  waiting: boolean
  /**
   * Blocks the servo check here and explains why in the button's title. The check of this very arm
   * leaves the button usable, so its window can be opened again.
   */
  otherArmIsChecked: boolean
  /**
   * Disables both buttons, whereas `scanning` disables the servo check alone.
   */
  busy: boolean
  /** The search for connections asks the servos, too. */
  scanning: boolean
  onRebind: (role: DevicePortBindingRole) => void
  onOpenServoCheck: (role: DevicePortBindingRole) => void
}

/**
 * Without a port there is nothing to rebind or to ask, so the actions are left out and the badge
 * shows the waiting text instead.
 */
export function DeviceArmCard({
  arm: { role, port, state },
  family,
  servoChips,
  servosAsked,
  waiting,
  otherArmIsChecked,
  busy,
  scanning,
  onRebind,
  onOpenServoCheck,
}: DeviceArmCardProps) {
  const t = useT()
  // Repeated in hidden text on both buttons, so that a screen reader can tell the two arms'
  // buttons apart.
  const name = t(role === 'leader' ? 'device.ports.leaderUsb' : 'device.ports.followerUsb')
  return (
    <PanelCard as="article" className="device-arm">
      <ConnectionDrawing family={family} arm={role} plugged={state === 'found'} />
      <h3>{name}</h3>
      <p className="status-badge" data-waiting={waiting} data-tone={TONES[state]}>
        {port || t(role === 'leader' ? 'device.ports.waitLeader' : 'device.ports.waitFollower')}
      </p>
      {/* What the servos said last counts for nothing once the cable is gone, or before anybody has looked for it. */}
      {(state === 'found' || (state === 'unseen' && servosAsked)) && <ServoCheckStatusLine chips={servoChips} />}
      {port && (
        <div className="device-arm__actions">
          <Button variant="secondary" disabled={busy} onClick={() => onRebind(role)}>
            {t('device.ports.rebind')}
            <span className="visually-hidden"> · {name}</span>
          </Button>
          <Button
            variant="secondary"
            disabled={busy || scanning || otherArmIsChecked}
            title={otherArmIsChecked ? t('device.servoCheck.running') : undefined}
            onClick={() => onOpenServoCheck(role)}
          >
            {t('device.servoCheck.action')}
            <span className="visually-hidden"> · {name}</span>
          </Button>
        </div>
      )}
    </PanelCard>
  )
}
