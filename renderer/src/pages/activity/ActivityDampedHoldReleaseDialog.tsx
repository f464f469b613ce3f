/*
 * Asks the operator to confirm the release from a damped hold. It keeps no state: the parent
 * decides how long it is there, reports the running release through busy and carries it out in
 * onConfirm.
 */
import { Check } from 'lucide-react'
import { Button } from '../../shared/Button'
import { useT } from '../../shared/i18n'
import { Modal } from '../../shared/Modal'

interface ActivityDampedHoldReleaseDialogProps {
  busy: boolean
  onConfirm: () => unknown
}

/** Only a release that the backend has confirmed takes this away. */
export function ActivityDampedHoldReleaseDialog({ busy, onConfirm }: ActivityDampedHoldReleaseDialogProps) {
  const t = useT()
  // Closing is switched off and onClose does nothing, which leaves the confirm button as the only
  // control here. The heading comes from renderHeader and must carry the given titleId.
  return (
    <Modal
      title=""
      dismissible={false}
      onClose={() => {}}
      className="activity-release"
      renderHeader={(titleId) => (
        <header className="dialog__header">
          <p>{t('device.teleop.dampedHold.eyebrow')}</p>
          <h2 id={titleId}>{t('activity.actions.dampedHold.title')}</h2>
        </header>
      )}
      footer={
        <Button variant="primary" icon={<Check aria-hidden />} busy={busy} onClick={onConfirm}>
          {t('activity.actions.dampedHold.confirm')}
        </Button>
      }
    >
      <p>{t('activity.actions.dampedHold.body')}</p>
      <small>{t('device.teleop.dampedHold.detail')}</small>
    </Modal>
  )
}
