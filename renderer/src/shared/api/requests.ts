import { ApiError, type JsonObject } from './apiError'
import { type RequestOptions, requestJson } from './client'

/** A backend path in which every value is escaped as one URI component. */
export function path(parts: TemplateStringsArray, ...values: (string | number)[]): string {
  return String.raw({ raw: parts }, ...values.map(escapeSegment))
}

function escapeSegment(value: string | number): string {
  // No escape keeps a browser from resolving these two, and the request would take another route.
  if (value === '.' || value === '..') throw new RangeError(`"${value}" cannot stand in a backend path`)
  return encodeURIComponent(value)
}

/** A query of the pairs that hold something, percent-encoded; "" when none does. */
export function queryString(values: Record<string, unknown>): string {
  const pairs = Object.entries(values)
    .map(([name, value]) => [name, String(value ?? '').trim()] as const)
    .filter(([, text]) => text !== '')
    .map(([name, text]) => `${encodeURIComponent(name)}=${encodeURIComponent(text)}`)
  return pairs.length > 0 ? `?${pairs.join('&')}` : ''
}

type Urgency = Pick<RequestOptions, 'limitMs' | 'urgent'>

/** What is older says nothing of arms that move. */
export const AT_ONCE: Urgency = { limitMs: 3000 }
/** The stop of an arm. */
export const BEFORE_ALL: Urgency = { ...AT_ONCE, urgent: true }
/** Connecting to the arms, or letting them go, takes its time. */
export const PATIENTLY: Urgency = { limitMs: 60_000 }

export const get = <Result = unknown>(path: string, urgency?: Urgency) => requestJson<Result>(path, urgency)
export const post = <Result = unknown>(path: string, body: unknown = {}, urgency?: Urgency) =>
  requestJson<Result>(path, { method: 'POST', body, ...urgency })
export const postWithoutBody = (path: string) => requestJson(path, { method: 'POST' })
export const put = (path: string, body: unknown) => requestJson(path, { method: 'PUT', body })
export const patch = <Result = unknown>(path: string, body: unknown) =>
  requestJson<Result>(path, { method: 'PATCH', body })
export const remove = <Result = unknown>(path: string) => requestJson<Result>(path, { method: 'DELETE' })

/** The error of a write that the backend accepted, while its answer does not show the change. */
export function unconfirmedError(path: string, message: string, answer: unknown, context: JsonObject = {}): ApiError {
  return new ApiError(path, message, 200, answer, {
    code: 1046,
    errorName: 'system.backend.response_invalid',
    domain: 'system',
    retryable: true,
    context,
  })
}
