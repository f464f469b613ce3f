import { type ClientRequest, type IncomingMessage, request as requestHttp } from 'node:http'
import { type RequestOptions, request as requestHttps } from 'node:https'
import { buffer } from 'node:stream/consumers'

const DEFAULT_TIMEOUT_MS = 30_000
const PROBE_TIMEOUT_MS = 2000

/** The page has these codes' texts in the operator's language. */
const UNAVAILABLE = 1039
const TIMED_OUT = 1040

export interface BackendAnswer {
  /** A status from 200 to 299. */
  ok: boolean
  status: number
  /** Null for an empty body; rejects when the body is not JSON. */
  json(): Promise<unknown>
  text(): Promise<string>
}

export function isTrustedLocalBackendHost(hostname: string): boolean {
  return ['localhost', '127.0.0.1', '::1', '[::1]'].includes(hostname.trim().toLowerCase())
}

export function isTrustedLocalBackendUrl(url: string): boolean {
  return URL.canParse(url) && isTrustedLocalBackendHost(new URL(url).hostname)
}

/** True accepts the certificate as it is; false leaves the decision to the standard verification. */
export function localBackendCertificateVerifyResult(hostname: string): boolean {
  return isTrustedLocalBackendHost(hostname)
}

/** The caller ends the request. */
export function backendRequest(
  url: string | URL,
  options: RequestOptions,
  callback: (response: IncomingMessage) => void,
): ClientRequest {
  // A connection of its own each time: one kept open could still lead to a backend that has been replaced.
  const ownConnection = { agent: false, ...options }
  if (new URL(url).protocol !== 'https:') return requestHttp(url, ownConnection, callback)
  // The local backend signs its own certificate.
  const certificateRule = isTrustedLocalBackendUrl(String(url)) ? { rejectUnauthorized: false } : {}
  return requestHttps(url, { ...ownConnection, ...certificateRule }, callback)
}

function send<Answer>(
  url: string | URL,
  { body, timeoutMessage, ...options }: RequestOptions & { body?: string | Buffer | null; timeoutMessage: string },
  read: (response: IncomingMessage) => Answer | Promise<Answer>,
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const request = backendRequest(url, options, (response) => {
      // An answer cut short fails here, so that no caller waits for its end.
      Promise.resolve(response).then(read).then(resolve, reject)
    })
    request.on('error', reject)
    request.on('timeout', () => {
      const error = Object.assign(new Error(timeoutMessage), { code: TIMED_OUT })
      reject(error)
      request.destroy(error)
    })
    request.end(body ?? undefined)
  })
}

/** Its failure carries a code for the page. */
export function backendFetch(
  url: string,
  {
    method = 'GET',
    headers = {},
    body,
    timeout,
  }: { method?: string; headers?: Record<string, string>; body?: string | Buffer | null; timeout?: number } = {},
): Promise<BackendAnswer> {
  const options = {
    method: method.toUpperCase(),
    headers,
    body,
    timeout: Number.isFinite(timeout) ? timeout : DEFAULT_TIMEOUT_MS,
    timeoutMessage: `backend request timed out for ${url}`,
  }
  return send(url, options, async (response) => {
    const content = (await buffer(response)).toString('utf8')
    const status = response.statusCode ?? 0
    return {
      ok: status >= 200 && status < 300,
      status,
      json: async () => (content === '' ? null : JSON.parse(content)),
      text: async () => content,
    }
  }).catch((error) => {
    throw Object.assign(error, { code: error.code === TIMED_OUT ? TIMED_OUT : UNAVAILABLE })
  })
}

/** The status of a GET; the body is discarded. */
export function requestStatus(
  url: string,
  pathname: string,
  timeoutMs = PROBE_TIMEOUT_MS,
  timeoutMessage?: string,
  signal?: AbortSignal,
): Promise<number> {
  const address = new URL(pathname, url)
  const options = { timeout: timeoutMs, timeoutMessage: timeoutMessage ?? `request timed out for ${address}`, signal }
  return send(address, options, (response) => {
    response.resume()
    return response.statusCode ?? 0
  })
}

/** The JSON body of a GET, whatever its status. */
export function requestJson(url: string, pathname: string, timeoutMs = PROBE_TIMEOUT_MS): Promise<unknown> {
  const address = new URL(pathname, url)
  const options = { timeout: timeoutMs, timeoutMessage: `request timed out for ${address}` }
  return send(address, options, async (response) => {
    const content = (await buffer(response)).toString('utf8')
    return content === '' ? null : JSON.parse(content)
  })
}
