import { describeTaskError, type JsonObject } from '../../shared/api'
import { datasetDisplayName, datasetRecordId } from '../../shared/dataset'
import type { Translator } from '../../shared/i18n'
import { asRecord, str } from '../../shared/records/record'
import {
  datasetNameIsTaken,
  datasetUploadJob,
  diagnosticTexts,
  hfJobDatasetId,
  hfJobId,
  hfJobMessage,
  hfJobPercent,
  hfJobStatus,
  hfUploadJobRepoName,
  hfUploadJobRepoUrl,
  huggingFaceRepoName,
  recoverableHfUploadJob,
} from './dataViewModel'

export type HuggingFaceMode = 'upload' | 'import'

/** What the operator has entered; one set for both directions. */
export interface HuggingFaceForm {
  /** Upload: the name within the account's namespace. Import: "owner/name". */
  repoId: string
  datasetName: string
  revision: string
  privateRepo: boolean
  updateExisting: boolean
  /** The dataset to upload; empty for an import. */
  uploadDatasetId: string
}

const TERMINAL_STATUSES = ['ready', 'failed', 'cancelled']

export function transferIsActive(job: JsonObject | null): boolean {
  return hfJobId(job) !== '' && !TERMINAL_STATUSES.includes(hfJobStatus(job))
}

/** An import without a name of its own is called like its repository. */
export function huggingFaceImportDatasetName({ datasetName, repoId }: HuggingFaceForm): string {
  return datasetName.trim() || repoId.trim().split('/').findLast(Boolean) || ''
}

/** How the upload form of a dataset begins: as its last upload was, or with a name that the hub accepts. */
export function createHuggingFaceUploadDraft(dataset: JsonObject, datasetId: string, currentJob: JsonObject | null) {
  const datasetName = datasetDisplayName(dataset, '')
  const lastJob = recoverableHfUploadJob(dataset, currentJob, datasetId)
  return { datasetName, repoId: hfUploadJobRepoName(lastJob, huggingFaceRepoName(datasetName, 'dataset')) }
}

interface HuggingFaceModalViewModelInput {
  t: Translator
  mode: HuggingFaceMode
  form: HuggingFaceForm
  /** Null until the session was read. */
  account: JsonObject | null
  inspection: JsonObject | null
  downloadJob: JsonObject | null
  uploadJob: JsonObject | null
  datasets: readonly JsonObject[]
}

export function buildHuggingFaceModalViewModel(input: HuggingFaceModalViewModelInput) {
  const { t, mode, form, account, inspection, datasets } = input
  const isImport = mode === 'import'
  const importName = huggingFaceImportDatasetName(form)
  const conflicts = diagnosticTexts(inspection?.conflicts)
  const isTaken = conflicts.includes(NAME_CONFLICT) || datasetNameIsTaken(importName, datasets)
  const datasetNameError = isImport && isTaken ? t('data.hf.datasetNameDuplicate', { name: importName }) : ''
  const connected = account?.connected === true
  const downloadJob = isImport ? input.downloadJob : null
  // While the operator is asked about an existing repository, the last upload is beside the point.
  const uploadJob = isImport || form.updateExisting ? null : ownUpload(input)

  return {
    connected,
    needsConnection: account !== null && !connected,
    namespace: str(account?.namespace, str(account?.username, '')),
    datasetNameError,
    canSubmit:
      connected &&
      form.repoId.trim() !== '' &&
      !datasetNameError &&
      (isImport ? form.datasetName.trim() !== '' : form.uploadDatasetId !== ''),
    inspection: inspection && {
      repoId: str(inspection.repo_id, form.repoId),
      repoUrl: str(inspection.repo_url, t('data.hf.noRepoUrl')),
      conflicts: conflicts
        .map((conflict) => (conflict === NAME_CONFLICT ? datasetNameError : conflict))
        .filter(Boolean),
    },
    active: transferIsActive(downloadJob) || transferIsActive(uploadJob),
    download: downloadJob && {
      id: hfJobId(downloadJob),
      status: str(downloadJob.status, ''),
      message: hfJobMessage(downloadJob, t('data.hf.waitingProgress')),
      percent: hfJobPercent(downloadJob),
      active: transferIsActive(downloadJob),
      error: failureOf(downloadJob, t('status.downloadFailed')),
    },
    upload: uploadJob && {
      id: hfJobId(uploadJob),
      status: t(UPLOAD_LABELS[hfJobStatus(uploadJob)] ?? 'data.hf.uploading'),
      // A bar filled to nothing looks like one that stands still.
      percent: hfJobPercent(uploadJob) || null,
      active: transferIsActive(uploadJob),
      cancelling: hfJobStatus(uploadJob) === 'cancelling',
      error: failureOf(uploadJob, t('data.hf.uploadFailed')),
      repoName: str(asRecord(uploadJob).repo_id ?? asRecord(uploadJob).repoId, form.repoId),
      repoUrl: hfUploadJobRepoUrl(uploadJob),
    },
  }
}

/** Why a transfer failed; empty for any other. */
const failureOf = (job: JsonObject, fallback: string) =>
  hfJobStatus(job) === 'failed' ? describeTaskError(job.error, hfJobMessage(job, fallback)) : ''

/** The upload of the form's dataset; another dataset's goes on by itself. */
function ownUpload({ form: { uploadDatasetId }, uploadJob, datasets }: HuggingFaceModalViewModelInput) {
  if (hfJobId(uploadJob) && hfJobDatasetId(uploadJob) === uploadDatasetId) return uploadJob
  const dataset = datasets.find((candidate) => datasetRecordId(candidate) === uploadDatasetId)
  const recorded = datasetUploadJob(dataset ?? {})
  return hfJobId(recorded) ? recorded : null
}

/** How the backend says that another dataset has the name. */
const NAME_CONFLICT = 'local_dataset_name'

const UPLOAD_LABELS: Readonly<
  Record<string, 'data.hf.uploadDone' | 'data.hf.uploadFailed' | 'data.hf.uploadCancelled' | 'data.hf.uploadCancelling'>
> = {
  ready: 'data.hf.uploadDone',
  failed: 'data.hf.uploadFailed',
  cancelled: 'data.hf.uploadCancelled',
  cancelling: 'data.hf.uploadCancelling',
}
