/*
 * Draws the list of trainings in a card whose busy flag follows loading. Each row arrives ready to
 * show from the view model, so nothing is sorted, fetched or selected here: a click hands the row
 * itself to onSelect or onDelete, and the new state returns through the props. Rows with an id get
 * both buttons, and rows without one are plain text. Reasons for unread jobs stand above the list.
 */
import { Trash2 } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { IconButton } from '../../shared/kit/Button'
import { CardHeader } from '../../shared/kit/CardHeader'
import { Notice } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import { Skeleton } from '../../shared/kit/Skeleton'
import { TrainingStateBadge } from './TrainingStateBadge'
import type { TrainingHistoryRowViewModel } from './trainingHistoryViewModel'
import type { TrainingJobTarget } from './trainingJob'

interface TrainingHistorySectionProps {
  rows: readonly TrainingHistoryRowViewModel[]
  /**
   * May be true while rows are already there: those stay in view and placeholders only fill up the
   * rest.
   */
  loading: boolean
  /** Why some jobs could not be read, so that the list may not be whole. */
  unread: readonly string[]
  onSelect: (target: TrainingJobTarget) => void
  onDelete: (target: TrainingJobTarget) => void
}

/**
 * Placeholders up to a list of four, with the numbers as their React keys. While loading with one
 * row present, slice(1) leaves 2, 3 and 4, so three skeletons follow it; from four rows on, none
 * do.
 */
const ROWS_TO_COME = [1, 2, 3, 4]

/**
 * The text for an empty list needs three things at once: no rows, no loading and no unread reason.
 * Otherwise it would claim that there are no jobs when they are merely not known yet. Each reason
 * is also its React key, so the reasons must differ from one another.
 */
export function TrainingHistorySection({ rows, loading, unread, onSelect, onDelete }: TrainingHistorySectionProps) {
  const t = useT()
  return (
    <PanelCard as="article" className="training-history" busy={loading}>
      <CardHeader title={t('model.history')} />
      {unread.map((reason) => (
        <Notice key={reason} tone="warning">
          {reason}
        </Notice>
      ))}
      {rows.length === 0 && !loading && unread.length === 0 && <p>{t('model.empty.jobsBody')}</p>}
      <ul>
        {rows.map((row) => (
          <li key={row.key} data-selected={row.selected}>
            {row.id ? (
              <>
                <button type="button" aria-pressed={row.selected} title={row.jobLabel} onClick={() => onSelect(row)}>
                  <HistoryRow row={row} />
                </button>
                <IconButton
                  variant="danger"
                  icon={<Trash2 aria-hidden />}
                  label={t('common.delete')}
                  onClick={() => onDelete(row)}
                />
              </>
            ) : (
              <div>
                <strong>{row.title}</strong>
                <span className="training-history__meta">
                  {row.timeLabel}
                  <TrainingStateBadge label={row.statusLabel} tone={row.statusTone} />
                </span>
              </div>
            )}
          </li>
        ))}
        {loading &&
          ROWS_TO_COME.slice(rows.length).map((row) => (
            <li key={row} aria-hidden>
              <Skeleton parts={['title', 'text', 'hint']} />
            </li>
          ))}
      </ul>
    </PanelCard>
  )
}

/**
 * The content of a row that can be selected. The download mark is spread in as an array of one or
 * none, so a missing one leaves no stray separator in the joined text.
 */
function HistoryRow({ row }: { row: TrainingHistoryRowViewModel }) {
  const t = useT()
  return (
    <>
      <strong className="clamped">{row.title}</strong>
      <TrainingStateBadge label={row.statusLabel} tone={row.statusTone} />
      <span className="training-history__meta">
        {[row.modeLabel, ...row.badges, ...(row.downloaded ? [t('model.history.downloaded')] : []), row.timeLabel].join(
          ' · ',
        )}
      </span>
    </>
  )
}
