/*
 * Draws the full-window mask for work that blocks the application. The view takes finished texts
 * and a progress value, so other kinds of work can use it too; BackendStartupMask feeds it from
 * the backend's status and the seconds since the mask appeared. A one-second clock renders that
 * mask again, so its view model is rebuilt even when no new status arrives.
 */
import { type ReactNode, useEffect, useId, useState } from 'react'
import { type BackendStartupStatus, startupLogOpener } from '../shared/desktop/desktop'
import { rendererAssetUrl } from '../shared/desktop/rendererAssets'
import { useT } from '../shared/i18n'
import { Button } from '../shared/kit/Button'
import { ProgressBar } from '../shared/kit/ProgressBar'
import { type BackendStartupMaskViewModel, buildBackendStartupMaskViewModel } from './backendStartupMaskViewModel'
import { MaskLayer } from './MaskLayer'

interface BackendStartupMaskViewProps extends BackendStartupMaskViewModel {
  /** A way out, or to know more. */
  action?: ReactNode
}

/** What the operator sees while the whole application is busy with itself. */
export function BackendStartupMaskView({ action, ...mask }: BackendStartupMaskViewProps) {
  // These ids tie the dialog to its name and description for screen readers. They are generated
  // because two masks may be mounted at once, and fixed ids would then clash.
  const stageId = useId()
  const hintId = useId()
  return (
    <MaskLayer role="alertdialog" aria-modal aria-labelledby={stageId} aria-describedby={hintId}>
      <p className="mask__brand">
        <img src={rendererAssetUrl('vantorel-logo.png')} alt="" />
        {mask.brand}
      </p>
      <div className="mask__stage">
        <p>{mask.title}</p>
        <h1 id={stageId} aria-live="polite">
          {mask.currentStage}
        </h1>
      </div>
      <div className="mask__progress">
        <p className="mask__figures">
          <strong>{mask.progressCopy}</strong>
          <span>{mask.elapsedCopy}</span>
        </p>
        <ProgressBar label={mask.progressLabel} percent={mask.progress} />
        <div className="mask__foot">
          <p id={hintId}>{mask.hint}</p>
          {action}
        </div>
      </div>
    </MaskLayer>
  )
}

export function BackendStartupMask({ status }: { status: BackendStartupStatus }) {
  const t = useT()
  const shownSeconds = useShownSeconds()
  const openLog = startupLogOpener(status)
  return (
    <BackendStartupMaskView
      {...buildBackendStartupMaskViewModel(status, shownSeconds, t)}
      action={
        openLog && (
          <Button variant="secondary" compact onClick={openLog}>
            {t('desktop.backend.openLog')}
          </Button>
        )
      }
    />
  )
}

function useShownSeconds(): number {
  // The initialiser runs once per mount, so the count starts at zero whenever the mask appears,
  // not when the backend began to start. performance.now does not jump when the system clock is
  // changed.
  const [shownAt] = useState(() => performance.now())
  const [now, setNow] = useState(shownAt)
  useEffect(() => {
    // Each tick reads the clock instead of adding one, so late ticks cause no drift: shown at 5000
    // and read at 8000 gives 3 seconds.
    const clock = setInterval(() => setNow(performance.now()), 1000)
    return () => clearInterval(clock)
  }, [])
  return (now - shownAt) / 1000
}
