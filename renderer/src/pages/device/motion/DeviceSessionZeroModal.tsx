/*
 * Shows the session zero task as a window that draws both arms at zero and asks the operator to
 * confirm that pose. What it shows is read from the task record on each render; the buttons only
 * call back into the runtime, and the next record decides what is shown then. An error takes the
 * place of the explaining text, while the status line stays.
 */
import { Check, RefreshCw } from 'lucide-react'
import { describeTaskError, describeTaskErrorNotice } from '../../../shared/api'
import { StopButton } from '../../../shared/arms/StopButton'
import { deviceGuideFamily } from '../../../shared/device/guides'
import { setupRobotType } from '../../../shared/device/setup'
import {
  deviceWorkflowStatusLabel,
  sessionZeroNeedsConfirmation,
  sessionZeroWorkflowState,
} from '../../../shared/device/workflowRecords'
import { useT } from '../../../shared/i18n'
import { Button, DeliberateButton } from '../../../shared/kit/Button'
import { ErrorNotice } from '../../../shared/kit/layout'
import { Modal } from '../../../shared/kit/Modal'
import { firstPresent, str } from '../../../shared/records/record'
import { PoseDrawing } from './PoseDrawing'
import type { DeviceRuntimeWorkflow } from './useDeviceRuntimeWorkflow'

/** Before the follower may move by itself, the operator says that both arms stand at zero. */
export function DeviceSessionZeroModal({ runtime: { arms, teleop, setup, busy } }: { runtime: DeviceRuntimeWorkflow }) {
  const t = useT()
  const session = arms.tasks.sessionZero
  // The error of the task itself comes first; a failed observation is shown only when the task
  // reports none.
  const error = describeTaskErrorNotice(session.error) ?? arms.observationErrors.sessionZero
  // The record may spell the key either way. An empty result leaves the device out of the status
  // line.
  const device = str(firstPresent(session, 'current_device', 'currentDevice'), '')
  // Closing the window does the same as the cancel button: it stops the task, so the question
  // cannot be put aside while the task goes on. The stop button is not tied to busy, unlike
  // refresh and confirm. Confirm is there only while the record needs a confirmation; in that
  // state the explaining paragraph is left out.
  return (
    <Modal
      title={t('device.sessionZero.title')}
      hint={str(session.prompt, '') || t('device.sessionZero.prompt')}
      size="wide"
      className="session-zero"
      onClose={arms.stop}
      footer={
        <>
          <StopButton label={t('common.cancel')} stopping={arms.stopping} onStop={arms.stop} />
          <Button variant="secondary" icon={<RefreshCw aria-hidden />} disabled={busy} onClick={teleop.refreshZero}>
            {t('common.refresh')}
          </Button>
          {sessionZeroNeedsConfirmation(session) && (
            <DeliberateButton
              variant="primary"
              icon={<Check aria-hidden />}
              disabled={busy}
              onClick={teleop.confirmZero}
            >
              {t('device.sessionZero.confirm')}
            </DeliberateButton>
          )}
        </>
      }
    >
      <PoseDrawing family={deviceGuideFamily(setupRobotType(setup))} arms={['leader', 'follower']} pose="zero" />
      <p role="status">
        <strong>{deviceWorkflowStatusLabel(sessionZeroWorkflowState(session), t)}</strong>
        {device && <> · {t('device.sessionZero.current', { device })}</>}
      </p>
      {error ? (
        <ErrorNotice error={error} />
      ) : (
        !sessionZeroNeedsConfirmation(session) && (
          <p>{describeTaskError(session.detail, t('device.sessionZero.detail'))}</p>
        )
      )}
    </Modal>
  )
}
