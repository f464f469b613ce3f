/*
 * Builds the window's frame: providers on the outside, and inside them a shell that draws the page
 * with its masks, dialogs and toasts. The route's screen is mounted only once the backend is
 * usable, the language is settled and the arms check is settled. A failed or starting backend
 * makes the page inert and lays a mask over it, while a rebuild of the resource index adds a mask
 * without making the page inert. Shutdown overrides all of this: once it has started, a single
 * mask replaces the other masks and dialogs, and the toasts go too.
 */
import { type MouseEvent, useEffect, useRef, useState } from 'react'
import { giveUpIndexRebuild, subscribeResourceIndexBootstrap } from '../shared/api'
import { interceptActiveTaskAnchor, useActiveTaskNavigation } from '../shared/arms/activeTaskNavigation'
import { shouldShowBackendStartupMask } from '../shared/desktop/desktop'
import { useKeyboardPlace } from '../shared/hooks/useKeyboardPlace'
import { t, useT } from '../shared/i18n'
import { Button } from '../shared/kit/Button'
import { useDialogFocus } from '../shared/kit/openDialogs'
import { ToastPortal } from '../shared/kit/ToastPortal'
import { dismissToast, pushToast } from '../shared/kit/toast'
import { AccountDialogs } from './AccountDialogs'
import { ActiveTaskNavigationModal } from './ActiveTaskNavigationModal'
import { ArmsNotice } from './ArmsNotice'
import { BackendStartupBanner } from './BackendStartupBanner'
import { BackendStartupMask, BackendStartupMaskView } from './BackendStartupMask'
import { AppVersionProvider } from './contexts/AppVersionContext'
import { BackendStartupProvider, useBackendStartup } from './contexts/BackendStartupContext'
import { CloudAccountProvider, useCloudAccount } from './contexts/CloudAccountContext'
import { LanguageInitProvider, useLanguageInit } from './contexts/LanguageInitContext'
import { ErrorBoundary } from './ErrorBoundary'
import { LanguageInitDialog } from './LanguageInitDialog'
import { LanguageMenu } from './LanguageMenu'
import { MaskLayer } from './MaskLayer'
import { QuitBlockedDialog } from './QuitBlockedDialog'
import { ResourceIndexRecoveryMask } from './ResourceIndexRecoveryMask'
import { RouteView, useAppRouter } from './router'
import { useStartupNotices } from './startupNotices'
import { TopBar } from './TopBar'
import { useArmsScreen } from './useArmsScreen'
import { useUnsavedFiles } from './useUnsavedFiles'
import { useUpdateFailures } from './useUpdateFailures'
import { WorkflowTabs } from './WorkflowTabs'

/**
 * AppShell reads the startup, language and cloud account contexts, so it has to be rendered
 * beneath their providers; useBackendStartup, for one, throws without its provider. The outer
 * ErrorBoundary stands above the providers, while a second one in AppShell surrounds only the
 * route's screen, apart from the top bar and the masks.
 */
export function App() {
  return (
    <ErrorBoundary>
      <BackendStartupProvider>
        <AppVersionProvider>
          <LanguageInitProvider>
            <CloudAccountProvider>
              <AppShell />
            </CloudAccountProvider>
          </LanguageInitProvider>
        </AppVersionProvider>
      </BackendStartupProvider>
    </ErrorBoundary>
  )
}

function AppShell() {
  const t = useT()
  const { route, activeTopRoute, isWorkflowRoute, activeWorkflowRoute } = useAppRouter()
  const { status, usable, readyRevision } = useBackendStartup()
  const { settled: languageSettled } = useLanguageInit()
  const { setAuthOpen } = useCloudAccount()
  const arms = useArmsScreen(route)
  const indexing = useResourceIndexBootstrap()
  const shuttingDown = useShutdownStarted()
  const main = useRef<HTMLElement>(null)

  useKeyboardPlace()
  useStartupNotices(languageSettled)
  useUnsavedFiles()
  useUpdateFailures()

  // A null status, which is also what a window without a shell keeps, never counts as failed. A
  // status that is not ready counts as failed only when it carries an error text; with an empty
  // error it is left to the starting check.
  const starting = shouldShowBackendStartupMask(status, window.webui?.appMode)
  const failed = status !== null && !status.ready && status.error !== ''

  function skipToMain(event: MouseEvent) {
    // Without this the browser would follow the link and change the hash. The focus call works
    // because main has a tabIndex of -1, which lets code focus it without adding a stop to the Tab
    // order.
    event.preventDefault()
    main.current?.focus()
    main.current?.scrollIntoView()
  }

  // The masks and the toasts are siblings of the page, not children, because inert would disable
  // them as well. The click handler runs in the capture phase, so it sees a click on an anchor
  // before the handlers further down. The screen's key joins route and readyRevision: when the
  // backend comes back and the revision goes from 1 to 2, the key changes and React mounts the
  // same route afresh, with its local state gone.
  return (
    <div onClickCapture={interceptActiveTaskAnchor}>
      {!shuttingDown && <ArmsNotice unclear={arms.unclear} waiting={arms.waiting} />}
      <div className="page" inert={starting || failed || shuttingDown}>
        {/* biome-ignore lint/a11y/useValidAnchor: the address says which screen is open, so the link only moves the focus. */}
        <a className="page__skip" href="#main-content" onClick={skipToMain}>
          {t('common.skipToMain')}
        </a>
        <TopBar activeRoute={activeTopRoute} />
        <main id="main-content" ref={main} tabIndex={-1}>
          {isWorkflowRoute && <WorkflowTabs activeRoute={activeWorkflowRoute} stays={arms.isArmsScreen} />}
          {usable && languageSettled && arms.settled && (
            // Nothing that was read from an earlier backend stays.
            <div key={`${route}:${readyRevision}`} className="page__screen">
              <ErrorBoundary>
                <RouteView route={route} onOpenCloudAuth={() => setAuthOpen(true)} />
              </ErrorBoundary>
            </div>
          )}
        </main>
      </div>

      {shuttingDown ? (
        // The last word: no question and no other mask is of use any more.
        <BusyMask work="shutdown" />
      ) : (
        <>
          {failed && (
            <>
              <MaskLayer>
                <BackendStartupBanner status={status} />
              </MaskLayer>
              <MaskLanguageMenu panelId="backend-recovery-language-menu" />
            </>
          )}
          {starting && (
            <>
              <BackendStartupMask status={status} />
              <MaskLanguageMenu panelId="runtime-startup-language-menu" />
            </>
          )}
          <ResourceIndexRecoveryMask />
          {indexing && <BusyMask work="resourceIndex.bootstrap" />}
          <AccountDialogs />
          <FirstLanguageChoice />
          <QuitBlockedDialog />
          <ActiveTaskNavigationModal />
        </>
      )}
      {!shuttingDown && <ToastPortal />}
    </div>
  )
}

/** Long after an index of the usual size is there. */
const REBUILD_PATIENCE_MS = 60_000

/** A rebuild that the backend never answers holds nobody: given up, it asks what to do. */
function GiveUpRebuild() {
  const t = useT()
  const [offered, setOffered] = useState(false)
  // The wait starts when the mask mounts, and the cleanup drops the timer if the rebuild ends
  // first. Each new rebuild mounts a new mask, so the button stays hidden for the full 60 seconds
  // again. Until then the component returns false, which React renders as nothing.
  useEffect(() => {
    const timer = setTimeout(() => setOffered(true), REBUILD_PATIENCE_MS)
    return () => clearTimeout(timer)
  }, [])
  return (
    offered && (
      <Button variant="secondary" compact onClick={giveUpIndexRebuild}>
        {t('common.cancel')}
      </Button>
    )
  )
}

/**
 * For work whose end nobody can foretell. It holds the keyboard as a dialog does: while the index is rebuilt the page is
 * not `inert`, because its stop still works.
 */
function BusyMask({ work }: { work: 'resourceIndex.bootstrap' | 'shutdown' }) {
  // The value of work is also the prefix of the translation keys: 'shutdown' leads to
  // 'shutdown.title', 'shutdown.stage' and so on, so a new kind of work needs the same set of
  // texts. Progress is null because there is no percentage to give. Only the index rebuild gets a
  // button; during shutdown there is none, and the layer's tabIndex lets the layer itself take the
  // focus.
  const t = useT()
  const layer = useRef<HTMLDivElement>(null)
  useDialogFocus(layer)
  return (
    <div className="busy-mask" data-work={work}>
      <div ref={layer} tabIndex={-1}>
        <BackendStartupMaskView
          brand={t('brand.title')}
          title={t(`${work}.title`)}
          currentStage={t(`${work}.stage`)}
          progress={null}
          progressLabel={t(`${work}.progress`)}
          progressCopy={t(`${work}.progress`)}
          elapsedCopy=""
          hint={t(`${work}.hint`)}
          action={work === 'resourceIndex.bootstrap' && <GiveUpRebuild />}
        />
      </div>
    </div>
  )
}

/** The backend that would save the choice is away. */
function MaskLanguageMenu({ panelId }: { panelId: string }) {
  return (
    <div className="mask-language">
      <LanguageMenu persist={false} panelId={panelId} />
    </div>
  )
}

function FirstLanguageChoice() {
  // Returning null hides the dialog but leaves this component mounted, so the dialog comes back by
  // itself when the backend is usable again or the running task is over.
  const { usable } = useBackendStartup()
  const { guard: runningTask } = useActiveTaskNavigation()
  const { open, selected, busy, error, readBlocked, select, continueSelection, retry } = useLanguageInit()
  // Nobody can get past this dialog, so it covers neither the way to restart the backend nor the way to stop an arm.
  if (!open || !usable || runningTask) return null
  return (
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
}

function useResourceIndexBootstrap(): boolean {
  const [running, setRunning] = useState(false)
  // Subscribes once and hands the unsubscribe function to React as the cleanup. The imported t is
  // used on purpose instead of one from useT: a callback made once would hold on to the t of the
  // first render.
  useEffect(
    () =>
      subscribeResourceIndexBootstrap((event) => {
        // Any event other than 'started' takes the mask away, so a rebuild that ends without
        // success does not leave it up. Only 'completed' is announced with a toast.
        setRunning(event === 'started')
        if (event === 'completed') pushToast(t('resourceIndex.bootstrap.completed'))
      }),
    [],
  )
  return running
}

function useShutdownStarted(): boolean {
  // Nothing sets this back to false, so the shutdown mask stays until the window is gone. Without
  // the shell's bridge the optional calls yield undefined: there is no subscription and no
  // cleanup, and the value stays false.
  const [started, setStarted] = useState(false)
  useEffect(
    () =>
      window.webui?.onShutdownStarted?.(() => {
        setStarted(true)
        dismissToast() // One of them may say that quitting was refused.
      }),
    [],
  )
  return started
}
