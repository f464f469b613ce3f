import { useState } from 'react'
import { useCloudAccount } from '../../app/contexts/CloudAccountContext'
import { ApiError, api } from '../../shared/api'
import { delay } from '../../shared/api/delay'
import { writeOrFind } from '../../shared/api/writeOrFind'
import { computeHardwareTargetId, isLocalComputeHardware } from '../../shared/computeHardware'
import { datasetCanRepair, datasetRecordId, datasetRobotType } from '../../shared/dataset'
import { analyticsErrorParams, trackAnalyticsEvent } from '../../shared/desktop/analytics'
import { routeQueryValue } from '../../shared/desktop/routeQuery'
import { useAdvancedSettingsVisible } from '../../shared/desktop/useAdvancedSettingsVisible'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { usePart } from '../../shared/hooks/usePart'
import { useShown } from '../../shared/hooks/useShown'
import { useT } from '../../shared/i18n'
import { positiveIntegerDraft } from '../../shared/kit/numberDraft'
import { pushNoticeToast, pushToast } from '../../shared/kit/toast'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'
import { useToldAction } from '../../shared/useToldAction'
import { modelDatasetId, modelPolicyType } from './modelRecord'
import {
  trainingHardwareGpuType,
  trainingHardwareIdForJobGpu,
  trainingHardwareOptions,
  trainingJobHardwareOption,
  trainingStartPayload,
} from './trainingHardware'
import {
  isObservedTrainingJob,
  jobId,
  jobTotalSteps,
  type TrainingMode,
  trainingJobSelectedGpuType,
} from './trainingJob'
import {
  cloudTrainingModelPolicy,
  composeTrainingPolicy,
  filterCloudModelsForRobotType,
  trainingPolicyCatalogKey,
} from './trainingPolicy'
import { trainingBillingPrecheckBudgetStatus } from './trainingQuote'
import { useStartUnderWay, whileStarting } from './trainingStart'
import { trainingStartObstacle } from './trainingStartObstacle'
import type { ModelTrainingJobWorkspace } from './useModelTrainingJobWorkspace'
import { OBSERVATION_INTERVAL_MS } from './useObservedWork'
import type { TrainingJobLists } from './useTrainingJobLists'
import type { TrainingParts } from './useTrainingParts'
import { useTrainingQuote } from './useTrainingQuote'

interface TrainingFormOptions {
  parts: TrainingParts
  jobs: ModelTrainingJobWorkspace
  lists: TrainingJobLists
  action: AsyncAction
}

export function useTrainingForm({ parts, jobs, lists, action }: TrainingFormOptions) {
  const t = useT()
  const { authenticated, sessionStatus, accountRevision } = useCloudAccount()
  const advanced = useAdvancedSettingsVisible()
  const [datasetId, setDatasetId] = useState('')
  const [policyType, setPolicyType] = useState('act')
  const [stepsDraft, setStepsDraft] = useState('10000')
  const [batchDraft, setBatchDraft] = useState('')
  const [hardwareId, setHardwareId] = useState('')
  const remembering = useToldAction('training-hardware')
  const startUnderWay = useStartUnderWay()
  const busy = action.busy || startUnderWay
  const [confirming, setConfirming] = useState(false)
  const shown = useShown()

  const sessionReady = sessionStatus === 'ready'
  const cloudEnabled = sessionReady && authenticated
  const gpus = usePart(
    'gpus',
    async () => (cloudEnabled ? api.getCloudTrainingGpuOptions('lerobot', policyType) : []),
    (answer) => (Array.isArray(answer) ? answer.map(asRecord) : []),
    [cloudEnabled, accountRevision, policyType],
  )
  const { computeHardware } = parts
  const flavors = gpus.loading ? [] : gpus.value
  const offered = trainingHardwareOptions(computeHardware.value, flavors, policyType)

  // While a training is at work the form shows what it was started with.
  const { observed, observedJob } = jobs
  const jobGpu = observed?.mode === 'cloud' ? trainingJobSelectedGpuType(observedJob) : ''
  const jobHardware = jobGpu && !trainingHardwareIdForJobGpu(offered, jobGpu) ? [trainingJobHardwareOption(jobGpu)] : []
  const hardwareOptions = [...offered, ...jobHardware]
  const jobHardwareId =
    observed?.mode === 'local'
      ? computeHardwareTargetId(offered.find(isLocalComputeHardware)) || 'local'
      : jobGpu && trainingHardwareIdForJobGpu(hardwareOptions, jobGpu)
  const jobValues = observedJob && {
    datasetId: str(firstPresent(observedJob, 'dataset_id', 'datasetId'), ''),
    policyType: modelPolicyType(observedJob, '').toLowerCase(),
    steps: jobTotalSteps(observedJob),
    hardwareId: jobHardwareId,
  }
  const jobValuesKey = JSON.stringify(jobValues)
  const [takenKey, setTakenKey] = useState('null')
  if (jobValuesKey !== takenKey) {
    setTakenKey(jobValuesKey)
    setConfirming(false)
    if (jobValues?.datasetId) setDatasetId(jobValues.datasetId)
    if (jobValues?.policyType) setPolicyType(jobValues.policyType)
    if (jobValues?.steps) setStepsDraft(String(jobValues.steps))
    if (jobValues?.hardwareId) setHardwareId(jobValues.hardwareId)
  }

  const mayBeHere =
    computeHardware.loading || computeHardware.value.some((row) => computeHardwareTargetId(row) === hardwareId)
  const hardware = hardwareOptions.find((row) => hardwareId && computeHardwareTargetId(row) === hardwareId) ?? null
  if (!observed && hardwareId && !hardware && flavors.length > 0 && !mayBeHere) setHardwareId('')

  const datasets = parts.datasets.value
  if (!observed && !datasetId && datasets.length > 0) {
    const wanted = datasets.find((dataset) => datasetRecordId(dataset) === routeQueryValue('dataset_id'))
    const first = datasetRecordId(wanted ?? datasets.find((dataset) => datasetRecordId(dataset)))
    if (first) setDatasetId(first)
  }

  const dataset = datasets.find((candidate) => datasetId && datasetRecordId(candidate) === datasetId) ?? null
  const mode: TrainingMode = isLocalComputeHardware(hardware) ? 'local' : 'cloud'
  const datasetArm = datasetRobotType(dataset)
  const cloudModels = filterCloudModelsForRobotType(
    parts.cloudModels.value,
    datasetArm || parts.setup.value.robot_type,
    advanced,
  )
  const composed = composeTrainingPolicy(policyType, mode, cloudModels, advanced)
  const policy = observed ? policyType : composed.policy
  const cloudModel =
    mode === 'cloud' ? cloudModels.find((model) => cloudTrainingModelPolicy(model) === policy) : undefined

  // Another policy, or another catalog, brings its own usual number of steps.
  const catalogKey = observed || mode === 'local' ? mode : `${trainingPolicyCatalogKey(cloudModels)} ${composed.policy}`
  const [knownCatalogKey, setKnownCatalogKey] = useState('')
  const [stepsTypedEarly, setStepsTypedEarly] = useState(false)
  if (catalogKey !== knownCatalogKey) {
    setKnownCatalogKey(catalogKey)
    setStepsTypedEarly(false)
    if (!observed && mode === 'cloud') {
      setPolicyType(composed.policy)
      if (composed.defaultTrainSteps && !stepsTypedEarly) setStepsDraft(String(composed.defaultTrainSteps))
    }
  }

  const trainSteps = positiveIntegerDraft(stepsDraft)
  const batchSize = positiveIntegerDraft(batchDraft)
  const batchSizeValid = batchDraft.trim() === '' || batchSize !== null
  const price = useTrainingQuote({
    enabled: cloudEnabled,
    gpuType: observed ? '' : trainingHardwareGpuType(hardware),
    trainSteps,
    policy,
    moneyKey: `${accountRevision} ${observed?.mode} ${observed?.id}`,
  })
  const lacksCredits = mode === 'cloud' && trainingBillingPrecheckBudgetStatus(price.quote) === 'insufficient'
  const offersLocal = computeHardware.loading || computeHardware.missing || offered.some(isLocalComputeHardware)
  // Nobody has chosen the cloud as long as this computer can still be chosen.
  const needsCloud = mode === 'cloud' && (hardware !== null || !offersLocal)
  const catalogLoading = needsCloud && (parts.cloudModels.loading || (!datasetArm && parts.setup.loading))
  const catalogUnavailable =
    needsCloud &&
    !catalogLoading &&
    (parts.cloudModels.missing || !cloudModels.some((model) => cloudTrainingModelPolicy(model) === 'act'))
  const jobsError = needsCloud ? lists.cloud.error && t('common.apiUnavailable') : lists.local.error
  const locked = lists.local.loading || observed !== null
  const hardwareLoading = hardware === null && (computeHardware.loading || gpus.loading)
  const needs = [
    ['model.dataset', parts.datasets.loading],
    ['model.hardware', hardwareLoading],
    ['model.policy', catalogLoading],
  ] as const
  const loading = needs.find(([, isLoading]) => isLoading)?.[0] ?? null
  const obstacle = trainingStartObstacle(
    {
      mode,
      jobActive: observed !== null,
      jobsError,
      catalogUnavailable,
      loading,
      dataset,
      datasetsError: parts.datasets.warning,
      trainSteps,
      batchSizeValid,
      hardware,
      offersLocal,
      sessionReady,
      authenticated,
      lacksCredits,
    },
    t,
  )

  /** Counts at once, and for the next training also when it cannot be remembered for later ones. */
  function changeHardware(next: string) {
    setHardwareId(next)
    void remembering.run(() => api.updatePreferences({ training_hardware_id: next }))
  }

  async function send(body: JsonObject, place: TrainingMode, usedHardwareId: string) {
    const context = { datasetId, policyType: String(body.policy_type), hardwareId: usedHardwareId }
    const event = {
      training_mode: place,
      dataset_id: datasetId,
      policy_type: context.policyType,
      hardware_id: usedHardwareId,
    }
    const findStarted = async () => {
      const seen = await lists.reloadSilently(place)
      const isNew = (job: JsonObject) => !lists[place].jobs.some((known) => jobId(known) === jobId(job))
      const isThis = (job: JsonObject) =>
        isObservedTrainingJob(job, place) &&
        modelDatasetId(job) === datasetId &&
        (jobTotalSteps(job) ?? trainSteps) === trainSteps
      return seen.ok ? seen.data.value.find((job) => isNew(job) && isThis(job)) : undefined
    }
    let started: JsonObject = {}
    const answered = new AbortController()
    const request = async () => {
      const write = async () =>
        asRecord(await (place === 'cloud' ? api.startCloudTrainJob : api.startLocalTrainJob)(body))
      try {
        // The job may be at work, and wait to be stopped, long before the answer is here or without one.
        started = await Promise.race([writeOrFind(write, findStarted), untilFound(findStarted, answered.signal)])
      } finally {
        answered.abort()
      }
    }
    const result = await action.runResult(() => whileStarting(request))
    if (!result.ok) {
      const { error } = result
      if (!shown.current) pushNoticeToast(result.notice)
      if (error instanceof ApiError && (error.code === 1202 || error.errorName === 'account.credits.insufficient')) {
        pushToast(t('model.hardware.insufficientCredits'), 'warning')
        void price.renew()
      }
      trackAnalyticsEvent('training_fail', { ...event, success: false, ...analyticsErrorParams(error) })
      return
    }
    jobs.registerStartedJob(started, place, context)
    const id = jobId(started)
    trackAnalyticsEvent('training_start', {
      ...event,
      training_job_id: id || undefined,
      train_steps: trainSteps ?? undefined,
      success: true,
    })
    pushToast(t(place === 'cloud' ? 'model.alert.cloudStarted' : 'model.alert.localStarted'))
    await lists.reloadSilently(place)
  }

  function start({ confirmed = false } = {}) {
    if (busy) return
    if (obstacle || !hardware || !trainSteps) {
      pushToast(obstacle, 'warning')
      return
    }
    if (mode === 'cloud') {
      if (!confirmed) {
        // Prices and balances move: what is agreed to is always the price of this moment.
        void price.renew()
        setConfirming(true)
        return
      }
      if (!price.ready) {
        pushToast(t('model.hardware.budgetUnavailable'), 'warning')
        return
      }
    }
    setConfirming(false)
    const body = trainingStartPayload({ mode, datasetId, policy, trainSteps, hardwareId, hardware, batchSize })
    void send({ ...body, ...(mode === 'cloud' && advanced && { debug_advanced: true }) }, mode, hardwareId)
  }

  /** The one training that is started from its own dialog: on this computer, whatever the form has selected. */
  function startGr00t() {
    if (busy || !dataset || !trainSteps) return
    const body = { dataset_id: datasetId, policy_type: 'gr00t_n1_7', train_steps: trainSteps }
    void send({ ...body, hardware_id: 'local', gpu_type: '' }, 'local', 'local')
  }

  const choices = [parts.datasets, computeHardware, ...(needsCloud ? [parts.cloudModels] : []), gpus]
  return {
    parts,
    advanced,
    mode,
    locked,
    dataset,
    datasetId,
    setDatasetId,
    policy,
    policyOptions: observed ? [policy] : composed.options,
    changePolicy: setPolicyType,
    cloudModels,
    cloudModel,
    stepsDraft,
    /** The usual number, if it is only learned now, does not replace what is typed. */
    changeSteps(draft: string) {
      setStepsDraft(draft)
      setStepsTypedEarly(parts.cloudModels.loading)
    },
    trainSteps,
    batchDraft,
    setBatchDraft,
    batchSize,
    batchSizeValid,
    hardwareOptions,
    offersLocal,
    hardware,
    hardwareId,
    changeHardware,
    savingHardware: remembering.busy,
    busy,
    price,
    lacksCredits,
    signInRequired: needsCloud && sessionReady && !authenticated,
    policiesUnavailable: catalogUnavailable,
    /** Why there may be less to choose from than there is; else empty. */
    unread: choices.map(({ warning }) => warning).find(Boolean) ?? '',
    readAgain: () => Promise.all(choices.map((part) => part.reload())),
    loading,
    hardwareLoading,
    catalogLoading,
    /** What of the backend or the cloud stands in the way. */
    unavailable: jobsError || (catalogUnavailable ? t('common.apiUnavailable') : ''),
    obstacle,
    canStart: !obstacle && !busy && !lists[mode].loading,
    isDamaged: datasetCanRepair(dataset),
    confirming: confirming && dataset !== null && hardware !== null && trainSteps !== null,
    canConfirm: !obstacle && !busy && price.ready,
    cancelConfirmation: () => setConfirming(false),
    start,
    startGr00t,
  }
}

/** Looks again and again, until nobody waits for it any more. */
async function untilFound<Found>(look: () => Promise<Found | undefined>, ended: AbortSignal): Promise<Found> {
  for (;;) {
    await delay(OBSERVATION_INTERVAL_MS)
    ended.throwIfAborted()
    const found = await look()
    if (found) return found
  }
}

export type TrainingForm = ReturnType<typeof useTrainingForm>
