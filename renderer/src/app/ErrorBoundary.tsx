/*
 * Replaces a part of the page that failed to draw with an alert and a reload button. The boundary
 * does not set `failed` back, so the failed screen stays for as long as the boundary is mounted.
 */
import { TriangleAlert } from 'lucide-react'
import { Component, type ReactNode } from 'react'
import { reloadHeldPage } from '../shared/arms/quitGuard'
import { useWindowHolder } from '../shared/arms/useQuitGuard'
import { useT } from '../shared/i18n'
import { Button } from '../shared/kit/Button'

/** An error while something is drawn takes away what it stands around, and nothing else. */
export class ErrorBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false }

  /**
   * React calls this while rendering, so it must stay free of side effects; the result is merged
   * into the state.
   */
  static getDerivedStateFromError() {
    return { failed: true }
  }

  override render() {
    return this.state.failed ? <FailedScreen /> : this.props.children
  }
}

function FailedScreen() {
  const t = useT()
  // Any holder other than `null` adds the warning that the arm may move.
  const armWasAtWork = useWindowHolder() !== null
  return (
    <section className="failed-screen" role="alert">
      <TriangleAlert aria-hidden />
      <h1>{t('navigationGuard.screenFailed')}</h1>
      {armWasAtWork && (
        <p className="notice" data-tone="bad">
          {t('navigationGuard.armMayMove')}
        </p>
      )}
      <p>{t('navigationGuard.screenFailedBody')}</p>
      <Button variant="primary" data-autofocus onClick={reloadHeldPage}>
        {t('navigationGuard.screenReload')}
      </Button>
    </section>
  )
}
