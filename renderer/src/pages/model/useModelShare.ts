/*
 * Shares one model to Hugging Face and keeps track of the upload. A submit or a cancellation goes
 * through work.request, and its answer lands in take, which stores it as the latest job and
 * rereads the model list. The same take receives what the observation of the watched job sees, so
 * both ways end in one state. The list then reports failures of uploads noted in startedHere. That
 * set belongs to the module rather than the component, so it outlives an unmount.
 */
import { useEffect, useState } from 'react'
import { ApiError, api, describeTaskError, describeTaskErrorNotice } from '../../shared/api'
import { readJob } from '../../shared/api/readJob'
import { writeOrFind } from '../../shared/api/writeOrFind'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { pushErrorToast, pushToast } from '../../shared/kit/toast'
import { asRecord, type JsonObject } from '../../shared/records/record'
import { useHuggingFaceSession } from '../../shared/useHuggingFaceSession'
import { modelDisplayName, modelRecordId } from './modelRecord'
import {
  huggingFaceRepoName,
  shareEnvironmentReady,
  shareJobCancellationRequested,
  shareJobId,
  shareJobIsActive,
  shareJobSucceeded,
} from './shareJob'
import { jobStatus } from './trainingJob'
import { useObservedWork } from './useObservedWork'

interface ModelShareOptions {
  action: AsyncAction
  models: readonly JsonObject[]
  refreshModelsSilently: () => Promise<unknown>
}

/** Uploads begun in this window: only their failures are news, also for who has been on other screens meanwhile. */
const startedHere = new Set<string>()

/**
 * Error names that mean the repository already exists; submit turns these into a question instead
 * of a failure.
 */
const REPOSITORY_EXISTS = ['model.share.repo_exists', 'huggingface.repo.exists']

const shareOf = (model: JsonObject) => asRecord(model.share)

/**
 * Reads the model anew rather than from the list; undefined means that no upload of it is active.
 */
async function runningShare(modelId: string) {
  const job = shareOf(asRecord(await api.getModel(modelId)))
  return shareJobIsActive(job) ? job : undefined
}

/** Brings a model to the hub, and follows its upload also while no dialog is open. */
export function useModelShare({ action, models, refreshModelsSilently }: ModelShareOptions) {
  const t = useT()
  const [model, setModel] = useState<JsonObject | null>(null)
  const [repoName, setRepoName] = useState('')
  const [isPrivate, setPrivate] = useState(true)
  const [updateExisting, setUpdateExisting] = useState(false)
  const account = useHuggingFaceSession()
  const [connecting, setConnecting] = useState(false)
  /** The upload that the backend last told of by itself; newer than what the list says. */
  const [latest, setLatest] = useState<{ modelId: string; job: JsonObject } | null>(null)

  const latestId = latest ? shareJobId(latest.job) : ''
  // The list may still call a job active that latest already knows has ended. Skipping that id
  // keeps an ended job from being watched again, while an active upload of another model is still
  // found.
  const running = models.find((listed) => shareJobIsActive(shareOf(listed)) && shareJobId(shareOf(listed)) !== latestId)
  const watched =
    latest && shareJobIsActive(latest.job)
      ? latest
      : running && { modelId: modelRecordId(running), job: shareOf(running) }

  const work = useObservedWork({
    watchedId: watched ? shareJobId(watched.job) : '',
    read: (id) => readJob(api.getModelShareJob, id),
    // The answer is laid over the known job, so fields it leaves out keep their former values.
    onSeen: (job) => watched && take(watched.modelId, { ...watched.job, ...job }),
  })

  function take(modelId: string, job: JsonObject) {
    setLatest({ modelId, job })
    void refreshModelsSilently()
  }

  // The list tells the end of each, also of those that ended beside the one that is watched.
  useEffect(() => {
    for (const job of models.map(shareOf)) {
      // The order of these tests matters. An active job stays in the set, and delete answers true
      // just once per id, so a failure is told one time although the effect runs on each new list.
      // A job that succeeded is also removed here, without a notice.
      if (shareJobIsActive(job) || !startedHere.delete(shareJobId(job)) || jobStatus(job) !== 'failed') continue
      const notice = describeTaskErrorNotice(job, describeTaskError(job, t('model.manage.shareError')))
      if (notice) pushErrorToast(notice, { key: `model:share:${shareJobId(job)}` })
    }
  }, [models, t])

  const modelId = modelRecordId(model)
  // The opened record stands in when the list no longer holds the model.
  const listedModel = models.find((listed) => modelRecordId(listed) === modelId) ?? model
  const listedJob = listedModel && shareJobId(shareOf(listedModel)) ? shareOf(listedModel) : null
  const job = latest?.modelId === modelId ? latest.job : listedJob

  function open(next: JsonObject) {
    // An answer still under way for the model shown before must not land in this one.
    work.invalidate()
    setModel(next)
    setRepoName(huggingFaceRepoName(modelDisplayName(next)))
    setPrivate(true)
    setUpdateExisting(false)
    // The library does not wait for the hub.
    void account.read()
  }

  async function submit() {
    const repo_name = repoName.trim()
    if (!modelId || action.busy || !shareEnvironmentReady(account.session) || (job && shareJobIsActive(job))) return
    // Only the bare name is accepted: "me/arm" is turned down with the name-only warning, blanks
    // with the required one.
    if (!repo_name || repo_name.includes('/')) {
      pushToast(t(repo_name ? 'model.manage.repoNameOnly' : 'model.manage.repoRequired'), 'warning')
      return
    }
    const request = { target: 'huggingface', repo_name, private: isPrivate, update_existing: updateExisting }
    let conflict: ApiError | null = null
    let overtaken = false
    await action.run(async () => {
      const outcome = await work.request(() =>
        writeOrFind(
          () => api.shareModel(modelId, request),
          () => runningShare(modelId),
        ).then(
          (answer) => {
            const started = asRecord(answer)
            // Noted inside the request itself, so the id is kept even if the dialog closes before
            // the answer arrives.
            startedHere.add(shareJobId(started))
            // Also for who has closed the dialog, which does not call the upload off.
            pushToast(t('model.manage.shareQueued'))
            return started
          },
          (error) => {
            if (!(error instanceof ApiError && REPOSITORY_EXISTS.includes(error.errorName))) throw error
            conflict = error
            // Null makes the request count as answered, so the conflict is not reported as a
            // failure while the dialog is still open.
            return null
          },
        ),
      )
      // A null outcome means overtaken; a conflict in an open dialog gives an outcome whose value
      // is null.
      overtaken = outcome === null
      // Nobody is there any more who could be asked about the repository.
      if (overtaken && conflict) throw conflict
      if (!outcome || conflict) return
      if (!outcome.ok) throw new Error(outcome.message)
      take(modelId, outcome.value!)
    })
    // After a conflict the flag goes on, so the next submit sends update_existing as true. Success
    // or another failure turns it off.
    if (overtaken) void refreshModelsSilently()
    else setUpdateExisting(conflict !== null)
  }

  async function cancelUpload() {
    if (!job || action.busy) return
    const id = shareJobId(job)
    await action.run(async () => {
      const outcome = await work.request(() =>
        writeOrFind(
          async () => asRecord(await api.cancelModelShareJob(id)),
          async () => {
            const seen = await readJob(api.getModelShareJob, id)
            // Undefined while the job runs on with no cancellation requested; an ended job or one
            // being cancelled is returned as the result.
            return shareJobIsActive(seen) && !shareJobCancellationRequested(seen) ? undefined : seen
          },
        ),
      )
      if (outcome && !outcome.ok) throw new Error(outcome.message)
      if (!outcome) return
      take(modelId, outcome.value)
      // It may have come too late.
      if (!shareJobSucceeded(outcome.value)) pushToast(t('model.manage.shareCancelled'))
    })
  }

  return {
    model,
    job,
    observationError: job && watched?.modelId === modelId ? work.error : '',
    repoName,
    /** Another repository is another question. */
    changeRepoName(name: string) {
      setRepoName(name)
      setUpdateExisting(false)
    },
    isPrivate,
    setPrivate,
    updateExisting,
    account,
    connecting,
    open,
    close() {
      // The upload goes on, and latest is left alone so that it remains watched.
      work.invalidate()
      action.setError('')
      action.setMessage('')
      setModel(null)
    },
    submit,
    cancelUpload,
    connect: () => setConnecting(true),
    cancelConnection: () => setConnecting(false),
    connected(next: unknown) {
      account.take(next)
      setConnecting(false)
      pushToast(t('settings.hf.connected'))
    },
  }
}

export type ModelShare = ReturnType<typeof useModelShare>
