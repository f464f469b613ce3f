import { cloudTrainLocalPullState, cloudTrainResultIsHere, type TrainingMode } from '../../shared/cloudTrainPullState'
import type { Translator } from '../../shared/i18n'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'

export type { TrainingMode }

type MaybeJob = JsonObject | null | undefined

/** Local and cloud jobs have identities of their own, so an id says nothing without the mode. */
export interface TrainingJobTarget {
  mode: TrainingMode
  id: string
}

type TrainingJobUiStatus =
  | 'queued'
  | 'preparing'
  | 'training'
  | 'uploading'
  | 'downloading'
  | 'download_failed'
  | 'awaiting_download'
  | 'expired'
  | 'succeeded'
  | 'failed'
  | 'cancelled'
  | 'unavailable'

type TrainingProgressPhase = 'upload' | 'prepare' | 'queue' | 'provision' | 'train' | 'artifact' | 'download'

const ACTIVE = ['queued', 'preparing', 'running', 'training', 'uploading', 'pulling', 'stopping']
const SUCCEEDED = ['succeeded', 'success', 'completed', 'done']
const CANCELLED = ['stopped', 'cancelled', 'canceled']

/** NaN for what is no number; a blank text reads as 0. */
export function toNumber(value: unknown): number {
  return ['number', 'string', 'boolean'].includes(typeof value) ? Number(value) : Number.NaN
}

const isBlank = (value: unknown) =>
  value === undefined || value === null || (typeof value === 'string' && !value.trim())

export function jobId(job: MaybeJob, fallback = ''): string {
  return str(firstPresent(job ?? {}, 'job_id', 'jobId', 'id'), fallback)
}

/** Empty without a target. */
export const trainingJobTargetKey = (target: TrainingJobTarget | null) => (target ? `${target.mode}:${target.id}` : '')

export const jobStatus = (job: JsonObject) => str(job.status, 'unknown').toLowerCase()

const isStopping = (job: JsonObject) => jobStatus(job) === 'stopping'

const jobStage = (job: JsonObject) => str(firstPresent(job, 'stage', 'raw_status', 'rawStatus'), '').toLowerCase()

export const isTrainJobSucceeded = (status: string) => SUCCEEDED.includes(status)

/** Whether the job still goes on, the way of its result into the local models included. */
export function isObservedTrainingJob(job: JsonObject, mode: TrainingMode): boolean {
  return ACTIVE.includes(jobStatus(job)) || cloudTrainLocalPullState(job, mode) === 'active'
}

export const trainingMetrics = (job: JsonObject) => asRecord(firstPresent(job, 'training_metrics', 'trainingMetrics'))

/** A whole percent; null when the job does not tell. */
export function percent(job: JsonObject): number | null {
  const read = (record: JsonObject) => {
    const value = firstPresent(record, 'progress_percent', 'progressPercent')
    const number = isBlank(value) || typeof value === 'boolean' ? Number.NaN : toNumber(value)
    return Number.isFinite(number) && number >= 0 ? number : null
  }
  const lifecycle = read(job)
  const trained = read(trainingMetrics(job))
  // A job that broke off reports its lifecycle as complete; its training was not.
  const brokeOff = ['failed', 'error', ...CANCELLED].includes(jobStatus(job))
  const done = (brokeOff ? trained : null) ?? lifecycle ?? trained
  return done === null ? null : Math.min(100, Math.round(done))
}

export function jobTotalSteps(job: JsonObject): number | null {
  const value =
    firstPresent(job, 'train_steps', 'trainSteps', 'steps') ??
    firstPresent(trainingMetrics(job), 'total_steps', 'totalSteps')
  const steps = toNumber(value)
  return Number.isFinite(steps) && steps > 0 ? steps : null
}

export function jobCurrentStep(job: JsonObject): number | null {
  if (['completed', 'ready', 'succeeded'].includes(jobStatus(job))) return jobTotalSteps(job)
  const metrics = trainingMetrics(job)
  const steps = [job.current_step, job.currentStep, metrics.current_step, metrics.currentStep]
    .filter((value) => !isBlank(value))
    .map(toNumber)
    .filter((step) => Number.isFinite(step) && step >= 0)
  return steps.length > 0 ? Math.max(...steps) : null
}

export function trainingStepPair(job: JsonObject): string {
  const total = jobTotalSteps(job)
  return total === null ? '—' : `${jobCurrentStep(job) ?? '—'} / ${total}`
}

export function trainingStepsRemaining(job: JsonObject): number | null {
  const total = jobTotalSteps(job)
  const current = jobCurrentStep(job)
  return total === null || current === null ? null : Math.max(0, total - current)
}

export type LossPoint = readonly [step: number, loss: number]

export const jobLossSeries = (job: JsonObject) => lossSeries(trainingMetrics(job))

function lossSeries(metrics: JsonObject): LossPoint[] {
  const series = firstPresent(metrics, 'loss_series', 'lossSeries')
  return (Array.isArray(series) ? series : [])
    .filter(Array.isArray)
    .map(([step, loss]) => [toNumber(step), toNumber(loss)] as const)
    .filter((point) => point.every(Number.isFinite))
}

/**
 * The same job is seen in several answers, which do not agree on how far it is. The most advanced metrics count; one
 * with a loss always before one without.
 */
export function trainingLossMetricsFromEvidence(...records: MaybeJob[]): JsonObject {
  let best = { metrics: {} as JsonObject, rank: [0, -1, -1] }
  for (const record of records) {
    if (!record) continue
    const metrics = trainingMetrics(record)
    const points = lossSeries(metrics).length
    const hasLoss = points > 0 || Number.isFinite(toNumber(firstPresent(metrics, 'last_loss', 'lastLoss')))
    const step = toNumber(firstPresent(metrics, 'current_step', 'currentStep'))
    const rank = [Number(hasLoss), Number.isFinite(step) ? step : -1, points]
    const difference = rank.map((value, index) => value - best.rank[index]!).find((value) => value !== 0) ?? 0
    if (difference > 0) best = { metrics, rank }
  }
  return best.metrics
}

/** The GPU that a cloud job was given; empty for a device of this computer. */
export function trainingJobSelectedGpuType(job: MaybeJob): string {
  const gpu = str(firstPresent(job ?? {}, 'gpu_type', 'gpuType'), '')
  const device = str(job?.device, '')
  return gpu || (['cuda', 'cpu', 'mps', 'local', 'auto'].includes(device.toLowerCase()) ? '' : device)
}

const CLOUD_RESULT = {
  expired: 'expired',
  failed: 'download_failed',
  active: 'downloading',
  // The operator gave the download up; the training itself went well.
  cancelled: 'succeeded',
  not_started: 'awaiting_download',
} as const

export function trainingJobUiStatus(job: JsonObject, mode: TrainingMode): TrainingJobUiStatus {
  const status = jobStatus(job)
  const stage = jobStage(job)
  const metadata = asRecord(job.metadata)
  const stageNames = (...parts: string[]) => parts.some((part) => stage.includes(part))

  if (CANCELLED.includes(status) || metadata.user_cancelled === true || metadata.userCancelled === true) {
    return 'cancelled'
  }
  if (status === 'unavailable') return 'unavailable'
  if (mode === 'cloud') {
    if (cloudTrainResultIsHere(job)) return 'succeeded'
    const pull = cloudTrainLocalPullState(job, mode)
    if (pull !== 'inactive') return CLOUD_RESULT[pull]
    if (isTrainJobSucceeded(status)) return 'downloading'
  }
  // Its stage goes on naming the work in which the job has ended.
  if (isTrainJobSucceeded(status)) return 'succeeded'
  if (status === 'failed' || status === 'error') return 'failed'
  if (status === 'queued' || stageNames('queue')) return 'queued'
  if (status === 'uploading' || stageNames('artifact', 'register')) return 'uploading'
  if (status === 'preparing' || stageNames('upload', 'prepar', 'instance', 'provision')) return 'preparing'
  if (status === 'running' || status === 'training' || stageNames('train')) return 'training'
  return 'unavailable'
}

/** Whether the result of a finished cloud training is still to be fetched, and nobody fetches it. */
export const resultCanBeFetched = (job: JsonObject, mode: TrainingMode) =>
  ['failed', 'not_started', 'cancelled'].includes(cloudTrainLocalPullState(job, mode))

const LABELS = {
  queued: 'status.queued',
  preparing: 'status.preparing',
  training: 'status.training',
  uploading: 'status.uploading',
  downloading: 'status.downloading',
  download_failed: 'status.downloadFailed',
  awaiting_download: 'status.awaitingDownload',
  expired: 'status.expired',
  succeeded: 'status.succeeded',
  failed: 'status.error',
  cancelled: 'status.cancelled',
  unavailable: 'status.unavailable',
} as const

export function trainingJobStatusLabel(job: JsonObject, mode: TrainingMode, t: Translator): string {
  // Its stage is still that of the work; the operator wants to see that the stop has arrived.
  return t(isStopping(job) ? 'status.stopping' : LABELS[trainingJobUiStatus(job, mode)])
}

const PROGRESSING: readonly TrainingJobUiStatus[] = ['queued', 'preparing', 'training', 'uploading', 'downloading']

export type TrainingTone = 'active' | 'bad' | 'good' | 'neutral'

export function trainingJobTone(job: JsonObject, mode: TrainingMode): TrainingTone {
  const status = trainingJobUiStatus(job, mode)
  if (isStopping(job) || PROGRESSING.includes(status)) return 'active'
  if (status === 'succeeded') return 'good'
  return ['download_failed', 'expired', 'failed'].includes(status) ? 'bad' : 'neutral'
}

export function trainingJobProgressPhase(job: JsonObject, mode: TrainingMode): TrainingProgressPhase {
  const status = trainingJobUiStatus(job, mode)
  const stage = jobStage(job)
  if (['downloading', 'download_failed', 'awaiting_download', 'expired'].includes(status)) return 'download'
  if (status === 'queued' || stage.includes('queue')) return 'queue'
  if (/instance|provision|training_start/.test(stage)) return 'provision'
  if (status === 'uploading' || /artifact|register/.test(stage)) return 'artifact'
  if (status === 'training') return 'train'
  return stage.includes('upload') ? 'upload' : 'prepare'
}

/** How far the phase is in which the job goes on; null when nobody knows. */
function phasePercent(job: JsonObject, mode: TrainingMode): number | null {
  const phase = trainingJobProgressPhase(job, mode)
  // The job's own figure may count all phases together.
  if (phase === 'train') return trainedPercent(job) ?? percent(job)
  // Without word of a download, the figure is still that of the training.
  if (phase === 'download') return cloudTrainLocalPullState(job, mode) === 'active' ? percent(job) : null
  return phase === 'upload' ? percent(job) : null
}

function trainedPercent(job: JsonObject): number | null {
  const [current, total] = [jobCurrentStep(job), jobTotalSteps(job)]
  return current === null || total === null ? null : Math.min(100, Math.round((100 * current) / total))
}

/** How far the job is: in its phase while it goes on, which is null afterwards, else altogether. */
export function trainingJobProgress(job: JsonObject, mode: TrainingMode) {
  const status = trainingJobUiStatus(job, mode)
  if (PROGRESSING.includes(status)) {
    const done = phasePercent(job, mode)
    return { phase: trainingJobProgressPhase(job, mode), percent: done, indeterminate: done === null }
  }
  // The figure of the training says nothing of a result that is not here.
  const isMissing = status === 'expired' || resultCanBeFetched(job, mode)
  return { phase: null, percent: isMissing ? null : percent(job), indeterminate: false }
}
