/*
 * Shows how many episodes are ticked for deletion and offers to select all, clear, cancel or
 * continue. The batch workspace holds the selection and carries out each press.
 */
import { Trash2 } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import type { useDatasetBatchDeleteWorkspace } from './useDatasetBatchDeleteWorkspace'

interface EpisodeBatchToolbarProps {
  batch: ReturnType<typeof useDatasetBatchDeleteWorkspace>
  /**
   * Disables all four buttons at once; continuing additionally needs canContinue from the
   * workspace.
   */
  busy: boolean
}

export function EpisodeBatchToolbar({ batch, busy }: EpisodeBatchToolbarProps) {
  const t = useT()
  // Taken once per render, so the summary and the label of the delete button cannot disagree. With
  // 3 of 12 episodes ticked both receive 3, and the summary also gets the 12.
  const selected = batch.selectedIndices.size
  return (
    <section className="batch-toolbar" aria-label={t('data.batchDelete.title')}>
      <p>
        <strong>{t('data.batchDelete.title')}</strong>
        <small>{t('data.batchDelete.summary', { selected, total: batch.availableIndices.length })}</small>
      </p>
      <Button variant="secondary" compact disabled={busy} onClick={batch.selectAll}>
        {t('data.batchDelete.selectAll')}
      </Button>
      <Button variant="secondary" compact disabled={busy} onClick={batch.clear}>
        {t('data.batchDelete.clear')}
      </Button>
      <Button variant="secondary" compact disabled={busy} onClick={batch.close}>
        {t('common.cancel')}
      </Button>
      <Button
        variant="danger"
        compact
        icon={<Trash2 aria-hidden />}
        disabled={busy || !batch.canContinue}
        onClick={batch.begin}
      >
        {t('data.batchDelete.continue', { count: selected })}
      </Button>
    </section>
  )
}
