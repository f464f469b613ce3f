/*
 * Turns a named failure into an HTTP status, a numeric code and the JSON body that reports it. The
 * status follows from the wording of the name unless the caller gives one, so renaming an error
 * can change its status.
 */
import { ERROR_CODES, type ErrorName } from './error-codes'

const STATUS: { [Name in ErrorName]?: number } = {
  'cloud.auth.required': 401,
  'account.credits.insufficient': 402,
}

/**
 * The first match wins, and most endings count only at the very end: `model.export.busy` gives
 * 409, while `already_` counts anywhere in the name.
 */
function statusOf(name: ErrorName) {
  if (STATUS[name]) return STATUS[name]
  if (/not_found$|not_active$/.test(name)) return 404
  if (/duplicate$|exists$|conflict$|busy$|already_|suspended$/.test(name)) return 409
  return name.endsWith('unavailable') ? 503 : 400
}

/** A failure that the caller is told about, with its code, in the way every client of the backend reads it. */
export class BackendError extends Error {
  readonly status: number
  readonly code: number
  readonly context: Record<string, unknown>

  /**
   * Given values win. An unlisted name without them gets status 400, and its code is then the
   * status: 400 too.
   */
  constructor(
    readonly errorName: string,
    message: string,
    { status, code, context = {} }: { status?: number; code?: number; context?: Record<string, unknown> } = {},
  ) {
    super(message)
    const known = Object.hasOwn(ERROR_CODES, errorName) ? (errorName as ErrorName) : null
    this.status = status ?? (known ? statusOf(known) : 400)
    this.code = code ?? (known ? ERROR_CODES[known] : this.status)
    this.context = context
  }

  envelope() {
    return {
      code: this.code,
      msg: this.message,
      result: null,
      detail: {
        name: this.errorName,
        domain: this.errorName.split('.')[0],
        retryable: this.status === 503,
        context: this.context,
        severity: this.status === 503 ? 'service_degraded' : 'user_action_required',
        reporting: 'product_event',
        user_message: this.message,
      },
    }
  }
}

/** For what only a faulty client sends. */
export const invalidRequest = (message: string) => new BackendError('system.request.invalid', message, { status: 422 })
