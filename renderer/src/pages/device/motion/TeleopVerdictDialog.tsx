import { useState } from 'react'
import type { DeviceGuideFamily } from '../../../shared/device/guides'
import { useT } from '../../../shared/i18n'
import { Modal } from '../../../shared/kit/Modal'
import { TeleopDrawing } from '../drawings/TeleopDrawing'

interface TeleopVerdictDialogProps {
  family: DeviceGuideFamily
  disabled: boolean
  onNormal: () => void
  onAbnormal: () => void
}

const ignoreClose = () => {}
/** So long the press of a key may still be meant for the stop that was there before. */
const STOP_PRESS_MS = 800

/** Only the operator has seen whether the follower did what the leader did. */
export function TeleopVerdictDialog({ family, disabled, onNormal, onAbnormal }: TeleopVerdictDialogProps) {
  const t = useT()
  const [openedAt] = useState(() => performance.now())
  return (
    <Modal
      title={t('device.teleop.result.title')}
      hint={t('device.teleop.result.body')}
      size="wide"
      dismissible={false}
      onClose={ignoreClose}
    >
      <div className="teleop-verdict">
        <button
          type="button"
          data-verdict="normal"
          data-autofocus
          disabled={disabled}
          onKeyDown={(event) => event.repeat && event.preventDefault()}
          onClick={({ detail: clicks }) => {
            const isByKey = clicks === 0
            if (!isByKey || performance.now() - openedAt > STOP_PRESS_MS) onNormal()
          }}
        >
          <TeleopDrawing family={family} follower="follows" />
          <strong>{t('device.teleop.result.normalTitle')}</strong>
          <span>{t('device.teleop.result.normalBody')}</span>
          <span className="teleop-verdict__call">{t('device.teleop.result.normalCta')}</span>
        </button>
        <button type="button" data-verdict="abnormal" disabled={disabled} onClick={onAbnormal}>
          <TeleopDrawing family={family} follower="opposes" />
          <strong>{t('device.teleop.result.abnormalTitle')}</strong>
          <span>{t('device.teleop.result.abnormalBody')}</span>
          <span className="teleop-verdict__call">{t('device.teleop.result.abnormalCta')}</span>
        </button>
      </div>
    </Modal>
  )
}
