/*
 * Lays out the episodes of a dataset: task tabs, batch and quality tools, the filtered list and,
 * beside it, the film of the selected episode. It holds no state: view, filters, selection and
 * batch marks come in as props, and each press goes back through a callback to the caller, which
 * draws the section again. Batch mode changes what is offered, as its toolbar takes the place of
 * the delete button and the quality tools. Choice, the row of toggle buttons at the end, serves
 * view mode, filter and camera alike.
 */
import { Images, List, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import type { InlineEditSaveResult } from '../../shared/kit/InlineEditableValue'
import { EmptyState } from '../../shared/kit/layout'
import { Skeleton } from '../../shared/kit/Skeleton'
import type { buildEpisodeList, buildPlayback, EpisodeFilter, EpisodeRow, FrameMode } from './datasetEpisodeViewModel'
import { EpisodeBatchToolbar } from './EpisodeBatchToolbar'
import { EpisodeList } from './EpisodeList'
import { EpisodePlayback, type EpisodePreviewState } from './EpisodePlayback'
import { EpisodeTaskTabs } from './EpisodeTaskTabs'
import type { useDatasetBatchDeleteWorkspace } from './useDatasetBatchDeleteWorkspace'

/** How the operator likes to look at episodes; it stays from one dataset to the next. */
export interface EpisodeView {
  mode: 'list' | 'thumb'
  /**
   * Chooses the first or last frame, for the pictures in the list and for the playback the caller
   * builds, so both show the same moment.
   */
  camera: FrameMode
  layout: 'horizontal' | 'vertical'
}

/**
 * List and rows describe the same filtered episodes: list carries summary, tasks and filter
 * choices, rows what is drawn. They come separately because the caller may lay waiting review
 * marks over the rows.
 */
interface DatasetEpisodeSectionProps {
  view: EpisodeView
  onViewChange: (view: EpisodeView) => void
  list: ReturnType<typeof buildEpisodeList>
  rows: readonly EpisodeRow[]
  playback: ReturnType<typeof buildPlayback>
  /** The episodes are still being read. */
  loading: boolean
  preview: EpisodePreviewState
  busy: boolean
  /** Null when the backend gave no list of episodes. */
  total: number | null
  filter: EpisodeFilter
  taskFilter: string
  /**
   * The episode really shown, which the caller works out; it need not be the one pressed last.
   */
  selectedKey: string
  reviewingIndex: number | null
  canReplay: boolean
  replaying: boolean
  batch: ReturnType<typeof useDatasetBatchDeleteWorkspace>
  /**
   * Drawn as it comes. The caller passes false when advanced settings are hidden, and React draws
   * nothing for that.
   */
  qualitySlot: ReactNode
  onFilterChange: (filter: EpisodeFilter) => void
  onTaskFilterChange: (task: string) => void
  /**
   * The answer goes to the inline editor in the tabs, so it has to tell whether the name was taken
   * over.
   */
  onTaskRename: (task: string, name: string) => Promise<InlineEditSaveResult>
  onOpenBatchDelete: () => void
  onSelectEpisode: (key: string) => void
  /**
   * Takes the backend's index, unlike onSelectEpisode, which takes a row key.
   */
  onToggleReview: (index: number) => void
  onReplay: () => unknown
}

/**
 * Four placeholders for the list while the first episodes are read; their number says nothing
 * about how many will come.
 */
const EPISODES_TO_COME = ['control', 'control', 'control', 'control'] as const

export function DatasetEpisodeSection(props: DatasetEpisodeSectionProps) {
  const { view, onViewChange, list, rows, playback, loading, busy, total, filter, batch, onFilterChange } = props
  const t = useT()
  // The const assertion keeps the values as literals. Without it they would widen to string, and
  // Choice could no longer hand back a mode or camera that fits EpisodeView.
  const choices = {
    mode: [
      { value: 'list', label: t('data.detail.viewList'), icon: <List aria-hidden /> },
      { value: 'thumb', label: t('data.detail.viewThumb'), icon: <Images aria-hidden /> },
    ],
    camera: [
      { value: 'first', label: t('data.frame.first') },
      { value: 'last', label: t('data.frame.last') },
    ],
  } as const
  // Batch deletion needs more than one available episode, since a copy of a single one without it
  // would have 1 - 1 = 0 left. Loading is asked about only when there are no rows, so a reload
  // keeps the present list in sight instead of flashing the skeleton. Outside batch mode marked is
  // null rather than an empty set, which separates no marking from nothing marked yet.
  return (
    <section className="episodes">
      <header className="episodes__header">
        <h2>{t('data.detail.episode')}</h2>
        <p>{list.summary}</p>
        <Choice
          label={t('data.detail.viewMode')}
          options={choices.mode}
          value={view.mode}
          onChange={(mode) => onViewChange({ ...view, mode })}
        />
        {!batch.mode && batch.availableIndices.length > 1 && (
          <Button
            variant="secondary"
            compact
            icon={<Trash2 aria-hidden />}
            disabled={busy}
            onClick={props.onOpenBatchDelete}
          >
            {t('data.batchDelete.action')}
          </Button>
        )}
      </header>
      {batch.mode && <EpisodeBatchToolbar batch={batch} busy={busy} />}
      {list.tasks.length > 0 && (
        <EpisodeTaskTabs
          tasks={list.tasks}
          total={total ?? 0}
          selected={props.taskFilter}
          busy={busy}
          onSelect={props.onTaskFilterChange}
          onRename={props.onTaskRename}
        />
      )}
      {/* It marks episodes for a copy, too: one choice at a time. */}
      {!batch.mode && props.qualitySlot}
      <div className="episodes__panes">
        <div className="episodes__pane">
          <div className="episodes__choices">
            {list.filters.length > 0 && (
              <Choice
                label={t('data.integrity.filter.label')}
                options={list.filters}
                value={filter}
                // A second press takes the filter away.
                onChange={(next) => onFilterChange(next === filter ? 'all' : next)}
              />
            )}
            {playback.videos.length > 1 && (
              <Choice
                label={t('data.frame.group')}
                options={choices.camera}
                value={view.camera}
                onChange={(camera) => onViewChange({ ...view, camera })}
              />
            )}
          </div>
          {rows.length === 0 ? (
            loading ? (
              <Skeleton parts={EPISODES_TO_COME} />
            ) : (
              <EmptyState title={t('common.empty')} />
            )
          ) : (
            <EpisodeList
              rows={rows}
              mode={view.mode}
              camera={view.camera}
              selectedKey={props.selectedKey}
              busy={busy}
              marked={batch.mode ? batch.selectedIndices : null}
              reviewingIndex={props.reviewingIndex}
              onSelect={props.onSelectEpisode}
              onToggleMark={batch.toggle}
              onToggleReview={props.onToggleReview}
            />
          )}
        </div>
        {/* Without an episode there is nothing that the backend could have left out. */}
        {(playback.name || loading) && (
          <EpisodePlayback
            playback={playback}
            preview={props.preview}
            layout={view.layout}
            onToggleLayout={() =>
              onViewChange({ ...view, layout: view.layout === 'horizontal' ? 'vertical' : 'horizontal' })
            }
            canReplay={props.canReplay}
            replaying={props.replaying}
            busy={busy}
            onReplay={props.onReplay}
          />
        )}
      </div>
    </section>
  )
}

/**
 * Value is inferred from options and value together, so an option that the current value's type
 * does not know fails to compile.
 */
interface ChoiceProps<Value extends string> {
  label: string
  options: readonly { value: Value; label: string; icon?: ReactNode }[]
  value: Value
  /**
   * Also called for the option that is pressed already. The filter relies on this: with
   * 'repairable' active, pressing it again arrives here as 'repairable' and is turned into 'all'.
   * View mode and camera simply set the same value again.
   */
  onChange: (value: Value) => void
}

/**
 * The pressed state follows value alone, so a caller that ignores onChange sees no change. An
 * option with an icon shows no text; its label then serves as tooltip, and as the accessible name
 * in either case.
 */
function Choice<Value extends string>({ label, options, value, onChange }: ChoiceProps<Value>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: these buttons are no set of fields.
    <div className="choice" role="group" aria-label={label}>
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          aria-pressed={option.value === value}
          aria-label={option.label}
          title={option.icon ? option.label : undefined}
          onClick={() => onChange(option.value)}
        >
          {option.icon ?? option.label}
        </button>
      ))}
    </div>
  )
}
