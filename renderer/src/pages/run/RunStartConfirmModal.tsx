/*
 * Asks for confirmation before a run starts and sums up what is about to happen. The rows and the
 * warnings are all worked out from the one situation passed in, so the dialog keeps no state and
 * starts nothing itself. Confirming and closing are left to the callbacks.
 */
import { Play } from 'lucide-react'
import { formatRobotTypeLabel } from '../../shared/device/profiles'
import { isSoftwareDeviceSetup } from '../../shared/device/setup'
import { useT } from '../../shared/i18n'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'
import { Notice } from '../../shared/kit/layout'
import { runSetupRobotType } from '../../shared/runModelCompatibility'
import { runHardwareLabel } from './inferenceHardware'
import { isHeavyForThisComputer, type RunSituation, runsOnThisComputer } from './runPlan'
import { runPreviewCameraBadges, runStartCameraSummary } from './runPreviewViewModel'
import { runModelDisplayName, runModelTargetId } from './runRecords'

interface RunStartConfirmModalProps {
  situation: RunSituation
  busy: boolean
  onClose: () => void
  /**
   * What it returns is not used here; progress comes back through busy.
   */
  onConfirm: () => unknown
}

/** The last look before the arm moves. */
export function RunStartConfirmModal({ situation, busy, onClose, onConfirm }: RunStartConfirmModalProps) {
  const t = useT()
  const { draft, model, setup, hardware } = situation
  // Pairs of label and value. The label is also the React key, so no two rows may share one. Any
  // mode other than 'cloud' is shown as evaluation. The hardware row needs both a chosen hardware
  // and a draft that does not run on this computer; otherwise an empty array is spread and four
  // rows remain.
  const rows = [
    [t('run.startConfirm.model'), runModelDisplayName(model, runModelTargetId(model))],
    [t('run.startConfirm.device'), formatRobotTypeLabel(runSetupRobotType(setup))],
    [t('run.startConfirm.cameras'), runStartCameraSummary(runPreviewCameraBadges(setup, t), t)],
    [t('run.startConfirm.mode'), t(draft.mode === 'cloud' ? 'run.mode.cloud' : 'run.mode.evaluation')],
    // What was chosen once may be taken, and another one stand in its place at another price.
    ...(hardware && !runsOnThisComputer(draft) ? [[t('run.hardware.label'), runHardwareLabel(hardware, t)]] : []),
  ] as const
  // Cancel stays usable while busy. A setup made of software devices gets a plain paragraph, any
  // other one a warning. The notice about a heavy model is decided separately, so it can appear
  // below either of them.
  return (
    <ConfirmDialog
      title={t('run.startConfirm.title')}
      hint={t('run.startConfirm.hint')}
      className="run-start-confirm"
      onClose={onClose}
      busy={busy}
      cancelDisabled={false}
      confirmTone="primary"
      confirmIcon={<Play aria-hidden />}
      confirmLabel={t('run.startConfirm.submit')}
      onConfirm={onConfirm}
    >
      {isSoftwareDeviceSetup(setup) ? (
        <p>{t('run.startConfirm.cloudPolicy')}</p>
      ) : (
        <Notice tone="warning">{t('run.startConfirm.hardwarePolicy')}</Notice>
      )}
      <dl>
        {rows.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {isHeavyForThisComputer(situation) && (
        <div className="notice" data-tone="warning">
          <strong>{t('run.startConfirm.gpuHeavyTitle')}</strong>
          <p className="run-start-confirm__paragraphs">{t('run.startConfirm.gpuHeavyPolicy')}</p>
        </div>
      )}
    </ConfirmDialog>
  )
}
