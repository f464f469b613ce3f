/*
 * Maps a failure reason to a fixed set of user-facing fields and adds what is known about the
 * single case. The reason alone decides, except for an unreachable backend, where the text of the
 * message chooses between a failed connection and a timeout. The exported function then joins the
 * chosen kind with the context and a bounded excerpt. It keeps no state, and the shared constants
 * are copied into each result.
 */
import type { JsonRecord, ProductError } from '../../contract/webui'

export type BackendStartupFailure =
  | 'backend-port-in-use-incompatible'
  | 'stale-sidecar-port-reclaim-failed'
  | 'data-folder-in-use'
  | 'backend-unreachable'
  | 'backend-process-exited'
  | 'backend-incompatible'
  | 'ensure-backend-exception'

/**
 * What stays the same for a kind of failure; the three omitted fields are filled in anew on each
 * call.
 */
type ErrorKind = Omit<ProductError, 'debug_message' | 'context' | 'diagnostics'>

const BACKEND_PORT_CONFLICT: ErrorKind = {
  code: 1020,
  name: 'system.backend.port_conflict',
  domain: 'system',
  user_message:
    'Another application is using local backend port 18100. Close that application, then restart Vantorel Robotics.',
  retryable: true,
  severity: 'user_action_required',
  reporting: 'product_event',
}

/**
 * The spread comes first so that the fields after it win. Domain, retryable, severity and
 * reporting are inherited, so changing them in the port conflict changes them here too.
 */
const DATA_FOLDER_IN_USE: ErrorKind = {
  ...BACKEND_PORT_CONFLICT,
  code: null,
  name: 'desktop.data_folder.in_use',
  user_message:
    'Another open Vantorel Robotics window is using the same data folder. Close that window, then restart the service.',
}

const BACKEND_NETWORK_UNAVAILABLE: ErrorKind = {
  code: 1039,
  name: 'system.backend.unavailable',
  domain: 'system',
  user_message: 'Cannot reach the local backend service. It will reconnect automatically when the service is ready.',
  retryable: true,
  severity: 'service_degraded',
  reporting: 'sampled_event',
}

const BACKEND_REQUEST_TIMEOUT: ErrorKind = {
  code: 1040,
  name: 'system.backend.request_timeout',
  domain: 'system',
  user_message: 'The local backend did not respond in time. It will reconnect automatically when the service is ready.',
  retryable: true,
  severity: 'service_degraded',
  reporting: 'sampled_event',
}

const UNKNOWN_STARTUP_ERROR: ErrorKind = {
  code: 1000,
  name: 'system.unknown',
  domain: 'system',
  user_message: 'The local backend could not start. Check the diagnostic excerpt and support log before retrying.',
  retryable: false,
  severity: 'error',
  reporting: 'exception',
}

/**
 * Code and name equal those of UNKNOWN_STARTUP_ERROR, so neither tells the two apart; retryable,
 * severity, reporting and the user's text do.
 */
const BACKEND_PROCESS_EXITED: ErrorKind = {
  code: 1000,
  name: 'system.unknown',
  domain: 'system',
  user_message:
    'The local backend stopped unexpectedly. Review the error details and startup log, then restart the service.',
  retryable: true,
  severity: 'user_action_required',
  reporting: 'product_event',
}

const MAX_EXCERPT_LENGTH = 1200

function healthRequest(context: JsonRecord, failure: string) {
  // Either spelling of the key is accepted, base_url first. An address that cannot be parsed does
  // not throw: the protocol below falls back to https.
  const address = String(context.base_url ?? context.baseUrl ?? 'https://127.0.0.1:18100')
  return {
    client: 'desktop-shell',
    server: 'local-fastapi',
    operation: 'backend.startup_health',
    protocol: URL.canParse(address) ? new URL(address).protocol.replace(':', '') : 'https',
    method: 'GET',
    route: '/api/health',
    stage: 'connect',
    failure,
  }
}

function classify(reason: BackendStartupFailure, message: string, context: JsonRecord): [ErrorKind, JsonRecord] {
  switch (reason) {
    case 'backend-port-in-use-incompatible':
    case 'stale-sidecar-port-reclaim-failed':
      return [BACKEND_PORT_CONFLICT, context]
    case 'data-folder-in-use':
      return [DATA_FOLDER_IN_USE, context]
    case 'backend-process-exited':
      return [BACKEND_PROCESS_EXITED, context]
    case 'backend-unreachable': {
      // Spreads the context into a new object, so the caller's own stays without the network
      // entry; an existing network key is replaced in the copy.
      const unreachable = (kind: ErrorKind, failure: string): [ErrorKind, JsonRecord] => [
        kind,
        { ...context, network: healthRequest(context, failure) },
      ]
      // A failed connection comes first: the message of every health wait also says "timed out".
      if (/ECONNREFUSED|ECONNRESET|ENETUNREACH|EHOSTUNREACH|ENOTFOUND|socket hang up/i.test(message)) {
        return unreachable(BACKEND_NETWORK_UNAVAILABLE, 'connect_failed')
      }
      // Reached only when no connection error was named: "timed out ...: health check returned
      // status 503" ends here with 1040.
      if (/timed out|ETIMEDOUT/i.test(message)) return unreachable(BACKEND_REQUEST_TIMEOUT, 'timeout')
      return unreachable(BACKEND_NETWORK_UNAVAILABLE, 'network')
    }
    // Takes backend-incompatible and ensure-backend-exception. A reason newly added to the union
    // also lands here, without a type error, until it gets a case.
    default:
      return [UNKNOWN_STARTUP_ERROR, context]
  }
}

/** Turns any failure to start the backend into the record that the page shows. */
export function classifyBackendStartupError({
  reason,
  debugMessage = '',
  context = {},
}: {
  reason: BackendStartupFailure
  debugMessage?: string
  context?: JsonRecord
}): ProductError {
  const [kind, fullContext] = classify(reason, debugMessage, context)
  // Keeps the start of the message and cuts its end. The fallback applies after trimming, so a
  // message of blanks alone gets it too.
  const excerpt = debugMessage.trim().slice(0, MAX_EXCERPT_LENGTH) || 'No diagnostic message was recorded.'
  return {
    ...kind,
    debug_message: excerpt,
    context: fullContext,
    diagnostics: { excerpt, key_lines: [excerpt], truncated: debugMessage.length > excerpt.length },
  }
}
