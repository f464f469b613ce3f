/*
 * Draws the panel shown when the backend has failed, with buttons to export diagnostics, open the
 * log and restart. Each button depends on what the shell offers and is left out when its function
 * is missing. The export and restart buttons keep their own busy state around the shell call and
 * report by toast, whereas the texts and the choice of restart button follow the status passed in.
 */
import { Download, RefreshCw, ServerOff } from 'lucide-react'
import { useState } from 'react'
import { describeTaskErrorNotice, isRecord } from '../shared/api'
import { type BackendStartupStatus, startupLogOpener } from '../shared/desktop/desktop'
import { useT } from '../shared/i18n'
import { Button } from '../shared/kit/Button'
import { ErrorNotice } from '../shared/kit/layout'
import { pushToast } from '../shared/kit/toast'

/** Tells that the backend is down, and offers the ways out of it. */
export function BackendStartupBanner({ status }: { status: BackendStartupStatus }) {
  const t = useT()
  // A status can carry an error and be starting at once, for example during a restart after a
  // failure. The panel then stays up but changes to the starting texts and hides the old error and
  // the note on data safety.
  const { starting } = status
  const openLog = startupLogOpener(status)
  const notice = describeTaskErrorNotice(status.detail, t('desktop.backend.unavailableBody'))
  return (
    <section className="backend-failure" aria-live="polite">
      <ServerOff className="backend-failure__mark" aria-hidden />
      <div className="backend-failure__heading">
        <p>{t('desktop.backend.failureEyebrow')}</p>
        <h1>{t(starting ? 'desktop.backend.startingTitle' : 'desktop.backend.unavailableTitle')}</h1>
      </div>
      <div className="backend-failure__text">
        <p>{t(starting ? 'desktop.backend.startingBody' : 'desktop.backend.failureBody')}</p>
        <p>{t('desktop.backend.failureRecovery')}</p>
        {!starting && <p>{t('desktop.backend.dataSafety')}</p>}
        {!starting && notice && <ErrorNotice error={notice} />}
      </div>
      <div className="backend-failure__actions">
        <ExportDiagnosticsButton />
        {openLog && (
          <Button variant="secondary" onClick={openLog}>
            {t('desktop.backend.openLog')}
          </Button>
        )}
        <RestartButton status={status} />
      </div>
    </section>
  )
}

function ExportDiagnosticsButton() {
  const t = useT()
  const [exporting, setExporting] = useState(false)
  const request = window.webui?.exportStartupDiagnostics
  // This return has to stay below the hooks, since React needs them called in the same order on
  // every render.
  if (!request) return null

  async function exportDiagnostics() {
    setExporting(true)
    // A rejected call becomes null and then an empty record, so it ends in the failure toast like
    // any answer of an unexpected shape. Success needs both ok and a path: { ok: true } alone is
    // reported as failed, and { canceled: true } gives the milder info toast.
    const answer: unknown = await request?.().catch(() => null)
    setExporting(false)
    const result = isRecord(answer) ? answer : {}
    if (result.ok === true && typeof result.path === 'string') {
      pushToast(t('desktop.backend.exportDiagnosticsSucceeded', { path: result.path }))
    } else if (result.canceled === true) {
      pushToast(t('desktop.backend.exportDiagnosticsCanceled'), 'info')
    } else {
      pushToast(t('desktop.backend.exportDiagnosticsFailed'), 'warning')
    }
  }

  return (
    <Button variant="secondary" icon={<Download aria-hidden />} disabled={exporting} onClick={exportDiagnostics}>
      {t(exporting ? 'desktop.backend.exportingDiagnostics' : 'desktop.backend.exportDiagnostics')}
    </Button>
  )
}

function RestartButton({ status }: { status: BackendStartupStatus }) {
  const t = useT()
  const [requested, setRequested] = useState(false)
  const restartBackend = window.webui?.restartBackendSidecar
  const restartApp = window.webui?.restartDesktopApp
  // The local flag covers the time from the click until the shell answers; the status covers a
  // manual restart that is still running after that, or that this button did not begin.
  const restarting = requested || (status.starting && status.phase === 'manual-restart')

  async function restart() {
    setRequested(true)
    const answer: unknown = await restartBackend?.().catch(() => ({ ok: false }))
    setRequested(false)
    // Only an answer that has an ok field other than true counts as a refusal, and a rejected call
    // is turned into one. An answer without that field, such as undefined, passes without a toast.
    if (isRecord(answer) && 'ok' in answer && answer.ok !== true) {
      pushToast(t('desktop.backend.restartFailed'), 'warning')
    }
  }

  if (restartBackend) {
    // During a restart the button stays, busy, even if the status no longer allows the action.
    // Otherwise a disallowed restart shows nothing, and does not fall through to the restart of
    // the whole app below, which is for shells without a backend restart.
    if (!restarting && !status.actions.restartBackend) return null
    return (
      <Button variant="primary" icon={<RefreshCw aria-hidden />} busy={restarting} onClick={restart}>
        {t(restarting ? 'desktop.backend.restartingSidecar' : 'desktop.backend.restartSidecar')}
      </Button>
    )
  }
  if (!restartApp) return null
  return (
    <Button variant="primary" icon={<RefreshCw aria-hidden />} onClick={() => restartApp()}>
      {t('desktop.backend.restart')}
    </Button>
  )
}
