/*
 * Asks the user to confirm that the follower may be released from its damped hold. The dialog
 * cannot be dismissed and has no closing logic of its own: it goes when its parent stops rendering
 * it. The confirm button passes the decision to the teleop part of the runtime workflow, which
 * also says when the release is under way.
 */
import { Check } from 'lucide-react'
import { Button } from '../../shared/Button'
import { motionVerificationId } from '../../shared/device/workflowRecords'
import { useT } from '../../shared/i18n'
import { Modal } from '../../shared/Modal'
import type { DeviceRuntimeWorkflow } from './useDeviceRuntimeWorkflow'

/**
 * Deliberately does nothing, so that a close request from the modal cannot count as a release.
 */
const ignoreClose = () => {}

/** Stays until the backend has let go of the follower, which would drop if nobody had guided it home. */
export function DeviceDampedHoldReleaseDialog({ runtime: { arms, teleop } }: { runtime: DeviceRuntimeWorkflow }) {
  // The confirm button appears once the motion task has a verification id; until then the footer
  // is empty and the dialog offers no way on.
  const t = useT()
  return (
    <Modal
      title={t('device.teleop.dampedHold.title')}
      dismissible={false}
      onClose={ignoreClose}
      className="damped-hold"
      renderHeader={(titleId) => (
        <header className="dialog__header">
          <span className="damped-hold__eyebrow">{t('device.teleop.dampedHold.eyebrow')}</span>
          <h2 id={titleId}>{t('device.teleop.dampedHold.title')}</h2>
        </header>
      )}
      footer={
        motionVerificationId(arms.tasks.motion) !== '' && (
          <Button
            variant="primary"
            icon={<Check aria-hidden />}
            busy={teleop.releasing}
            onClick={teleop.confirmRelease}
          >
            {t('device.teleop.dampedHold.confirm')}
          </Button>
        )
      }
    >
      <p className="damped-hold__body">{t('device.teleop.dampedHold.body')}</p>
      <p>{t('device.teleop.dampedHold.detail')}</p>
    </Modal>
  )
}
