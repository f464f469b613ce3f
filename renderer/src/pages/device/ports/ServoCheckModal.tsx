/*
 * Shows the servo check of one arm as a window with one entry per servo and a single button that
 * starts or stops the check. The chips, the running flag and the failure all come from outside, so
 * closing the window loses nothing. Each chip's state picks its mark and its text from the tables
 * below.
 */
import { Check, LoaderCircle, Minus, X } from 'lucide-react'
import type { ErrorNoticeData } from '../../../shared/api'
import type { DevicePortBindingRole } from '../../../shared/device/deviceGuide'
import { useT } from '../../../shared/i18n'
import { Button } from '../../../shared/kit/Button'
import { ErrorNotice } from '../../../shared/kit/layout'
import { Modal } from '../../../shared/kit/Modal'
import { ServoCheckStatusLine } from './ServoCheckStatusLine'
import type { DeviceServoChip } from './useServoCheck'

/**
 * Names missing here are shown as they came, so a servo with an unfamiliar name still has a label.
 */
const JOINT_KEYS = {
  shoulder_pan: 'device.servoCheck.joint.shoulderPan',
  shoulder_lift: 'device.servoCheck.joint.shoulderLift',
  elbow_flex: 'device.servoCheck.joint.elbowFlex',
  wrist_flex: 'device.servoCheck.joint.wristFlex',
  wrist_yaw: 'device.servoCheck.joint.wristYaw',
  wrist_roll: 'device.servoCheck.joint.wristRoll',
  gripper: 'device.servoCheck.joint.gripper',
} as const

/**
 * 'idle' has no text because nothing has been asked of that servo yet; its mark stands alone.
 */
const STATE_KEYS = {
  idle: null,
  loading: 'device.servoCheck.running',
  ok: 'device.servoCheck.responds',
  fault: 'device.can.noResponse',
} as const

/**
 * The marks are hidden from screen readers, which get the state from the text of `STATE_KEYS`
 * instead. A new state needs an entry in both tables.
 */
const MARKS = {
  idle: <Minus aria-hidden />,
  loading: <LoaderCircle className="spinner" aria-hidden />,
  ok: <Check aria-hidden />,
  fault: <X aria-hidden />,
}

interface ServoCheckModalProps {
  role: DevicePortBindingRole
  chips: readonly DeviceServoChip[]
  /**
   * Turns the one footer button from starting into stopping, in label, colour and action together,
   * so the two can't be offered at once.
   */
  running: boolean
  /** Why the last check came to nothing. */
  failure?: ErrorNoticeData
  /** A running check goes on. */
  onClose: () => void
  /**
   * Separate from `onClose`, since leaving the window must not end the check.
   */
  onStop: () => void
  onRun: () => void
}

/**
 * A failure takes the place of the status line below the list, while the chips above stay visible.
 */
export function ServoCheckModal({ role, chips, running, failure, onClose, onStop, onRun }: ServoCheckModalProps) {
  const t = useT()
  const arm = t(role === 'leader' ? 'device.servoCheck.roleLeader' : 'device.servoCheck.roleFollower')
  return (
    <Modal
      title={`${t('device.servoCheck.title')} · ${arm}`}
      hint={t('device.servoCheck.gridHint')}
      onClose={onClose}
      footer={
        <Button variant={running ? 'danger' : 'primary'} data-autofocus onClick={running ? onStop : onRun}>
          {t(running ? 'device.servoCheck.stop' : 'device.servoCheck.check')}
        </Button>
      }
    >
      <ul className="servo-check">
        {chips.map(({ id, name, state }) => {
          // Null for 'idle', which leaves out the small text altogether.
          const stateKey = STATE_KEYS[state]
          return (
            <li key={id} data-state={state}>
              {MARKS[state]}
              <span>
                #{id} {name in JOINT_KEYS ? t(JOINT_KEYS[name as keyof typeof JOINT_KEYS]) : name}
                {stateKey && <small>{t(stateKey)}</small>}
              </span>
            </li>
          )
        })}
      </ul>
      {failure ? <ErrorNotice error={failure} /> : <ServoCheckStatusLine chips={chips} />}
    </Modal>
  )
}
