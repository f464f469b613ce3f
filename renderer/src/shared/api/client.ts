import { ApiError, isAbortError, isRecord, type JsonObject, stringValue } from './apiError'
import { getBackendBaseUrl, joinBackendUrl } from './backendAddress'
import { unwrapEnvelope } from './envelope'
import { createListeners } from './listeners'
import { reachBackend } from './reachBackend'
import { createTimeLimit } from './timeLimit'
import { makeWay, yieldingRead } from './yieldingRead'

export interface RequestOptions {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Any JSON value; absent means no body, while null is one. */
  body?: unknown
  /** Cancels a write. A read has none: it may have other callers. */
  signal?: AbortSignal
  /**
   * Gives the request up when it has no answer by then. Every request ends: a screen that waits could show neither the
   * failure nor a retry, and the browser has no more than six connections to the backend.
   */
  limitMs?: number
  /** For what stops an arm: open reads give their connections up to it, and are then sent again. */
  urgent?: boolean
}

export type ResourceIndexBootstrapEvent = 'started' | 'completed' | 'failed'

const READ_LIMIT_MS = 30_000
const WRITE_LIMIT_MS = 60_000
/** Work through everything that the operator has, such as copies of whole datasets. */
export const LONG_WORK_MS = 30 * 60_000

const INDEX_REBUILD_PATH = '/api/storage/resource-index/rebuild'

/** Reads under way, by base address and path: a second reader of the same path joins the first. */
const readsInFlight = new Map<string, Promise<unknown>>()

/** The one automatic rebuild of a page load; it stays here when it has settled. */
let indexRebuild: Promise<void> | null = null
let indexRebuildSettled = false
const indexRebuildEnd = new AbortController()

/** Ends the wait for it; the backend may go on. */
export const giveUpIndexRebuild = () => indexRebuildEnd.abort()

const indexRebuildRequired = createListeners<[ApiError]>()
const indexBootstrap = createListeners<[ResourceIndexBootstrapEvent]>()
const writesInDoubt = createListeners<[]>()

/** Told when a write failed that the backend may have carried out: only a look tells how things are. */
export const subscribeWritesInDoubt = writesInDoubt.subscribe
/** For who has learned elsewhere that things are no longer as the screen has read them, or will have. */
export function readScreenAgain() {
  readsInFlight.clear()
  writesInDoubt.notify()
}

/** Told when the resource index is missing and the page cannot heal it by itself. */
export const subscribeResourceIndexRebuildRequired = indexRebuildRequired.subscribe
export const subscribeResourceIndexBootstrap = indexBootstrap.subscribe

/**
 * Sends a JSON request and gives the result of its envelope. Reads of one path share a request while it is under way.
 * The type of the result is the caller's claim: only the envelope is checked.
 */
export function requestJson<Result = unknown>(path: string, options: RequestOptions = {}): Promise<Result> {
  const isRead = (options.method ?? 'GET') === 'GET' && options.body === undefined
  const result = isRead ? sharedRead(path, options) : runWrite(path, () => performJsonRequest(path, options), options)
  return result as Promise<Result>
}

/**
 * Runs a write so that no read that starts after it joins one from before it: the table of shared reads is emptied
 * when the write leaves and again when it has settled. Reads already out go on for their own callers.
 */
export async function runWrite<Result>(
  path: string,
  send: () => Promise<Result>,
  { urgent = false }: Pick<RequestOptions, 'urgent'> = {},
): Promise<Result> {
  readsInFlight.clear()
  if (urgent) makeWay()
  try {
    return await reportingMissingIndex(path, send)
  } catch (error) {
    readsInFlight.clear()
    // A stop is looked after by whoever sent it, and needs the connections itself.
    if (!urgent && mayBeDone(error)) writesInDoubt.notify()
    throw error
  } finally {
    readsInFlight.clear()
  }
}

/** "Exists already" and "is not there" can be the answers to one's own request, sent a second time. */
function mayBeDone(error: unknown) {
  if (!(error instanceof ApiError) || error.status === null) return true
  return error.status >= 500 || error.status === 404 || error.status === 409
}

function sharedRead(path: string, options: RequestOptions) {
  const key = `${getBackendBaseUrl()}\n${path}`
  const underWay = readsInFlight.get(key)
  if (underWay) return underWay
  const read = healingRead(path, options).finally(() => {
    if (readsInFlight.get(key) === read) readsInFlight.delete(key)
  })
  readsInFlight.set(key, read)
  return read
}

/** A read that finds the resource index missing waits for its one automatic rebuild and is then repeated once. */
async function healingRead(path: string, options: RequestOptions) {
  const send = () =>
    yieldingRead(options.limitMs ?? READ_LIMIT_MS, (part) => performJsonRequest(path, { ...options, ...part }))
  // Looked at before the read leaves: a refusal that comes late, from before the rebuild's end, is no new loss.
  if (indexRebuildSettled) return reportingMissingIndex(path, send)
  try {
    return await send()
  } catch (error) {
    if (!isIndexMissing(path, error)) throw error
    indexRebuild ??= rebuildIndex()
    try {
      await indexRebuild
    } catch (rebuildError) {
      // Perhaps only its answer was lost.
      return send().catch(() => {
        reportIndexMissing(error)
        throw isAbortError(rebuildError) ? error : rebuildError
      })
    }
  }
  return reportingMissingIndex(path, send)
}

async function rebuildIndex() {
  indexBootstrap.notify('started')
  try {
    await performJsonRequest(INDEX_REBUILD_PATH, {
      method: 'POST',
      body: {},
      limitMs: LONG_WORK_MS,
      signal: indexRebuildEnd.signal,
    })
  } catch (error) {
    indexBootstrap.notify('failed')
    throw error
  } finally {
    indexRebuildSettled = true
  }
  readsInFlight.clear()
  indexBootstrap.notify('completed')
}

function isIndexMissing(path: string, error: unknown): error is ApiError {
  return (
    path !== INDEX_REBUILD_PATH &&
    error instanceof ApiError &&
    (error.code === 1049 || error.errorName === 'system.resource_index.rebuild_required')
  )
}

async function reportingMissingIndex<Result>(path: string, send: () => Promise<Result>): Promise<Result> {
  try {
    return await send()
  } catch (error) {
    if (isIndexMissing(path, error)) reportIndexMissing(error)
    throw error
  }
}

function reportIndexMissing(error: ApiError) {
  console.error('[resource-index] local index rebuild required')
  indexRebuildRequired.notify(error)
}

let heardAt = 0

/** When the backend last answered anything, be it a refusal: in milliseconds since the page was opened. */
export const backendHeardAt = () => heardAt

async function performJsonRequest(path: string, options: RequestOptions = {}): Promise<unknown> {
  const { method = 'GET', body, limitMs = method === 'GET' ? READ_LIMIT_MS : WRITE_LIMIT_MS } = options
  const limit = createTimeLimit(path, limitMs)
  const askedAt = performance.now()
  const signal = options.signal ? AbortSignal.any([options.signal, limit.signal]) : limit.signal
  const headers: Record<string, string> = { Accept: 'application/json' }
  if (body !== undefined) headers['Content-Type'] = 'application/json'
  const init = { method, headers, body: JSON.stringify(body), signal }
  try {
    const response = await reachBackend({ method, path, signal }, (base) => fetch(joinBackendUrl(base, path), init))
    heardAt = performance.now()
    if (response.status === 204) return undefined
    const text = await response.text().catch((error) => {
      if (signal.aborted) throw signal.reason ?? error
      return ''
    })
    // Whoever has joined this read asked perhaps after its headers had come.
    heardAt = performance.now()
    return unwrapEnvelope(path, { status: response.status, body: text, askedAt })
  } finally {
    limit.end()
  }
}

export const getVersion = () => requestJson('/api/version')

let appVersionLabel = ''

/** The product's version as the top bar shows it; "" until the backend has told it. Never fails. */
export async function fetchAppVersion(): Promise<string> {
  if (appVersionLabel) return appVersionLabel
  try {
    const answer = await getVersion()
    if (isRecord(answer)) appVersionLabel ||= versionLabel(answer)
  } catch {
    // Asked again when the backend has returned.
  }
  return appVersionLabel
}

function versionLabel({ app_version, version, build_tag }: JsonObject) {
  const number = (stringValue(app_version) || stringValue(version)).replace(/^v/, '')
  const tag = stringValue(build_tag)
  return number && tag ? `${number} (${tag})` : number
}
