/*
 * Shows the screen on which arm actions are recorded, played, stopped and managed, and joins the
 * hooks that do the work. The runtime reading flows into the observed job, both flow into
 * `useActionWork`, and the recording and playback workflows start through its result, so the hooks
 * must be called in this order. From the reading and the user's pending intent the page derives
 * whether the arm is at work or at rest, and these flags decide what the bar, list and dialogs
 * offer. Renames, deletions and transfers run beside the arm's commands with their own feedback
 * and do not lock it.
 */
import { Trash2 } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { api, isUnanswered } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import { armsAreBusyElsewhere } from '../../shared/arms/armsQuestion'
import { DampedHoldReleaseDialog } from '../../shared/arms/DampedHoldReleaseDialog'
import { useHeldScreen } from '../../shared/arms/useHeldScreen'
import { useWindowHolder } from '../../shared/arms/useQuitGuard'
import { useResource } from '../../shared/hooks/useResource'
import { useT } from '../../shared/i18n'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'
import { Modal } from '../../shared/kit/Modal'
import { ScreenPlaceholder } from '../../shared/kit/ScreenPlaceholder'
import { inlineNameConflictMessage } from '../../shared/nameEdit'
import { useToldAction } from '../../shared/useToldAction'
import { ActivityActionChartSection } from './ActivityActionChartSection'
import { ActivityListSection } from './ActivityListSection'
import { ActivityPlaybackModal } from './ActivityPlaybackModal'
import { ActivityRecordDraft } from './ActivityRecordDraft'
import { ActivityRecordingSection } from './ActivityRecordingSection'
import { ActivityRuntimeStatus } from './ActivityRuntimeStatus'
import { actionListItems, isActionNameTaken } from './actionRecord'
import { buildActivityListViewModel } from './activityListViewModel'
import { actionRuntimeStatusLabel, buildActivityRuntimeStatusViewModel } from './activityRuntimeStatusViewModel'
import { actionFollowerReadinessKind, currentRobotType, isSetupDone } from './armReadiness'
import { useActionCurves } from './useActionCurves'
import { useActionDeleteWorkflow } from './useActionDeleteWorkflow'
import { useActionPlaybackWorkflow } from './useActionPlaybackWorkflow'
import { useActionRecordWorkflow } from './useActionRecordWorkflow'
import { useActionRuntime } from './useActionRuntime'
import { useActionWork } from './useActionWork'
import { useObservedActionJob } from './useObservedActionJob'
import '../../styles/activity.css'

export function ActivityPage() {
  const t = useT()
  const list = useResource(api.getActions, [])
  const connection = useResource(() => api.getArmConnection(), [])
  const actions = actionListItems(list.data)
  // Silent, because this runs after work in the background and both resources already have their
  // place on the screen.
  const reload = () => Promise.all([list.reload({ silent: true }), connection.reload({ silent: true })])

  // Carries the commands to the arm. Its `busy` locks the page's controls, which is why renaming
  // and transfers have told actions of their own.
  const action = useToldAction('activity-action-feedback')
  const observation = useActionRuntime()
  const { snapshot: runtime, awaitingTruth, error: runtimeError } = observation.observation
  const jobs = useObservedActionJob(runtime, reload)
  const arm = useActionWork({ action, runtime: observation, jobs })
  const { intent } = arm

  const draft = useActionRecordWorkflow({ actions, action, arm, reload })
  const playback = useActionPlaybackWorkflow(arm)
  const curves = useActionCurves(actions, runtime)
  // The arm waits neither for a name nor for a deletion.
  const renaming = useToldAction('activity-rename-feedback')
  const deletion = useActionDeleteWorkflow(reload)

  const machineState = runtime?.machineState ?? ''
  // A start that is pending or whose outcome is still unclear counts as work, even before the
  // runtime shows a job, so the screen is held from the first press on.
  const works = runtime?.hasArm === true || awaitingTruth || intent !== null
  // Not working is not yet resting: rest needs a reading without error that says `idle`. Before
  // the first reading `works` may be false, but `atRest` is false too, and the controls stay
  // locked.
  const atRest = runtime !== null && !runtimeError && !works && machineState === 'idle'
  useRecheckAfterWork(runtime?.active === true, reload)
  useHeldScreen({ held: works, task: 'navigationGuard.task.action', quitReason: 'action', stop: arm.stopAndWait })
  const wasAtWork = useWindowHolder() !== null
  // The runtime is active, but none of the grounds in `works` applies. The effect depends on the
  // flag, so it notifies when this begins and not with every reading.
  const isBusyElsewhere = runtime?.active === true && !works
  useEffect(() => {
    if (isBusyElsewhere) armsAreBusyElsewhere.notify()
  }, [isBusyElsewhere])

  /** What is being imported or exported: the id of an action, or "import". The arm does not wait for it. */
  const [transfer, setTransfer] = useState('')
  const transferring = useToldAction('activity-transfer-feedback')
  // An error outweighs data from an earlier reading, so a failed reload does not leave the arm
  // looking connected.
  const readiness = connection.error ? 'unavailable' : actionFollowerReadinessKind(connection.data)
  const busy = !atRest || action.busy
  // Stricter than `busy`: an idle arm that is not connected gives `busy` false but `locked` true.
  const locked = busy || readiness !== 'connected'
  // The job itself is newer than what the runtime told of it, but the runtime knows which one it is.
  const job = jobs.observed && jobs.observed.job.id === runtime?.job.id ? jobs.observed.job : (runtime?.job ?? null)
  const isRecording = useIsRecording(machineState)

  // With no valid reading there is nothing to build on, so this only reads everything again.
  // Otherwise the backend checks the arm, and the connection is read anew only if that succeeded.
  async function recheck() {
    if (!runtime || runtimeError) {
      await Promise.all([observation.refresh(), reload()])
      return
    }
    if (await action.run(() => api.recheckArmConnection())) await reload()
  }

  async function importAction(archive: File) {
    setTransfer('import')
    // The ids are taken before the upload, since a lost answer is judged by what is new
    // afterwards: with `a` and `b` known, a list of `a`, `b` and `new` counts as imported. If the
    // list was never read this is null, as every action would otherwise look new.
    const known = list.data === null ? null : new Set(actions.map(({ id }) => id))
    const hasNewAction = async () =>
      known !== null && actionListItems(await api.getActions()).some(({ id }) => !known.has(id))
    const work = () =>
      writeOrSee(
        () => api.importActionArchive(archive),
        // An archive that was refused is not there, whatever else is new.
        async (error) => isUnanswered(error) && hasNewAction(),
      )
    if (await transferring.run(work, t('activity.actions.imported'))) await reload()
    setTransfer('')
  }

  async function exportAction(id: string) {
    setTransfer(id)
    await transferring.run(() => api.exportActionArchive(id), t('activity.actions.exported'))
    setTransfer('')
  }

  // The result tells the row where an error belongs: `false` when it is already in the rename
  // feedback, `fieldError` when it goes beside the input, and `true` when the name is saved.
  async function rename(id: string, name: string) {
    if (!name) {
      renaming.setError(t('activity.actions.nameRequired'))
      return false
    }
    const nameTaken = t('common.nameDuplicate')
    // Spares a request for a clash that is already visible. The list here may be old, so a
    // conflict reported by the backend is still translated into the same field message below.
    if (isActionNameTaken(actions, name, id)) return { ok: false, fieldError: nameTaken }
    // After a failed write, the list decides: if this id already bears the new name, the rename
    // counts as done. Unlike the import it need not look at the kind of error, because id and name
    // together identify the result.
    const saveName = () =>
      writeOrSee(
        () => api.updateAction(id, { name }),
        async () => actionListItems(await api.getActions()).some((item) => item.id === id && item.name === name),
      )
    const result = await renaming.runResult(saveName, t('activity.actions.alert.renamed'))
    if (!result.ok) return { ok: false, fieldError: inlineNameConflictMessage(result.error, nameTaken) }
    // Not awaited, so the row can close its field without waiting for the list.
    void reload()
    return true
  }

  // The draft is shown at rest or while a start is pending and disappears when the arm works for
  // another reason; its text lives in the hook and survives that. List errors take two ways:
  // without a list they fill the placeholder, with an older list they are shown beside it.
  return (
    <div className="activity">
      <h1 className="visually-hidden">{t('activity.actions.title')}</h1>
      <ActivityRuntimeStatus
        status={buildActivityRuntimeStatusViewModel({
          runtime,
          confirmed: !runtimeError,
          loading: (!runtime && !runtimeError) || (!connection.data && !connection.error),
          wasAtWork,
          readiness,
          setupDone: isSetupDone(connection.data),
          startKind: intent?.kind ?? null,
          recording: isRecording,
          job,
          actionName: actions.find(({ id }) => id === job?.actionId)?.name || job?.name || job?.actionId || '',
          t,
        })}
        stopping={arm.stopPending}
        busy={action.busy}
        onStop={arm.stop}
        onRecheck={recheck}
      />
      {isRecording && (
        <ActivityRecordingSection
          name={job?.name || draft.name}
          state={actionRuntimeStatusLabel(machineState, t)}
          trajectory={curves.recordingCurves}
        />
      )}
      <ActivityListSection
        rows={buildActivityListViewModel({
          actions,
          robotType: currentRobotType(connection.data),
          selectedId: curves.selected?.id ?? '',
          machineState,
          job,
          t,
        })}
        placeholder={
          list.data === null ? (
            <ScreenPlaceholder part title={t('nav.activity')} error={list.error} onRetry={list.reload} />
          ) : null
        }
        error={list.data === null ? '' : list.error}
        draft={
          draft.open && (atRest || intent) ? (
            <ActivityRecordDraft draft={draft} starting={intent !== null} locked={locked} busy={action.busy} />
          ) : null
        }
        offersRecording={!draft.open && atRest}
        locked={locked}
        busy={busy}
        startingId={intent?.actionId ?? ''}
        stopPending={arm.stopPending}
        onRecord={draft.show}
        onImport={importAction}
        onRename={rename}
        onPlay={playback.request}
        onStop={arm.stop}
        onShowCurves={curves.choose}
        onExport={exportAction}
        transfer={transfer}
        onDelete={deletion.choose}
      />
      {curves.selected && (
        <Modal
          title={t('activity.actions.jointCurves')}
          hint={curves.selected.name || curves.selected.id}
          size="wide"
          onClose={curves.close}
        >
          {curves.error && !curves.selectedCurves ? (
            <ScreenPlaceholder
              part
              title={t('activity.actions.jointCurves')}
              error={curves.error}
              onRetry={curves.reload}
            />
          ) : (
            <ActivityActionChartSection trajectory={curves.selectedCurves} />
          )}
        </Modal>
      )}
      {playback.open && <ActivityPlaybackModal playback={playback} locked={locked} />}
      {deletion.target && (
        <ConfirmDialog
          title={t('activity.actions.deleteTitle')}
          hint={t('activity.actions.deleteHint')}
          onClose={deletion.cancel}
          onConfirm={deletion.confirm}
          confirmLabel={t('common.delete')}
          confirmIcon={<Trash2 aria-hidden />}
          confirmTone="danger"
          busy={deletion.busy}
          dismissible
        >
          <p className="activity-delete">
            <strong className="clamped">{deletion.target.name}</strong>
            <small>{t('activity.actions.standalone')}</small>
          </p>
        </ConfirmDialog>
      )}
      {runtime?.dampedHold && (
        <DampedHoldReleaseDialog
          title={t('activity.actions.dampedHold.title')}
          body={t('activity.actions.dampedHold.body')}
          confirmLabel={t('activity.actions.dampedHold.confirm')}
          busy={arm.releasing}
          onConfirm={arm.confirmRelease}
        />
      )}
    </div>
  )
}

/** The arm disconnects when its work is over, so what was known of its connection is then old. */
function useRecheckAfterWork(works: boolean, reload: () => unknown) {
  // An effect event sees the latest `reload` without making it a dependency; otherwise each
  // render's new function would run the effect again. A failed check is only logged, and the
  // reload follows in either case.
  const afterWork = useEffectEvent(async () => {
    await api.recheckArmConnection().catch((error) => console.warn('[actions] the arm could not be checked', error))
    await reload()
  })
  // Remembers the previous value so that only the change from working to not working triggers a
  // check. A page that opens on an idle arm therefore checks nothing.
  const worked = useRef(false)
  useEffect(() => {
    if (worked.current && !works) void afterWork()
    // Must follow the comparison above, which needs the old value.
    worked.current = works
  }, [works])
}

/** The way home after a recording still belongs to it; after a playback it does not. */
function useIsRecording(machineState: string) {
  const [isRecording, setIsRecording] = useState(false)
  // `recording`, `stopping`, `homing` stays true until `idle`, whereas `playing_back`, `homing`
  // stays false because no recording came before. A page first opened during `homing` also starts
  // with false.
  const next = machineState === 'recording' || (isRecording && ['stopping', 'homing'].includes(machineState))
  // Setting state while rendering makes React render again at once, before the children. The
  // condition ends this, since the next pass finds both values equal.
  if (next !== isRecording) setIsRecording(next)
  return next
}
