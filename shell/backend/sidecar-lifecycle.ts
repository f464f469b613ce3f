import type { BackendStartupStatus } from '../../contract/webui'

/** What the page offers the operator. */
export function backendRecoveryActions({
  managed,
  starting,
  ready,
  logPath,
}: Pick<BackendStartupStatus, 'managed' | 'starting' | 'ready' | 'logPath'>): BackendStartupStatus['actions'] {
  return { restartBackend: managed && !starting && !ready, openLog: Boolean(logPath) }
}

export type RestartBlockReason = 'app_quitting' | 'unmanaged_backend' | 'backend_starting' | 'backend_already_ready'

/** Why the operator's restart has to be refused now; null when it may go ahead. */
export function manualSidecarRestartBlockReason({
  appIsQuitting,
  managed,
  starting,
  ready,
}: {
  appIsQuitting: boolean
  managed: boolean
  starting: boolean
  ready: boolean
}): RestartBlockReason | null {
  if (appIsQuitting) return 'app_quitting'
  if (!managed) return 'unmanaged_backend'
  if (starting) return 'backend_starting'
  return ready ? 'backend_already_ready' : null
}
