/*
 * Keeps the training screen in step with local and cloud jobs. Polled lists yield the jobs at
 * work; one of them is observed, and without one the selected former job becomes the target.
 * Details and logs of the target are read separately and stored under its key, then weighed
 * against the list to decide which record to show. A change in the set of jobs at work triggers
 * followWork, which selects the observed job and announces those that ended. Stop and delete pass
 * through a confirmation that is checked against the current state on each render.
 */
import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useCloudAccount } from '../../app/contexts/CloudAccountContext'
import { api, describeApiError } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import { analyticsErrorParams, trackAnalyticsEvent } from '../../shared/desktop/analytics'
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useSilentObservation } from '../../shared/hooks/useSilentObservation'
import { useT } from '../../shared/i18n'
import { pushToast, useActionToastFeedback } from '../../shared/kit/toast'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'
import { useLastingAction } from '../../shared/useLastingAction'
import { modelPolicyType, modelsNewestFirst } from './modelRecord'
import {
  isObservedTrainingJob,
  jobId,
  jobStatus,
  resultCanBeFetched,
  type TrainingJobTarget,
  type TrainingMode,
  trainingJobTargetKey,
  trainingJobUiStatus,
} from './trainingJob'
import { showTrainingFailure } from './trainingJobError'
import type { TrainingEvidence } from './trainingLogModalViewModel'
import { OBSERVATION_INTERVAL_MS } from './useObservedWork'
import type { TrainingJobLists } from './useTrainingJobLists'

/**
 * Pace of the list reads while nothing is at work and neither list has an error; otherwise they
 * run every 2500 ms.
 */
const CALM_INTERVAL_MS = 10_000

/**
 * Both places offer the same keys, and confirm looks up its call by the confirmation's action, so
 * "stop" and "delete" must keep these names.
 */
const OPERATIONS = {
  local: {
    read: api.getLocalTrainJob,
    readLogs: api.getLocalTrainJobLogs,
    stop: api.stopLocalTrainJob,
    delete: api.deleteLocalTrainJob,
  },
  cloud: {
    read: api.getCloudTrainJob,
    readLogs: api.getCloudTrainJobLogs,
    stop: api.stopCloudTrainJob,
    delete: api.deleteCloudTrainJob,
  },
}

/**
 * A job that is already stopping counts as stopped here, which lets confirm accept a stop that the
 * backend has taken up but not finished.
 */
const isAtWorkUnstopped = (job: JsonObject, mode: TrainingMode) =>
  isObservedTrainingJob(job, mode) && jobStatus(job) !== 'stopping'

/** What the form held when it started a job; stands in for what the job's record leaves out. */
interface TrainingStartContext {
  datasetId: string
  policyType: string
  hardwareId: string
}

/** Follows the training that is at work, and lets the operator look at former ones. */
export function useModelTrainingJobWorkspace(lists: TrainingJobLists) {
  const t = useT()
  // A stop waits for nothing else, and nothing else for a deletion.
  const stopping = useLastingAction(useAsyncAction())
  const upkeep = useLastingAction(useAsyncAction())
  useActionToastFeedback(stopping.errorNotice, stopping.message, { key: 'model-training-stop-feedback' })
  useActionToastFeedback(upkeep.errorNotice, upkeep.message, { key: 'model-training-job-feedback' })
  const [selected, setSelected] = useState<TrainingJobTarget | null>(null)
  // The key names the job that the evidence was read for; evidence of another job is not shown.
  const [evidence, setEvidence] = useState<(TrainingEvidence & { key: string }) | null>(null)
  const [logsOpen, setLogsOpen] = useState(false)
  const [confirmation, setConfirmation] = useState<{ action: 'stop' | 'delete'; target: TrainingJobTarget } | null>(
    null,
  )
  // The question asked decides which action runs it, so a deletion under way does not make a stop
  // wait.
  const confirming = confirmation?.action === 'stop' ? stopping : upkeep
  // Filled by registerStartedJob and emptied by announceEnd. An entry marks a job as started from
  // this form, which decides about failure notices and analytics.
  const startedHere = useRef(new Map<string, TrainingStartContext>())
  // The jobs at work when followWork last ran; whichever of them is missing from the present ones
  // has ended.
  const lastAtWork = useRef<TrainingJobTarget[]>([])
  const { account } = useCloudAccount()
  const [shownAccount, setShownAccount] = useState(account)
  // The lists are read again for whoever is signed in now. What was chosen from them goes with its account.
  if (account !== shownAccount) {
    // Set during render, so React renders again with the new account before anything stale is
    // shown. The comparison is then equal, which ends the loop.
    setShownAccount(account)
    // Local jobs do not depend on the account, so a local choice stays.
    if (selected?.mode === 'cloud') {
      setSelected(null)
      setLogsOpen(false)
    }
    if (confirmation?.target.mode === 'cloud') setConfirmation(null)
  }
  // Number of the newest evidence read; an older one that answers later finds a different number
  // and is dropped.
  const reading = useRef(0)

  const { reloadSilently } = lists
  const jobsOf = (mode: TrainingMode) => lists[mode].jobs
  // An empty id matches nothing, otherwise it would find the first job that has no id.
  const findJob = ({ mode, id }: TrainingJobTarget) => jobsOf(mode).find((job) => id && jobId(job) === id) ?? null

  const atWork = (['local', 'cloud'] as const).flatMap((mode) =>
    jobsOf(mode)
      .filter((job) => isObservedTrainingJob(job, mode))
      .map((job) => ({ mode, id: jobId(job), job })),
  )
  // Of several, started in other windows, the operator chooses the one to follow and to stop.
  const observed =
    atWork.find((target) => trainingJobTargetKey(target) === trainingJobTargetKey(selected)) ?? atWork[0] ?? null
  // Local jobs come first in atWork, so with one local and one cloud job running and neither
  // selected, the local one is followed.
  const observedJob = observed?.job ?? null
  const observedKey = trainingJobTargetKey(observed)
  // A job at work outranks a selected former one; the selection counts again when nothing is at
  // work.
  const target: TrainingJobTarget | null = observed ?? selected
  const targetKey = trainingJobTargetKey(target)
  const newestCloudId = jobId(modelsNewestFirst(jobsOf('cloud'))[0])
  // Any local job qualifies, a cloud job only if it is the newest in the list.
  const isNewest = target !== null && (target.mode === 'local' || target.id === newestCloudId)

  const listed = observedJob ?? (target && findJob(target))
  const shownEvidence = evidence?.key === targetKey ? evidence : null
  const detail = shownEvidence?.detail
  // Once the list knows of the end, a detail that was read before it counts no more.
  const isOutdated = target && detail && listed && !observed && isObservedTrainingJob(detail, target.mode)
  const job = detail && !isOutdated ? detail : listed

  // A result that was paid for is no less worth for a newer training.
  const canBeFetched = target !== null && job !== null && resultCanBeFetched(job, target.mode)

  async function readEvidence() {
    // Counted before the early return, so that a call without a readable target also discards a
    // read still under way.
    const turn = ++reading.current
    // The cloud keeps details and logs of the latest job only; the list tells the rest.
    if (!target?.id || !(observed || isNewest)) return
    const { read, readLogs } = OPERATIONS[target.mode]
    // Settled separately, so that failing logs do not cost the details, nor the other way round;
    // each keeps its own error text.
    const [seen, logs] = await Promise.allSettled([read(target.id), readLogs(target.id)])
    if (turn !== reading.current) return
    const recordOf = (result: PromiseSettledResult<unknown>) =>
      result.status === 'fulfilled' ? asRecord(result.value) : null
    const errorOf = (result: PromiseSettledResult<unknown>) =>
      result.status === 'rejected' ? describeApiError(result.reason) : ''
    setEvidence({
      key: trainingJobTargetKey(target),
      detail: recordOf(seen),
      detailError: errorOf(seen),
      logs: recordOf(logs),
      logsError: errorOf(logs),
    })
  }

  // Holds the function of the latest render, so observeEvidence can stay the same function for the
  // timer and still read the current target. This effect has to stand before the one that reads on
  // a change of target, because effects run in order.
  const latestRead = useRef(readEvidence)
  useEffect(() => {
    latestRead.current = readEvidence
  })
  const observeEvidence = useCallback(() => latestRead.current(), [])
  // Evidence is polled only for a job at work that has an id; a former job is read when it becomes
  // the target or its listed state changes.
  useSilentObservation(observed !== null && observed.id !== '', OBSERVATION_INTERVAL_MS, observeEvidence)
  // Neither list waits for the other.
  const isIncomplete = Boolean(lists.local.error || lists.cloud.error)
  const observeLists = useCallback(() => {
    void reloadSilently('local')
    void reloadSilently('cloud')
  }, [reloadSilently])
  // Also while nothing is at work here: a training may begin in another window.
  const isCalm = observed === null && !isIncomplete
  useSilentObservation(true, isCalm ? CALM_INTERVAL_MS : OBSERVATION_INTERVAL_MS, observeLists)

  const followWork = useEffectEvent(() => {
    // Selecting the observed job keeps it as the target after it ends, when observed becomes null.
    if (observed?.id) setSelected({ mode: observed.mode, id: observed.id })
    const isAtWork = (ended: TrainingJobTarget) =>
      atWork.some((target) => trainingJobTargetKey(target) === trainingJobTargetKey(ended))
    // Ends are announced before the remembered jobs are replaced, since the comparison needs the
    // former ones.
    for (const ended of lastAtWork.current) if (!isAtWork(ended)) announceEnd(ended)
    lastAtWork.current = atWork
  })
  // A string, because each list read may bring new arrays; the effect then runs only when the jobs
  // themselves or their order change.
  const atWorkKey = atWork.map(trainingJobTargetKey).join(' ')
  // biome-ignore lint/correctness/useExhaustiveDependencies: a job that begins or ends is the event.
  useEffect(() => followWork(), [atWorkKey])
  const listedState = listed && target && trainingJobUiStatus(listed, target.mode)
  // biome-ignore lint/correctness/useExhaustiveDependencies: read for another job, and whenever the list tells news of it.
  useEffect(() => void observeEvidence(), [observeEvidence, targetKey, observedKey, listedState])

  function announceEnd(ended: TrainingJobTarget) {
    const record = findJob(ended)
    // A job that has left the list, by deletion or a change of account, ends without a word.
    if (!record) return
    const { mode, id } = ended
    const status = trainingJobUiStatus(record, mode)
    // Taken out on reading, so the end of a job started here is reported once.
    const context = startedHere.current.get(trainingJobTargetKey(ended))
    startedHere.current.delete(trainingJobTargetKey(ended))
    if (status === 'succeeded')
      pushToast(t('model.alert.trainingCompleted'), 'success', { key: `training-completed-${id}` })
    // Success is told for a job from any window; failure notices and analytics need one that was
    // started here.
    if (!context) return
    const isShown = trainingJobTargetKey(selected) === trainingJobTargetKey(ended)
    // The selected job gets no failure notice of its own.
    if (['failed', 'download_failed', 'expired'].includes(status) && !isShown) showTrainingFailure(record)
    const subject = {
      training_job_id: id,
      training_mode: mode,
      dataset_id: str(firstPresent(record, 'dataset_id', 'datasetId'), context.datasetId),
      policy_type: modelPolicyType(record, context.policyType),
      hardware_id: str(firstPresent(record, 'hardware_id', 'hardwareId'), context.hardwareId),
    }
    if (status === 'succeeded') trackAnalyticsEvent('training_success', { ...subject, success: true })
    // Only "failed" is counted as a failed training; an expired job or a failed download sends no
    // event.
    if (status === 'failed') {
      trackAnalyticsEvent('training_fail', { ...subject, success: false, ...analyticsErrorParams(record) })
    }
  }

  /** Takes over a job that the form has just started. */
  function registerStartedJob(started: JsonObject, mode: TrainingMode, context: TrainingStartContext) {
    const id = jobId(started)
    if (!id) return
    setSelected({ mode, id })
    // The answer to a start may already carry a failure. It is then told at once and not
    // registered, so announceEnd does not report it a second time.
    if (!['failed', 'download_failed', 'expired'].includes(trainingJobUiStatus(started, mode))) {
      startedHere.current.set(trainingJobTargetKey({ mode, id }), context)
      return
    }
    showTrainingFailure(started)
    trackAnalyticsEvent('training_fail', {
      training_job_id: id,
      training_mode: mode,
      dataset_id: context.datasetId,
      policy_type: context.policyType,
      hardware_id: context.hardwareId,
      success: false,
      ...analyticsErrorParams(started),
    })
  }

  function select(next: TrainingJobTarget) {
    setLogsOpen(false)
    // Selecting the same job again changes no key and would trigger no effect, so the evidence is
    // read directly.
    if (trainingJobTargetKey(next) === trainingJobTargetKey(selected)) void readEvidence()
    else setSelected({ mode: next.mode, id: next.id })
  }

  /** How the list tells of a job now; null without it, undefined when nobody can tell. */
  async function lookFor({ mode, id }: TrainingJobTarget) {
    const seen = await reloadSilently(mode)
    // A list that came with a warning proves nothing about a missing job, so it counts as unknown.
    if (!seen.ok || seen.data.warning) return undefined
    return seen.data.value.find((candidate) => jobId(candidate) === id) ?? null
  }

  async function refresh() {
    if (!target || !job || upkeep.busy) return
    const downloadsAgain = canBeFetched
    const isFetched = async () => {
      const seen = await lookFor(target)
      // A job that is missing or unknown is no proof that its result was fetched.
      return Boolean(seen && !resultCanBeFetched(seen, target.mode))
    }
    const done = await upkeep.run(async () => {
      if (downloadsAgain) await writeOrSee(() => api.pullCloudTrainJob(target.id), isFetched)
      // The list is reread after the download was asked for, and the evidence last.
      await reloadSilently(target.mode)
      await readEvidence()
    })
    if (done && downloadsAgain) pushToast(t('model.training.redownloadStarted'))
  }

  async function confirm() {
    if (!confirmation || confirming.busy) return
    const { mode, id } = confirmation.target
    const isStop = confirmation.action === 'stop'
    const isDone = async () => {
      const seen = await lookFor(confirmation.target)
      // A deletion is done only when the job is gone, a stop also when the job is stopping or has
      // ended. Unknown, as undefined, satisfies neither.
      return seen === null || Boolean(isStop && seen && !isAtWorkUnstopped(seen, mode))
    }
    const done = await confirming.run(
      () => writeOrSee(() => OPERATIONS[mode][confirmation.action](id), isDone),
      t(isStop ? 'model.confirm.stopSent' : 'model.confirm.deleted'),
    )
    // After a failure the question stays open, so it can be confirmed again.
    if (!done) return
    if (!isStop) setLogsOpen(false)
    // Compared by identity, so a question asked in the meantime is not closed along with this one.
    setConfirmation((asked) => (asked === confirmation ? null : asked))
    void reloadSilently(mode)
  }

  const isObserved = observed !== null && job !== null && isObservedTrainingJob(job, observed.mode)
  /** A download that was stopped would only be taken up again by the backend. */
  const canStop = isObserved && observed.id !== '' && trainingJobUiStatus(job, observed.mode) !== 'downloading'
  // A stop question is withdrawn once its job has ended or another job is the one observed.
  // Questions about deletion are left alone.
  const isOverdue =
    confirmation?.action === 'stop' && !(canStop && trainingJobTargetKey(confirmation.target) === observedKey)
  if (isOverdue) setConfirmation(null)
  // A job missing from the list is judged as an empty record.
  const hasUnfetchedResult = (target: TrainingJobTarget) => resultCanBeFetched(findJob(target) ?? {}, target.mode)

  return {
    stopping: stopping.busy,
    refreshing: upkeep.busy,
    observed,
    observedJob,
    selected,
    target,
    job,
    evidence: shownEvidence,
    canRefresh: isNewest || canBeFetched,
    canStop,
    logsOpen,
    setLogsOpen,
    confirmation: confirmation && {
      ...confirmation,
      losesResult: confirmation.action === 'delete' && hasUnfetchedResult(confirmation.target),
      busy: confirming.busy,
    },
    askToStop: () => observed && setConfirmation({ action: 'stop', target: observed }),
    // Only place and id are kept; the record is looked up in the list when the loss of a result is
    // judged.
    askToDelete: ({ mode, id }: TrainingJobTarget) => setConfirmation({ action: 'delete', target: { mode, id } }),
    closeConfirmation: () => setConfirmation(null),
    confirm,
    select,
    refresh,
    registerStartedJob,
  }
}

export type ModelTrainingJobWorkspace = ReturnType<typeof useModelTrainingJobWorkspace>
