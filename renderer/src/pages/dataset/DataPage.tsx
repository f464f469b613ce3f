/*
 * Shows the datasets as a list or, once one is selected, its detail, with replay, merging,
 * deletion and Hugging Face exchange arranged around them. One list read through useResource feeds
 * all of this, and handlers reload it silently after a change. What is on screen follows from
 * selectedId, with the dataset_id in the address as fallback until the operator returns to the
 * list. An id that is wanted but not yet listed counts as expected, and the list stays up
 * meanwhile.
 */
import { useCallback, useState } from 'react'
import { api, type JsonObject } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import { datasetDisplayName, datasetRecordId } from '../../shared/dataset'
import { useResource } from '../../shared/hooks/useResource'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import type { InlineEditSaveResult } from '../../shared/kit/InlineEditableValue'
import { ErrorNotice } from '../../shared/kit/layout'
import { ScreenPlaceholder } from '../../shared/kit/ScreenPlaceholder'
import { inlineNameConflictMessage } from '../../shared/nameEdit'
import { readDatasets } from '../../shared/readDatasets'
import { asRecord } from '../../shared/records/record'
import { useLateListing } from '../../shared/savedDataset'
import { DataDatasetListSection } from './DataDatasetListSection'
import { DatasetDeleteModal } from './DatasetDeleteModal'
import { DatasetDetail } from './DatasetDetail'
import type { EpisodeView } from './DatasetEpisodeSection'
import { DatasetHuggingFace } from './DatasetHuggingFaceModal'
import { DatasetMergeModal } from './DatasetMergeModal'
import { DatasetReplay } from './DatasetReplay'
import { showActionSuccess, showReplayUnread, useDataAction } from './dataActionFeedback'
import { buildDatasetCards, datasetNameIsTaken } from './dataViewModel'
import { HubImports } from './HubImports'
import { useDatasetDeletion } from './useDatasetDeletion'
import { useDatasetHuggingFaceWorkspace } from './useDatasetHuggingFaceWorkspace'
import { useDatasetMergeWorkspace } from './useDatasetMergeWorkspace'
import { useDatasetReplayWorkspace } from './useDatasetReplayWorkspace'
import '../../styles/dataset.css'

/**
 * One shared array, so that the hooks below get the same reference on each render before the list
 * has loaded; a fresh [] would look like a change every time.
 */
const NONE: JsonObject[] = []

export function DataPage() {
  const t = useT()
  const { status, data, error, reload } = useResource(readDatasets, [])
  const datasets = data ?? NONE
  const { data: activeReplay, reload: reloadReplay } = useResource(loadActiveReplay, [])
  const [selectedId, setSelectedId] = useState('')
  // The address goes on naming the dataset that it once opened.
  const [listReturned, setListReturned] = useState(false)
  /** A new dataset that the list still lacks, and that is no longer waited for. */
  const [unopenedId, setUnopenedId] = useState('')
  // Kept on the page because DatasetDetail is keyed by the dataset id and remounts for another
  // one; the chosen mode, camera and layout outlive that.
  const [view, setView] = useState<EpisodeView>({ mode: 'list', camera: 'first', layout: 'horizontal' })
  const action = useDataAction()
  // What moves many gigabytes can take minutes, and nothing else waits for it.
  const merging = useDataAction()
  const deleting = useDataAction()

  /** Neither of the two waits for the other. */
  function reloadSilently() {
    void reloadReplay({ silent: true })
    return reload({ silent: true })
  }
  const replay = useDatasetReplayWorkspace({
    action,
    activeReplay,
    // The mirror of reloadSilently: the returned promise is that of the replay, so whoever awaits
    // it has waited for the replay state and not for the list.
    refreshDatasetsSilently() {
      void reload({ silent: true })
      return reloadReplay({ silent: true })
    },
  })
  const hub = useDatasetHuggingFaceWorkspace({
    datasets,
    refreshDatasetsSilently: reloadSilently,
    onOpenImportedDataset: (dataset) => openDataset(datasetRecordId(dataset)),
  })
  const merge = useDatasetMergeWorkspace({
    action: merging,
    datasets,
    onCreated: (dataset, isAwaited) => openCreated(dataset, t('data.alert.merged'), isAwaited),
  })
  const deletion = useDatasetDeletion({
    action: deleting,
    onDeleted(id) {
      // Clears the selection only if the deleted dataset is still the one shown. Left selected, it
      // would stay on screen through lastListed even after the list had dropped it.
      setSelectedId((shown) => (shown === id ? '' : shown))
      void reloadSilently()
    },
  })

  const listed = datasets.find((dataset) => selectedId && datasetRecordId(dataset) === selectedId)
  // Remembers the newest listed record of the selection. Setting state while rendering makes React
  // render again at once; the inequality test ends that, since find returns the same object until
  // the list is replaced.
  const [lastListed, setLastListed] = useState(listed)
  if (listed && listed !== lastListed) setLastListed(listed)
  // One that somebody else has deleted does not vanish from under the operator's hands.
  const selected = listed ?? (selectedId && datasetRecordId(lastListed) === selectedId ? lastListed : undefined)
  const isListed = (id: string) => datasets.some((dataset) => datasetRecordId(dataset) === id)
  // An explicit selection wins over the address. With dataset_id=a in the hash and nothing
  // selected, 'a' is wanted; after returnToList the result is '' although the hash still says 'a'.
  const wantedId = selectedId || (listReturned ? '' : datasetIdFromHash())
  if (!selectedId && wantedId && isListed(wantedId)) setSelectedId(wantedId)

  // The backend may list a new one only some seconds after it was made.
  const lookAgain = useCallback(() => reload({ silent: true }), [reload])
  // After goOn, wantedId is empty and the id lives on in unopenedId: it is still looked for, yet
  // nothing selects it when it appears. Once it is listed, this becomes ''.
  const lateId = wantedId || (isListed(unopenedId) ? '' : unopenedId)
  const isExpected = useLateListing(selected ? '' : lateId, lookAgain)

  /** Whoever does something else meanwhile is not torn away from it when the new one is there. */
  function goOn() {
    setUnopenedId(lateId)
    setSelectedId('')
    setListReturned(true)
  }

  function openDataset(id: string) {
    setSelectedId(id)
    setListReturned(false)
  }

  /** A new dataset opens as soon as the list has it, unless its operator has gone on to something else. */
  async function openCreated(dataset: JsonObject, message: string, isAwaited: boolean) {
    if (message) showActionSuccess(message)
    const id = datasetRecordId(dataset)
    await reloadSilently()
    // selectedId is the value from the render that made this callback, shown the current one. If
    // that was 'a' and 'b' has been opened meanwhile, 'b' stays; if 'a' is still shown, the new id
    // takes over, listed or not.
    if (id && isAwaited) setSelectedId((shown) => (shown === selectedId ? id : shown))
  }

  function returnToList() {
    setSelectedId('')
    // Without this flag a dataset_id left in the address would select the same dataset again on
    // the next render.
    setListReturned(true)
    hub.close()
    // Somebody else may have deleted it meanwhile.
    void reloadSilently()
  }

  async function renameDatasetInline(id: string, name: string): Promise<InlineEditSaveResult> {
    if (!name) return false
    const fieldError = t('common.nameDuplicate')
    if (datasetNameIsTaken(name, datasets, id)) return { ok: false, fieldError }
    // The second function reads the list afresh and tells whether this id already bears exactly
    // this name, so the outcome can be seen from the stored data.
    const renaming = () =>
      writeOrSee(
        () => api.updateDataset(id, { dataset_name: name }),
        async () =>
          (await readDatasets()).some((item) => datasetRecordId(item) === id && datasetDisplayName(item) === name),
      )
    const result = await action.runResult(renaming, t('data.alert.updated'))
    if (!result.ok) return { ok: false, fieldError: inlineNameConflictMessage(result.error, fieldError) }
    void reloadSilently()
    return { ok: true }
  }

  function screen() {
    // An error takes the whole screen only before the list is ready; after that it appears as a
    // notice within the list, and the cards stay.
    if (error && status !== 'ready') {
      return <ScreenPlaceholder title={t('data.title')} error={error} onRetry={reload} />
    }
    if (status !== 'ready') {
      return (
        <p className="screen-loading" role="status">
          {t('data.loading')}
        </p>
      )
    }
    if (selected) {
      return (
        <DatasetDetail
          key={selectedId}
          dataset={selected}
          isListed={listed !== undefined}
          datasets={datasets}
          action={action}
          replay={replay}
          view={view}
          onViewChange={setView}
          reloadDatasets={reloadSilently}
          onOpenCreated={openCreated}
          onBack={returnToList}
          onTrain={() => openTraining(selectedId)}
          onShare={() => hub.openUploadFor(selectedId)}
        />
      )
    }
    return (
      <>
        <DataDatasetListSection
          notices={
            <>
              <ErrorNotice error={error} />
              <HubImports jobs={hub.otherImports} />
              {isExpected && (
                <p className="screen-loading" data-part="true" role="status">
                  {t('data.loading')}
                </p>
              )}
            </>
          }
          isExpectingMore={isExpected}
          cards={buildDatasetCards(datasets, t)}
          busy={action.busy}
          canMerge={merge.canOpen && !merging.busy}
          onCollect={() => {
            window.location.hash = '#/collection'
          }}
          onImportHf={hub.openImport}
          onOpenMerge={merge.open}
          onOpenDataset={openDataset}
          onRenameDataset={renameDatasetInline}
          onDeleteDataset={(id) => deletion.choose(datasets.find((dataset) => datasetRecordId(dataset) === id) ?? null)}
          onTrainDataset={openTraining}
          onReRecord={(query) => {
            window.location.hash = query ? `#/collection?${query}` : '#/collection'
          }}
          onShareDataset={hub.openUploadFor}
        />
        <footer className="dataset-footer">
          <Button
            variant="secondary"
            onClick={() => {
              window.location.hash = '#/device'
            }}
          >
            {t('data.footer.backDevice')}
          </Button>
          <Button variant={datasets.length > 0 ? 'primary' : 'secondary'} onClick={() => openTraining('')}>
            {t('data.footer.nextTraining')}
          </Button>
        </footer>
        {merge.isOpen && <DatasetMergeModal merge={merge} />}
      </>
    )
  }

  // goOn runs in the capture phase, ahead of the clicked control's own handler. A click on a card
  // thus first drops the expected dataset, and then openDataset selects the clicked one, whose
  // setters come last and win.
  return (
    <div className="datasets" onClickCapture={isExpected ? goOn : undefined}>
      <DatasetReplay replay={replay} />
      {screen()}
      {deletion.target && (
        <DatasetDeleteModal
          dataset={deletion.target}
          busy={deletion.busy}
          onClose={deletion.cancel}
          onConfirm={deletion.confirm}
        />
      )}
      <DatasetHuggingFace hub={hub} />
    </div>
  )
}

/** The replay that has the arm, if any. */
async function loadActiveReplay() {
  try {
    const replay = await api.getActiveDatasetReplay()
    return replay === null ? null : asRecord(replay)
  } catch (error) {
    // An arm that may be moving is not passed over in silence.
    showReplayUnread(error)
    return null
  }
}

/** The dataset that another screen wants to see opened here. */
function datasetIdFromHash(hash = window.location.hash): string {
  // Example: '#/x?dataset_id=%20a%20' is split at the '?', and the value is decoded and trimmed to
  // 'a'. A hash without '?' leaves undefined, hence no parameters and ''.
  return new URLSearchParams(hash.split('?')[1]).get('dataset_id')?.trim() ?? ''
}

function openTraining(datasetId: string) {
  // Encoding keeps an id such as 'a&b' in one parameter, as 'a%26b'. The footer passes '' and so
  // gets the address without a dataset_id.
  window.location.hash = datasetId ? `#/model?dataset_id=${encodeURIComponent(datasetId)}` : '#/model'
}
