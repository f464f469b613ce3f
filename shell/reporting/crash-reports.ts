/*
 * Turns failures of a page or of the backend process into Sentry events, redacts them and hands
 * them to a client that is loaded on demand. `initializeSentryMain` has to run first: it reads the
 * configuration and opens the gate that both capture methods check. A capture method builds a
 * message or an exception, and `report` redacts it, waits for the shared client and passes it on.
 * The capture methods do not wait for this, so callers learn nothing of the outcome.
 */
import { join } from 'node:path'
import type { Event } from '@sentry/node'
import type { JsonRecord, ProductError } from '../../contract/webui'
import { asRecord, readSettingsFile } from '../system/json-record'
import { redact, redactRecord } from '../system/redact'

type Environment = Record<string, string | undefined>
type Plain = string | number | boolean

const MAX_TAG_LENGTH = 120
const MAX_MESSAGE_LENGTH = 1000
const MAX_STACK_LENGTH = 8000
const MAX_NETWORK_TEXT_LENGTH = 500
/** Enough for a whole product error among the details of a report. */
const DETAIL_DEPTH = 8

/** The client prints an address that it cannot read, key included. */
const USABLE_DSN = /^https?:\/\/\w+(?::\w*)?@(?:\[[:.%\w]+\]|[\w.-]+)(?::\d+)?\/(?:.+\/)?\d+$/

/**
 * Only these names are copied into the network context; other fields of the given record are left
 * out of it.
 */
const NETWORK_FIELDS = [
  'client',
  'server',
  'operation',
  'protocol',
  'method',
  'route',
  'stage',
  'failure',
  'status_code',
  'elapsed_ms',
]
const NETWORK_TAGS = ['client', 'server', 'protocol', 'stage', 'failure', 'operation']

const isPlain = (value: unknown): value is Plain => ['string', 'number', 'boolean'].includes(typeof value)

/** The first that says something, as text. */
function text(limit: number, ...candidates: unknown[]): string {
  // Zero, false, empty text and objects are passed over, so '', 0 and 'x' give 'x'. Objects are
  // not converted, as a page could send one whose conversion throws.
  const found = candidates.find((candidate) => isPlain(candidate) && candidate)
  return String(found ?? '').slice(0, limit)
}

const plainOrNull = (value: unknown) => (isPlain(value) && value ? value : null)

function parseSampleRate(value: unknown): number {
  // '2' gives 1 and '-1' gives 0. What is no finite number also gives 0, so a mistyped rate
  // samples nothing.
  const rate = Number(value ?? 0)
  return Number.isFinite(rate) ? Math.min(1, Math.max(0, rate)) : 0
}

/** Groups failures of the network by their path, whatever their messages say. */
function networkDetails(value: unknown, errorName: string): Pick<Event, 'tags' | 'contexts' | 'fingerprint'> {
  const given = asRecord(value)
  const network: Record<string, Plain> = {}
  for (const field of NETWORK_FIELDS) {
    const entry = given[field]
    if (isPlain(entry)) network[field] = typeof entry === 'string' ? entry.slice(0, MAX_NETWORK_TEXT_LENGTH) : entry
  }
  // Without a listed field the event gets no fingerprint, and the service groups it in its own
  // way.
  if (Object.keys(network).length === 0) return {}
  const { client, server, operation, failure } = network
  // Error x between client page and server backend, with nothing else known, gets the fingerprint
  // network, x, page, backend, unknown, unknown.
  return {
    tags: Object.fromEntries(
      NETWORK_TAGS.filter((field) => network[field]).map((field) => [`network.${field}`, String(network[field])]),
    ),
    contexts: { network },
    fingerprint: [
      'network',
      ...[errorName, client, server, operation, failure].map((part) => String(part || 'unknown')),
    ],
  }
}

const levelOf = (reporting: string) => (reporting === 'product_event' ? 'info' : 'warning')

const exceptionEvent = (type: string, value: string, details: Pick<Event, 'tags' | 'extra'>): Event => ({
  ...details,
  level: 'error',
  exception: { values: [{ type, value }] },
})

interface Dependencies {
  /** Holds `sentry-config.json`, if there is one. */
  applicationFolder: string
  appVersion: string
  env: Environment
  log: (message: string) => void
}

/** Reports what goes wrong in a page and in the backend, when the operator's configuration names a service for it. */
export function createCrashReports({ applicationFolder, appVersion, env, log }: Dependencies) {
  let configuration: ReturnType<typeof readConfiguration> | null = null
  // Becomes true once the DSN proves usable; until then the capture methods return at once and the
  // client library is not loaded.
  let reporting = false
  let loading: ReturnType<typeof loadClient> | null = null

  function readConfiguration() {
    const file = readSettingsFile(join(applicationFolder, 'sentry-config.json'), 'Sentry config', log)
    // Skips empty values, unlike the ?? for the sample rate below, where a variable set to empty
    // text ends the search and gives 0. Blanks alone do not count as empty: they win here and are
    // then trimmed to nothing.
    const first = (...candidates: unknown[]) => String(candidates.find(Boolean) ?? '').trim()
    const dsn = first(env.SENTRY_ELECTRON_DSN, env.SENTRY_DSN, file.dsn)
    const backendDsn = first(env.SENTRY_BACKEND_DSN, file.backend_dsn)
    return {
      dsn,
      backendDsn,
      enabled: dsn !== '',
      backendEnabled: backendDsn !== '',
      environment: first(env.SENTRY_ENVIRONMENT, file.environment, 'production'),
      release: first(env.SENTRY_RELEASE, file.release, `vantorel-robotics@${appVersion}`),
      tracesSampleRate: parseSampleRate(env.SENTRY_TRACES_SAMPLE_RATE ?? file.traces_sample_rate),
    }
  }

  /** Read once: a later change counts from the next start on. */
  function getSentryConfig() {
    configuration ??= readConfiguration()
    return configuration
  }

  /** Without the library's integrations, which read the machine and listen to everything that the shell does. */
  async function loadClient() {
    // A failure becomes null and stays in `loading`, so it is logged once and later reports are
    // dropped without another try.
    try {
      const { defaultStackParser, makeNodeTransport, NodeClient, Scope } = await import('@sentry/node')
      const { dsn, environment, release, tracesSampleRate } = getSentryConfig()
      // The client cuts off details below `normalizeDepth`. A product error lies several levels
      // down in `extra`, so a small value would lose its network part.
      const client = new NodeClient({
        dsn,
        environment,
        release,
        tracesSampleRate,
        transport: makeNodeTransport,
        stackParser: defaultStackParser,
        integrations: [],
        includeServerName: false,
        sendClientReports: false,
        enableRuntimeChannelInjection: false,
        normalizeDepth: DETAIL_DEPTH,
      })
      // A separate scope carries the client, so nothing is registered globally. The capture
      // methods set their own component, which wins over the tag given here.
      const scope = new Scope()
      scope.setClient(client)
      scope.setTag('component', 'electron-main')
      return { scope, framesOf: defaultStackParser }
    } catch (error) {
      log(`Sentry initialization failed: ${(error as Error).message}`)
      return null
    }
  }

  async function report(event: Event, stack = '') {
    // Redaction comes before the client sees the event. The stack is a separate argument and is
    // redacted below before it is parsed, so the file names in the frames are covered too.
    const redacted = redactRecord(event) as Event
    // Loaded by the first report: the client takes half as much memory as the whole shell, and most runs report nothing.
    loading ??= loadClient()
    const client = await loading
    if (!client) return
    const exception = redacted.exception?.values?.[0]
    if (exception && stack) exception.stacktrace = { frames: client.framesOf(redact(stack)) }
    client.scope.captureEvent(redacted)
  }

  return {
    getSentryConfig,

    initializeSentryMain() {
      const { dsn, release } = getSentryConfig()
      // The DSN holds a key, so neither message prints it. A host and a numeric project are
      // required: key@host/7 after the scheme passes, key@/x does not.
      if (!dsn) log('Sentry disabled: SENTRY_ELECTRON_DSN not configured')
      else if (!USABLE_DSN.test(dsn)) log('Sentry initialization failed: the configured DSN is not valid')
      else {
        reporting = true
        log(`Sentry initialized release=${release}; its client loads with the first report`)
      }
    },

    /** A page can send anything. */
    captureRendererSentryEvent(payload: unknown) {
      if (!reporting) return
      const given = asRecord(payload)
      const message = text(MAX_MESSAGE_LENGTH, given.message, given.reason, 'Renderer error')
      const reportingClass = text(MAX_TAG_LENGTH, given.reporting, 'exception')
      const tags = { component: 'renderer', page: text(MAX_TAG_LENGTH, given.page) }
      // Names that the page left out become null, and so do 0, false and empty text; the keys
      // themselves stay.
      const detailsOf = (...names: string[]) =>
        Object.fromEntries(names.map((name) => [name, plainOrNull(given[name])]))
      if (reportingClass === 'exception') {
        const type = text(MAX_TAG_LENGTH, given.type, 'RendererError')
        const extra = detailsOf('source', 'line', 'column', 'url')
        void report(exceptionEvent(type, message, { tags, extra }), text(MAX_STACK_LENGTH, given.stack))
        return
      }
      const errorName = text(MAX_TAG_LENGTH, given.errorName)
      const network = networkDetails(given.network, errorName)
      // The `tags` below replace those that the spread of `network` brings, which is why
      // `network.tags` is spread again inside them.
      void report({
        ...network,
        message,
        level: levelOf(reportingClass),
        tags: {
          ...tags,
          reporting: reportingClass,
          error_name: errorName,
          error_domain: text(MAX_TAG_LENGTH, given.errorDomain),
          ...network.tags,
        },
        extra: { ...detailsOf('url', 'apiCode', 'status', 'severity'), retryable: Boolean(given.retryable) },
      })
    },

    captureSidecarSentryEvent(
      reason: string,
      detail: string,
      extra: JsonRecord = {},
      productError: ProductError | null = null,
    ) {
      if (!reporting) return
      const tags = { component: 'sidecar', reason: text(MAX_TAG_LENGTH, reason, 'unknown') }
      // A known product error goes out as a message unless its own class is exception. Without
      // one, the detail, then the reason, supplies the text.
      if (!productError || productError.reporting === 'exception') {
        const message = text(MAX_MESSAGE_LENGTH, detail, reason, 'Sidecar startup failure')
        void report(exceptionEvent('SidecarStartupError', message, { tags, extra }))
        return
      }
      const { name, code, context } = productError
      const network = networkDetails(context.network, name)
      void report({
        ...network,
        message: name,
        level: levelOf(productError.reporting),
        tags: { ...tags, reporting: productError.reporting, error_code: String(code ?? ''), ...network.tags },
        extra: { ...extra, error_detail: productError },
      })
    },
  }
}
