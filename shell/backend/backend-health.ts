import { setTimeout as delay } from 'node:timers/promises'
import { requestJson, requestStatus } from './backend-http'
import { type BackendStartupFailure, classifyBackendStartupError } from './backend-startup-error'
import type { BackendStartResult, BackendStatus } from './backend-startup-status'

const RETRY_DELAY_MS = 250
/** A program that hands over to another one leaves the port for a moment. */
const ABANDONED_MS = 5000

/** Resolves as soon as the backend answers; only the deadline or the signal ends the wait otherwise. */
export async function waitForServer(
  url: string,
  timeoutMs: number,
  {
    deadline = () => 0,
    isListening = async () => true,
    abandoned = () => false,
    signal,
  }: {
    /** A later deadline on the clock of performance.now(); asked again at every look. */
    deadline?: () => number
    /** Only then it is asked; rejects when somebody else listens there, which ends the wait. */
    isListening?: () => Promise<boolean>
    /** Whoever was to answer is gone: once nobody listens any more, the wait is over. */
    abandoned?: () => boolean
    signal?: AbortSignal
  } = {},
): Promise<void> {
  const ownDeadline = performance.now() + timeoutMs
  const requestTimeoutMs = Math.min(2000, Math.max(250, timeoutMs))
  let unheardSince = Number.POSITIVE_INFINITY
  for (;;) {
    let problem: string
    let refused = false
    const isAbandoned = abandoned()
    const listens = await isListening()
    try {
      if (!listens) throw Object.assign(new Error(`connect ECONNREFUSED ${url}`), { code: 'ECONNREFUSED' })
      const status = await requestStatus(
        url,
        '/api/health',
        // Windows takes two seconds to say that nobody listens.
        isAbandoned ? ABANDONED_MS : requestTimeoutMs,
        `health check request timed out for ${url}`,
        signal,
      )
      if (status < 500) return
      problem = `health check returned status ${status}`
    } catch (error) {
      signal?.throwIfAborted()
      problem = (error as Error).message
      refused = (error as NodeJS.ErrnoException).code === 'ECONNREFUSED'
    }
    unheardSince = refused && isAbandoned ? Math.min(unheardSince, performance.now()) : Number.POSITIVE_INFINITY
    if (performance.now() - unheardSince >= ABANDONED_MS)
      throw new Error(`nobody answers any more at ${url}: ${problem}`)
    if (performance.now() > Math.max(ownDeadline, deadline())) {
      throw new Error(`timed out waiting for ${url}${problem && `: ${problem}`}`)
    }
    await delay(RETRY_DELAY_MS, undefined, { signal })
  }
}

/** Whether a backend that was found running is the one that this shell expects. */
export async function isBackendCompatible(
  url: string,
  { expectedAppVersion = '' }: { expectedAppVersion?: string } = {},
): Promise<boolean> {
  try {
    const status = await requestStatus(url, '/api/calibration/active')
    if (status <= 0 || status >= 500) return false
    if (!expectedAppVersion.trim()) return true
    const answer = (await requestJson(url, '/api/version')) as { result?: unknown } | null
    const version = answer && typeof answer === 'object' && 'result' in answer ? answer.result : answer
    return String((version as { version?: unknown } | null)?.version ?? '').trim() === expectedAppVersion.trim()
  } catch {
    return false // Whatever does not answer as expected is not our backend.
  }
}

export async function verifyBackendReachable(
  baseUrl: string,
  {
    timeoutMs = 4000,
    managed = false,
    expectedAppVersion = '',
  }: { timeoutMs?: number; managed?: boolean; expectedAppVersion?: string } = {},
): Promise<BackendStartResult> {
  const failed = (reason: BackendStartupFailure, debugMessage: string, context = {}): BackendStartResult => {
    const detail = classifyBackendStartupError({ reason, debugMessage, context: { base_url: baseUrl, ...context } })
    return { ready: false, error: detail.user_message, detail, logPath: null, managed }
  }

  try {
    await waitForServer(baseUrl, timeoutMs)
  } catch (error) {
    return failed('backend-unreachable', (error as Error).message)
  }
  if (!(await isBackendCompatible(baseUrl, { expectedAppVersion }))) {
    return failed('backend-incompatible', 'existing backend is incompatible with this desktop build', {
      expected_app_version: expectedAppVersion || null,
    })
  }
  return { ready: true, error: null, detail: null, logPath: null, managed }
}

/** Keeps looking for a backend that runs without this shell until it comes up. */
export function createExternalBackendRecovery({
  status,
  isQuitting,
  delayMs,
  log,
}: {
  status: BackendStatus
  isQuitting: () => boolean
  delayMs: number
  log: (message: string) => void
}) {
  let externalBackendRecoveryTimer: NodeJS.Timeout | null = null
  // A managed start may take over at any moment, also while a look is under way.
  const isOver = () => isQuitting() || status.record.ready || Boolean(status.record.managed)

  function scheduleExternalBackendRecovery(baseUrl: string) {
    if (externalBackendRecoveryTimer || isOver()) return
    externalBackendRecoveryTimer = setTimeout(async () => {
      externalBackendRecoveryTimer = null
      if (isOver()) return
      const result = await verifyBackendReachable(baseUrl, { timeoutMs: 1000 })
      if (isOver()) return
      if (!result.ready) {
        scheduleExternalBackendRecovery(baseUrl)
        return
      }
      status.replaceBackendStartupStatus({
        ...result,
        starting: false,
        phase: 'ready',
        progress: 100,
        message: 'Local backend is ready.',
      })
      log(`external backend recovered at ${baseUrl}`)
      status.notifyBackendStartupStatus()
    }, delayMs).unref()
  }

  return { scheduleExternalBackendRecovery }
}
