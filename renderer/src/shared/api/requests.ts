import { ApiError, type JsonObject } from './apiError'
import { LONG_WORK_MS, type RequestOptions, requestJson } from './client'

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
/** A screen has nothing to show without it, or the operator waits beside an arm. */
export const SOON: Urgency = { limitMs: 10_000 }
/** Connecting to the arms, or letting them go, takes its time. So does looking for devices. */
export const PATIENTLY: Urgency = { limitMs: 60_000 }

/** Reads all of a dataset. */
export const AT_LENGTH: Urgency = { limitMs: 5 * 60_000 }
/** Copies, deletes or packs what may be many gigabytes. */
export const AS_LONG_AS_IT_TAKES: Urgency = { limitMs: LONG_WORK_MS }

export const get = <Result = unknown>(path: string, urgency?: Urgency) => requestJson<Result>(path, urgency)
export const post = <Result = unknown>(path: string, body: unknown = {}, urgency?: Urgency) =>
  requestJson<Result>(path, { method: 'POST', body, ...urgency })
export const postWithoutBody = (path: string, urgency?: Urgency) => requestJson(path, { method: 'POST', ...urgency })
export const put = (path: string, body: unknown, urgency?: Urgency) =>
  requestJson(path, { method: 'PUT', body, ...urgency })
export const patch = <Result = unknown>(path: string, body: unknown, urgency?: Urgency) =>
  requestJson<Result>(path, { method: 'PATCH', body, ...urgency })

/** What is gone already is deleted: an earlier answer may have been lost. A path that nobody knows deletes nothing. */
export async function remove(path: string, urgency?: Urgency): Promise<unknown> {
  try {
    return await requestJson(path, { method: 'DELETE', ...urgency })
  } catch (error) {
    if (error instanceof ApiError && error.status === 404 && !error.errorName.startsWith('system.')) return undefined
    throw error
  }
}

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
