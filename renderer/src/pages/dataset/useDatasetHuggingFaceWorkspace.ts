import { useEffect, useRef, useState } from 'react'
import { ApiError, api, describeTaskErrorNotice, type JsonObject } from '../../shared/api'
import { datasetRecordId } from '../../shared/dataset'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { asRecord, firstPresent, str } from '../../shared/records/record'
import { showActionError, showActionSuccess } from './dataActionFeedback'
import {
  datasetUploadJob,
  hfJobDatasetId,
  hfJobErrorCode,
  hfJobId,
  hfJobMessage,
  hfJobStatus,
  hfUploadJobRepoName,
  uploadIsActive,
} from './dataViewModel'
import {
  buildHuggingFaceModalViewModel,
  createHuggingFaceUploadDraft,
  type HuggingFaceForm,
  type HuggingFaceMode,
  huggingFaceImportDatasetName,
  transferIsActive,
} from './huggingFaceTransfer'
import { useFollowedJob } from './useFollowedJob'

const OBSERVE_MS = 1500
const PATH_TOO_LONG_CODE = 7138
const UPLOAD_ACTIVE_CODE = 7130
const REPOSITORY_EXISTS = ['dataset.hf.repo_exists', 'huggingface.repo.exists']

const EMPTY_FORM: HuggingFaceForm = {
  repoId: '',
  datasetName: '',
  revision: '',
  privateRepo: true,
  updateExisting: false,
  uploadDatasetId: '',
}

interface HuggingFaceOptions {
  action: AsyncAction
  datasets: readonly JsonObject[]
  refreshDatasetsSilently: () => Promise<unknown>
  onOpenImportedDataset: (dataset: JsonObject) => void
}

export type HuggingFaceWorkspace = ReturnType<typeof useDatasetHuggingFaceWorkspace>

/** Moves datasets to the hub and from there. The backend does it, and is followed also behind a closed dialog. */
export function useDatasetHuggingFaceWorkspace(options: HuggingFaceOptions) {
  const { action, datasets, refreshDatasetsSilently, onOpenImportedDataset } = options
  const t = useT()
  const [mode, setMode] = useState<HuggingFaceMode>('upload')
  const [isOpen, setOpen] = useState(false)
  const [tokenOpen, setTokenOpen] = useState(false)
  const [remedyOpen, setRemedyOpen] = useState(false)
  const [form, setForm] = useState(EMPTY_FORM)
  const [account, setAccount] = useState<JsonObject | null>(null)
  const [inspection, setInspection] = useState<JsonObject | null>(null)
  const [commitMessage] = useState(() => t('data.hf.defaultCommitMessage'))
  // Read by a second press before anything is drawn.
  const submitting = useRef(false)

  const upload = useFollowedJob({
    intervalMs: OBSERVE_MS,
    followedId: (job) => (uploadIsActive(job) ? hfJobId(job) : ''),
    read: api.getHuggingFaceUploadJob,
    onSeen(job) {
      void refreshDatasetsSilently()
      if (hfJobStatus(job) === 'ready') showActionSuccess(t('data.alert.hfUploaded'))
      if (hfJobStatus(job) === 'failed') showJobFailure(job, t('data.hf.uploadFailed'))
    },
  })

  const download = useFollowedJob({
    intervalMs: OBSERVE_MS,
    followedId: (job) => (transferIsActive(job) ? hfJobId(job) : ''),
    read: api.getHuggingFaceDownloadJob,
    onSeen(job) {
      if (hfJobStatus(job) === 'ready') {
        void refreshDatasetsSilently()
        // Whoever has gone on to something else is not taken away from it.
        if (!isOpen || mode !== 'import') return
        setOpen(false)
        const dataset = asRecord(job.dataset)
        if (datasetRecordId(dataset)) onOpenImportedDataset(dataset)
      }
      if (hfJobStatus(job) === 'failed') {
        showJobFailure(job, t('status.downloadFailed'))
        if (hfJobErrorCode(job) === PATH_TOO_LONG_CODE) setRemedyOpen(true)
      }
    },
  })

  /** An upload that runs already, also one of an earlier visit, is followed from the list. */
  const listedUpload = datasets.map(ownedUpload).find(uploadIsActive)
  const { job: uploadJob, keep: keepUpload } = upload
  // The list may have been read before the upload ended that is known to be over.
  const adopts = listedUpload && !uploadIsActive(uploadJob) && hfJobId(listedUpload) !== hfJobId(uploadJob)
  useEffect(() => {
    if (adopts) keepUpload(listedUpload)
  })

  const viewModel = buildHuggingFaceModalViewModel({
    t,
    mode,
    form,
    account,
    inspection,
    downloadJob: download.job,
    uploadJob,
    datasets,
  })

  /** What was found out about other inputs no longer holds. */
  function change(changes: Partial<HuggingFaceForm>) {
    setForm((current) => ({ ...current, ...changes }))
    if (!('privateRepo' in changes)) setInspection(null)
  }

  async function readSession(): Promise<boolean> {
    const session = await api.getHuggingFaceSession().then(asRecord, () => ({ connected: false }))
    setAccount(session)
    return session.connected === true
  }

  function openUploadFor(datasetId: string) {
    const dataset = datasets.find((candidate) => datasetRecordId(candidate) === datasetId)
    if (!dataset) return
    setMode('upload')
    change({
      ...createHuggingFaceUploadDraft(dataset, datasetId, uploadJob),
      updateExisting: false,
      uploadDatasetId: datasetId,
    })
    setOpen(true)
    void readSession()
  }

  async function openImport() {
    setMode('import')
    if (transferIsActive(download.job)) change({ uploadDatasetId: '' })
    else {
      change({ ...EMPTY_FORM, privateRepo: form.privateRepo })
      download.keep(null)
    }
    if (await readSession()) setOpen(true)
    else setTokenOpen(true)
  }

  async function inspectTarget() {
    setInspection(null)
    await action.run(async () => {
      const request = { repo_id: form.repoId.trim(), dataset_name: huggingFaceImportDatasetName(form) || null }
      setInspection(asRecord(await api.inspectHuggingFaceDataset({ ...request, operation: mode })))
    }, t('data.alert.hfInspected'))
  }

  async function submit() {
    if (submitting.current) return
    submitting.current = true
    try {
      await transfer()
    } finally {
      submitting.current = false
    }
  }

  async function transfer() {
    if (!form.repoId.trim()) return showActionError(t('data.hf.repoRequired'))
    if (mode === 'import' && !form.datasetName.trim()) return showActionError(t('data.hf.datasetNameRequired'))
    if (viewModel.datasetNameError) return showActionError(viewModel.datasetNameError)
    if (!viewModel.connected || viewModel.active) return
    await action.run(mode === 'upload' ? startUpload : startDownload)
  }

  async function startUpload() {
    const { uploadDatasetId, privateRepo, updateExisting } = form
    const repo_name = form.repoId.trim()
    try {
      const job = await api.uploadDatasetToHuggingFace(uploadDatasetId, {
        repo_name,
        revision: null,
        path_in_repo: null,
        private: privateRepo,
        commit_message: commitMessage,
        update_existing: updateExisting,
      })
      keepUpload({ dataset_id: uploadDatasetId, ...asRecord(job) })
      setForm((current) => ({ ...current, updateExisting: false }))
      showActionSuccess(t('data.alert.hfUploadStarted'))
    } catch (error) {
      if (error instanceof ApiError && REPOSITORY_EXISTS.includes(error.errorName)) {
        setForm((current) => ({ ...current, updateExisting: true }))
        return
      }
      const running = await runningUpload(error, uploadDatasetId)
      if (!running) throw error
      keepUpload(running)
      change({ repoId: hfUploadJobRepoName(running, repo_name) })
    }
    void refreshDatasetsSilently()
  }

  async function startDownload() {
    const job = asRecord(
      await api.downloadDatasetFromHuggingFace({
        repo_id: form.repoId.trim(),
        dataset_name: huggingFaceImportDatasetName(form) || null,
        revision: form.revision.trim() || null,
        force_download: false,
      }),
    )
    download.keep(job)
    if (hfJobStatus(job) === 'failed') showJobFailure(job, t('status.downloadFailed'))
    else showActionSuccess(t('data.alert.hfDownloadStarted'))
  }

  return {
    isOpen,
    mode,
    form,
    viewModel,
    busy: action.busy,
    change,
    /** Another repository is another question. */
    changeRepository: (repoId: string) => change({ repoId, updateExisting: false }),
    openImport,
    openUploadFor,
    close: () => setOpen(false),
    inspectTarget,
    submit,
    cancelDownload: () =>
      action.run(async () => {
        download.keep(asRecord(await api.cancelHuggingFaceDownloadJob(hfJobId(download.job))))
      }, t('data.alert.hfDownloadCancelled')),
    cancelUpload: () =>
      action.run(async () => {
        keepUpload(asRecord(await api.cancelHuggingFaceUploadJob(hfJobId(uploadJob))))
      }, t('data.alert.hfUploadCancelled')),
    token: {
      isOpen: tokenOpen,
      open: () => setTokenOpen(true),
      close: () => setTokenOpen(false),
      connected(session: unknown) {
        setAccount(asRecord(session))
        setTokenOpen(false)
        setOpen(true)
      },
    },
    remedy: {
      isOpen: remedyOpen,
      close: () => setRemedyOpen(false),
      applied() {
        setRemedyOpen(false)
        setOpen(true)
      },
    },
  }
}

/** The upload that a dataset's record remembers, and whose it is. */
function ownedUpload(dataset: JsonObject): JsonObject {
  return { ...datasetUploadJob(dataset), dataset_id: datasetRecordId(dataset) }
}

function showJobFailure(job: JsonObject, fallback: string) {
  showActionError(describeTaskErrorNotice(job.error, hfJobMessage(job, fallback)) ?? fallback)
}

/** The upload of this dataset that a refusal says is under way, if the backend can name it. */
async function runningUpload(error: unknown, datasetId: string): Promise<JsonObject | null> {
  if (!(error instanceof ApiError) || error.code !== UPLOAD_ACTIVE_CODE) return null
  const { context } = error
  const isOwn = context.operation === 'upload_dataset_to_huggingface' && hfJobDatasetId(context) === datasetId
  const jobId = str(firstPresent(context, 'job_id', 'jobId'), '')
  if (!isOwn || !jobId) return null
  const job = await api.getHuggingFaceUploadJob(jobId).then(asRecord, () => null)
  return job && hfJobId(job) && hfJobDatasetId(job) === datasetId ? job : null
}
