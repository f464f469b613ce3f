import { DatabaseBackup } from 'lucide-react'
import { useEffect, useId, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { api, describeApiError, subscribeResourceIndexRebuildRequired } from '../shared/api'
import { Button } from '../shared/Button'
import { useT } from '../shared/i18n'
import { useDialogFocus } from '../shared/openDialogs'

interface ResourceIndexRecoveryMaskProps {
  /** Begins the page anew, so that every screen reads what the index now holds. */
  reload?: () => void
}

/** Asks what to do about a resource index that the page could not heal by itself. */
export function ResourceIndexRecoveryMask({ reload = () => window.location.reload() }: ResourceIndexRecoveryMaskProps) {
  const [phase, setPhase] = useState<'hidden' | 'shown' | 'skipped'>('hidden')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')

  useEffect(
    () =>
      subscribeResourceIndexRebuildRequired(() => {
        setPhase((current) => (current === 'skipped' ? current : 'shown'))
        setError('')
      }),
    [],
  )

  async function rebuild() {
    setBusy(true)
    setError('')
    try {
      await api.rebuildResourceIndex()
      reload()
    } catch (failure) {
      console.error('[resource-index] rebuild failed', failure)
      setError(describeApiError(failure))
      setBusy(false)
    }
  }

  function skip() {
    console.warn('[resource-index] rebuild skipped for this app session')
    setPhase('skipped')
  }

  return phase === 'shown' && <RecoveryDialog busy={busy} error={error} onRebuild={rebuild} onSkip={skip} />
}

interface RecoveryDialogProps {
  busy: boolean
  error: string
  onRebuild: () => void
  onSkip: () => void
}

function RecoveryDialog({ busy, error, onRebuild, onSkip }: RecoveryDialogProps) {
  const t = useT()
  const titleId = useId()
  const descriptionId = useId()
  const dialog = useRef<HTMLDivElement>(null)
  useDialogFocus(dialog, busy)
  return createPortal(
    <div className="dialog-backdrop index-recovery">
      <div
        ref={dialog}
        className="dialog"
        role="dialog"
        aria-modal
        aria-labelledby={titleId}
        aria-describedby={descriptionId}
        tabIndex={-1}
      >
        <header className="dialog__header index-recovery__header">
          <DatabaseBackup aria-hidden />
          <p>{t('resourceIndexRecovery.eyebrow')}</p>
          <h2 id={titleId}>{t('resourceIndexRecovery.title')}</h2>
        </header>
        <div className="dialog__body">
          <p id={descriptionId}>{t('resourceIndexRecovery.description')}</p>
          <p className="notice">{t('resourceIndexRecovery.skipConsequence')}</p>
          {error && (
            <p className="notice" data-tone="bad" role="alert">
              {error}
            </p>
          )}
        </div>
        <footer className="dialog__footer">
          <Button variant="secondary" disabled={busy} onClick={onSkip}>
            {t('resourceIndexRecovery.skip')}
          </Button>
          <Button variant="primary" busy={busy} data-autofocus onClick={onRebuild}>
            {t(busy ? 'resourceIndexRecovery.rebuilding' : 'resourceIndexRecovery.rebuild')}
          </Button>
        </footer>
      </div>
    </div>,
    document.body,
  )
}
