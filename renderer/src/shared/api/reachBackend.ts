import { ApiError } from './apiError'
import { getBackendBaseUrl, httpsFormOf } from './backendAddress'

/** A backend that is down makes every poll fail, so each method and route is reported at most once a minute. */
const REPORT_INTERVAL_MS = 60_000
const lastReportTimes = new Map<string, number>()

/**
 * Makes an attempt at the backend's address, and one more over https where a plain loopback address gave no reply.
 * A reply of any status ends it. Without one, the backend may have done the work all the same, and may meet the request
 * twice: the browser, too, repeats by itself what was sent on a kept connection that broke.
 */
export async function reachBackend<Reply>(
  { method, path, signal }: { method: string; path: string; signal?: AbortSignal },
  attempt: (base: string) => Promise<Reply>,
): Promise<Reply> {
  const base = getBackendBaseUrl()
  for (const candidate of [base, httpsFormOf(base)]) {
    if (candidate === null) continue
    try {
      return await attempt(candidate)
    } catch (error) {
      if (signal?.aborted) throw signal.reason ?? error
    }
  }
  throw networkUnavailableError(method, path, 'connect')
}

/** The error of a request without a reply, or of a reply that broke off. Building it also reports it. */
export function networkUnavailableError(method: string, path: string, stage: 'connect' | 'read'): ApiError {
  const route = safeRoute(path)
  const network = {
    client: 'renderer',
    server: 'local-fastapi',
    operation: `local_backend.${method.toLowerCase()} ${route}`,
    protocol: getBackendBaseUrl().startsWith('https:') ? 'https' : 'http',
    method,
    route,
    stage,
    failure: stage === 'connect' ? 'fetch_failed' : 'response_read_failed',
  }
  const error = new ApiError(path, 'Network connection failed', null, null, {
    code: 1039,
    errorName: 'system.backend.unavailable',
    domain: 'system',
    retryable: true,
    severity: 'service_degraded',
    reporting: 'sampled_event',
    context: { method, path, network },
  })
  report(error, network)
  return error
}

function report(error: ApiError, network: { method: string; route: string; operation: string; failure: string }) {
  const capture = window.webui?.captureRendererError
  if (!capture) return
  const key = `${network.method}\n${network.route}`
  const now = performance.now()
  const last = lastReportTimes.get(key)
  if (last !== undefined && now - last < REPORT_INTERVAL_MS) return
  lastReportTimes.set(key, now)
  try {
    capture({
      message: `[network] renderer -> local-fastapi: ${network.method} ${network.operation} (${network.failure})`,
      reporting: error.reporting,
      errorName: error.errorName,
      errorDomain: error.domain,
      apiCode: error.code,
      status: error.status,
      severity: error.severity,
      retryable: error.retryable,
      page: window.location.pathname.split('/').at(-1) || 'renderer',
      network,
    })
  } catch {
    // The caller learns of the failure itself; only its report is lost.
  }
}

/** The path without its query, and with everything that looks like an id replaced. */
function safeRoute(path: string): string {
  return path
    .split('?', 1)[0]!
    .split('/')
    .map((segment) =>
      /^(\d+|[0-9a-f]{8,}|(cloud_local|run|rec|job|deployment)[_-].+)$/i.test(segment) ? '{id}' : segment,
    )
    .join('/')
    .slice(0, 500)
}
