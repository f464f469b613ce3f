import { Trash2 } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { IconButton } from '../../shared/kit/Button'
import { CardHeader } from '../../shared/kit/CardHeader'
import { Notice } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import { TrainingStateBadge } from './TrainingStateBadge'
import type { TrainingHistoryRowViewModel } from './trainingHistoryViewModel'
import type { TrainingJobTarget } from './trainingJob'

interface TrainingHistorySectionProps {
  rows: readonly TrainingHistoryRowViewModel[]
  loading: boolean
  /** Some jobs could not be read, so the list may not be whole. */
  incomplete: boolean
  onSelect: (target: TrainingJobTarget) => void
  onDelete: (target: TrainingJobTarget) => void
}

export function TrainingHistorySection({ rows, loading, incomplete, onSelect, onDelete }: TrainingHistorySectionProps) {
  const t = useT()
  return (
    <PanelCard as="article" className="training-history">
      <CardHeader title={t('model.history')} />
      {incomplete && <Notice tone="warning">{t('common.apiUnavailable')}</Notice>}
      {rows.length === 0 && !incomplete && <p>{t(loading ? 'common.loading' : 'model.empty.jobsBody')}</p>}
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
      </ul>
    </PanelCard>
  )
}

function HistoryRow({ row }: { row: TrainingHistoryRowViewModel }) {
  const t = useT()
  return (
    <>
      <strong>{row.title}</strong>
      <TrainingStateBadge label={row.statusLabel} tone={row.statusTone} />
      <span className="training-history__meta">
        {[row.modeLabel, ...row.badges, ...(row.downloaded ? [t('model.history.downloaded')] : []), row.timeLabel].join(
          ' · ',
        )}
      </span>
    </>
  )
}
