import type { JsonObject } from '../records/record'

export type { JsonObject }

export function isRecord(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** The trimmed text, or "" for anything that is not text. `stringValue` of `device/normalization` also reads numbers. */
export function stringValue(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

export interface ApiErrorInit {
  code?: number | null
  errorName?: string
  domain?: string
  retryable?: boolean | null
  context?: JsonObject
  severity?: string
  reporting?: string
  diagnostics?: JsonObject | null
  traceId?: string
}

/** The one error of a failed backend call. Its text for the operator comes from `describeApiError`. */
export class ApiError extends Error {
  override readonly name = 'ApiError'
  readonly code: number | null
  readonly errorName: string
  readonly domain: string
  readonly retryable: boolean | null
  readonly context: JsonObject
  readonly severity: string
  readonly reporting: string
  readonly diagnostics: JsonObject | null
  readonly traceId: string

  constructor(
    readonly path: string,
    message: string,
    /** Null when no reply arrived. */
    readonly status: number | null = null,
    /** The envelope's `detail` as it came, or the text of a reply that was none. */
    readonly detail: unknown = null,
    init: ApiErrorInit = {},
  ) {
    super(message)
    this.code = init.code ?? null
    this.errorName = init.errorName ?? ''
    this.domain = init.domain ?? ''
    this.retryable = init.retryable ?? null
    this.context = init.context ?? {}
    this.severity = init.severity ?? ''
    this.reporting = init.reporting ?? ''
    this.diagnostics = init.diagnostics ?? null
    this.traceId = init.traceId ?? ''
  }
}

/** Without a reply nobody knows whether the backend has done what it was asked. */
export const isUnanswered = (error: unknown) => error instanceof ApiError && error.status === null

/** Tells a cancel apart from a failure. */
export function isAbortError(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'AbortError'
}
