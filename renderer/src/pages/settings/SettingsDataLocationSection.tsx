/*
 * Shows the data folder and leads the user through moving it, with a separate modal for a rejected
 * folder, the confirmation, the running move and its result. The caller owns the flow and the
 * snapshot; the callbacks only ask it to go on, and the next flow.step decides what appears. As
 * there is one step at a time, no two of these modals are open together. The only state kept here
 * is whether the long path remedy is open on top of a rejection.
 */
import { useState } from 'react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'
import { Notice } from '../../shared/kit/layout'
import { Modal } from '../../shared/kit/Modal'
import { ProgressBar } from '../../shared/kit/ProgressBar'
import { WindowsLongPathRemedyModal } from '../../shared/WindowsLongPathRemedyModal'
import {
  type DataLocationFlow,
  type DataLocationSnapshot,
  type DataMigrationPreflight,
  type DataMigrationProgress,
  type DataMigrationResult,
  dataLocationBytesText,
  dataLocationChangeButton,
  dataMigrationFailureText,
  dataMigrationPercent,
  dataMigrationPhaseKey,
  dataRootNearPathLimit,
} from './dataLocationViewModel'
import { SettingsRow } from './SettingsRow'

interface SettingsDataLocationSectionProps {
  snapshot: DataLocationSnapshot
  /**
   * Each step carries its own data, such as a message when rejected or a preflight to confirm, so
   * a field may be read only after its step has been checked.
   */
  flow: DataLocationFlow
  onChoose: () => void
  onStart: () => void
  /**
   * Called from the rejected, confirm and finished modals. A running move offers no way to close.
   */
  onClose: () => void
}

export function SettingsDataLocationSection(props: SettingsDataLocationSectionProps) {
  const { snapshot, flow, onChoose, onStart, onClose } = props
  const t = useT()
  // Visible and disabled are separate answers: the button can be absent altogether, or present but
  // unusable. Even when enabled here, it works only while the flow is idle.
  const change = dataLocationChangeButton(snapshot)
  // Every reason except 'unsupported_platform' becomes part of a translation key, so a new reason
  // needs a text under settings.dataLocation.blocked.
  const { blockedReason } = snapshot
  return (
    <>
      <SettingsRow
        title={t('settings.dataLocation.title')}
        description={
          <>
            <span className="settings-path">{snapshot.dataRoot}</span>
            {flow.step === 'checking' && <span role="status">{t('settings.dataLocation.checking')}</span>}
            {flow.step === 'idle' && snapshot.migrating && <span>{t('settings.dataLocation.migratingElsewhere')}</span>}
            {blockedReason && blockedReason !== 'unsupported_platform' && (
              <span>{t(`settings.dataLocation.blocked.${blockedReason}`)}</span>
            )}
          </>
        }
      >
        {change.visible && (
          <Button
            variant="secondary"
            compact
            busy={flow.step === 'checking'}
            disabled={change.disabled || flow.step !== 'idle'}
            onClick={onChoose}
          >
            {t('settings.dataLocation.change')}
          </Button>
        )}
      </SettingsRow>
      {flow.step === 'rejected' && (
        <RejectedModal
          message={flow.message}
          offerRemedy={flow.deepLink && dataRootNearPathLimit(snapshot.dataRoot)}
          onClose={onClose}
        />
      )}
      {flow.step === 'confirm' && <ConfirmMoveModal preflight={flow.preflight} onStart={onStart} onClose={onClose} />}
      {flow.step === 'running' && <MigrationProgressModal progress={flow.progress} />}
      {flow.step === 'finished' && <ResultModal {...flow} onClose={onClose} />}
    </>
  )
}

interface RejectedModalProps {
  message: string
  /** The present folder suffers from the same limit, and Windows can lift it. */
  offerRemedy: boolean
  onClose: () => void
}

/**
 * Explains why the chosen folder was refused. The remedy is offered only if the flow reports a
 * deep link and the present folder is near the path limit too.
 */
function RejectedModal({ message, offerRemedy, onClose }: RejectedModalProps) {
  const t = useT()
  // Closing the remedy returns to the rejection beneath it, whereas applying it calls onClose and
  // so ends the rejection as well.
  const [remedyOpen, setRemedyOpen] = useState(false)
  return (
    <>
      <Modal
        title={t('settings.dataLocation.rejectedTitle')}
        dismissible={false}
        onClose={onClose}
        footer={
          <>
            {offerRemedy && (
              <Button variant="secondary" onClick={() => setRemedyOpen(true)}>
                {t('run.longPathRemedy.enable')}
              </Button>
            )}
            <Button variant="primary" onClick={onClose}>
              {t('common.close')}
            </Button>
          </>
        }
      >
        <p>{message}</p>
        {offerRemedy && <p>{t('settings.dataLocation.longPathRemedy.hint')}</p>}
      </Modal>
      {remedyOpen && (
        <WindowsLongPathRemedyModal variant="storage" onClose={() => setRemedyOpen(false)} onRemedyApplied={onClose} />
      )}
    </>
  )
}

interface ConfirmMoveModalProps {
  /**
   * Result of the check that came before: both folders, the size of the data and the free space.
   */
  preflight: DataMigrationPreflight
  onStart: () => void
  onClose: () => void
}

/**
 * Confirming does not close the dialog itself. It disappears once the caller moves the flow on
 * from 'confirm'.
 */
function ConfirmMoveModal({ preflight, onStart, onClose }: ConfirmMoveModalProps) {
  const t = useT()
  return (
    <ConfirmDialog
      title={t('settings.dataLocation.confirm.title')}
      confirmLabel={t('settings.dataLocation.confirm.start')}
      onClose={onClose}
      onConfirm={onStart}
    >
      <dl className="settings-facts">
        <div>
          <dt>{t('settings.dataLocation.confirm.current')}</dt>
          <dd className="settings-path">{preflight.currentRoot}</dd>
        </div>
        <div>
          <dt>{t('settings.dataLocation.confirm.target')}</dt>
          <dd className="settings-path">{preflight.target}</dd>
        </div>
      </dl>
      <p>{t('settings.dataLocation.confirm.body')}</p>
      <p>
        {t('settings.dataLocation.confirm.size', {
          size: dataLocationBytesText(preflight.dataBytes),
          free: dataLocationBytesText(preflight.freeBytes),
        })}
      </p>
      <Notice tone="warning">{t('settings.dataLocation.confirm.warning')}</Notice>
    </ConfirmDialog>
  )
}

/**
 * Takes null for a move that has not reported yet and then names the 'preflight' phase.
 */
export function MigrationProgressModal({ progress }: { progress: DataMigrationProgress | null }) {
  const t = useT()
  const percent = dataMigrationPercent(progress)
  const phase = t(dataMigrationPhaseKey(progress?.phase ?? 'preflight'))
  // Left out while the percentage is unknown or the total is 0. The status line then holds the
  // phase alone, without a stray ' · ', because empty parts are filtered out before joining.
  const bytes =
    progress && percent !== null && progress.bytesTotal > 0
      ? t('settings.dataLocation.progress.bytes', {
          percent,
          done: dataLocationBytesText(progress.bytesDone),
          total: dataLocationBytesText(progress.bytesTotal),
        })
      : ''
  // Neither dismissible nor given a working onClose, so it stays until the flow leaves 'running'.
  return (
    <Modal
      title={t('settings.dataLocation.progress.title')}
      hint={t('settings.dataLocation.progress.hint')}
      dismissible={false}
      onClose={() => {}}
    >
      <ProgressBar label={phase} percent={percent} />
      <p role="status">{[phase, bytes].filter(Boolean).join(' · ')}</p>
    </Modal>
  )
}

/**
 * The finished flow is spread into this modal, so preflight and result must keep the names they
 * have there.
 */
interface ResultModalProps {
  preflight: DataMigrationPreflight
  result: DataMigrationResult
  onClose: () => void
}

/**
 * A success names the new folder from the result. A failure is worded with preflight.currentRoot,
 * the folder in use when the move was checked.
 */
function ResultModal({ preflight, result, onClose }: ResultModalProps) {
  const t = useT()
  return (
    <Modal
      title={t(result.ok ? 'settings.dataLocation.result.successTitle' : 'settings.dataLocation.result.failedTitle')}
      dismissible={false}
      onClose={onClose}
      footer={
        <Button variant="primary" onClick={onClose}>
          {t('common.close')}
        </Button>
      }
    >
      <p className="settings-lines">
        {result.ok
          ? t('settings.dataLocation.result.success', { path: result.dataRoot })
          : dataMigrationFailureText(result, preflight.currentRoot, t)}
      </p>
    </Modal>
  )
}
