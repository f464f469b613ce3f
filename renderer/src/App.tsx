/*
 * Draws the whole window. Nested providers feed one shell, which puts the top bar, the workflow
 * tabs and the current route's screen into one container and lays masks, dialogs and toasts beside
 * it. The backend's status decides whether the screen is mounted at all and which mask covers the
 * page, while two small hooks turn events from outside React into flags for an index rebuild and
 * for the shutdown. Any one of these states makes the container inert, so whatever must stay
 * usable has to be drawn outside it.
 */
import { type MouseEvent, useEffect, useRef, useState } from 'react'
import { AccountDialogs } from './app/AccountDialogs'
import { ActiveTaskNavigationModal } from './app/ActiveTaskNavigationModal'
import { AppVersionProvider } from './app/AppVersionContext'
import { BackendStartupBanner } from './app/BackendStartupBanner'
import { BackendStartupProvider, useBackendStartup } from './app/BackendStartupContext'
import { BackendStartupMask, BackendStartupMaskView } from './app/BackendStartupMask'
import { CloudAccountProvider, useCloudAccount } from './app/CloudAccountContext'
import { LanguageInitProvider, useLanguageInit } from './app/LanguageInitContext'
import { LanguageInitDialog } from './app/LanguageInitDialog'
import { LanguageMenu } from './app/LanguageMenu'
import { MaskLayer } from './app/MaskLayer'
import { QuitBlockedDialog } from './app/QuitBlockedDialog'
import { ResourceIndexRecoveryMask } from './app/ResourceIndexRecoveryMask'
import { RouteView, useAppRouter } from './app/router'
import { showStartupNotices } from './app/startupNotices'
import { TopBar } from './app/TopBar'
import { WorkflowTabs } from './app/WorkflowTabs'
import { interceptActiveTaskAnchor } from './shared/activeTaskNavigation'
import { subscribeResourceIndexBootstrap } from './shared/api'
import { shouldLoadBackendResources, shouldShowBackendStartupMask } from './shared/desktop'
import { t, useT } from './shared/i18n'
import { ToastPortal } from './shared/ToastPortal'
import { pushToast } from './shared/toast'

/**
 * The shell is a component of its own because its hooks read contexts that exist only below these
 * providers. A provider can use the contexts of those around it, not of those inside it, so their
 * order is not free.
 */
export function App() {
  return (
    <BackendStartupProvider>
      <AppVersionProvider>
        <LanguageInitProvider>
          <CloudAccountProvider>
            <AppShell />
          </CloudAccountProvider>
        </LanguageInitProvider>
      </AppVersionProvider>
    </BackendStartupProvider>
  )
}

/**
 * Masks and dialogs are siblings of the inert container. Moved into it, they could be neither
 * clicked nor focused at the very moment they are needed.
 */
function AppShell() {
  const t = useT()
  const { route, activeTopRoute, isWorkflowRoute, activeWorkflowRoute } = useAppRouter()
  const { status, readyRevision } = useBackendStartup()
  const { accountRevision, setAuthOpen } = useCloudAccount()
  const indexing = useResourceIndexBootstrap()
  const shuttingDown = useShutdownStarted()
  const main = useRef<HTMLElement>(null)

  // Runs on mount alone, since the notices are fixed while the page lives. Outside the shell there
  // is no bridge, and the function receives undefined.
  useEffect(() => showStartupNotices(window.webui?.startupNotices), [])

  // Undefined in a plain browser. Both helpers below therefore have to decide for a page without a
  // shell as well.
  const appMode = window.webui?.appMode
  const backendUsable = shouldLoadBackendResources(status, appMode)
  const starting = shouldShowBackendStartupMask(status, appMode)
  const failed = status !== null && !status.ready && status.error !== ''

  // The part of the address after "#" names the screen, so following the link would replace
  // "#/settings" by "#main-content". Focus and scrolling are done by hand instead; `main` can take
  // the focus only because of its tabIndex of -1.
  function skipToMain(event: MouseEvent) {
    event.preventDefault()
    main.current?.focus()
    main.current?.scrollIntoView()
  }

  // The click is caught in the capture phase, before the handlers of the links themselves run, so
  // a running task can hold back a link anywhere below this element.
  return (
    <div onClickCapture={interceptActiveTaskAnchor}>
      <div className="page" inert={starting || failed || indexing || shuttingDown}>
        {/* biome-ignore lint/a11y/useValidAnchor: the address says which screen is open, so the link only moves the focus. */}
        <a className="page__skip" href="#main-content" onClick={skipToMain}>
          {t('common.skipToMain')}
        </a>
        <TopBar activeRoute={activeTopRoute} />
        <main id="main-content" ref={main} tabIndex={-1}>
          {isWorkflowRoute && <WorkflowTabs activeRoute={activeWorkflowRoute} />}
          {backendUsable && (
            // Nothing that was read from an earlier backend, or for another account, stays.
            <div key={`${route}:${readyRevision}:${accountRevision}`} className="page__screen">
              <RouteView route={route} onOpenCloudAuth={() => setAuthOpen(true)} />
            </div>
          )}
        </main>
      </div>

      {failed && (
        <>
          <MaskLayer>
            <BackendStartupBanner status={status} />
          </MaskLayer>
          <div className="mask-language">
            <LanguageMenu persist={false} panelId="backend-recovery-language-menu" />
          </div>
        </>
      )}
      {starting && (
        <>
          <BackendStartupMask status={status} />
          <div className="mask-language">
            <LanguageMenu persist={false} panelId="runtime-startup-language-menu" />
          </div>
        </>
      )}
      <ResourceIndexRecoveryMask />
      {indexing && (
        <BackendStartupMaskView
          brand={t('brand.title')}
          title={t('resourceIndex.bootstrap.title')}
          currentStage={t('resourceIndex.bootstrap.stage')}
          progress={null}
          progressLabel={t('resourceIndex.bootstrap.progress')}
          progressCopy={t('resourceIndex.bootstrap.progress')}
          elapsedCopy=""
          hint={t('resourceIndex.bootstrap.hint')}
        />
      )}
      {shuttingDown && (
        <BackendStartupMaskView
          brand={t('brand.title')}
          title={t('shutdown.title')}
          currentStage={t('shutdown.stage')}
          progress={null}
          progressLabel={t('shutdown.progress')}
          progressCopy={t('shutdown.progress')}
          elapsedCopy=""
          hint={t('shutdown.hint')}
        />
      )}

      <AccountDialogs />
      <FirstLanguageChoice backendUsable={backendUsable} />
      <QuitBlockedDialog />
      <ActiveTaskNavigationModal />
      <ToastPortal />
    </div>
  )
}

/** Not while the backend is away: the dialog could then do nothing, and would cover the way to restart it. */
function FirstLanguageChoice({ backendUsable }: { backendUsable: boolean }) {
  // Choice, busy state and error come from the hook and not from this component, which may drop
  // the dialog whenever the backend goes away.
  const { open, selected, busy, error, readBlocked, select, continueSelection, retry } = useLanguageInit()
  return (
    open &&
    backendUsable && (
      <LanguageInitDialog
        selected={selected}
        busy={busy}
        error={error}
        readBlocked={readBlocked}
        onSelect={select}
        onContinue={continueSelection}
        onRetry={retry}
      />
    )
  )
}

/**
 * True between "started" and the next event of whatever kind, so a rebuild that fails lifts the
 * mask too.
 */
function useResourceIndexBootstrap(): boolean {
  const [running, setRunning] = useState(false)
  // The function that the subscription returns becomes the effect's cleanup. The imported `t` is
  // used because one taken from the hook would remain that of the first render.
  useEffect(
    () =>
      subscribeResourceIndexBootstrap((event) => {
        setRunning(event === 'started')
        // Only a completed rebuild earns the toast; other endings just take the mask away.
        if (event === 'completed') pushToast(t('resourceIndex.bootstrap.completed'))
      }),
    [],
  )
  return running
}

/**
 * Goes one way: nothing sets it back to false, so a backend that reports ready during the shutdown
 * does not uncover the page. Without a bridge the effect subscribes to nothing and has nothing to
 * clean up.
 */
function useShutdownStarted(): boolean {
  const [started, setStarted] = useState(false)
  useEffect(() => window.webui?.onShutdownStarted?.(() => setStarted(true)), [])
  return started
}
