/*
 * Collects usage events from the application and posts them in batches to a collection service
 * that the operator configures. `createAnalytics` reads the settings, resolves a client id and
 * builds the service; until that succeeds, its other methods do nothing. In the service, `track`
 * cleans an event and queues it, a timer or a full batch starts `flush`, and one drain at a time
 * empties the queue through `sendBatch` and `deliver`. User, fingerprint, queue and timer are
 * state that the methods of one service share.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { JsonRecord } from '../../contract/webui'
import { asRecord, readSettingsFile } from '../system/json-record'
import { resolveAnalyticsInstanceId, resolvePersistentClientId } from './analytics-identity'
import {
  ANALYTICS_NAME,
  type AnalyticsParameters,
  derivePageViewParams,
  sanitizeOpaqueId,
  sanitizeParams,
  stripServiceOwnedPageParams,
} from './analytics-parameters'
import { sendAnalyticsRequest } from './analytics-transport'

type Environment = Record<string, string | undefined>

const ANALYTICS_LIMITS = {
  maxBatchSize: 25,
  /** Counts the events on their way, too. */
  maxQueueSize: 100,
  maxParams: 25,
  maxRetries: 1,
  flushDelayMs: 1000,
  requestTimeoutMs: 4000,
  shutdownTimeoutMs: 1200,
}

/** The parameters that the shell adds to every event: time, id, two names for the client, session, engagement, fingerprint. */
const OWN_PARAMS = 7

export interface AnalyticsConfig {
  enabled: boolean
  /** The service that collects the events; there is none unless the operator names one. */
  collectionUrl: string
  measurementId: string
  apiSecret: string
  /** The service only checks the events, and says what is wrong with them. */
  debug: boolean
  debugView: boolean
}

/**
 * Accepts the boolean true and the text 1, with or without blanks around it; the text true, the
 * number 1 and a missing value count as off.
 */
const isOn = (value: unknown) => value === true || (typeof value === 'string' && value.trim() === '1')
const isSecureAddress = (text: string) => URL.canParse(text) && new URL(text).protocol === 'https:'

export function loadAnalyticsConfig({
  env,
  fileConfig,
}: {
  env: Environment
  fileConfig: JsonRecord
}): AnalyticsConfig {
  // An empty variable falls through to the file, and a value that is not text becomes empty, which
  // leaves the configuration incomplete.
  const text = (variable: string, key: string) => {
    const value = env[variable] || fileConfig[key]
    return typeof value === 'string' ? value.trim() : ''
  }
  const collectionUrl = text('GA_COLLECTION_URL', 'collection_url')
  const measurementId = text('GA_MEASUREMENT_ID', 'measurement_id')
  const apiSecret = text('GA_API_SECRET', 'api_secret')
  const complete =
    isSecureAddress(collectionUrl) &&
    /^G-[a-z0-9]+$/i.test(measurementId) &&
    apiSecret.length >= 1 &&
    apiSecret.length <= 256
  return {
    // Set but empty is a choice: off.
    enabled: complete && isOn(env.GA_ENABLED ?? fileConfig.enabled),
    collectionUrl,
    measurementId,
    apiSecret,
    debug: isOn(env.GA_DEBUG ?? fileConfig.debug),
    debugView: isOn(fileConfig.debug_view),
  }
}

export function buildAnalyticsEndpoint({ collectionUrl, measurementId, apiSecret, debug }: AnalyticsConfig): string {
  // The path starts with a slash and so replaces the one in the configured address: /x is lost and
  // /mp/collect takes its place. An address that does not parse throws here, so the configuration
  // has to be checked first.
  const endpoint = new URL(debug ? '/debug/mp/collect' : '/mp/collect', collectionUrl)
  endpoint.search = String(new URLSearchParams({ measurement_id: measurementId, api_secret: apiSecret }))
  return endpoint.href
}

interface QueuedEvent {
  name: string
  params: AnalyticsParameters
  /** Who was signed in when it happened. */
  userId: string | null
}

/** What is wrong with the events, in debug mode. */
function validationCodes(body: string): string[] {
  const { validationMessages } = asRecord(JSON.parse(body))
  if (!Array.isArray(validationMessages)) return []
  return validationMessages.slice(0, 3).map((message) => {
    const { validationCode } = asRecord(message)
    // Only word characters reach the log, at most 40 of them: NAME-BAD! is logged as NAMEBAD.
    return (typeof validationCode === 'string' && validationCode.replace(/\W/g, '').slice(0, 40)) || 'unknown'
  })
}

/** Cleans usage events, and sends them in batches. No failure here reaches the caller. */
export function createAnalyticsService({
  config,
  clientId,
  context,
  transport,
  log,
}: {
  config: AnalyticsConfig
  clientId: string
  context: JsonRecord
  transport: typeof sendAnalyticsRequest
  log: (message: string) => void
}) {
  const endpoint = buildAnalyticsEndpoint(config)
  const desktop = sanitizeParams(context, ANALYTICS_LIMITS.maxParams, { allowReserved: true })
  const sessionId = Math.floor(Date.now() / 1000)
  const queue: QueuedEvent[] = []
  let inFlight = 0
  let userId: string | null = null
  let fingerprint: string | null = null
  let timer: NodeJS.Timeout | null = null
  let flushing: Promise<void> | null = null
  let stopped = false

  // True means that the service took the request, even when debug mode then lists problems with
  // the events, so such a batch is not sent again. A debug answer that is not JSON throws while it
  // is parsed and counts as a failed attempt.
  async function deliver(payload: object, events: QueuedEvent[]): Promise<boolean> {
    try {
      const { ok, body } = await transport({ endpoint, payload, timeoutMs: ANALYTICS_LIMITS.requestTimeoutMs })
      if (!ok) return false
      const rejected = config.debug ? validationCodes(body) : []
      if (rejected.length > 0) {
        log(`analytics debug rejected events=${events.length} validation_codes=${rejected.join(',')}`)
      } else {
        log(`analytics sent events=${events.map(({ name }) => name).join(',')}`)
      }
      return true
    } catch {
      return false // Tried again, then counted as lost.
    }
  }

  async function sendBatch(batch: QueuedEvent[]) {
    // The payload names one user for the whole batch, so the events go without theirs. It is built
    // once, and both attempts carry the same event ids.
    const events = batch.map(({ name, params }) => ({ name, params }))
    const sender = batch[0]?.userId
    const payload = { client_id: clientId, events, ...(sender && { user_id: sender }) }
    const attempts = 1 + ANALYTICS_LIMITS.maxRetries
    for (let attempt = 1; attempt <= attempts; attempt++) if (await deliver(payload, batch)) return
    log(`analytics dropped batch events=${batch.length} attempts=${attempts}`)
  }

  async function drain() {
    while (queue.length > 0) {
      // A batch ends where the user changes or at 25 events. Users a, a, b give batches of 2 and
      // 1; 30 events of one user give -1 here and go as 25 and 5. The first event equals itself,
      // so the result is never 0 and each pass removes at least one event.
      const nextUser = queue.findIndex((event) => event.userId !== queue[0]?.userId)
      const sameUser = nextUser < 0 ? queue.length : nextUser
      const batch = queue.splice(0, Math.min(sameUser, ANALYTICS_LIMITS.maxBatchSize))
      inFlight = batch.length
      await sendBatch(batch)
      inFlight = 0
    }
  }

  /** Sends everything that waits, also what arrives meanwhile. */
  function flush(): Promise<void> {
    // This run covers what the timer was set for. A call during a run gets the promise of that
    // run, so batches do not overlap and keep their order.
    if (timer) clearTimeout(timer)
    timer = null
    flushing ??= drain().finally(() => {
      flushing = null
    })
    return flushing
  }

  return {
    track(name: unknown, given: unknown) {
      if (stopped || typeof name !== 'string' || !ANALYTICS_NAME.test(name)) return
      // When the limit is reached, the new event is dropped and the waiting ones stay. With 25
      // under way, 75 more fit.
      if (queue.length + inFlight >= ANALYTICS_LIMITS.maxQueueSize) {
        log(`analytics queue full dropped event=${name}`)
        return
      }
      const sent = asRecord(given)
      const isPageView = name === 'page_view'
      const page = isPageView ? derivePageViewParams(sent) : {}
      const shell = {
        ...desktop,
        ...page,
        ...(userId && { account: userId }),
        ...(config.debugView && { debug_mode: true }),
      }
      // Seven places are kept even while there is no fingerprint, as `setFingerprint` can add one
      // later. With four desktop parameters and an account, the page gets 25 - 7 - 5 = 13.
      const room = ANALYTICS_LIMITS.maxParams - OWN_PARAMS - Object.keys(shell).length
      // Later spreads win, so a client_id or event_time that the page sends is replaced.
      const params: AnalyticsParameters = {
        ...sanitizeParams(isPageView ? stripServiceOwnedPageParams(sent) : sent, room),
        ...shell,
        ...(fingerprint && { fp: fingerprint }),
        event_time: Date.now(),
        event_id: randomUUID(),
        anonymous_id: clientId,
        client_id: clientId,
        session_id: sessionId,
        engagement_time_msec: 1,
      }
      queue.push({ name, params, userId })
      // The first waiting event starts the timer and later ones do not push it back, so steady
      // traffic cannot delay a flush forever. The timer does not keep the process alive.
      if (queue.length >= ANALYTICS_LIMITS.maxBatchSize) void flush()
      else timer ??= setTimeout(flush, ANALYTICS_LIMITS.flushDelayMs).unref()
    },

    /** Events that already wait keep their user. */
    setUserId(value: unknown) {
      userId = sanitizeOpaqueId(value)
    },

    /** Reaches the events that wait, too: the page needs a moment to compute it. */
    setFingerprint(value: unknown) {
      // Null clears the value, while anything that is not 1 to 20 digits is ignored and the
      // earlier one stays: 42 and ' 42 ' both give 42, and -42 changes nothing.
      if (value === null) fingerprint = null
      else {
        const text = Number.isSafeInteger(value) ? String(value) : typeof value === 'string' ? value.trim() : ''
        if (!/^\d{1,20}$/.test(text)) return
        fingerprint = text
      }
      // Edits the queued parameters in place; a batch that `drain` has already taken out keeps
      // what it had.
      for (const { params } of queue) {
        if (fingerprint) params.fp = fingerprint
        else delete params.fp
      }
    },

    flush,

    /** Takes no more events, and gives those that wait a moment to leave. */
    async shutdown(): Promise<void> {
      stopped = true
      const timeUp = new Promise<void>((resolve) => {
        setTimeout(resolve, ANALYTICS_LIMITS.shutdownTimeoutMs).unref()
      })
      // Each batch may take two attempts of 4000 ms, so the wait ends after 1200 ms even if events
      // are still unsent.
      await Promise.race([flush(), timeUp])
    },
  }
}

interface Dependencies {
  /** Holds `analytics-config.json`, if there is one. */
  applicationFolder: string
  stateRoot: () => string
  /** What every event tells of this installation. */
  context: () => JsonRecord
  env: Environment
  log: (message: string) => void
}

/** The usage events of this application: there is no service before `initializeAnalytics`, and none unless configured. */
export function createAnalytics({ applicationFolder, stateRoot, context, env, log }: Dependencies) {
  let service: ReturnType<typeof createAnalyticsService> | null = null

  return {
    initializeAnalytics() {
      try {
        const fileConfig = readSettingsFile(join(applicationFolder, 'analytics-config.json'), 'analytics config', log)
        const config = loadAnalyticsConfig({ env, fileConfig })
        if (!config.enabled) {
          log('GA analytics disabled: configuration is missing or incomplete')
          return
        }
        const clientIdPath = join(stateRoot(), 'analytics-client-id')
        // Checked before the id is resolved, because resolving may create the file and a first
        // start would then go unnoticed.
        const firstStart = !existsSync(clientIdPath)
        const clientId = resolvePersistentClientId(clientIdPath)
        service = createAnalyticsService({ config, clientId, context: context(), transport: sendAnalyticsRequest, log })
        if (firstStart) {
          service.track('first_app_start', {
            success: true,
            page_path: '#/overview',
            instance_id: resolveAnalyticsInstanceId(join(stateRoot(), 'analytics-instance-id'), log),
          })
        }
        log('GA analytics initialized')
      } catch (error) {
        // An error can come after the service was assigned, for example from the instance id;
        // clearing it leaves analytics off rather than half started.
        service = null
        log(`GA analytics initialization failed: ${(error as Error).message}`)
      }
    },

    trackAnalyticsEvent(payload: unknown) {
      const { name, params } = asRecord(payload)
      service?.track(name, params)
    },
    setAnalyticsUser(payload: unknown) {
      service?.setUserId(asRecord(payload).userId)
    },
    setAnalyticsFingerprint(payload: unknown) {
      // A missing fingerprint counts as null and so clears the present one.
      service?.setFingerprint(asRecord(payload).fingerprint ?? null)
    },

    shutdown: async () => service?.shutdown(),
  }
}
