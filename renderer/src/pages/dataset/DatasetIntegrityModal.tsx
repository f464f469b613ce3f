/*
 * Shows the outcome of a dataset check in a dialog. The raw job goes through
 * buildDatasetIntegrityModalViewModel on each render and the markup below reads only that result,
 * so no state is kept here that could go stale when the job changes. The counts give way to a
 * progress line while a check runs, whereas the problem and clean sections appear whenever the
 * view model returns some. Closing and checking again are left to the caller.
 */
import { CheckCircle2, Info, ListChecks, TriangleAlert, XCircle } from 'lucide-react'
import type { JsonObject } from '../../shared/api'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { ErrorNotice } from '../../shared/kit/layout'
import { Modal } from '../../shared/kit/Modal'
import { buildDatasetIntegrityModalViewModel } from './datasetIntegrityViewModel'

/**
 * Looked up both by count outcome and by problem severity, so both must stay within these four
 * keys. A severity without an entry would give an undefined component, and React throws when it
 * renders one.
 */
const ICONS = { pass: CheckCircle2, warn: TriangleAlert, fail: XCircle, skipped: Info }

interface DatasetIntegrityModalProps {
  /**
   * Null is passed on as it is; the view model has to cope with it, since nothing here checks
   * first.
   */
  job: JsonObject | null
  datasetName: string
  onRecheck: () => unknown
  onClose: () => void
}

export function DatasetIntegrityModal({ job, datasetName, onRecheck, onClose }: DatasetIntegrityModalProps) {
  const t = useT()
  const { status, checking, progressMessage, error, counts, problemSections, cleanSections } =
    buildDatasetIntegrityModalViewModel(job)
  // Skipped is listed only when its count is above zero, while the other three stay even at zero
  // and are then marked by data-none. With pass 5, warn 0, fail 1 and skipped 0, three rows appear
  // and the warn row has data-none true. Without counts the list is not rendered.
  const outcomes = (['pass', 'warn', 'fail', 'skipped'] as const).filter(
    (outcome) => outcome !== 'skipped' || counts?.skipped,
  )
  return (
    <Modal
      title={t('data.datasetCheck.modal.title')}
      hint={t('data.datasetCheck.modal.hint', { name: datasetName })}
      onClose={onClose}
      footer={
        <>
          <Button variant="secondary" onClick={onClose}>
            {t('common.close')}
          </Button>
          <Button variant="primary" icon={<ListChecks aria-hidden />} disabled={checking} onClick={() => onRecheck()}>
            {t('data.datasetCheck.modal.recheck')}
          </Button>
        </>
      }
    >
      {checking && <p role="status">{progressMessage || t('data.datasetCheck.modal.checking')}</p>}
      {status === 'failed' && <ErrorNotice error={error || t('data.datasetCheck.modal.failed')} />}
      {counts && !checking && (
        <ul className="dataset-report__counts">
          {outcomes.map((outcome) => {
            const Icon = ICONS[outcome]
            return (
              <li key={outcome} data-outcome={outcome} data-none={counts[outcome] === 0}>
                <Icon aria-hidden />
                {t(`data.datasetCheck.count.${outcome}`)}: {counts[outcome]}
              </li>
            )
          })}
        </ul>
      )}
      {problemSections.length > 0 && (
        <section className="dataset-report__sections" aria-label={t('data.datasetCheck.modal.problems')}>
          <h3>{t('data.datasetCheck.modal.problems')}</h3>
          {problemSections.map(({ id, title, problems }) => (
            <div key={id}>
              <strong>{title}</strong>
              <ul>
                {problems.map(({ severity, message }) => {
                  // The icon follows the severity of the single problem, so one section can mix
                  // warnings and failures. The message is the key, so it has to be unique within
                  // its section.
                  const Icon = ICONS[severity]
                  return (
                    <li key={message} data-outcome={severity}>
                      <Icon aria-hidden />
                      {message}
                    </li>
                  )
                })}
              </ul>
            </div>
          ))}
        </section>
      )}
      {cleanSections.length > 0 && (
        <details className="dataset-report__sections">
          <summary>{t('data.datasetCheck.modal.cleanSections', { count: cleanSections.length })}</summary>
          {cleanSections.map(({ id, title, infos }) => (
            <div key={id}>
              <strong>{title}</strong>
              <ul>
                {infos.map((info) => (
                  <li key={info}>
                    <Info aria-hidden />
                    {info}
                  </li>
                ))}
              </ul>
            </div>
          ))}
        </details>
      )}
    </Modal>
  )
}
