/*
 * Draws a one-line summary of the dataset's integrity from a finished view model and offers the
 * actions that fit it. The status picks the icon and the retry button, while canRepair alone
 * decides on the two repair buttons. The three callbacks go to the caller, and nothing is
 * remembered here.
 */
import { CheckCircle2, RefreshCw, TriangleAlert, Wrench } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import type { DatasetRepairViewModel } from './datasetRepairViewModel'

interface DatasetIntegrityStripProps {
  repair: DatasetRepairViewModel
  /**
   * Blocks repairing and retrying; viewing the affected episodes stays possible, as it is not tied
   * to this flag.
   */
  busy: boolean
  onViewAffected: () => void
  onRepair: () => void
  onRetry: () => unknown
}

/** Whether the dataset is whole, in words, and what can be done about it. */
export function DatasetIntegrityStrip({ repair, busy, onViewAffected, onRepair, onRetry }: DatasetIntegrityStripProps) {
  const t = useT()
  const { canRepair, integrity } = repair
  const { status, title, description } = integrity
  // With nothing to report the whole strip is left out, the live status paragraph included. A
  // status not named below, such as error, falls through to the warning triangle.
  if (status === 'none') return null
  return (
    <section className="integrity-strip" data-status={status}>
      {status === 'loading' ? (
        <RefreshCw className="spinner" aria-hidden />
      ) : status === 'healthy' || status === 'repaired' ? (
        <CheckCircle2 aria-hidden />
      ) : (
        <TriangleAlert aria-hidden />
      )}
      <p role="status">
        <strong>{title}</strong>
        {description && <small>{description}</small>}
      </p>
      {canRepair && (
        <>
          <Button variant="secondary" compact onClick={onViewAffected}>
            {t('data.integrity.viewAffected')}
          </Button>
          <Button variant="primary" compact icon={<Wrench aria-hidden />} disabled={busy} onClick={onRepair}>
            {t('data.integrity.repairAction')}
          </Button>
        </>
      )}
      {status === 'error' && (
        <Button variant="secondary" compact icon={<RefreshCw aria-hidden />} disabled={busy} onClick={() => onRetry()}>
          {t('data.integrity.retry')}
        </Button>
      )}
    </section>
  )
}
