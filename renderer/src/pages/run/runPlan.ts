import type { JsonObject } from '../../shared/api'
import { computeHardwareTargetId, isLocalComputeHardware } from '../../shared/computeHardware'
import { isPhysicalK330RsFollower } from '../../shared/device/profiles'
import { isSoftwareDeviceSetup } from '../../shared/device/setup'
import type { Translator } from '../../shared/i18n'
import { positiveIntegerDraft } from '../../shared/kit/numberDraft'
import { asRecord } from '../../shared/records/record'
import { runInferenceMode } from '../../shared/run'
import {
  modelCompatibilityWarnings,
  modelRobotCompatibility,
  runSetupRobotType,
} from '../../shared/runModelCompatibility'
import { inferenceHardwareBudgetStatus, inferenceHardwareQuotable } from './inferenceHardware'
import {
  boundedIntegerDraft,
  boundedNumberDraft,
  modelPolicy,
  runBackendValue,
  runModelTargetId,
  runPolicyUsesLanguage,
  runTaskText,
  text,
} from './runRecords'

/** What the operator has set for the next run. Texts are as typed. */
export interface RunDraft {
  mode: 'cloud' | 'local'
  purpose: 'direct' | 'evaluateCollect'
  taskText: string
  actionsPerChunk: string
  chunkThreshold: string
  runCount: string
  /** In seconds. */
  episodeDuration: string
  robotClientMode: 'lerobot_native' | 'links_mit'
  gravityFeedforward: boolean
  gravityScale: string
  /** Keeps the workflow of a cloud run, with the policy on this computer. */
  localExecution: boolean
  transferOptimization: boolean
  actionSmoothing: boolean
  actionOutputHz: 'auto' | '60' | '30'
  /** Empty leaves it to the backend. */
  policyDevice: string
  retainedArtifact: boolean
  rpcWatchdog: boolean
}

/** These depend on the policy, and on the hidden switch for experts. */
export const EXPERT_DEFAULTS = {
  transferOptimization: true,
  actionSmoothing: false,
  actionOutputHz: 'auto',
  policyDevice: '',
} as const satisfies Partial<RunDraft>

export const FIRST_DRAFT: RunDraft = {
  mode: 'cloud',
  purpose: 'direct',
  taskText: '',
  actionsPerChunk: '120',
  chunkThreshold: '0.9',
  runCount: '5',
  episodeDuration: '60',
  robotClientMode: 'links_mit',
  gravityFeedforward: true,
  gravityScale: '1',
  localExecution: false,
  ...EXPERT_DEFAULTS,
  retainedArtifact: false,
  rpcWatchdog: false,
}

/** Until the operator chooses, a model runs where it was made. */
export const usualRunMode = (model: JsonObject | null): RunDraft['mode'] =>
  text(model, 'source_kind', 'sourceKind') === 'local_training' ? 'local' : 'cloud'

/** What every run needs to know, by its name on the screen. */
export type RunNeed = 'run.status.heading' | 'run.model' | 'nav.device' | 'run.hardware.label'

export interface RunSituation {
  draft: RunDraft
  model: JsonObject | null
  setup: JsonObject
  /** What the run would be computed on. */
  hardware: JsonObject | null
  authenticated: boolean
  /** In ledger credits; null when unknown. */
  balance: number | null
  /** What this run needs and is still being read. */
  loading: RunNeed | null
  /** What this run needs and could not be read. */
  unavailable: RunNeed | null
  /** There is hardware to choose from. */
  offersHardware: boolean
  /** The hidden switch for options that only a developer needs. */
  expert: boolean
}

const GPU_HEAVY_POLICIES = ['pi05', 'pi0', 'groot', 'gr00t_n1_7', 'gr00t_n1_5']

export const runsOnThisComputer = ({ mode, localExecution }: Pick<RunDraft, 'mode' | 'localExecution'>) =>
  mode === 'local' || localExecution

export const isEvaluateCollect = ({ mode, purpose }: RunDraft) => mode === 'local' && purpose === 'evaluateCollect'

export const validActionsPerChunk = (draft: RunDraft) => boundedIntegerDraft(draft.actionsPerChunk, 10, 120)

export const validChunkThreshold = (draft: RunDraft) => boundedNumberDraft(draft.chunkThreshold, 0, 1)

/** Whether the arm has a choice of robot clients, which a virtual one has not. */
export const hasRobotClientChoice = (draft: RunDraft, setup: JsonObject) =>
  draft.mode === 'cloud' && isPhysicalK330RsFollower(runSetupRobotType(setup))

/** The training job whose result the cloud still has; empty for every other model. */
function cloudRetainedArtifactJobId(model: JsonObject | null): string {
  const isFromCloud = text(model, 'source_kind', 'sourceKind') === 'cloud_training'
  return isFromCloud ? text(model, 'source_cloud_job_id', 'sourceCloudJobId') : ''
}

export const offersRetainedArtifact = ({ draft, model, expert }: RunSituation) =>
  expert && draft.mode === 'cloud' && !draft.localExecution && cloudRetainedArtifactJobId(model) !== ''

/** A policy would move such arms by wrong angles. A setup that says nothing of it is the backend's to judge. */
const isUncalibrated = ({ readiness }: JsonObject) => asRecord(readiness).calibration === false

/** Why there can be no run now; null when there can be. Empty when the fields themselves say it. */
export function runStartObstacle(situation: RunSituation, t: Translator): string | null {
  const { draft, model, setup, hardware, authenticated, balance, loading, unavailable } = situation
  const waiting = loading && `${t(loading)} · ${t('common.loading')}`
  if (!model) return waiting || t('run.noModel.title')
  if (modelRobotCompatibility(model, setup) === 'unsupported') return modelCompatibilityWarnings(model, setup, t)[0]!
  if (unavailable) return `${t(unavailable)} · ${t('common.unavailable')}`
  if (waiting) return waiting
  if (!modelPolicy(model)) return t('common.unavailable')
  if (!runSetupRobotType(setup) || isUncalibrated(setup)) return t('collection.readiness.setupMissing')
  if (!hardware) return t(situation.offersHardware ? 'run.hardware.choose' : 'run.hardware.unavailable')
  if (!runsOnThisComputer(draft)) {
    if (!inferenceHardwareQuotable(hardware)) return t('model.hardware.priceUnavailable')
    if (!authenticated) return t('run.validation.cloudLogin')
    if (inferenceHardwareBudgetStatus(hardware, balance) === 'insufficient') {
      return t('model.hardware.insufficientCredits')
    }
  }
  if (runPolicyUsesLanguage(model) && !draft.taskText.trim()) return t('run.task')
  if (draft.mode === 'cloud' && (validActionsPerChunk(draft) === null || validChunkThreshold(draft) === null)) {
    return t('run.validation.cloudParams')
  }
  const isPlanned = positiveIntegerDraft(draft.runCount) && positiveIntegerDraft(draft.episodeDuration)
  return isEvaluateCollect(draft) && !isPlanned ? '' : null
}

export const isHeavyForThisComputer = ({ draft, model }: RunSituation) =>
  runsOnThisComputer(draft) && GPU_HEAVY_POLICIES.includes(modelPolicy(model))

/** Whether the operator has to agree first; only a light policy on a virtual arm can do no harm. */
export const runNeedsConfirmation = (situation: RunSituation) =>
  situation.draft.mode === 'cloud' || !isSoftwareDeviceSetup(situation.setup) || isHeavyForThisComputer(situation)

/** What a start sends. */
export function runStartRequest(situation: RunSituation): JsonObject {
  const { draft, model, setup, hardware, expert } = situation
  const isLocal = runsOnThisComputer(draft)
  return {
    run_backend: isLocal ? 'local_inference' : 'cloud_inference',
    ...(isEvaluateCollect(draft) && {
      run_purpose: 'evaluate_collect',
      run_count: positiveIntegerDraft(draft.runCount),
      time_limit_seconds: positiveIntegerDraft(draft.episodeDuration),
    }),
    ...(hasRobotClientChoice(draft, setup) && {
      robot_client_mode: draft.robotClientMode,
      gravity_feedforward_enabled: draft.gravityFeedforward,
      ...(draft.robotClientMode === 'links_mit' && {
        gravity_feedforward_scale: boundedNumberDraft(draft.gravityScale, 0, 1) ?? 1,
      }),
    }),
    ...(runPolicyUsesLanguage(model) && { task_text: draft.taskText.trim() }),
    // The backend takes the policy from exactly one of the two.
    ...(offersRetainedArtifact(situation) && draft.retainedArtifact
      ? { source_job_id: cloudRetainedArtifactJobId(model) }
      : { model_id: runModelTargetId(model) }),
    ...(draft.mode === 'cloud' && expert && { rpc_watchdog: draft.rpcWatchdog }),
    actions_per_chunk: validActionsPerChunk(draft),
    chunk_size_threshold: validChunkThreshold(draft),
    hardware_id: computeHardwareTargetId(hardware),
    ...(modelPolicy(model) !== 'gr00t_n1_7' && {
      transfer_optimization_enabled: draft.transferOptimization,
      action_smoothing_enabled: draft.actionSmoothing,
      action_output_hz: draft.actionSmoothing ? draft.actionOutputHz : 'auto',
      ...(isLocal && draft.policyDevice && { policy_device: draft.policyDevice }),
    }),
  }
}

/**
 * Whether a run can be the one that a start has asked for, and not that of somebody else who was quicker. What either of
 * them leaves unsaid speaks against nothing.
 */
export const isRunAskedFor = (request: JsonObject, run: JsonObject) =>
  [
    [text(request, 'model_id'), text(run, 'model_id', 'modelId')],
    [text(request, 'task_text'), runTaskText(run)],
    [runInferenceMode(runBackendValue(request)), runInferenceMode(runBackendValue(run))],
  ].every(([asked, told]) => !asked || !told || asked === told)

/** What a run of this kind can be computed on. */
export const selectableHardware = (hardware: readonly JsonObject[], draft: RunDraft) =>
  hardware.filter((entry) => isLocalComputeHardware(entry) === runsOnThisComputer(draft))
