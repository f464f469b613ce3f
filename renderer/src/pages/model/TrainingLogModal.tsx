/*
 * Shows one training's log in a modal: the loss chart or the reason why there is none, then the
 * error if there is one, and last the raw text, folded away until it is opened.
 */
import { useT } from '../../shared/i18n'
import { Notice } from '../../shared/kit/layout'
import { Modal } from '../../shared/kit/Modal'
import { TrainingLossChart } from './TrainingLossChart'
import type { TrainingLogModalViewModel } from './trainingLogModalViewModel'

/**
 * The error doesn't depend on the chart, so it can stand below either the curve or the notice. An
 * empty logText gives way to logFallback.
 */
export function TrainingLogModal({ log, onClose }: { log: TrainingLogModalViewModel; onClose: () => void }) {
  const t = useT()
  return (
    <Modal title={t('model.logs')} hint={log.hint} size="wide" onClose={onClose}>
      {log.unavailableMessage ? (
        <Notice tone="bad">{log.unavailableMessage}</Notice>
      ) : (
        <TrainingLossChart points={log.lossPoints} totalSteps={log.totalSteps} />
      )}
      {log.errorMessage && <Notice tone="bad">{log.errorMessage}</Notice>}
      <details>
        <summary>{t('model.logs')}</summary>
        <pre>{log.logText || log.logFallback}</pre>
      </details>
    </Modal>
  )
}
