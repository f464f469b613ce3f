/*
 * Gathers what the log window shows from a job, the evidence read for it and the datasets. The
 * job's failure text is worked out once and used twice: as a field of its own and as a stand-by
 * where there is no log text.
 */
import type { Translator } from '../../shared/i18n'
import { firstPresent, type JsonObject, str } from '../../shared/records/record'
import { modelDatasetLabel } from './modelRecord'
import {
  jobLossSeries,
  jobTotalSteps,
  type TrainingJobTarget,
  trainingJobStatusLabel,
  trainingLossMetricsFromEvidence,
} from './trainingJob'
import { trainingJobErrorMessage } from './trainingJobError'

export type TrainingLogModalViewModel = ReturnType<typeof trainingLogModalViewModel>

/**
 * Detail and logs each have their own error, so one can be missing while the other is still shown.
 */
export interface TrainingEvidence {
  detail: JsonObject | null
  /** Why the detail could not be read. */
  detailError: string
  logs: JsonObject | null
  logsError: string
}

export function trainingLogModalViewModel(
  { mode, id }: TrainingJobTarget,
  job: JsonObject | null,
  evidence: TrainingEvidence | null,
  datasets: readonly JsonObject[],
  t: Translator,
) {
  const errorMessage = job ? trainingJobErrorMessage(job) : ''
  const series = jobLossSeries({ training_metrics: trainingLossMetricsFromEvidence(job, evidence?.logs) })
  // Without a job the hint is the bare id and totalSteps is null. The log fallback uses `||`
  // because an empty error string must give way to the next choice.
  return {
    hint: job ? `${modelDatasetLabel(job, datasets, id)} · ${trainingJobStatusLabel(job, mode, t)}` : id,
    lossPoints: series,
    totalSteps: job && jobTotalSteps(job),
    unavailableMessage: evidence?.detailError ?? '',
    errorMessage,
    logText: str(firstPresent(evidence?.logs ?? {}, 'content'), ''),
    logFallback: evidence?.logsError || errorMessage || t('model.logs.waiting'),
  }
}
