/*
 * Turns whatever a call threw, or what a failed task record carries, into a text for the operator
 * and a notice with the technical details. `errorFields` first brings the many spellings of a
 * record into one shape, and `cataloguedMessage` then looks for a translated text by code and by
 * name. The error's own message comes after the catalogue, and a fallback after that. The describe
 * functions return plain data and leave showing it to the caller.
 */
import { translateOptional } from '../i18n'
import { ApiError, isRecord, type JsonObject, stringValue } from './apiError'

/** What an error notice or an error toast shows. */
export interface ErrorNoticeData {
  code: number | null
  /** The operator's text, never the technical one. */
  message: string
  /** The technical text, folded away under the notice. */
  debugMessage: string
  errorName: string
  /** Set by a caller that wants a warning; absent counts as an error. */
  severity?: 'error' | 'warning'
  domain?: string
  retryable?: boolean | null
  context?: JsonObject
  diagnostics?: JsonObject | null
  /**
   * The path of the failed request, or for a task record the path in its context; empty when
   * neither is known.
   */
  source?: string
  /**
   * Null when no reply came or the error was not from a request; absent in the notice of a task.
   */
  status?: number | null
}

/**
 * The common shape of an `ApiError` and of a task record. `userMessage` is still the raw message
 * here, before the catalogue is asked.
 */
interface ErrorFields {
  code: number | null
  name: string
  domain: string
  userMessage: string
  debugMessage: string
  context: JsonObject
  retryable: boolean | null
  diagnostics: JsonObject | null
}

/** The operator's text for anything that a failed call threw. */
export function describeApiError(error: unknown): string {
  if (!(error instanceof ApiError)) return error instanceof Error ? error.message : 'unknown error'
  // The catalogue goes first, so a known code hides the backend's own wording.
  const message = cataloguedMessage(error.code, error.errorName, error.context) || error.message
  if (message) return message + traceSuffix(error.traceId)
  // From here on there is no message at all, and the text is made from path and status. The null
  // test must come before the last line, which would otherwise print "returned null".
  if (error.status === 404) return `${error.path} is not available in this backend build yet.`
  if (error.status === null) return `${error.path} cannot reach backend.`
  return `${error.path} returned ${error.status}.`
}

/**
 * Tries three cases in turn: an `ApiError`, another thrown value whose fields say something, and
 * the rest, for which message, name and stack have to do.
 */
export function describeApiErrorNotice(error: unknown): ErrorNoticeData {
  if (error instanceof ApiError) {
    return {
      code: error.code,
      message: describeApiError(error),
      debugMessage: debugText(error.detail),
      errorName: error.errorName,
      domain: error.domain,
      retryable: error.retryable,
      context: error.context,
      diagnostics: error.diagnostics,
      source: error.path,
      status: error.status,
    }
  }
  const stack = error instanceof Error ? (error.stack ?? '') : ''
  const fields = errorFields(error)
  // Without this branch a thrown record with a code would end as "unknown error", since
  // `describeApiError` reads messages from `Error` objects only.
  if (fields && isTelling(fields)) {
    return {
      code: fields.code,
      message: describeTaskError(error),
      debugMessage: fields.debugMessage || (stack === fields.userMessage ? '' : stack),
      errorName: fields.name === 'Error' ? '' : fields.name,
      domain: fields.domain,
      retryable: fields.retryable,
      context: fields.context,
      diagnostics: fields.diagnostics,
      source: '',
      status: null,
    }
  }
  const message = describeApiError(error)
  // A stack that merely repeats the message is dropped, so the notice does not show the same text
  // twice.
  return {
    code: null,
    message,
    debugMessage: stack === message ? '' : stack,
    errorName: error instanceof Error ? error.name : '',
    domain: '',
    retryable: null,
    context: {},
    diagnostics: null,
    source: '',
    status: null,
  }
}

/** The operator's text for the error that a job, task or run record carries inside a successful answer. */
export function describeTaskError(value: unknown, fallback = ''): string {
  const fields = errorFields(value)
  // No error was found in the value. The fallback wins over a plain text: "Disk is full" with the
  // fallback "Failed" gives "Failed", and without one it is shown itself.
  if (!fields) return fallback || (typeof value === 'string' ? value : '')
  return cataloguedMessage(fields.code, fields.name, fields.context) || fields.userMessage || fallback
}

/** As `describeTaskError`, as a notice; null when there is nothing to show. */
export function describeTaskErrorNotice(value: unknown, fallback = ''): ErrorNoticeData | null {
  const message = describeTaskError(value, fallback)
  const fields = errorFields(value)
  // A fallback alone still makes a notice, with no more than the required fields.
  if (!fields) return message ? { code: null, message, debugMessage: '', errorName: '' } : null
  return {
    code: fields.code,
    message,
    debugMessage: fields.debugMessage,
    errorName: fields.name,
    domain: fields.domain,
    retryable: fields.retryable,
    context: fields.context,
    diagnostics: fields.diagnostics,
    source: typeof fields.context.path === 'string' ? fields.context.path : '',
  }
}

function cataloguedMessage(code: number | null, name: string, context: JsonObject): string {
  const values: Record<string, string | number> = {}
  for (const [key, value] of Object.entries(context)) {
    // Only texts and numbers can fill the placeholders of a translation. From `{ port: 5, ready:
    // true }` just the port is passed on.
    if (typeof value === 'string' || typeof value === 'number') values[key] = value
  }
  // The code is compared with null, so that 0 is looked up too. A missing or blank text lets the
  // name have its turn.
  return (
    (code !== null && translateOptional(`errors.code.${code}`, values)) ||
    (name && translateOptional(`errors.name.${name}`, values)) ||
    ''
  )
}

function traceSuffix(traceId: string): string {
  if (!traceId) return ''
  // Keeps the trace id visible even when the catalogue has no suffix: "t7" then gives " [traceID:
  // t7]".
  return ` ${translateOptional('errors.traceIdSuffix', { id: traceId }) ?? `[traceID: ${traceId}]`}`
}

function debugText(detail: unknown): string {
  return stringValue(isRecord(detail) ? (detail.debug_message ?? detail.debugMessage) : detail)
}

function errorFields(value: unknown): ErrorFields | null {
  // Returned before the test for emptiness below, so an `ApiError` always yields fields, even with
  // a blank message.
  if (value instanceof ApiError) {
    return {
      code: value.code,
      name: value.errorName,
      domain: value.domain,
      userMessage: value.message,
      debugMessage: debugText(value.detail),
      context: value.context,
      retryable: value.retryable,
      diagnostics: value.diagnostics,
    }
  }
  if (!isRecord(value)) return null
  // The error may be nested under one of three keys or lie in the record itself. In `{ error:
  // 'Disk is full' }` the error is a text, so the outer record is used and that text becomes a
  // candidate for the message.
  const inner = [value.error, value.error_detail, value.errorDetail].find(isRecord) ?? value
  // Of these alternatives the first one present decides alone, even when its type is wrong.
  const fields: ErrorFields = {
    code: errorCode(inner.code ?? inner.error_numeric_code ?? value.error_code ?? value.errorCode),
    name: stringValue(inner.error_name ?? inner.errorName ?? value.error_name ?? value.errorName ?? inner.name),
    domain: stringValue(inner.domain ?? value.error_domain ?? value.errorDomain),
    userMessage:
      [
        inner.user_message,
        inner.userMessage,
        inner.message,
        value.error_message,
        value.errorMessage,
        value.error,
        value.message,
      ]
        .map(stringValue)
        .find(Boolean) ?? '',
    debugMessage: stringValue(inner.debug_message ?? inner.debugMessage ?? value.debug_message ?? value.debugMessage),
    context: [inner.context, value.error_context].find(isRecord) ?? {},
    retryable: [inner.retryable, value.retryable].find((flag) => typeof flag === 'boolean') ?? null,
    diagnostics: [inner.diagnostics, value.diagnostics].find(isRecord) ?? null,
  }
  const { code, name, domain, userMessage, context } = fields
  // Debug text, `retryable` and diagnostics do not make an error by themselves. A record such as
  // `{ status: 'failed' }` gives null, and the caller's fallback is used.
  const empty = code === null && !name && !domain && !userMessage && Object.keys(context).length === 0
  return empty ? null : fields
}

function errorCode(value: unknown): number | null {
  // Accepts digits with spaces around them: " 1039 " gives 1039, while "E_PORT", "-5" and 10.5
  // give null.
  if (typeof value === 'string' && /^\s*\d+\s*$/.test(value)) return Number(value)
  return Number.isInteger(value) ? (value as number) : null
}

/** Whether the fields say more than any thrown error does: a name "Error" and a message. */
function isTelling({ code, name, domain, debugMessage, context, retryable, diagnostics }: ErrorFields): boolean {
  // `retryable` is compared with null because a plain false is information too.
  return (
    code !== null ||
    Boolean((name && name !== 'Error') || domain || debugMessage || diagnostics) ||
    retryable !== null ||
    Object.keys(context).length > 0
  )
}
