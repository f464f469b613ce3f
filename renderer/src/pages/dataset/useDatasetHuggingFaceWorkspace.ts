import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { ApiError, api, isUnanswered, type JsonObject } from '../../shared/api'
import { datasetRecordId } from '../../shared/dataset'
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useFollowed } from '../../shared/hooks/useFollowed'
import { useT } from '../../shared/i18n'
import { readDatasets } from '../../shared/readDatasets'
import { asRecord, firstPresent, str } from '../../shared/records/record'
import { givenNames } from '../../shared/savedDataset'
import { useHuggingFaceSession } from '../../shared/useHuggingFaceSession'
import { showActionError, showActionSuccess } from './dataActionFeedback'
import {
  datasetNameIsTaken,
  datasetUploadJob,
  hfJobDatasetId,
  hfJobErrorCode,
  hfJobId,
  hfJobStatus,
  hfUploadJobRepoName,
} from './dataViewModel'
import {
  attachHubScreen,
  cancelHubTransfer,
  type HubTransfer,
  hubTransfers,
  keepHubTransfer,
  useHubTransfers,
} from './hubTransfers'
import {
  buildHuggingFaceModalViewModel,
  createHuggingFaceUploadDraft,
  type HuggingFaceForm,
  type HuggingFaceMode,
  huggingFaceImportDatasetName,
  transferIsActive,
} from './huggingFaceTransfer'

const LIST_LOOK_MS = 3000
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
  datasets: readonly JsonObject[]
  refreshDatasetsSilently: () => Promise<unknown>
  onOpenImportedDataset: (dataset: JsonObject) => void
}

export type HuggingFaceWorkspace = ReturnType<typeof useDatasetHuggingFaceWorkspace>

/** Moves datasets to the hub and from there. */
export function useDatasetHuggingFaceWorkspace(options: HuggingFaceOptions) {
  const { datasets, refreshDatasetsSilently, onOpenImportedDataset } = options
  const t = useT()
  const action = useAsyncAction()
  const [mode, setMode] = useState<HuggingFaceMode>('upload')
  const [isOpen, setOpen] = useState(false)
  const [tokenOpen, setTokenOpen] = useState(false)
  /** The import that failed because its paths are too long for Windows. */
  const [pathTooLong, setPathTooLong] = useState<JsonObject | null>(null)
  const [form, setForm] = useState(EMPTY_FORM)
  const account = useHuggingFaceSession()
  const [inspection, setInspection] = useState<JsonObject | null>(null)
  const [commitMessage] = useState(() => t('data.hf.defaultCommitMessage'))
  // Read by a second press before anything is drawn.
  const submitting = useRef(false)
  /** Counts the changes of what is inspected: an answer about other inputs says nothing of these. */
  const question = useRef(0)
  /** Counts how often the dialog was opened and closed. */
  const opening = useRef(0)
  useEffect(
    () => () => {
      opening.current++
    },
    [],
  )

  /** The import that the dialog is about. */
  const [importId, setImportId] = useState('')
  const transfers = useHubTransfers()
  const jobs = (kind: HuggingFaceMode) =>
    [...transfers.values()].flatMap(({ mode, job }) => (mode === kind ? [job] : []))
  const importJob = transfers.get(importId)?.job ?? null
  const activeImports = jobs('import').filter(transferIsActive)
  const latestUpload = (datasetId: string) =>
    jobs('upload').findLast((job) => hfJobDatasetId(job) === datasetId) ?? null

  /** The name of a dataset whose import may have begun: nothing but the list can tell. */
  const [doubtfulImport, setDoubtfulImport] = useState('')
  useFollowed({
    id: doubtfulImport,
    intervalMs: LIST_LOOK_MS,
    read: async (name) => datasetNameIsTaken(name, await readDatasets()),
    onSeen(isThere) {
      if (!isThere) return
      setDoubtfulImport('')
      showActionSuccess(t('data.alert.hfImported'))
      // Left open, it would ask for another name, and so for the same dataset once more.
      if (mode === 'import' && huggingFaceImportDatasetName(form) === doubtfulImport) close()
      void refreshDatasetsSilently()
    },
    onFailure() {}, // It is looked for again.
  })

  const onSeen = useEffectEvent(({ mode: kind, job }: HubTransfer): boolean => {
    const status = hfJobStatus(job)
    if (kind === 'upload') {
      void refreshDatasetsSilently()
      return status === 'failed' && isOpen && mode === 'upload' && hfJobDatasetId(job) === form.uploadDatasetId
    }
    if (status === 'ready') void refreshDatasetsSilently()
    if (status === 'failed' && hfJobErrorCode(job) === PATH_TOO_LONG_CODE) setPathTooLong(job)
    // Whoever has gone on to something else is not taken away from it.
    if (!isOpen || mode !== 'import' || hfJobId(job) !== importId) return false
    if (status === 'ready') {
      setOpen(false)
      const dataset = asRecord(job.dataset)
      if (datasetRecordId(dataset)) onOpenImportedDataset(dataset)
    }
    return true
  })
  useEffect(() => attachHubScreen((transfer) => onSeen(transfer)), [])

  useEffect(() => {
    for (const dataset of datasets) {
      const job = { ...datasetUploadJob(dataset), dataset_id: datasetRecordId(dataset) }
      // The list may have been read before an upload ended that is known to be over.
      if (transferIsActive(job) && !hubTransfers().has(hfJobId(job))) keepHubTransfer('upload', job)
    }
  }, [datasets])

  const viewModel = buildHuggingFaceModalViewModel({
    t,
    mode,
    form,
    account: account.session,
    inspection,
    downloadJob: importJob,
    uploadJob: latestUpload(form.uploadDatasetId),
    datasets,
  })

  /** Runs what the dialog asked for. Whoever has closed it meanwhile is told all the same that it failed. */
  async function run(work: (isShown: () => boolean) => Promise<unknown>) {
    const own = opening.current
    const isShown = () => own === opening.current
    const result = await action.runResult(() => work(isShown))
    if (result.ok || isShown()) return
    action.setError('')
    showActionError(result.notice)
  }

  /** What was found out about other inputs no longer holds. */
  function change(changes: Partial<HuggingFaceForm>) {
    setForm((current) => ({ ...current, ...changes }))
    if ('privateRepo' in changes) return
    question.current++
    setInspection(null)
  }

  function show() {
    action.setError('')
    setOpen(true)
    return ++opening.current
  }

  function close() {
    opening.current++
    setOpen(false)
  }

  function openUploadFor(datasetId: string) {
    const dataset = datasets.find((candidate) => datasetRecordId(candidate) === datasetId)
    if (!dataset) return
    setMode('upload')
    change({
      ...createHuggingFaceUploadDraft(dataset, datasetId, latestUpload(datasetId)),
      updateExisting: false,
      uploadDatasetId: datasetId,
    })
    show()
    void account.read()
  }

  async function openImport(job = activeImports.at(-1)) {
    setMode('import')
    setImportId(hfJobId(job))
    change({
      ...EMPTY_FORM,
      privateRepo: form.privateRepo,
      repoId: str(job?.repo_id, ''),
      datasetName: str(job?.dataset_name, ''),
      revision: str(job?.revision, ''),
    })
    const own = show()
    const session = await account.read()
    // Whoever has closed the dialog meanwhile is asked for nothing.
    if (own === opening.current && session && session.connected !== true) setTokenOpen(true)
  }

  async function inspectTarget() {
    setInspection(null)
    const asked = ++question.current
    await action.run(async () => {
      const request = { repo_id: form.repoId.trim(), dataset_name: huggingFaceImportDatasetName(form) || null }
      try {
        const answer = asRecord(await api.inspectHuggingFaceDataset({ ...request, operation: mode }))
        if (asked === question.current) setInspection(answer)
      } catch (error) {
        if (asked === question.current) throw error
      }
    })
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
    if (!form.repoId.trim()) return action.setError(t('data.hf.repoRequired'))
    if (mode === 'import' && !form.datasetName.trim()) return action.setError(t('data.hf.datasetNameRequired'))
    if (!viewModel.canSubmit || viewModel.active) return
    await run(mode === 'upload' ? startUpload : startDownload)
  }

  async function startUpload(isShown: () => boolean) {
    const { uploadDatasetId, privateRepo, updateExisting } = form
    const repo_name = form.repoId.trim()
    const listed = datasets.find((dataset) => datasetRecordId(dataset) === uploadDatasetId)
    const earlier = [latestUpload(uploadDatasetId), datasetUploadJob(listed ?? {})].map(hfJobId)
    /** By now, the dialog may ask about another dataset. */
    const answer = (changes: Partial<HuggingFaceForm>) =>
      setForm((current) =>
        current.uploadDatasetId === uploadDatasetId && current.repoId === form.repoId
          ? { ...current, ...changes }
          : current,
      )
    try {
      const job = await api.uploadDatasetToHuggingFace(uploadDatasetId, {
        repo_name,
        revision: null,
        path_in_repo: null,
        private: privateRepo,
        commit_message: commitMessage,
        update_existing: updateExisting,
      })
      keepHubTransfer('upload', { dataset_id: uploadDatasetId, ...asRecord(job) })
      answer({ updateExisting: false })
    } catch (error) {
      const begun = await uploadBegun(error, uploadDatasetId, earlier)
      if (begun) {
        keepHubTransfer('upload', begun)
        answer({ repoId: hfUploadJobRepoName(begun, repo_name), updateExisting: false })
      } else if (isShown() && isRepositoryThere(error)) answer({ updateExisting: true })
      else throw error
    }
  }

  async function startDownload(isShown: () => boolean) {
    const request = {
      repo_id: form.repoId.trim(),
      dataset_name: huggingFaceImportDatasetName(form) || null,
      revision: form.revision.trim() || null,
    }
    givenNames.add(request.dataset_name)
    setDoubtfulImport((name) => (name === request.dataset_name ? '' : name))
    try {
      const job = asRecord(await api.downloadDatasetFromHuggingFace({ ...request, force_download: false }))
      if (isShown()) setImportId(hfJobId(job))
      keepHubTransfer('import', { ...request, ...job })
    } catch (error) {
      if (!isUnanswered(error)) throw error
      // The backend lists no imports, so that one without an answer cannot be found before its dataset is there.
      setDoubtfulImport(request.dataset_name ?? '')
      throw new Error(t('data.hf.importInDoubt'))
    }
  }

  return {
    isOpen,
    mode,
    form,
    viewModel,
    busy: action.busy,
    error: action.errorNotice,
    change,
    /** Another repository is another question. */
    changeRepository: (repoId: string) => change({ repoId, updateExisting: false }),
    openImport: () => openImport(),
    openUploadFor,
    close,
    inspectTarget,
    submit,
    /** Those under way that no dialog shows, also of an earlier visit. */
    otherImports: isOpen && mode === 'import' ? [] : activeImports,
    cancelImport: () => run(() => cancelHubTransfer(importId)),
    /** Cancels the upload that the dialog shows, whatever else is under way. */
    cancelUpload: () => run(() => cancelHubTransfer(viewModel.upload?.id ?? '')),
    session: {
      error: account.error,
      retry: account.read,
    },
    token: {
      isOpen: tokenOpen,
      open: () => setTokenOpen(true),
      close: () => setTokenOpen(false),
      connected(session: unknown) {
        account.take(session)
        setTokenOpen(false)
        setOpen(true)
      },
    },
    remedy: {
      isOpen: pathTooLong !== null,
      close: () => setPathTooLong(null),
      /** Back to that import, whatever the dialog was about since. */
      applied() {
        if (pathTooLong) void openImport(pathTooLong)
        setPathTooLong(null)
      },
    },
  }
}

const isRepositoryThere = (error: unknown) => error instanceof ApiError && REPOSITORY_EXISTS.includes(error.errorName)

/** The upload of this dataset that has begun although the request for it failed, if the backend can name it. */
async function uploadBegun(error: unknown, datasetId: string, earlier: string[]): Promise<JsonObject | null> {
  if (!(error instanceof ApiError)) return null
  if (isUnanswered(error) || isRepositoryThere(error)) {
    // Only the answer may have been lost, and a small dataset can be there by now: also for the request that the browser
    // has sent a second time.
    const datasets = await readDatasets().catch(() => [])
    const job = datasetUploadJob(datasets.find((dataset) => datasetRecordId(dataset) === datasetId) ?? {})
    return !['', ...earlier].includes(hfJobId(job)) ? { dataset_id: datasetId, ...job } : null
  }
  if (error.code !== UPLOAD_ACTIVE_CODE) return null
  const { context } = error
  const isOwn = context.operation === 'upload_dataset_to_huggingface' && hfJobDatasetId(context) === datasetId
  const jobId = str(firstPresent(context, 'job_id', 'jobId'), '')
  if (!isOwn || !jobId) return null
  const job = await api.getHuggingFaceUploadJob(jobId).then(asRecord, () => null)
  return job && hfJobId(job) && hfJobDatasetId(job) === datasetId ? job : null
}
