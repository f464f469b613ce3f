import { TriangleAlert } from 'lucide-react'
import { Component, type ReactNode } from 'react'
import { reloadHeldPage } from '../shared/arms/quitGuard'
import { useT } from '../shared/i18n'
import { Button } from '../shared/kit/Button'

/** An error while something is drawn takes away what it stands around, and nothing else. */
export class ErrorBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override render() {
    return this.state.failed ? <FailedScreen /> : this.props.children
  }
}

function FailedScreen() {
  const t = useT()
  return (
    <section className="failed-screen" role="alert">
      <TriangleAlert aria-hidden />
      <h1>{t('navigationGuard.screenFailed')}</h1>
      <p>{t('navigationGuard.screenFailedBody')}</p>
      <Button variant="primary" data-autofocus onClick={reloadHeldPage}>
        {t('navigationGuard.screenReload')}
      </Button>
    </section>
  )
}
