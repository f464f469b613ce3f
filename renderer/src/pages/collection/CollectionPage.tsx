/*
 * Draws the recording page and picks its screen from the state of the recording work: a
 * placeholder while the records are unknown, a waiting notice during hand-over or finalizing, a
 * notice when there is no project, and otherwise the running stage, the startup notice or the
 * form. The hooks feed each other in order: the work decides whether planning is on, the parts and
 * settings are told so, and together with the draft they decide whether a start is possible. When
 * a recording ends, the outcome hook calls back here, and the ended record is kept for display
 * above the form.
 */
import { Circle } from 'lucide-react'
import { useEffect, useState } from 'react'
import { api } from '../../shared/api'
import { requestAppNavigation } from '../../shared/arms/activeTaskNavigation'
import { DampedHoldReleaseDialog } from '../../shared/arms/DampedHoldReleaseDialog'
import { StopButton } from '../../shared/arms/StopButton'
import { useHeldScreen } from '../../shared/arms/useHeldScreen'
import { useIdleCameraPreviewRelease } from '../../shared/camera/useIdleCameraPreviewRelease'
import { collectionDatasetId, collectionDatasetName, collectionRecordingId } from '../../shared/collection'
import { useAdvancedSettingsVisible } from '../../shared/desktop/useAdvancedSettingsVisible'
import { trackDeviceSetupFunnelSuccess } from '../../shared/deviceSetupFunnel'
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useResource } from '../../shared/hooks/useResource'
import { useT } from '../../shared/i18n'
import { Button, DeliberateButton } from '../../shared/kit/Button'
import { OperationStartupStatus } from '../../shared/kit/OperationStartupStatus'
import { ScreenPlaceholder } from '../../shared/kit/ScreenPlaceholder'
import { pushToast, useActionToastFeedback } from '../../shared/kit/toast'
import { NoActiveProject, useIsWithoutProject } from '../../shared/project/NoActiveProject'
import { projectPurpose } from '../../shared/project/project'
import { projectRecordId } from '../../shared/project/projectList'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'
import { AdvancedSettings } from './AdvancedSettings'
import { CollectionFooter } from './CollectionFooter'
import { CollectionPreviewSection } from './CollectionPreviewSection'
import { collectionPreviewsEnabled, firstOptionalNumber } from './collectionRecords'
import { collectionPreviewCameras } from './previewCameras'
import { RecordingForm } from './RecordingForm'
import { RecordingStage } from './RecordingStage'
import { SavedRecording } from './SavedRecording'
import { useCollectionParts } from './useCollectionParts'
import { useCollectionSettings } from './useCollectionSettings'
import { useDisplayAwake } from './useDisplayAwake'
import { useRecordingDraft } from './useRecordingDraft'
import { useRecordingKeys } from './useRecordingKeys'
import { useRecordingOutcome } from './useRecordingOutcome'
import { useRecordingStart } from './useRecordingStart'
import { useRecordingWork } from './useRecordingWork'
import { useToldAfterLeaving } from './useToldAfterLeaving'
import '../../styles/collection.css'

/** Records demonstrations into a new dataset. */
export function CollectionPage() {
  const t = useT()
  const action = useAsyncAction()
  const work = useRecordingWork(action)
  const { state, activeId, starting } = work
  // Null records mean that no answer has come yet, which differs from an empty list. Until then
  // planning stays off, so the page does not take silence for an idle arm.
  const known = state.records !== null
  const recording = activeId !== ''

  // A start that is under way does not end planning; only an active id does.
  const planning = known && !recording
  const parts = useCollectionParts(planning)
  const settings = useCollectionSettings({ action, parts, planning })
  const { setup } = settings
  const { draft, touched, edit, clearDatasetName } = useRecordingDraft()
  // Stays null until a recording ends while this page is mounted, so a fresh visit shows no saved
  // notice.
  const [ended, setEnded] = useState<JsonObject | null>(null)
  const expert = useAdvancedSettingsVisible()

  // openDatasets is a const declared further down the module. It can be used here because this
  // body runs only after the whole module has been evaluated.
  const { handingOver, openDataset } = useRecordingOutcome({
    work,
    setup,
    onDatasetBuilt: openDatasets,
    // The parameter hides the outer boolean of the same name: in here, recording is the record
    // that has ended.
    onEnded(recording, dataSaved) {
      // The last command is history now.
      work.command.setError('')
      work.command.setMessage('')
      setEnded(recording)
      // Without saved data the name stays in the form, ready for another attempt.
      if (dataSaved) clearDatasetName(collectionDatasetName(recording))
      // The saved notice looks for its dataset in this list, so the list is read again after each
      // end. Nothing here waits for the answer.
      void parts.datasets.reload()
    },
  })
  useToldAfterLeaving(state.active)
  // Covers the gap after a stop in which the active id is already gone but the stop is still in
  // progress.
  const finalizing = work.stopping && !recording && !starting
  const previewsEnabled = collectionPreviewsEnabled(setup)
  // Each condition names a phase in which the cameras may still be needed: a running or starting
  // recording, the hand-over and the finalizing. Only outside all of them may an idle preview be
  // released.
  useIdleCameraPreviewRelease(previewsEnabled && !recording && !starting && !handingOver && !finalizing)
  // Holds from the moment of starting until the active id is gone, so the navigation guard and the
  // display lock have no gap between startup and recording.
  const held = work.starting || work.activeId !== ''
  useHeldScreen({ held, task: 'navigationGuard.task.collection', quitReason: 'recording', stop: work.stop })
  useDisplayAwake(held)
  useRecordingKeys(work)
  useSetupFunnel(setup)
  useActionToastFeedback(action.errorNotice, action.message, { key: 'collection:action' })
  // Only the first part with a warning is heard; a second warning shows up once the first has
  // cleared.
  const warning = Object.values(parts)
    .map((part) => part.warning)
    .find(Boolean)
  // Depends on the text alone, so the frequent renders do not repeat the toast, while a changed
  // warning is pushed under the same key.
  useEffect(() => {
    if (warning) pushToast(warning, 'warning', { key: 'collection:warning' })
  }, [warning])

  // The setup's rate wins, and the first listed record is asked only when the setup has none. With
  // no rate in the setup and 30 in that record, fps is 30; with 25 in the setup, it is 25 whatever
  // the record says.
  const fps = firstOptionalNumber(setup, 'fps', 'datasetFps') ?? firstOptionalNumber(state.records?.[0] ?? {}, 'fps')
  // startHint is the single gate of the start button: null enables it, and a text key disables it
  // and is shown beside it as the reason.
  const { policy, readiness, startHint, start } = useRecordingStart({
    work,
    settings,
    parts,
    draft,
    fps,
    busy: action.busy,
  })
  // Looked up anew on each render, so that later changes to the record, such as its dataset's
  // identity, reach the notice. The copy taken at the end serves when the work no longer finds it.
  const saved = ended && (work.find(collectionRecordingId(ended)) ?? ended)
  const isWithoutProject = useIsWithoutProject()
  const samplingReady = settings.samplingStatus === 'ready'

  // Shared by the unknown-state screen and the startup screen. During a recording the stage draws
  // its own stop.
  const stopBar = (
    <div className="arms-bar recording__bar">
      <StopButton leavesKeysFree label={t('collection.stop')} stopping={work.stopping} onStop={() => work.stop()} />
    </div>
  )
  // The early returns must stay below all the hooks, since React needs the same hooks in the same
  // order on each render. An unseen id still gets a stop here, although nothing else about the
  // recording can be shown.
  if (!known) {
    return (
      <>
        {work.unseenId && stopBar}
        <ScreenPlaceholder title={t('collection.title')} error={state.failure?.message ?? ''} onRetry={work.look} />
      </>
    )
  }
  // Hand-over takes precedence over finalizing when both hold, and only it offers the button to
  // the dataset.
  if (!recording && (handingOver || finalizing)) {
    return (
      <div className="collection">
        <OperationStartupStatus
          title={t(handingOver ? 'collection.handoff.title' : 'collection.finalizing.title')}
          description={t(handingOver ? 'collection.handoff.description' : 'collection.finalizing.description')}
        />
        <CollectionFooter>
          {handingOver && (
            <Button variant="primary" onClick={openDataset}>
              {t('collection.footer.next')}
            </Button>
          )}
        </CollectionFooter>
      </div>
    )
  }
  // A recording that runs, starts or has just ended outranks the missing project; otherwise its
  // stop or its result would vanish from the page.
  if (isWithoutProject && !recording && !starting && !ended) return <NoActiveProject />

  // Built once and placed in whichever layout is drawn. A setup without keys counts as not known,
  // which gives the loading or unavailable text. The switch is locked during a recording, during
  // an action and until sampling is ready; the title names the recording first when several of
  // these hold.
  const preview = (
    <CollectionPreviewSection
      cameras={collectionPreviewCameras({ setup, recordingId: activeId, starting }, t)}
      enabled={previewsEnabled}
      unknown={Object.keys(setup).length > 0 ? '' : t(parts.setup.loading ? 'common.loading' : 'common.unavailable')}
      switchTitle={t(
        recording
          ? 'collection.preview.toggleActiveLocked'
          : samplingReady
            ? 'collection.preview.toggleEnabled'
            : 'collection.preview.toggleMigrationLocked',
      )}
      switchDisabled={action.busy || recording || !samplingReady}
      onEnabledChange={settings.changePreviewEnabled}
      warning={recordingWarning(state.active ?? work.find(work.startedId))}
    />
  )

  // An active recording is tested before a start, so the stage wins if both hold. The footer
  // belongs to the form alone, while the release dialog can lie over any of the three layouts.
  return (
    <div className="collection">
      <h1 className="visually-hidden">{t('collection.title')}</h1>
      {saved && !recording && !starting && (
        <SavedRecording
          // Its dataset may get its identity only after the end.
          key={collectionRecordingId(saved) + collectionDatasetId(saved)}
          recording={saved}
          datasets={parts.datasets.loading || parts.datasets.missing ? null : parts.datasets.value}
          onLook={parts.datasets.reload}
          onOpen={openDatasets}
        />
      )}
      {recording ? (
        <RecordingStage work={work} preview={preview} />
      ) : starting ? (
        <section className="recording">
          {stopBar}
          <div className="recording__columns">
            <OperationStartupStatus
              title={t(work.unanswered ? 'arm.start.unanswered.title' : 'collection.startup.title')}
              description={t(work.unanswered ? 'arm.start.unanswered.body' : 'collection.startup.body')}
            />
            {preview}
          </div>
        </section>
      ) : (
        <div className="recording__columns">
          <RecordingForm
            draft={draft}
            touched={touched}
            policy={policy}
            disabled={action.busy}
            setupProblem={readiness === 'ready' || readiness === 'loading' ? '' : t(READINESS_TEXTS[readiness])}
            onChange={edit}
            onOpenDevice={() => requestAppNavigation('#/device')}
          >
            <AdvancedSettings settings={settings} fps={fps} parts={parts} busy={action.busy} expert={expert} />
          </RecordingForm>
          {preview}
        </div>
      )}
      {!recording && !starting && (
        <CollectionFooter onBack={() => openDatasets()}>
          {startHint && (
            <p id="collection-start-hint" role="status">
              {t(startHint)}
            </p>
          )}
          <DeliberateButton
            variant="primary"
            icon={<Circle aria-hidden />}
            disabled={startHint !== null}
            aria-describedby={startHint ? 'collection-start-hint' : undefined}
            onClick={start}
          >
            {t('collection.start')}
          </DeliberateButton>
        </CollectionFooter>
      )}
      {work.held && (
        <DampedHoldReleaseDialog
          title={t('collection.dampedHold.title')}
          body={t('collection.dampedHold.body')}
          confirmLabel={t('collection.dampedHold.confirm')}
          busy={work.releasing}
          onConfirm={work.confirmRelease}
        />
      )}
    </div>
  )
}

/** The list of datasets, or one of them. */
const openDatasets = (id = '') => requestAppNavigation(id ? `#/data?dataset_id=${encodeURIComponent(id)}` : '#/data')

/**
 * Holds only the states that block a recording. The form leaves out 'ready' and 'loading' before
 * the lookup, so a new readiness state needs a text here or an exclusion there.
 */
const READINESS_TEXTS = {
  setup_missing: 'collection.readiness.setupMissing',
  setup_unavailable: 'collection.readiness.checkUnavailable',
} as const

/**
 * Accepts null and both spellings of the stop warning. A record with only stop_warning 'x' gives
 * 'x'; one with none of the keys gives an empty text, which hides the notice.
 */
function recordingWarning(recording: JsonObject | null): string {
  return str(firstPresent(recording ?? {}, 'warning', 'stop_warning', 'stopWarning'), '')
}

/**
 * Reports only once both the project and a setup with at least one key are there. The effect runs
 * again whenever either object is replaced, so the tracker can be called more than once for the
 * same project.
 */
function useSetupFunnel(setup: JsonObject) {
  const { data: project } = useResource(api.getActiveProject, [])
  useEffect(() => {
    if (!project || Object.keys(setup).length === 0) return
    const record = asRecord(project)
    trackDeviceSetupFunnelSuccess(projectRecordId(record), setup, { projectType: projectPurpose(record) })
  }, [project, setup])
}
