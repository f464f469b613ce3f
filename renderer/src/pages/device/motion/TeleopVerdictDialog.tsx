import type { DeviceGuideFamily } from '../../../shared/device/guides'
import { useT } from '../../../shared/i18n'
import { useReadingTime } from '../../../shared/kit/Button'
import { Modal } from '../../../shared/kit/Modal'
import { TeleopDrawing } from '../drawings/TeleopDrawing'

interface TeleopVerdictDialogProps {
  family: DeviceGuideFamily
  disabled: boolean
  onNormal: () => void
  onAbnormal: () => void
  /** Given when the backend did not take the verdict: nobody is locked up with a question that cannot be answered. */
  onLeave: (() => void) | null
}

/** Only the operator has seen whether the follower did what the leader did. */
export function TeleopVerdictDialog({ family, disabled, onNormal, onAbnormal, onLeave }: TeleopVerdictDialogProps) {
  const t = useT()
  // It opens by the press that stopped or released the arm; the second one of a double click is no verdict. The buttons
  // keep the focus meanwhile.
  const isRead = useReadingTime()
  return (
    <Modal
      title={t('device.teleop.result.title')}
      hint={t('device.teleop.result.body')}
      size="wide"
      unasked
      dismissible={onLeave !== null}
      onClose={() => onLeave?.()}
    >
      <div className="teleop-verdict">
        <button
          type="button"
          data-verdict="normal"
          disabled={disabled}
          aria-disabled={!isRead}
          onClick={() => isRead && onNormal()}
        >
          <TeleopDrawing family={family} follower="follows" />
          <strong>{t('device.teleop.result.normalTitle')}</strong>
          <span>{t('device.teleop.result.normalBody')}</span>
          <span className="teleop-verdict__call">{t('device.teleop.result.normalCta')}</span>
        </button>
        <button
          type="button"
          data-verdict="abnormal"
          disabled={disabled}
          aria-disabled={!isRead}
          onClick={() => isRead && onAbnormal()}
        >
          <TeleopDrawing family={family} follower="opposes" />
          <strong>{t('device.teleop.result.abnormalTitle')}</strong>
          <span>{t('device.teleop.result.abnormalBody')}</span>
          <span className="teleop-verdict__call">{t('device.teleop.result.abnormalCta')}</span>
        </button>
      </div>
    </Modal>
  )
}
