import { parseJson } from '../records/record'
import { ApiError, isRecord, type JsonObject, stringValue } from './apiError'
import { createListeners } from './listeners'

export interface Reply {
  status: number
  /** The body's text; blank when there is none. */
  body: string
  /** When it was asked for, on the page's clock. */
  askedAt?: number
}

type ContractFailure =
  | 'empty_or_invalid_json'
  | 'invalid_error_envelope'
  | 'success_status_error_envelope'
  | 'invalid_success_envelope'
  | 'download_json_envelope'

const cloudAuthInvalidation = createListeners<[number]>()

/**
 * Told whenever the backend says that the cloud sign-in is gone, before the caller of that request sees its error. The
 * time is that of the request: a later sign-in is not meant.
 */
export const subscribeCloudAuthInvalidation = cloudAuthInvalidation.subscribe

/** Gives the result of a success envelope and throws an `ApiError` for every other reply. */
export function unwrapEnvelope(
  path: string,
  { status, body, askedAt }: Reply,
  errorOnSuccessStatus: ContractFailure = 'success_status_error_envelope',
): unknown {
  const json = parseJson(body)
  if (json === undefined) throw apiContractError(path, status, 'empty_or_invalid_json')
  if (!isSuccessStatus(status))
    throw errorFromEnvelope(path, status, json, askedAt) ?? apiContractError(path, status, 'invalid_error_envelope')
  if (isEnvelope(json) && json.code === 200 && json.msg === 'success' && json.detail === null) return json.result
  throw apiContractError(path, status, isErrorEnvelope(json) ? errorOnSuccessStatus : 'invalid_success_envelope')
}

/** The backend's own error, or null when the reply carries none. */
export function errorFromEnvelope(
  path: string,
  status: number,
  json: unknown,
  askedAt = performance.now(),
): ApiError | null {
  if (!isErrorEnvelope(json)) return null
  const { code, msg, detail } = json
  const context = isRecord(detail.context) ? detail.context : {}
  const message = [detail.user_message, detail.message, detail.detail, detail.error].map(stringValue).find(Boolean)
  const error = new ApiError(path, message || msg || `${path} failed`, status, detail, {
    code,
    errorName: stringValue(detail.name),
    domain: stringValue(detail.domain),
    retryable: typeof detail.retryable === 'boolean' ? detail.retryable : null,
    context,
    severity: stringValue(detail.severity),
    reporting: stringValue(detail.reporting),
    diagnostics: isRecord(detail.diagnostics) ? detail.diagnostics : null,
    traceId: stringValue(detail.trace_id ?? detail.traceId) || stringValue(context.trace_id),
  })
  if (error.code === 3101 || error.errorName === 'cloud.auth.required') cloudAuthInvalidation.notify(askedAt)
  return error
}

/** The error of a reply that breaks the contract between page and backend. */
export function apiContractError(path: string, status: number, reason: ContractFailure): ApiError {
  return new ApiError(path, 'Backend response contract failed', status, null, {
    code: 1046,
    errorName: 'system.backend.response_invalid',
    domain: 'system',
    retryable: true,
    severity: 'service_degraded',
    reporting: 'sampled_event',
    context: { path, status, reason },
  })
}

export function isSuccessStatus(status: number): boolean {
  return status >= 200 && status < 300
}

interface Envelope {
  code: number
  msg: string
  result: unknown
  detail: unknown
}

function isEnvelope(json: unknown): json is Envelope {
  return (
    isRecord(json) &&
    typeof json.code === 'number' &&
    typeof json.msg === 'string' &&
    'result' in json &&
    'detail' in json
  )
}

function isErrorEnvelope(json: unknown): json is Envelope & { detail: JsonObject } {
  return (
    isEnvelope(json) &&
    json.code !== 200 &&
    json.result === null &&
    isRecord(json.detail) &&
    stringValue(json.detail.name) !== ''
  )
}
