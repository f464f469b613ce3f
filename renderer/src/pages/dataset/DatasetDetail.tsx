/*
 * Draws the page of one dataset: its integrity, its episodes with their film, and the dialogs that
 * make copies or join tasks. Two records meet here: the list's entry is there at once, while the
 * detail read by useDatasetDetail supplies tasks, quality and diagnosis, and a memo turns both
 * into repair plan, list and rows. Filters and selection are state of this page; replay and view
 * belong to the caller. Repair, batch deletion and quality filter hand a new copy to
 * onOpenCreated, whereas a task rename changes the dataset itself and then reads list and detail
 * again.
 */
import { ListChecks, RefreshCw, Scissors, Share2, Trash2, Wrench } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { flushSync } from 'react-dom'
import { api, getBackendBaseUrl, type JsonObject } from '../../shared/api'
import { writeOrSee } from '../../shared/api/writeOrFind'
import {
  datasetDisplayName,
  datasetFps,
  datasetRecordId,
  datasetRepairDiagnosis,
  datasetRepairName,
} from '../../shared/dataset'
import { useAdvancedSettingsVisible } from '../../shared/desktop/useAdvancedSettingsVisible'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { getLanguage, useT } from '../../shared/i18n'
import { Button, IconButton } from '../../shared/kit/Button'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'
import { ErrorNotice } from '../../shared/kit/layout'
import { asRecord } from '../../shared/records/record'
import { DatasetCopyModal } from './DatasetCopyModal'
import { DatasetEpisodeSection, type EpisodeView } from './DatasetEpisodeSection'
import { DatasetIntegrityModal } from './DatasetIntegrityModal'
import { DatasetIntegrityStrip } from './DatasetIntegrityStrip'
import { DatasetQualityFilter } from './DatasetQualityFilter'
import { showActionSuccess, useDataAction } from './dataActionFeedback'
import {
  buildEpisodeList,
  buildEpisodeRow,
  buildPlayback,
  datasetEpisodes,
  type EpisodeFilter,
  type EpisodeRow,
} from './datasetEpisodeViewModel'
import { buildDatasetRepairViewModel } from './datasetRepairViewModel'
import { presentReplay, shownEpisode } from './datasetReplay'
import { datasetTaskBreakdownOf, uniqueDatasetName } from './dataViewModel'
import { useDatasetBatchDeleteWorkspace } from './useDatasetBatchDeleteWorkspace'
import { useDatasetCopy } from './useDatasetCopy'
import { useDatasetDetail } from './useDatasetDetail'
import { useDatasetIntegrityCheck } from './useDatasetIntegrityCheck'
import { useDatasetQualityFilter } from './useDatasetQualityFilter'
import type { DatasetReplayWorkspace } from './useDatasetReplayWorkspace'

interface DatasetDetailProps {
  /** The dataset as the list has it. */
  dataset: JsonObject
  /** False once the list has it no longer. */
  isListed: boolean
  /**
   * The datasets whose names a new copy has to avoid; the repair and both deletion workspaces are
   * given them.
   */
  datasets: readonly JsonObject[]
  action: AsyncAction
  /**
   * Comes from the caller because this component's own state ends with the dataset it shows. Its
   * record is therefore looked at together with datasetId when the shown episode is chosen.
   */
  replay: DatasetReplayWorkspace
  view: EpisodeView
  onViewChange: (view: EpisodeView) => void
  reloadDatasets: () => unknown
  /**
   * Takes the finished copy, the text to announce and whether somebody still waits for it. The
   * text can be empty, as the quality filter does when the opened copy speaks for itself.
   */
  onOpenCreated: (dataset: JsonObject, message: string, isAwaited: boolean) => unknown
  onBack: () => void
  onTrain: () => void
  onShare: () => void
}

/** One dataset with its episodes. It is drawn anew for each dataset, so nothing of one shows up in another. */
export function DatasetDetail(props: DatasetDetailProps) {
  const { dataset, isListed, datasets, action, replay, view, reloadDatasets, onOpenCreated } = props
  const t = useT()
  const datasetId = datasetRecordId(dataset)
  // Holds a row_key, not an index, since an episode may lack a backend index. It is a wish rather
  // than the answer: shownEpisode settles what is drawn, also from the replay and the filtered
  // list.
  const [selectedEpisodeKey, setSelectedEpisodeKey] = useState('')
  const [filter, setFilter] = useState<EpisodeFilter>('all')
  const [taskFilter, setTaskFilter] = useState('')
  // Set while a rename waits for consent because another task already has the new name. It keeps
  // both names for the dialog, which is shown as long as this is not null.
  const [joining, setJoining] = useState<{ task: string; newName: string } | null>(null)
  // Another task is written into every episode. Whoever opens another dataset meanwhile does not wait for it.
  const rewriting = useDataAction()
  // Joins the caller's action with the rename of this page, so that either one blocks sharing,
  // repair and the episode controls. Training and going back stay possible.
  const busy = action.busy || rewriting.busy
  const read = useDatasetDetail(datasetId, reloadDatasets)
  const { detail, record, diagnosis, marksWaiting } = read
  const preview = read.preview.data
  // Counts the first read only: once preview data is there, a later read goes on behind it without
  // bringing back the loading state.
  const previewLoading = read.preview.loading && !preview
  // The list's name stands in until the detail has been read, and the copies start from the same
  // name.
  const name = datasetDisplayName(detail, datasetDisplayName(dataset))
  const advanced = useAdvancedSettingsVisible()
  const check = useDatasetIntegrityCheck(datasetId)
  const fps = datasetFps(dataset)
  const backendBaseUrl = getBackendBaseUrl()

  // The list is read again after every change; only without episodes of its own, the detail needs it.
  const source = Array.isArray(detail?.episodes) ? detail : dataset

  // Taken out of the record so that the effect depends on the function alone. With the whole
  // record as a dependency, a change of its loading or error state could set off another read.
  const { load } = record
  useEffect(() => {
    // Tells that it is gone.
    if (!isListed) void load()
  }, [isListed, load])

  // Whoever opens a dataset from far down a list begins at its top.
  useEffect(() => void window.scrollTo(0, 0), [])

  // A replay is drawn five times a second, and there may be hundreds of episodes.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the texts change with the language.
  const { known, episodes, total, repair, list, rows } = useMemo(() => {
    // Only the dataset's own record tells tasks and quality; without it every episode would look sound.
    const { known, episodes, total } = datasetEpisodes(source, detail, detail && preview)
    // Comes before list and rows because both need its repairs: the list to filter by them, the
    // rows to show them.
    const repair = buildDatasetRepairViewModel({
      t,
      diagnosis: datasetRepairDiagnosis(detail),
      loading: diagnosis.loading,
      error: diagnosis.error,
      episodeTotal: total,
    })
    const { repairs } = repair
    // Applies both filters, and its result decides which episodes become rows. The unfiltered
    // episodes are returned beside it, since the copies and selectCandidate must also reach what a
    // filter hides.
    const list = buildEpisodeList({ t, episodes, known, total, repairs, filter, taskFilter, fps })
    const context = { t, preview, backendBaseUrl, repairs }
    const rows = list.listed.map((episode) => buildEpisodeRow(episode, context))
    return { known, episodes, total, repair, list, rows }
  }, [
    source,
    detail,
    preview,
    diagnosis.loading,
    diagnosis.error,
    filter,
    taskFilter,
    fps,
    backendBaseUrl,
    getLanguage(),
  ])

  /** A mark that waits for its turn is seen to be set. */
  function withMark(row: EpisodeRow): EpisodeRow {
    // The map is asked by backend index, with -1 for a row that has none. Undefined means that
    // nothing waits, while false is a waiting removal of the mark and has to be drawn too; a plain
    // truth test would lose it. The row is copied, as the memo still holds the original.
    const reviewMarked = marksWaiting.get(row.backendIndex ?? -1)
    return reviewMarked === undefined ? row : { ...row, reviewMarked }
  }

  // Does not touch the source dataset's entry here: the backend is asked for a repaired dataset
  // under dataset_name, and what comes back is opened as a new one. The dialog is opened further
  // down with a name that uniqueDatasetName has checked against the list.
  const repairCopy = useDatasetCopy({
    create: (dataset_name) => api.repairDataset(datasetId, { dataset_name }),
    onCreated: (copy, isAwaited) => onOpenCreated(copy, t('data.alert.repaired'), isAwaited),
  })
  // Gets all episodes as well as the listed ones, so what is marked can be told from what the
  // filters show at the moment.
  const batch = useDatasetBatchDeleteWorkspace({
    datasetId,
    datasetName: name,
    episodes,
    listed: list.listed,
    datasets,
    onCreatedCopy: (copy, isAwaited) => onOpenCreated(copy, t('data.batchDelete.success'), isAwaited),
  })

  // Works on all episodes whatever the filters say, so a candidate may be hidden from the list;
  // selectCandidate below brings it back.
  const quality = useDatasetQualityFilter({
    datasetId,
    datasetName: name,
    episodes,
    datasets,
    // One that opens by itself says enough.
    onCreatedCopy: (copy, isAwaited) =>
      onOpenCreated(copy, isAwaited && datasetRecordId(copy) ? '' : t('data.batchDelete.success'), isAwaited),
  })

  // The episode for film, highlight and replay button. It is worked out at each drawing from
  // replay, filters and selection, so no effect has to correct the selection when the list
  // shrinks.
  const episode = shownEpisode(replay.record, datasetId, episodes, list.listed, selectedEpisodeKey)

  // For the repairable and similar filters; the task filter stays as it is. Without the reset, the
  // selection could point to an episode that the new filter hides.
  function changeFilter(next: EpisodeFilter) {
    setFilter(next)
    // The first of the list comes into view.
    setSelectedEpisodeKey('')
  }

  /** Also one that a filter hides. */
  function selectCandidate(index: number) {
    // The index is the backend's, so episodes without one are passed over even if their number is
    // the same. An index that is not found leaves filters, selection and scroll position alone.
    const candidate = episodes.find((one) => one.has_backend_index && one.episode_index === index)
    if (!candidate) return
    // At once: where a filter has left no episode, there is no film yet to bring into sight.
    flushSync(() => {
      // Filters give way only when they hide the candidate. With 'repairable' chosen and a sound
      // episode 7 asked for, both filters are reset; if episode 7 is listed already, they stay.
      if (!list.listed.includes(candidate)) {
        setFilter('all')
        setTaskFilter('')
      }
      // Set in the same flush as the filters, so the list and the film change in one drawing and
      // the query below finds the new elements.
      setSelectedEpisodeKey(candidate.row_key)
    })
    // The film, or what stands in its place, can lie below the window's edge.
    document.querySelector('.playback > :nth-child(2)')?.scrollIntoView({ block: 'nearest' })
    // What was pressed stays in sight, also where the film is higher than the rest of the window.
    document.activeElement?.scrollIntoView({ block: 'nearest' })
  }

  // Answers the inline editor. False stands for an empty name, a name that needs consent first, or
  // a write that failed; true means the name holds, whether it was written now or had not changed.
  async function renameEpisodeTask(task: string, newName: string) {
    if (!newName) return false
    // Nothing has to be sent for an unchanged name, but the usual success is still shown.
    if (newName === task) {
      showActionSuccess(t('data.alert.updated'))
      return true
    }
    // Renaming onto an existing task merges the two, and afterwards nothing tells which episodes
    // had which. With the tasks pick and place, renaming pick to place therefore sends nothing
    // yet: it opens the dialog, whose confirmation calls changeTask.
    if (list.tasks.some((other) => other.task === newName)) {
      setJoining({ task, newName })
      return false
    }
    return changeTask(task, newName)
  }

  // Writes without asking; the checks for empty, equal and taken names are made in
  // renameEpisodeTask. It gives true once the change is written, so the caller may close its
  // editor or dialog.
  async function changeTask(task: string, newName: string) {
    // Without a task to rename, the dataset gets its first.
    const change = task ? { task_rename: { from_task: task, to_task: newName } } : { task_text: newName }
    // The second function reads the dataset anew and tells whether the change is there. Both
    // halves of the test matter: when pick is joined to place, place existed before, so [pick,
    // place] gives false and only [place], with pick gone, gives true.
    const renaming = () =>
      writeOrSee(
        () => api.updateDataset(datasetId, change),
        async () => {
          const tasks = datasetTaskBreakdownOf(asRecord(await api.getDataset(datasetId))).map((item) => item.task)
          return tasks.includes(newName) && !tasks.includes(task)
        },
      )
    // After a failed write nothing is read again and the filter stays, as the old names still
    // hold.
    if (!(await rewriting.run(renaming, t('data.alert.updated')))) return false
    // The list and the detail are read separately, and the filter waits for the detail. It looks
    // at the selection of that later moment: somebody who has turned to another task meanwhile
    // stays there, and only a filter still on the old name moves to the new one.
    reloadDatasets()
    // The filter follows once the episodes have the new name.
    void read.load().then(() => setTaskFilter((selected) => (task && selected === task ? newName : selected)))
    // Given before the reading has ended, so the editor does not stay open for a reload.
    return true
  }

  // When the record cannot be read, the error with its refresh button replaces integrity strip and
  // episodes, while header and footer remain. The dialogs stand outside that choice, so a failed
  // read does not take away a copy's open form. Marks that wait are laid over the rows here,
  // outside the memo, which spares building all rows again for one mark.
  return (
    <article className="dataset-detail">
      <header className="dataset-detail__header">
        <div className="dataset-detail__title">
          <button type="button" onClick={props.onBack}>
            {t('data.backToList')}
          </button>
          <h1 className="clamped" title={name} tabIndex={-1}>
            {name}
          </h1>
        </div>
        <Button variant="secondary" onClick={props.onTrain}>
          {t('data.action.train')}
        </Button>
        {advanced && (
          <IconButton
            icon={
              check.button.state === 'active' ? (
                <RefreshCw className="spinner" aria-hidden />
              ) : (
                <ListChecks aria-hidden />
              )
            }
            label={t(check.button.labelKey)}
            disabled={check.button.state === 'active'}
            onClick={check.press}
          />
        )}
        <IconButton
          icon={<Share2 aria-hidden />}
          label={t('data.action.shareHf')}
          disabled={busy}
          onClick={props.onShare}
        />
      </header>
      {record.error ? (
        <div className="dataset-unread">
          <ErrorNotice error={record.error} />
          <Button variant="primary" icon={<RefreshCw aria-hidden />} onClick={read.load}>
            {t('common.refresh')}
          </Button>
        </div>
      ) : (
        <>
          <DatasetIntegrityStrip
            repair={repair}
            busy={busy || record.loading}
            onViewAffected={() => changeFilter('repairable')}
            onRepair={() => repairCopy.open(uniqueDatasetName(datasetRepairName(dataset), datasets))}
            onRetry={diagnosis.load}
          />
          <DatasetEpisodeSection
            view={view}
            onViewChange={props.onViewChange}
            list={list}
            rows={marksWaiting.size > 0 ? rows.map(withMark) : rows}
            playback={buildPlayback({
              t,
              dataset,
              preview,
              backendBaseUrl,
              episode,
              frameMode: view.camera,
              replay: presentReplay(replay.record, fps),
            })}
            loading={record.loading || (!known && previewLoading)}
            preview={{ ...read.preview, loading: previewLoading }}
            busy={busy || record.loading}
            total={total}
            filter={filter}
            taskFilter={taskFilter}
            selectedKey={episode?.row_key ?? ''}
            reviewingIndex={read.reviewingIndex}
            canReplay={replay.canStart && episode?.has_backend_index === true}
            replaying={replay.running !== null}
            batch={batch}
            qualitySlot={
              advanced && (
                <DatasetQualityFilter
                  filter={quality}
                  selectedEpisodeIndex={episode?.has_backend_index ? episode.episode_index : null}
                  onSelectEpisode={selectCandidate}
                />
              )
            }
            onFilterChange={changeFilter}
            onTaskFilterChange={setTaskFilter}
            onTaskRename={renameEpisodeTask}
            onOpenBatchDelete={() => {
              // Marking starts without the episode filter; a task filter is kept, so the episodes
              // of one task can be picked out.
              setFilter('all')
              batch.open()
            }}
            onSelectEpisode={setSelectedEpisodeKey}
            onToggleReview={(index) => {
              // The row gives a backend index, but the toggle wants the episode, which is looked
              // up by the same rule as in selectCandidate.
              const marked = episodes.find((one) => one.has_backend_index && one.episode_index === index)
              if (marked) void read.toggleEpisodeReview(marked)
            }}
            onReplay={() => episode && replay.openConfirmation(datasetId, episode)}
          />
        </>
      )}
      <footer className="dataset-footer">
        <Button variant="secondary" onClick={props.onBack}>
          {t('common.back')}
        </Button>
        <Button variant={record.error || repair.canRepair ? 'secondary' : 'primary'} onClick={props.onTrain}>
          {t('common.next')}
        </Button>
      </footer>

      <DatasetCopyModal
        copy={repairCopy}
        title={t('data.integrity.modal.title')}
        hint={t('data.integrity.modal.hint', { name })}
        summary={repair.summary}
        nameLabel={t('data.integrity.modal.name')}
        note={t('data.integrity.modal.sourceSafe')}
        submitLabel={t('data.integrity.modal.submit')}
        busyLabel={t('data.integrity.modal.creating')}
        submitIcon={<Wrench aria-hidden />}
        submitTone="primary"
      >
        <section className="repair-plan" aria-label={t('data.integrity.modal.plan')}>
          <h3>{t('data.integrity.modal.plan')}</h3>
          <ul>
            {repair.plan.map(({ key, action, episodeLabel, label, reason }) => (
              <li key={key}>
                {action === 'remove' ? <Trash2 aria-hidden /> : <Scissors aria-hidden />}
                <strong>{episodeLabel}</strong>
                <span>{reason}</span>
                <span className="episode-badge" data-tone={action}>
                  {label}
                </span>
              </li>
            ))}
          </ul>
        </section>
        {repair.evidence && (
          <details>
            <summary>{t('data.integrity.modal.evidence')}</summary>
            <p>{repair.evidence}</p>
          </details>
        )}
      </DatasetCopyModal>
      <DatasetCopyModal
        copy={batch.copy}
        title={t('data.batchDelete.modal.title')}
        hint={t('data.batchDelete.modal.hint', { count: batch.selectedIndices.size })}
        summary={[
          { label: t('data.batchDelete.modal.source'), value: name },
          {
            label: t('data.batchDelete.modal.change'),
            value: t('data.batchDelete.modal.episodeChange', {
              source: batch.availableIndices.length,
              result: batch.availableIndices.length - batch.selectedIndices.size,
            }),
          },
        ]}
        nameLabel={t('data.batchDelete.modal.name')}
        note={t('data.batchDelete.modal.sourceSafe')}
        submitLabel={t('data.batchDelete.modal.submit')}
        busyLabel={t('data.batchDelete.modal.creating')}
        submitIcon={<Trash2 aria-hidden />}
        submitTone="danger"
      />
      {joining && (
        <ConfirmDialog
          title={t('data.taskFilter.joinTitle')}
          confirmLabel={t('data.taskFilter.join')}
          confirmTone="danger"
          busy={rewriting.busy}
          dismissible
          onClose={() => setJoining(null)}
          onConfirm={async () => {
            // Closes after a successful write only. After a failure the dialog stays with both
            // names, and confirming again repeats the attempt.
            if (await changeTask(joining.task, joining.newName)) setJoining(null)
          }}
        >
          <p>{t('data.taskFilter.joinWarning', { task: joining.newName })}</p>
        </ConfirmDialog>
      )}
      {check.reportOpen && (
        <DatasetIntegrityModal job={check.job} datasetName={name} onRecheck={check.start} onClose={check.closeReport} />
      )}
    </article>
  )
}
