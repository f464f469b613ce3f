/*
 * Asks for consent, has the desktop shell switch on long paths, and then tries to get the backend
 * running under the new setting. The steps go over window.webui: the setting first, then a restart
 * of the backend alone, then one of the whole application if the backend did not restart. Where
 * the application cannot be restarted from here, a toast tells the operator.
 */
import { KeyRound, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useT } from './i18n'
import { Button } from './kit/Button'
import { ErrorNotice } from './kit/layout'
import { Modal } from './kit/Modal'
import { pushToast } from './kit/toast'

interface WindowsLongPathRemedyModalProps {
  onClose: () => void
  onRemedyApplied: () => void
  /**
   * Chooses the wording of the explanation and the consent; the steps stay the same.
   */
  variant?: 'import' | 'storage'
}

/** Offers to switch on the Windows setting that allows long paths. */
export function WindowsLongPathRemedyModal({
  onClose,
  onRemedyApplied,
  variant = 'import',
}: WindowsLongPathRemedyModalProps) {
  const t = useT()
  const [busy, setBusy] = useState(false)
  const [failure, setFailure] = useState('')

  async function enable() {
    setBusy(true)
    setFailure('')
    try {
      const answer = await window.webui?.enableWindowsLongPaths?.()
      // A missing bridge or member leaves answer undefined and counts as a failure with the
      // general text.
      if (!answer?.ok) {
        setFailure(t(answer?.error === 'cancelled' ? 'run.longPathRemedy.cancelled' : 'run.longPathRemedy.failed'))
        return
      }
      const restart = await window.webui?.restartBackendSidecar?.()
      // Told before the application restarts, since that may end this page before a later line
      // runs.
      onRemedyApplied()
      if (restart?.ok) return
      // Only programs started from now on know the setting, and a healthy backend refuses to restart on its own.
      if (window.webui?.restartDesktopApp) await window.webui.restartDesktopApp()
      else pushToast(t('desktop.backend.restartFailed'), 'warning')
    } finally {
      // Also runs after the early returns and after a bridge call that throws, so the buttons come
      // back.
      setBusy(false)
    }
  }

  return (
    <Modal
      title={t('run.longPathRemedy.title')}
      onClose={onClose}
      dismissible={false}
      footer={
        <>
          <Button variant="secondary" disabled={busy} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button
            variant="primary"
            disabled={busy}
            icon={busy ? <RefreshCw className="spinner" aria-hidden /> : <KeyRound aria-hidden />}
            onClick={enable}
          >
            {t('run.longPathRemedy.enable')}
          </Button>
        </>
      }
    >
      <p>{t(variant === 'storage' ? 'run.longPathRemedy.explainStorage' : 'run.longPathRemedy.explain')}</p>
      <p>{t(variant === 'storage' ? 'run.longPathRemedy.consentStorage' : 'run.longPathRemedy.consent')}</p>
      <ErrorNotice error={failure} />
    </Modal>
  )
}
