/*
 * Renders the three things a robot replay may need from the operator: a bar with the stop button,
 * the question before the start, and the dialog for releasing a damped arm. The workspace decides
 * which are present, and each is checked on its own, so they can appear together. Presses go
 * straight back to the workspace, whose next state changes what is shown.
 */
import { Play } from 'lucide-react'
import { ARM_TONES } from '../../shared/arms/armTones'
import { DampedHoldReleaseDialog } from '../../shared/arms/DampedHoldReleaseDialog'
import { replayStatus } from '../../shared/arms/replay'
import { StopButton } from '../../shared/arms/StopButton'
import { deviceWorkflowStatusLabel } from '../../shared/device/workflowRecords'
import { useT } from '../../shared/i18n'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'
import { Notice } from '../../shared/kit/layout'
import { presentReplay } from './datasetReplay'
import type { DatasetReplayWorkspace } from './useDatasetReplayWorkspace'

/** What the operator must always have at hand while an episode moves the arm, whatever the screen shows. */
export function DatasetReplay({ replay }: { replay: DatasetReplayWorkspace }) {
  const t = useT()
  // The bar depends on running and not on the record, because a replay may have to be stopped
  // while its state is unknown. In that case the status reads unknown, the episode and frames are
  // left out, and the stop button remains.
  const { confirmation, running, release } = replay
  // Called even when there is no record, so it must accept an empty one. Index 1 with 3 of 9
  // frames gives Episode 2 · 3/9 frames. Without an index the episode part is dropped, a missing
  // completed count is shown as 0, and a missing total as unknown.
  const { episodeIndex, completedFrames, totalFrames } = presentReplay(replay.record)
  return (
    <>
      {running && (
        <section className="replay-bar" aria-label={t('data.robotReplay.title')}>
          <StopButton label={t('data.action.stopReplay')} stopping={running.stopping} onStop={running.stop} />
          <strong className="readout" data-tone={replay.record ? ARM_TONES.live : ARM_TONES.unknown} role="status">
            {replay.record ? deviceWorkflowStatusLabel(replayStatus(replay.record), t) : t('common.unknown')}
          </strong>
          <p>
            <strong>{t('data.robotReplay.title')}</strong>
            {replay.record && (
              <span>
                {episodeIndex !== null && `${t('data.episode.number', { number: episodeIndex + 1 })} · `}
                {t('data.episode.frames', {
                  frames: `${completedFrames ?? 0}/${totalFrames ?? t('common.unknown')}`,
                })}
              </span>
            )}
          </p>
        </section>
      )}
      {confirmation && (
        <ConfirmDialog
          title={t('data.robotReplay.confirmTitle')}
          hint={t('data.robotReplay.confirmHint', {
            episode: t('data.qualityFilter.episode', { index: confirmation.episode.episode_index + 1 }),
          })}
          onClose={confirmation.close}
          busy={confirmation.starting}
          // Turning back stops an arm that is about to move.
          cancelDisabled={false}
          confirmTone="primary"
          confirmIcon={<Play aria-hidden />}
          confirmLabel={t('data.robotReplay.confirmAction')}
          onConfirm={confirmation.start}
        >
          {confirmation.episode.task_text && (
            <p>{t('data.robotReplay.taskLabel', { task: confirmation.episode.task_text })}</p>
          )}
          <Notice tone="warning">{t('data.robotReplay.warning')}</Notice>
        </ConfirmDialog>
      )}
      {release && (
        <DampedHoldReleaseDialog
          title={t('data.robotReplay.dampedHold.title')}
          body={t('data.robotReplay.dampedHold.body')}
          confirmLabel={t('data.robotReplay.dampedHold.confirm')}
          busy={release.releasing}
          onConfirm={release.confirm}
        />
      )}
    </>
  )
}
