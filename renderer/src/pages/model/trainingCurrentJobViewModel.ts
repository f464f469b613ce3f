/*
 * Computes the texts, figures and flags for the card of one training job. Status, phase, steps and
 * loss points are worked out in trainingJob from the job and its mode, and the two helpers at the
 * end add the wording for the timing and for the backend's message. A phase exists only while the
 * job goes on; without one the progress label falls back to the status and the timing stays empty.
 * Nothing is kept between calls, so the card has to be built anew for each answer.
 */
import { describeTaskError } from '../../shared/api'
import { cloudTrainLocalPullState } from '../../shared/cloudTrainPullState'
import type { Translator } from '../../shared/i18n'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'
import { modelArchiveFileSize, modelPolicyType } from './modelRecord'
import {
  isTrainJobSucceeded,
  jobLossSeries,
  jobStatus,
  jobTotalSteps,
  resultCanBeFetched,
  type TrainingMode,
  toNumber,
  trainingJobProgress,
  trainingJobSelectedGpuType,
  trainingJobStatusLabel,
  trainingJobTone,
  trainingJobUiStatus,
  trainingMetrics,
  trainingStepPair,
  trainingStepsRemaining,
} from './trainingJob'
import { trainingJobErrorMessage } from './trainingJobError'

/**
 * Derived from the builder, so a field added there needs no second declaration.
 */
export type TrainingCurrentJobViewModel = ReturnType<typeof buildTrainingCurrentJobViewModel>

/** What the card says of a job. The metrics are the most advanced that any answer brought. */
export function buildTrainingCurrentJobViewModel(
  job: JsonObject,
  mode: TrainingMode,
  lossMetrics: JsonObject,
  t: Translator,
) {
  const metrics = trainingMetrics(job)
  const status = trainingJobUiStatus(job, mode)
  const message = progressMessage(job, t)
  const { phase, percent, indeterminate } = trainingJobProgress(job, mode)
  // Only this last loss is read from lossMetrics; the chart and the steps come from the job
  // itself. A missing loss is NaN here and shows as a dash.
  const loss = toNumber(firstPresent(lossMetrics, 'last_loss', 'lastLoss'))
  const statusLabel = trainingJobStatusLabel(job, mode, t)
  const syncError = asRecord(firstPresent(job, 'upstream_sync_error', 'upstreamSyncError'))
  const syncText = Object.keys(syncError).length > 0 ? describeTaskError(syncError) : ''
  const modelId = str(firstPresent(job, 'model_id', 'modelId'), '')
  // This asks for the raw status, not the one shown: a failed cloud job with a registered model
  // can show as succeeded and still gets no link.
  const isRunnable =
    firstPresent(job, 'model_registered', 'modelRegistered') === true && isTrainJobSucceeded(jobStatus(job))
  // A local job puts false in place of the GPU, and filter(Boolean) drops it together with empty
  // texts, so no separator is left over. While there is a phase, percent is null exactly when
  // indeterminate is true, so the label never reads 'null%'.
  return {
    statusLabel,
    statusTone: trainingJobTone(job, mode),
    statusLine: [
      modelPolicyType(job, t('common.unknown')).toUpperCase(),
      mode === 'cloud' && trainingJobSelectedGpuType(job),
      message,
    ]
      .filter(Boolean)
      .join(' · '),
    progressLabel: phase
      ? `${t(`model.training.phase.${phase}`)} · ${indeterminate ? t('model.training.inProgress') : `${percent}%`}`
      : statusLabel,
    progressIndeterminate: indeterminate,
    progressPercent: percent,
    timingLabel: phase ? timingText(job, metrics, t) : '',
    syncNotice: syncText && t('model.training.syncWarning', { error: syncText }),
    errorNotice: trainingJobErrorMessage(job),
    downloadCancelledNotice:
      cloudTrainLocalPullState(job, mode) === 'cancelled' ? message || t('model.cloud.downloadCancelled') : '',
    stepsLabel: trainingStepPair(job),
    lossLabel: Number.isFinite(loss) ? loss.toFixed(4) : '—',
    speedLabel: str(firstPresent(metrics, 'rate_display', 'rateDisplay')),
    lossChartPoints: jobLossSeries(job),
    lossChartTotalSteps: jobTotalSteps(job),
    lossChartRunning: status === 'training',
    canRedownload: resultCanBeFetched(job, mode),
    runHref: isRunnable && modelId ? `#/run?model_id=${encodeURIComponent(modelId)}` : '',
  }
}

function timingText(job: JsonObject, metrics: JsonObject, t: Translator): string {
  const eta = str(firstPresent(metrics, 'eta_display', 'etaDisplay'), '')
  if (eta) return t('model.current.eta', { eta })
  // Null means that the total or the current step is unknown; only then does the total choose the
  // wording. With 150 of 1000 steps done, 850 are left; with 0 left there is nothing to say.
  const left = trainingStepsRemaining(job)
  if (left !== null) return left > 0 ? t('model.stepsLeft', { count: left }) : ''
  const total = jobTotalSteps(job)
  return total === null ? t('model.current.stepsUnknown') : t('model.current.awaitingSteps', { count: total })
}

/** The backend's own words, as far as they have a translation. */
function progressMessage(job: JsonObject, t: Translator): string {
  const message = str(firstPresent(job, 'progress_message', 'progressMessage'), '')
  if (message === 'Local training completed') return t('model.training.localCompleted')
  if (message === 'GR00T training completed') return t('model.training.gr00tCompleted')
  // 'Download resumed at 1536 bytes.' yields '1536' and is shown as '1.5 KB'. A message in any
  // other form passes through untranslated.
  const resumedAt = /^Download resumed at (\d+) bytes\.$/.exec(message)?.[1]
  return resumedAt ? t('model.cloud.downloadResumed', { size: modelArchiveFileSize(Number(resumedAt)) }) : message
}
