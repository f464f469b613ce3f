/*
 * Joins the hooks and sections of the run screen and decides what may be offered: start, stop,
 * reconnect, release or the way to the projects. `useRunWork` holds the live state of the run,
 * `useRunParts` what is read from the backend, and `useRunConfiguration` makes of both the
 * situation from which a start is built. A start passes the obstacle check, then if needed a
 * confirmation, and goes out through `work.begin`, which also recognises the run in the list. The
 * stop depends on the work alone, so it is there while the other parts still load.
 */
import { Play, RefreshCw, RotateCcw } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { ApiError, api, describeTaskErrorNotice } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import { ARM_TONES } from '../../shared/arms/armTones'
import { DampedHoldReleaseDialog } from '../../shared/arms/DampedHoldReleaseDialog'
import { loadRuns } from '../../shared/arms/runs'
import { StopButton } from '../../shared/arms/StopButton'
import { useHeldScreen } from '../../shared/arms/useHeldScreen'
import { useIdleCameraPreviewRelease } from '../../shared/camera/useIdleCameraPreviewRelease'
import { routeQueryValue } from '../../shared/desktop/routeQuery'
import { isK330RsFollower } from '../../shared/device/profiles'
import { isSoftwareDeviceSetup } from '../../shared/device/setup'
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { Button, DeliberateButton } from '../../shared/kit/Button'
import { ErrorNotice, Notice } from '../../shared/kit/layout'
import { dismissToast, pushErrorToast, pushToast, useActionToastFeedback } from '../../shared/kit/toast'
import { NoActiveProject, useIsWithoutProject } from '../../shared/project/NoActiveProject'
import type { JsonObject } from '../../shared/records/record'
import {
  findRun,
  RUN_TERMINAL_STATUSES,
  runId,
  runInferenceMode,
  runStatus,
  runSupportsReconnect,
} from '../../shared/run'
import { runSetupRobotType } from '../../shared/runModelCompatibility'
import { RunAdvancedSettingsSection } from './RunAdvancedSettingsSection'
import { RunConfigurationSection } from './RunConfigurationSection'
import { RunConnectionLine } from './RunConnectionLine'
import { RunDiagnosticsSection } from './RunDiagnosticsSection'
import { RunFennTerminalAccessory } from './RunFennTerminalAccessory'
import { RunIdleDiagnostics } from './RunIdleDiagnostics'
import { RunPreviewSection } from './RunPreviewSection'
import { RunRsMotionSection } from './RunRsMotionSection'
import { RunStartConfirmModal } from './RunStartConfirmModal'
import {
  isEvaluateCollect,
  isRunAskedFor,
  runNeedsConfirmation,
  runStartObstacle,
  runStartRequest,
  runsOnThisComputer,
} from './runPlan'
import { runSetupPreviewsEnabled } from './runPreviewViewModel'
import { runReadout } from './runReadout'
import { latestRunByTime, runBackendValue, runPolicyUsesLanguage, runTaskText, text } from './runRecords'
import { SavedEvaluation, useSavedEvaluation } from './SavedEvaluation'
import { useRunAnalytics } from './useRunAnalytics'
import { useRunConfiguration } from './useRunConfiguration'
import { useRunParts } from './useRunParts'
import { useRunWork } from './useRunWork'
import { useStoppedRuns } from './useStoppedRuns'
import '../../styles/run.css'

const TASK_NOTICE_MS = 6000

/** Puts a trained policy on the arm. Nobody knows what it will do, so its state and its stop come first. */
export function RunPage({ onOpenCloudAuth }: { onOpenCloudAuth: () => void }) {
  const t = useT()
  const action = useAsyncAction()
  // Handed to `useRunWork` and also read below, so the work and the buttons go by the same marks.
  const marks = useStoppedRuns()
  const work = useRunWork(marks)
  const { state, activeId, starting, held } = work
  const { active, records: runs } = state
  // Covers the time before the run has an id too. Without `starting`, the form would be open to a
  // second start between the click and the answer.
  const atWork = starting || activeId !== ''
  const parts = useRunParts()
  // `runs` is null until the list has been read for the first time; an empty array means that
  // there really are none.
  const configuration = useRunConfiguration({
    parts,
    activeRun: active,
    runs: { loading: runs === null, missing: state.failure !== null },
  })
  const { situation } = configuration
  const { draft, setup, expert } = situation
  const analytics = useRunAnalytics(runs)
  const evaluation = useSavedEvaluation(atWork)
  // The request that the open question is about, as JSON, or null when nothing is asked.
  const [asked, setAsked] = useState<string | null>(null)
  const [selectedRunId, setSelectedRunId] = useState(() => routeQueryValue('run_id'))
  const { taskNotice, showTaskNotice } = useTaskNotice()
  const isWithoutProject = useIsWithoutProject()

  // The run picked by the address or by the last start comes first, then the one at work, then the
  // newest. After its end a run thus keeps its details on the screen.
  const detailRun = findRun(runs ?? [], selectedRunId) ?? active ?? latestRunByTime(runs ?? [])
  const previewsEnabled = runSetupPreviewsEnabled(setup) === true
  const refresh = () => Promise.all(Object.values(parts).map((part) => part.reload()))

  useHeldScreen({ held: atWork, task: 'navigationGuard.task.run', quitReason: 'run', stop: work.stop })
  // While a run is at work the cameras belong to it, so the idle release is switched off for that
  // time.
  useIdleCameraPreviewRelease(previewsEnabled && !atWork)
  useRunFailureToasts(runs, activeId)
  useWorkflowErrorToast(
    // What is said beside the state needs no second place.
    action.errorNotice ?? (state.failure ? null : work.channelError),
    text(active ?? detailRun, 'log_path', 'logPath'),
  )
  useResourceWarningToast(
    Object.values(parts)
      .map(({ warning }) => warning)
      .find(Boolean) ?? '',
  )

  const { setError } = action
  useEffect(() => {
    // The start that seemed to fail has arrived.
    if (activeId) setError('')
  }, [activeId, setError])

  // Null means that the start is free. An empty string blocks it without a word, and a text blocks
  // it and is shown to the operator.
  const obstacle = runStartObstacle(situation, t)
  // A string, so that it can be compared by content. The request object is built anew at each
  // render and would never equal the one before.
  const request = obstacle === null ? JSON.stringify(runStartRequest(situation)) : null
  // What changes under an open question, as when its model is gone, was not agreed to.
  if (asked !== null && asked !== request) setAsked(null)

  // Goes through twice when a confirmation is needed: the first call opens the question, the
  // second comes from the modal with `confirmed` set. The start button wraps the call, since a
  // click event as first argument would count as confirmed.
  async function start(confirmed = false) {
    // Asked here again and not just by the disabled button, because the form and the modal can
    // call this too.
    if (atWork || action.busy) return
    if (obstacle !== null) {
      if (obstacle) pushToast(obstacle, 'warning')
      return
    }
    if (!confirmed && runNeedsConfirmation(situation)) {
      setAsked(request)
      return
    }
    setAsked(null)
    // Told before the request goes out: the answer may get lost while the run goes on and saves.
    // An answered refusal takes it back below; an error without a status does not.
    evaluation.expect(isEvaluateCollect(draft))
    // Stays null when `begin` ends without a run, which is how a stop before the request is told
    // from a success.
    let startedId: string | null = null
    // Built once, so that the request and the comparison with the listed runs use the same values
    // even if the form changes meanwhile.
    const body = runStartRequest(situation)
    const result = await action.runResult(async () => {
      startedId = await work.begin(
        () => api.startRun(body),
        (run) => isRunAskedFor(body, run),
      )
    })
    // A refused start may have lacked something that is gone.
    void refresh()
    if (result.ok && startedId === null) return // It was stopped before it was asked for.
    if (!result.ok) {
      // What is saved from now on is not of this run.
      if (result.error instanceof ApiError && result.error.status !== null) evaluation.expect(false)
      analytics.reportStartFailure(situation, result.error)
      return
    }
    // Pins the details to the new run, so they stay with it after it has ended.
    setSelectedRunId(startedId ?? '')
    analytics.reportStart(situation, startedId ?? '')
    window.scrollTo({ top: 0 })
  }

  async function updateTask() {
    const taskText = draft.taskText.trim()
    if (!taskText) return
    // Should the answer get lost, the run list can show that the write arrived: it must name this
    // run with exactly the trimmed text.
    const update = () =>
      writeOrSee(
        () => work.command(() => api.updateRunTask(activeId, taskText)),
        async () =>
          (await loadRuns()).some((run) => runId(run) === activeId && text(run, 'task_text', 'taskText') === taskText),
      )
    // After a failure no notice is shown; the error of the action speaks for itself.
    if (!(await action.run(update))) return
    showTaskNotice(t('run.taskPendingNotice'))
  }

  async function changePreviews(previews_enabled: boolean) {
    // The switch shows what the setup says, so it needs the setup read again before it changes.
    if (await action.run(() => api.saveRunSettings({ previews_enabled }))) void parts.setup.reload()
  }

  // Takes the same path as a start, but the run already has its id, so the id alone is enough to
  // recognise it in the list.
  const reconnect = (id: string) =>
    action.run(() =>
      work.begin(
        () => api.reconnectRun(id),
        (run) => runId(run) === id,
      ),
    )

  // A run whose id is known but whose record has not been read, as after a reload. There is no
  // record to hand to `marks`, so one with just the id is made.
  const unseen = work.unseenId !== '' && !marks.isStopped({ run_id: work.unseenId })
  // A held run is past its stop and gets the release dialog instead. While a start is pending
  // there is no active record yet, and the stop is offered all the same.
  const offersStop = (atWork && !held && !marks.isStopped(active)) || unseen
  // Both spellings of the field are accepted. When it is set, the button changes its label and may
  // send another stop beside one that is still open.
  const hasForceStop = active?.force_stop_available === true || active?.forceStopAvailable === true
  const readout = runReadout(
    { state, lastId: work.lastId, starting, startable: obstacle === null, unavailable: situation.unavailable !== null },
    t,
  )
  // A new instruction makes sense only to a policy that reads language, and only once the run is
  // really running, not while it starts or stops.
  const takesTask = runStatus(active) === 'running' && runPolicyUsesLanguage(active)
  // Something that can be taken up again, that the operator has not stopped, and with no other run
  // at work.
  const isLeft = (run: JsonObject | null) => !atWork && runSupportsReconnect(run) && !marks.isStopped(run)
  const interrupted = isLeft(detailRun) ? detailRun : null
  // A machine in the cloud costs until it is given back, also when other runs have followed.
  const rented = [detailRun, ...(runs ?? [])].find((run) => run && isLeft(run) && hasCloudMachine(run)) ?? null
  // The rented machine goes first. If the newest run ended locally with nothing left and an older
  // one still has its machine, `interrupted` is null and the stop goes to the older one.
  const leftover = rented ?? interrupted
  // What a run may have left behind comes before the question whose it is.
  if (isWithoutProject && runs && !offersStop && !atWork && !leftover) return <NoActiveProject />
  const offersStart = parts.models.value.length > 0 && !configuration.signInRequired
  // The preview shows what the arm is being told: the run's own task while one is at work, the
  // draft before it, and nothing for a policy without language.
  const instruction = active ? runTaskText(active) : runPolicyUsesLanguage(situation.model) ? draft.taskText.trim() : ''

  return (
    <section className="run" data-at-work={atWork}>
      <div className="arms-bar run__bar">
        <h1 className={readout ? 'visually-hidden' : undefined}>{t('run.title')}</h1>
        {offersStop && (
          <StopButton
            label={t(hasForceStop ? 'run.stop.force' : 'run.stop')}
            stopping={work.stopping}
            onStop={() => work.stop({ again: hasForceStop })}
          />
        )}
        {readout && (
          <strong className="readout" data-tone={state.failure ? ARM_TONES.unknown : readout.tone} role="status">
            {readout.label}
          </strong>
        )}
        {evaluation.saved && !atWork && <SavedEvaluation dataset={evaluation.saved} />}
      </div>
      {state.failure && <ErrorNotice error={state.failure} />}
      <div className="run__columns">
        <RunConfigurationSection
          configuration={configuration}
          busy={action.busy}
          locked={atWork}
          starting={starting}
          unanswered={work.unanswered}
          onTaskUpdate={takesTask ? updateTask : null}
          onStart={start}
          onOpenCloudAuth={onOpenCloudAuth}
          commands={
            !atWork && (
              <>
                {offersStart && <small>{t('run.safety.lead')}</small>}
                <footer className="run-commands">
                  {rented && <Notice tone="warning">{t('run.leftInCloud')}</Notice>}
                  {offersStart && (
                    <Button
                      variant="primary"
                      icon={<Play aria-hidden />}
                      disabled={action.busy || obstacle !== null}
                      onClick={() => start()}
                    >
                      {t(START_TEXTS[draft.mode === 'cloud' ? 'cloud' : draft.purpose])}
                    </Button>
                  )}
                  {interrupted && (!isInCloud(interrupted) || interrupted === rented) && (
                    <DeliberateButton
                      variant="secondary"
                      icon={<RotateCcw aria-hidden />}
                      disabled={action.busy}
                      onClick={() => reconnect(runId(interrupted))}
                    >
                      {t('run.reconnect')}
                    </DeliberateButton>
                  )}
                  {leftover && (
                    <Button
                      variant="danger"
                      busy={action.busy}
                      onClick={() => action.run(() => work.stopLeftover(runId(leftover)))}
                    >
                      {t('run.stop')}
                    </Button>
                  )}
                  {situation.unavailable && (
                    <Button variant="secondary" icon={<RefreshCw aria-hidden />} onClick={refresh}>
                      {t('common.refresh')}
                    </Button>
                  )}
                  {offersStart && obstacle && (
                    <small role="status">{obstacle === t('run.task') ? t('run.taskPlaceholder') : obstacle}</small>
                  )}
                </footer>
              </>
            )
          }
        >
          {expert && <RunAdvancedSettingsSection configuration={configuration} disabled={action.busy || atWork} />}
          {expert && isK330RsFollower(runSetupRobotType(setup)) && (
            <RunRsMotionSection
              rsMotion={parts.rsMotion.value}
              unread={parts.rsMotion.loading || parts.rsMotion.missing}
              showGripperSpeed={!runsOnThisComputer(draft) && !isSoftwareDeviceSetup(setup)}
              action={action}
              disabled={action.busy || atWork}
              onSaved={parts.rsMotion.reload}
            />
          )}
        </RunConfigurationSection>
        <RunPreviewSection
          setup={setup}
          loading={parts.setup.loading}
          runId={activeId}
          starting={starting}
          instruction={instruction}
          pendingNotice={taskNotice}
          connection={active && <RunConnectionLine run={active} onlyTrouble />}
          showSwitch={!atWork && !parts.setup.missing}
          switchDisabled={action.busy}
          onEnabledChange={changePreviews}
          accessory={expert && <RunFennTerminalAccessory action={action} />}
          diagnostics={detailRun ? <RunDiagnosticsSection run={detailRun} /> : <RunIdleDiagnostics setup={setup} />}
        />
      </div>
      {held && (
        <DampedHoldReleaseDialog
          title={t('run.dampedHold.title')}
          body={t('run.dampedHold.body')}
          confirmLabel={t('run.dampedHold.confirm')}
          busy={work.releasing}
          onConfirm={work.confirmRelease}
        />
      )}
      {asked !== null && !atWork && (
        <RunStartConfirmModal
          situation={situation}
          busy={action.busy}
          onClose={() => setAsked(null)}
          onConfirm={() => start(true)}
        />
      )}
    </section>
  )
}

/**
 * Cloud mode has one text whatever the purpose; a local start is named after its purpose.
 */
const START_TEXTS = {
  cloud: 'run.start.cloud',
  direct: 'run.start.local',
  evaluateCollect: 'run.start.evaluateCollect',
} as const

const isInCloud = (run: JsonObject) => runInferenceMode(runBackendValue(run)) === 'cloud'

/** A run in the cloud can only be taken up again while its machine is there. */
const hasCloudMachine = (run: JsonObject) =>
  isInCloud(run) && text(run, 'inference_deployment_status', 'inferenceDeploymentStatus').toUpperCase() === 'RUNNING'

/** Told for a moment: the run shows the new instruction only with its next action. */
function useTaskNotice() {
  // An object and not a bare string, so that the same text counts as new. Shown at 0 and again at
  // 4 seconds, the notice stays until 10; with a string the first timer would end it at 6.
  const [notice, setNotice] = useState({ text: '' })
  useEffect(() => {
    // The reset to an empty text runs this effect once more, and it must not set another timer.
    if (!notice.text) return
    const timer = setTimeout(() => setNotice({ text: '' }), TASK_NOTICE_MS)
    return () => clearTimeout(timer)
  }, [notice])
  return { taskNotice: notice.text, showTaskNotice: (text: string) => setNotice({ text }) }
}

/** A run that fails before the operator's eyes; one that had failed before is history. */
function useRunFailureToasts(runs: readonly JsonObject[] | null, activeId: string) {
  const lastKey = useRef('')
  // The last known status of each run. It lives in a ref because it is only compared and never
  // shown, so a change needs no render.
  const statuses = useRef(new Map<string, string>())
  useEffect(() => {
    for (const run of runs ?? []) {
      const [id, status] = [runId(run), runStatus(run)]
      // Read before the new status is written over it. It is undefined when the run is seen for
      // the first time.
      const before = statuses.current.get(id)
      statuses.current.set(id, status)
      // From running to failed is news. A first sight of a failed run is not, and neither is one
      // whose status before was already terminal.
      const isNews = before !== undefined && !RUN_TERMINAL_STATUSES.includes(before)
      const failure = isNews && (status === 'failed' || status === 'error') && describeTaskErrorNotice(run)
      if (!failure) continue
      // The id in the key keeps the failures of two runs apart. The last key is remembered so that
      // the next run can clear it away.
      lastKey.current = `run:failed:${id}`
      pushErrorToast(failure, { key: lastKey.current })
    }
  }, [runs])
  useEffect(() => {
    // What ended the run before would be read as the trouble of this one.
    if (activeId) dismissToast(lastKey.current)
  }, [activeId])
}

function useWorkflowErrorToast(error: ReturnType<typeof useAsyncAction>['errorNotice'], logPath: string) {
  // Memoised so that the notice stays the same object while nothing has changed; a spread in each
  // render would look like a new error each time. The log path fills in only where the error names
  // no source.
  const notice = useMemo(() => error && { ...error, source: error.source || logPath }, [error, logPath])
  useActionToastFeedback(notice, '', { key: 'run-workflow-error' })
}

function useResourceWarningToast(message: string) {
  useEffect(() => {
    if (!message) return
    pushToast(message, 'warning', { key: 'run-resource-warning' })
    // Runs before the next message is pushed and when the page goes, so a warning that no longer
    // holds does not stay behind. An empty message therefore just clears the old one.
    return () => dismissToast('run-resource-warning')
  }, [message])
}
