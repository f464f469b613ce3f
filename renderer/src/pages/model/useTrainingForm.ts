/*
 * Derives the training form from one draft, the loaded parts and the job at work. The draft holds
 * raw choices; dataset, hardware, place, policy and steps are worked out from it on each render,
 * in that order, because each depends on the ones before. A training at work writes its own values
 * into the draft and locks the form. From the results come the price, the reasons for waiting and
 * the obstacle that keeps a training from starting. Changes go back through edit.
 */
import { useState } from 'react'
import { useCloudAccount } from '../../app/contexts/CloudAccountContext'
import { api } from '../../shared/api'
import { computeHardwareTargetId, isLocalComputeHardware } from '../../shared/computeHardware'
import { datasetCanRepair, datasetRecordId, datasetRobotType } from '../../shared/dataset'
import { routeQueryValue } from '../../shared/desktop/routeQuery'
import { useAdvancedSettingsVisible } from '../../shared/desktop/useAdvancedSettingsVisible'
import { usePart } from '../../shared/hooks/usePart'
import { useTyped } from '../../shared/hooks/useTyped'
import { useT } from '../../shared/i18n'
import { positiveIntegerDraft } from '../../shared/kit/numberDraft'
import { asRecord, firstPresent, str } from '../../shared/records/record'
import { useToldAction } from '../../shared/useToldAction'
import { modelPolicyType } from './modelRecord'
import {
  trainingHardwareGpuType,
  trainingHardwareIdForJobGpu,
  trainingHardwareOptions,
  trainingJobHardwareOption,
} from './trainingHardware'
import { jobTotalSteps, type TrainingMode, trainingJobSelectedGpuType } from './trainingJob'
import {
  cloudTrainingModelPolicy,
  composeTrainingPolicy,
  filterCloudModelsForRobotType,
  localTrainingPolicyOptions,
} from './trainingPolicy'
import { trainingBillingPrecheckBudgetStatus } from './trainingQuote'
import { trainingStartObstacle } from './trainingStartObstacle'
import type { ModelTrainingJobWorkspace } from './useModelTrainingJobWorkspace'
import type { TrainingJobLists } from './useTrainingJobLists'
import type { TrainingParts } from './useTrainingParts'
import { useTrainingQuote } from './useTrainingQuote'

/** What the operator has chosen and typed, or a training at work was started with. */
const FIRST_DRAFT = {
  datasetId: '',
  policy: 'act',
  hardwareId: '',
  steps: '10000',
  /** The place and the policy for which the steps were typed: others have their own usual number. */
  stepsFor: '',
  batchSize: '',
}

interface TrainingFormOptions {
  parts: TrainingParts
  jobs: ModelTrainingJobWorkspace
  lists: TrainingJobLists
}

/** What the next training will be; while one is at work, what that one is. */
export function useTrainingForm({ parts, jobs, lists }: TrainingFormOptions) {
  const t = useT()
  const { authenticated, sessionStatus, accountRevision } = useCloudAccount()
  const advanced = useAdvancedSettingsVisible()
  const [draft, setDraft] = useTyped('training', () => FIRST_DRAFT)
  // Builds on the current draft, so several edits in one pass do not undo each other.
  const edit = (changes: Partial<typeof FIRST_DRAFT>) => setDraft((current) => ({ ...current, ...changes }))
  const { observed, observedJob } = jobs
  const { computeHardware } = parts

  const datasets = parts.datasets.value
  // A choice that was shown stays, whatever new datasets come before it.
  if (!observed && !draft.datasetId && datasets.length > 0) {
    // The dataset named in the route wins, then the first one that has an id. If none has an id
    // nothing is edited, so this render-time update cannot repeat forever.
    const wanted = datasets.find((dataset) => datasetRecordId(dataset) === routeQueryValue('dataset_id'))
    const first = datasetRecordId(wanted ?? datasets.find((dataset) => datasetRecordId(dataset)))
    if (first) edit({ datasetId: first })
  }
  const dataset =
    datasets.find((candidate) => draft.datasetId && datasetRecordId(candidate) === draft.datasetId) ?? null
  const datasetArm = datasetRobotType(dataset)
  // The robot type from the setup is used only when the dataset names none.
  const cloudModels = filterCloudModelsForRobotType(
    parts.cloudModels.value,
    datasetArm || parts.setup.value.robot_type,
    advanced,
  )

  const sessionReady = sessionStatus === 'ready'
  const cloudEnabled = sessionReady && authenticated
  // Composed for the cloud even if this computer is chosen, because the GPU offers are read before
  // anyone picks one.
  const gpuPolicy = observed ? draft.policy : composeTrainingPolicy(draft.policy, 'cloud', cloudModels, advanced).policy
  const gpus = usePart(
    'gpus',
    async () => (cloudEnabled ? api.getCloudTrainingGpuOptions('lerobot', gpuPolicy) : []),
    (answer) => (Array.isArray(answer) ? answer.map(asRecord) : []),
    [cloudEnabled, accountRevision, gpuPolicy],
  )
  const catalogLacksAct =
    parts.cloudModels.missing || !cloudModels.some((model) => cloudTrainingModelPolicy(model) === 'act')
  // Where the policy cannot be changed, this computer is the way back from the cloud.
  const isPolicyOpen = !observed && cloudEnabled && !catalogLacksAct
  // No cloud GPU is offered while a read for the current policy or account is under way.
  const flavors = gpus.loading ? [] : gpus.value
  const offered = trainingHardwareOptions(computeHardware.value, flavors, isPolicyOpen ? gpuPolicy : '')
  const jobGpu = observed?.mode === 'cloud' ? trainingJobSelectedGpuType(observedJob) : ''
  // The GPU of a running cloud job may no longer be on offer. It gets a row of its own, or the
  // job's hardware could not be found among the options.
  const jobHardware = jobGpu && !trainingHardwareIdForJobGpu(offered, jobGpu) ? [trainingJobHardwareOption(jobGpu)] : []
  const hardwareOptions = [...offered, ...jobHardware]
  const hardware =
    hardwareOptions.find((row) => draft.hardwareId && computeHardwareTargetId(row) === draft.hardwareId) ?? null
  // This says "cloud" also when no hardware is chosen; needsCloud below tells a real need from
  // that default.
  const mode: TrainingMode = isLocalComputeHardware(hardware) ? 'local' : 'cloud'

  const jobValues = observedJob && {
    datasetId: str(firstPresent(observedJob, 'dataset_id', 'datasetId'), ''),
    policy: modelPolicyType(observedJob, '').toLowerCase(),
    steps: String(jobTotalSteps(observedJob) ?? ''),
    hardwareId:
      observed?.mode === 'local'
        ? computeHardwareTargetId(offered.find(isLocalComputeHardware)) || 'local'
        : trainingHardwareIdForJobGpu(hardwareOptions, jobGpu),
  }
  // Compared as text because the object is new on each render. Without a job it is "null", the
  // starting value of takenKey, so nothing is taken at first.
  const jobValuesKey = JSON.stringify(jobValues)
  const [takenKey, setTakenKey] = useState('null')
  if (jobValuesKey !== takenKey) {
    setTakenKey(jobValuesKey)
    // Values the job does not tell are dropped, so they do not blank what the draft holds.
    const told = Object.entries(jobValues ?? {}).filter(([, value]) => value)
    // When the job ends the draft keeps these values. The cleared stepsFor lets a cloud policy
    // show its usual number of steps again.
    if (jobValues) edit({ ...Object.fromEntries(told), stepsFor: '' })
  }

  // While the hardware is still loading or missing, this computer is assumed to be on offer.
  const offersLocal =
    computeHardware.loading || computeHardware.missing || computeHardware.value.some(isLocalComputeHardware)
  // Null stands for a place not yet decided, since mode would already say "cloud" here.
  const composed = composeTrainingPolicy(
    draft.policy,
    hardware === null && offersLocal ? null : mode,
    cloudModels,
    advanced,
  )
  const policy = observed ? draft.policy : composed.policy
  const cloudModel =
    mode === 'cloud' ? cloudModels.find((model) => cloudTrainingModelPolicy(model) === policy) : undefined
  const trainsHere = offersLocal && localTrainingPolicyOptions.includes(policy)

  const stepsFor = `${mode} ${policy}`
  // Say 5000 was typed for "cloud act". Another cloud policy with a usual number shows that number
  // instead, and going back to act shows 5000 again, because changing the policy leaves steps and
  // stepsFor alone. On this computer the draft's number counts for each policy.
  const isOwnNumber = observed || mode === 'local' || draft.stepsFor === stepsFor || !composed.defaultTrainSteps
  const stepsDraft = isOwnNumber ? draft.steps : String(composed.defaultTrainSteps)
  const trainSteps = positiveIntegerDraft(stepsDraft)
  const batchSize = positiveIntegerDraft(draft.batchSize)
  // Blank is allowed; other text must parse as a positive integer.
  const batchSizeValid = draft.batchSize.trim() === '' || batchSize !== null
  // No GPU type is passed while a job is at work, and moneyKey changes with the account and when a
  // training begins or ends.
  const price = useTrainingQuote({
    enabled: cloudEnabled,
    gpuType: observed ? '' : trainingHardwareGpuType(hardware),
    trainSteps,
    policy,
    moneyKey: `${accountRevision} ${observed?.mode} ${observed?.id}`,
  })
  const lacksCredits = mode === 'cloud' && trainingBillingPrecheckBudgetStatus(price.quote) === 'insufficient'

  // Nobody has chosen the cloud as long as this computer can still be chosen.
  const needsCloud = mode === 'cloud' && (hardware !== null || !trainsHere)
  // The setup matters only if the dataset does not name its robot type.
  const catalogLoading = needsCloud && (parts.cloudModels.loading || (!datasetArm && parts.setup.loading))
  const catalogUnavailable = needsCloud && !catalogLoading && catalogLacksAct
  const jobsError = needsCloud ? lists.cloud.error && t('common.apiUnavailable') : lists.local.error
  // Hardware that is already chosen does not wait for the remaining options.
  const hardwareLoading = hardware === null && (computeHardware.loading || gpus.loading)
  const needs = [
    ['model.dataset', parts.datasets.loading],
    ['model.hardware', hardwareLoading],
    ['model.policy', catalogLoading],
  ] as const
  // The order above decides: with datasets and policies both loading, the dataset is named.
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
      trainsHere,
      sessionReady,
      authenticated,
      lacksCredits,
    },
    t,
  )

  const remembering = useToldAction('training-hardware')
  /** Counts at once, and for the next training also when it cannot be remembered for later ones. */
  function changeHardware(hardwareId: string) {
    // Looked up in the offered rows, because the id alone does not tell whether it is this
    // computer.
    const next = hardwareOptions.find((row) => computeHardwareTargetId(row) === hardwareId)
    if (isLocalComputeHardware(next) && !localTrainingPolicyOptions.includes(policy)) {
      // It trains another policy, which has its own usual number of steps.
      const local = composeTrainingPolicy(FIRST_DRAFT.policy, null, cloudModels, advanced)
      // Falls back to the first draft's 10000 steps if the policy brings no usual number.
      const steps = String(local.defaultTrainSteps ?? FIRST_DRAFT.steps)
      edit({ hardwareId, policy: local.policy, steps, stepsFor: '' })
    } else {
      // The number on display is written into the draft. A cloud policy's usual number may be
      // shown without being stored, and moving to this computer would otherwise bring back the
      // older draft value.
      edit({ hardwareId, steps: stepsDraft })
    }
    void remembering.run(() => api.updatePreferences({ training_hardware_id: hardwareId }))
  }

  // The cloud catalog joins only when the cloud is needed, so its trouble does not disturb a local
  // training. The order also decides whose warning is shown.
  const choices = [parts.datasets, computeHardware, ...(needsCloud ? [parts.cloudModels] : []), gpus]
  return {
    parts,
    advanced,
    mode,
    locked: lists.local.loading || observed !== null,
    dataset,
    datasetId: draft.datasetId,
    changeDataset: (datasetId: string) => edit({ datasetId }),
    policy,
    policyOptions: observed ? [policy] : composed.options,
    changePolicy: (next: string) => edit({ policy: next }),
    cloudModels,
    cloudModel,
    stepsDraft,
    // The place and policy are stored with the number, which makes it count as typed for that
    // pair.
    changeSteps: (steps: string) => edit({ steps, stepsFor }),
    trainSteps,
    batchDraft: draft.batchSize,
    changeBatchSize: (next: string) => edit({ batchSize: next }),
    batchSize,
    batchSizeValid,
    hardwareOptions,
    trainsHere,
    hardware,
    hardwareId: draft.hardwareId,
    changeHardware,
    savingHardware: remembering.busy,
    price,
    lacksCredits,
    signInRequired: needsCloud && sessionReady && !authenticated,
    policiesUnavailable: catalogUnavailable,
    /** Why there may be less to choose from than there is; else empty. */
    unread: choices.map(({ warning }) => warning).find(Boolean) ?? '',
    // Rereads the same parts whose warnings are gathered above.
    readAgain: () => Promise.all(choices.map((part) => part.reload())),
    loading,
    hardwareLoading,
    catalogLoading,
    /** What of the backend or the cloud stands in the way. */
    unavailable: jobsError || (catalogUnavailable ? t('common.apiUnavailable') : ''),
    obstacle,
    isDamaged: datasetCanRepair(dataset),
  }
}

export type TrainingForm = ReturnType<typeof useTrainingForm>
