/*
 * Dialog that starts the archive export of one model, shows how far it is and can abort it. The
 * running export is read from a hook outside the dialog, so one that is already under way is
 * picked up on opening. Closing only calls onClose and cancels nothing.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { Button, DeliberateButton } from '../../shared/kit/Button'
import { Modal } from '../../shared/kit/Modal'
import { ProgressBar } from '../../shared/kit/ProgressBar'
import type { JsonObject } from '../../shared/records/record'
import { cancelModelArchiveExport, startModelArchiveExport, useActiveModelArchiveExport } from './modelArchiveExport'
import { modelArchiveFileSize, modelDisplayName, modelRecordId } from './modelRecord'

interface ModelArchiveExportModalProps {
  model: JsonObject
  action: AsyncAction
  onClose: () => void
}

/** Closes by itself when the export that it shows has ended. */
export function ModelArchiveExportModal({ model, action, onClose }: ModelArchiveExportModalProps) {
  const t = useT()
  const id = modelRecordId(model)
  const active = useActiveModelArchiveExport()
  // An export of another model counts as none here, so its progress never appears under this
  // model's name.
  const own = active?.id === id ? active : null
  const [attached, setAttached] = useState(own !== null)
  // Set while rendering, and never taken back: it remembers that an export of this model was seen.
  if (own && !attached) setAttached(true)
  // Calls the newest onClose without making it a dependency, so a new function from the parent
  // does not run the effect again.
  const closeWithExport = useEffectEvent(onClose)
  // A missing export alone is not enough, because there is none before the start either, and the
  // dialog would close as soon as it opened.
  const hasEnded = attached && !own
  useEffect(() => {
    if (hasEnded) closeWithExport()
  }, [hasEnded])

  const running = action.busy || own !== null
  // Without a total, or with a total of 0, the bar stays indeterminate and the text names no
  // figures.
  const progress = own?.progress?.bytesTotal ? own.progress : null
  const text = progress
    ? `${progress.percent}% · ${modelArchiveFileSize(progress.bytesDone)} / ${modelArchiveFileSize(progress.bytesTotal)}`
    : t('model.archive.exporting')

  async function start() {
    if (running) return
    await action.run(() => startModelArchiveExport(id))
  }

  return (
    <Modal
      title={t('model.archive.exportTitle')}
      hint={t('model.archive.exportHint')}
      onClose={onClose}
      footer={
        running ? (
          <>
            <Button variant="secondary" onClick={onClose}>
              {t('model.archive.exportBackground')}
            </Button>
            <DeliberateButton
              variant="danger"
              disabled={action.busy || own?.downloading}
              onClick={() => action.run(() => cancelModelArchiveExport(id))}
            >
              {t('model.archive.exportAbort')}
            </DeliberateButton>
          </>
        ) : (
          <Button variant="primary" onClick={start}>
            {t('model.archive.export')}
          </Button>
        )
      }
    >
      <p className="model-summary">
        <strong className="clamped">{modelDisplayName(model, id)}</strong>
        {t('model.archive.lastOnly')}
      </p>
      {running && (
        <div className="model-job">
          <ProgressBar label={text} percent={progress?.percent ?? null} indeterminate={!progress} />
          <p>{text}</p>
        </div>
      )}
    </Modal>
  )
}
