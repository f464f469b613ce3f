import { useEffect, useState } from 'react'
import { useCloudAccount } from '../../app/contexts/CloudAccountContext'
import { api } from '../../shared/api'
import { computeHardwareTargetId } from '../../shared/computeHardware'
import { routeQueryValue } from '../../shared/desktop/routeQuery'
import { useAdvancedSettingsVisible } from '../../shared/desktop/useAdvancedSettingsVisible'
import { type Part, usePart } from '../../shared/hooks/usePart'
import { useTyped } from '../../shared/hooks/useTyped'
import type { JsonObject } from '../../shared/records/record'
import { runId, runInferenceMode } from '../../shared/run'
import { modelRobotCompatibility } from '../../shared/runModelCompatibility'
import { useCreditBalance } from '../../shared/useCreditBalance'
import { useToldAction } from '../../shared/useToldAction'
import { inferenceHardwareOptions, preferredComputeHardwareId } from './inferenceHardware'
import {
  EXPERT_DEFAULTS,
  FIRST_DRAFT,
  type RunDraft,
  type RunSituation,
  runsOnThisComputer,
  selectableHardware,
  usualRunMode,
} from './runPlan'
import {
  modelPolicy,
  modelTaskText,
  runBackendValue,
  runModelTargetId,
  runPolicyUsesLanguage,
  runTaskText,
  text,
} from './runRecords'
import { type RunParts, readHardware } from './useRunParts'

/** The choice between the cloud and this computer lasts as long as the window. */
const CHOSEN_MODE_KEY = 'vantorel.robotics.run.mode'

interface RunConfigurationOptions {
  parts: RunParts
  /** The run that has the arm: while there is one, its own configuration is shown. */
  activeRun: JsonObject | null
  /** Whether it is known which run has the arm. */
  runs: Pick<Part<unknown>, 'loading' | 'missing'>
}

export type RunConfiguration = ReturnType<typeof useRunConfiguration>

/** What the next run will be. */
export function useRunConfiguration({ parts, activeRun, runs }: RunConfigurationOptions) {
  const { authenticated, accountRevision } = useCloudAccount()
  const expert = useAdvancedSettingsVisible()
  const [ownDraft, setDraft] = useTyped('run', () => FIRST_DRAFT)
  const [chosenMode, setChosenMode] = useState(() => runInferenceMode(sessionStorage.getItem(CHOSEN_MODE_KEY)))
  const [chosenModelId, setChosenModelId] = useTyped('run model', () => routeQueryValue('model_id'))
  /** Null until the operator types one; until then it is the model's own. */
  const [typedTask, setTypedTask] = useTyped<string | null>('run task', () => null)
  /** The run whose instruction was taken over last. */
  const [taskRunId, setTaskRunId] = useState('')
  /** What was typed for the next run when that of somebody else began, and waits for its end. */
  const [waitingTask, setWaitingTask] = useState<string | null>(null)

  const { preferences } = parts
  const setup = parts.setup.value
  const models = parts.models.value
  const runnable = models.filter((model) => modelRobotCompatibility(model, setup) !== 'unsupported')
  const find = (id: string) => models.find((model) => runModelTargetId(model) === id)
  // A choice that was shown stays, whatever new models come before it.
  const first = runnable[0] && !parts.setup.loading ? runModelTargetId(runnable[0]) : ''
  if (first && !find(chosenModelId)) setChosenModelId(first)
  const model =
    (activeRun && find(text(activeRun, 'model_id', 'modelId'))) ?? find(chosenModelId) ?? runnable[0] ?? null

  const prefill = taskPrefill(model)
  const activeId = runId(activeRun)
  // What the arm was last told is also what the next run begins with.
  if (activeId && activeId !== taskRunId) {
    setTaskRunId(activeId)
    const toldTask = runPolicyUsesLanguage(activeRun) ? runTaskText(activeRun) : ''
    if (toldTask) {
      const ownTask = waitingTask ?? typedTask
      setTypedTask(toldTask)
      setWaitingTask(ownTask?.trim() === toldTask ? null : ownTask)
    }
  }
  if (!activeId && waitingTask !== null) {
    setTypedTask(waitingTask)
    setWaitingTask(null)
  }
  const draft: RunDraft = {
    ...ownDraft,
    taskText: typedTask ?? prefill,
    mode: runInferenceMode(runBackendValue(activeRun)) ?? chosenMode ?? usualRunMode(model),
  }

  useEffect(() => {
    if (!expert) setDraft((current) => ({ ...current, ...EXPERT_DEFAULTS }))
  }, [expert, setDraft])

  function edit({ taskText, mode, ...changes }: Partial<RunDraft>) {
    if (mode) {
      setChosenMode(mode)
      sessionStorage.setItem(CHOSEN_MODE_KEY, mode)
    }
    if (taskText !== undefined) {
      setTypedTask(taskText === prefill ? null : taskText)
      setWaitingTask(null)
    }
    setDraft((current) => ({ ...current, ...changes }))
  }

  function chooseModel(id: string) {
    setChosenModelId(id)
    // Only what the operator wrote himself is worth more than the model's own task.
    if (!typedTask?.trim() || typedTask === prefill) setTypedTask(null)
    if (modelPolicy(find(id) ?? null) === 'gr00t_n1_7') edit(EXPERT_DEFAULTS)
  }

  const policy = modelPolicy(model)
  const catalog = usePart(
    'cloudHardware',
    async () => (authenticated ? api.getCloudTrainingGpuOptions('lerobot', policy) : []),
    readHardware,
    [authenticated, accountRevision, policy],
  )
  // A run in the cloud has its price.
  const credits = useCreditBalance(authenticated, `${accountRevision} ${activeId}`)
  const cloudOptions = catalog.loading ? [] : catalog.value
  const selectable = selectableHardware(inferenceHardwareOptions(parts.computeHardware.value, cloudOptions), draft)

  const [chosenHardwareId, setChosenHardwareId] = useState('')
  const remembering = useToldAction('run-hardware')
  const preferredId = chosenHardwareId || text(preferences.value, 'run_hardware_id', 'runHardwareId')
  // An unread preference may name another GPU, at another price.
  const isPreferenceKnown = preferredId !== '' || (!preferences.loading && !preferences.missing)
  const hardwareId =
    isPreferenceKnown || selectable.length === 1 ? preferredComputeHardwareId(selectable, preferredId) : ''
  const hardware = selectable.find((entry) => computeHardwareTargetId(entry) === hardwareId) ?? null

  /** Counts at once, and for the next run also when it cannot be remembered for later ones. */
  function changeHardware(id: string) {
    setChosenHardwareId(id)
    void remembering.run(() => api.updatePreferences({ run_hardware_id: id }))
  }

  const isLocal = runsOnThisComputer(draft)
  const hardwareLoading = isLocal
    ? parts.computeHardware.loading
    : catalog.loading || (preferences.loading && !isPreferenceKnown)
  const hardwareMissing = isLocal && parts.computeHardware.missing
  const needs = [
    { label: 'run.status.heading', ...runs },
    { label: 'run.model', ...parts.models },
    { label: 'nav.device', ...parts.setup },
    { label: 'run.hardware.label', loading: hardwareLoading, missing: hardwareMissing },
  ] as const
  const situation: RunSituation = {
    draft,
    model,
    setup,
    hardware,
    authenticated,
    balance: credits.balance,
    loading: needs.find(({ loading }) => loading)?.label ?? null,
    unavailable: needs.find(({ missing }) => missing)?.label ?? null,
    offersHardware: selectable.length > 0,
    expert,
  }

  return {
    situation,
    edit,
    parts,
    runnable,
    chooseModel,
    selectable,
    hardwareLoading,
    signInRequired: !isLocal && !authenticated,
    changeHardware,
    savingHardware: remembering.busy,
    catalogFailed: catalog.missing,
    walletLoading: credits.loading,
  }
}

const taskPrefill = (model: JsonObject | null) => (runPolicyUsesLanguage(model) ? modelTaskText(model) : '')
