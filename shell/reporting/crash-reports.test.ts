/*
 * Tests crash reporting from its public methods to the requests that leave the process.
 * `createReports` writes a configuration file into a temporary folder and initializes reporting;
 * `createReporting` adds a receiver on loopback and puts its address into SENTRY_DSN. The tests
 * then report failures of a page or the backend and read the events back out of the received
 * requests, in the order of their arrival. Folders and receivers go onto a shared clean-up list
 * that is emptied after each test.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Event } from '@sentry/node'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { classifyBackendStartupError } from '../backend/backend-startup-error'
import { createCrashReports } from './crash-reports'
import { createReportReceiver } from './report-receiver.fixture'

const KEY = 'a'.repeat(32)
/**
 * Planted in several shapes by the test on secrets, which then searches all that arrived for it.
 */
const TOKEN = 'eyJhbGciOiJIUzI1NiJ9'

const cleanUps: (() => unknown)[] = []
afterEach(() => {
  // `splice` empties the list as it hands it over, so no clean-up runs a second time after the
  // next test.
  for (const cleanUp of cleanUps.splice(0)) cleanUp()
})

function createReports(env: NodeJS.ProcessEnv, file: string | object = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'crash-reports-'))
  cleanUps.push(() => rmSync(folder, { recursive: true, force: true }))
  // Text is written as it stands, which lets a test supply a file that is not JSON.
  writeFileSync(join(folder, 'sentry-config.json'), typeof file === 'string' ? file : JSON.stringify(file))
  const log: string[] = []
  const reports = createCrashReports({
    applicationFolder: folder,
    appVersion: '1.2.3',
    env,
    log: (message) => log.push(message),
  })
  reports.initializeSentryMain()
  return { ...reports, log }
}

async function createReporting() {
  const receiver = await createReportReceiver()
  cleanUps.push(receiver.close)
  const reports = createReports({ SENTRY_DSN: `${receiver.address.replace('//', `//${KEY}@`)}/7` })
  return {
    ...reports,
    receiver,
    /** What arrived, once there is this much. */
    async events(count: number): Promise<Event[]> {
      // Waits for exactly this many requests, so one too many by then fails as well. The third
      // line of a body holds the event, after the two header lines of the envelope.
      await vi.waitFor(() => expect(receiver.received).toHaveLength(count), 10_000)
      return receiver.received.map(({ body }) => JSON.parse(body.split('\n')[2]!))
    },
  }
}

describe('the configuration', () => {
  const file = { dsn: 'file', release: 'r', traces_sample_rate: 0.2 }

  // Only the listed keys are compared. An empty SENTRY_DSN falls back to the file, but an empty
  // SENTRY_TRACES_SAMPLE_RATE does not: it becomes 0 although the file says 0.2. Rates outside 0
  // to 1 are clamped, and text that is no number gives 0.
  test.each<{ env: NodeJS.ProcessEnv; file?: object; expected: object }>([
    { env: {}, expected: { enabled: false, release: 'vantorel-robotics@1.2.3', environment: 'production' } },
    {
      env: { SENTRY_DSN: ' one ' },
      file,
      expected: { enabled: true, dsn: 'one', release: 'r', tracesSampleRate: 0.2 },
    },
    { env: { SENTRY_ELECTRON_DSN: 'own', SENTRY_DSN: 'one' }, file, expected: { dsn: 'own' } },
    { env: { SENTRY_DSN: '' }, file, expected: { dsn: 'file' } },
    { env: { SENTRY_BACKEND_DSN: 'two' }, expected: { enabled: false, backendEnabled: true, backendDsn: 'two' } },
    { env: { SENTRY_TRACES_SAMPLE_RATE: '2' }, file, expected: { tracesSampleRate: 1 } },
    { env: { SENTRY_TRACES_SAMPLE_RATE: '-1' }, file, expected: { tracesSampleRate: 0 } },
    { env: { SENTRY_TRACES_SAMPLE_RATE: 'half' }, file, expected: { tracesSampleRate: 0 } },
    { env: { SENTRY_TRACES_SAMPLE_RATE: '' }, file, expected: { tracesSampleRate: 0 } },
  ])('from $env and the file $file', ({ env, file, expected }) => {
    expect(createReports(env, file).getSentryConfig()).toMatchObject(expected)
  })

  test.each([
    { what: 'is missing', env: {}, line: 'Sentry disabled: SENTRY_ELECTRON_DSN not configured' },
    {
      what: 'is no address',
      env: { SENTRY_DSN: `https://${KEY}@/x` },
      line: 'Sentry initialization failed: the configured DSN is not valid',
    },
  ])('whose service $what: says so without the key, and reports nothing', async ({ env, line }) => {
    // The client library would print an unusable DSN to the console, so the test watches that as
    // well as the log.
    const printed = vi.spyOn(console, 'error')
    cleanUps.push(() => printed.mockRestore())
    // The key stands in the file without quotes, which makes the JSON invalid; the exact log lines
    // below prove that the key is not quoted there.
    const { captureRendererSentryEvent, log } = createReports(env, `{ "dsn": ${KEY} }`)
    captureRendererSentryEvent({ message: 'lost' })
    expect(log).toEqual(['failed to read Sentry config: the file is not valid JSON', line])
    expect(printed).not.toHaveBeenCalled()
  })
})

test('a page reports failures as messages or exceptions, grouped by the path through the network', async () => {
  const { captureRendererSentryEvent, events, log } = await createReporting()
  // Three entries test a rule each: the empty failure stays in the context but gets no tag and
  // counts as unknown in the fingerprint, stage is cut from 600 to 500 characters, and other is
  // dropped because it is not a listed field.
  const network = { client: 'page', server: 'backend', failure: '', stage: 's'.repeat(600), method: 'GET', other: 1 }
  const failure = { message: 'No answer', errorName: 'system.backend.unavailable', status: 0, retryable: 1 }
  captureRendererSentryEvent({ ...failure, reporting: 'sampled_event', network })
  captureRendererSentryEvent({ ...failure, reporting: 'product_event' })
  // Without a reporting class this becomes an exception, and the reason fills in for the missing
  // message, cut from 1500 to 1000 characters.
  captureRendererSentryEvent({
    reason: 'm'.repeat(1500),
    type: 'TypeError',
    stack: 'TypeError: m\n    at draw (file:///home/ann/page/index.js:3:14)',
    line: 3,
  })
  captureRendererSentryEvent({})

  const [sampled, product, exception, empty] = await events(4)
  expect(sampled).toMatchObject({
    message: 'No answer',
    level: 'warning',
    release: 'vantorel-robotics@1.2.3',
    tags: {
      component: 'renderer',
      page: '',
      reporting: 'sampled_event',
      error_name: 'system.backend.unavailable',
      'network.client': 'page',
    },
    contexts: { network: { method: 'GET', failure: '', stage: 's'.repeat(500) } },
    fingerprint: ['network', 'system.backend.unavailable', 'page', 'backend', 'unknown', 'unknown'],
    extra: { url: null, status: null, retryable: true },
  })
  // The path is an array because the tag's name contains a dot, which plain text would treat as
  // nesting.
  expect(sampled?.tags).not.toHaveProperty(['network.failure'])
  expect(sampled?.contexts?.network).not.toHaveProperty('other')
  expect(product).toMatchObject({ level: 'info' })
  expect(product?.contexts).not.toHaveProperty('network')
  expect(product).not.toHaveProperty('fingerprint')
  expect(exception?.exception?.values?.[0]).toMatchObject({
    type: 'TypeError',
    value: 'm'.repeat(1000),
    stacktrace: { frames: [{ function: 'draw', filename: '/home/<user>/page/index.js', lineno: 3 }] },
  })
  expect(exception?.extra).toEqual({ source: null, line: 3, column: null, url: null })
  expect(empty?.exception?.values).toEqual([{ type: 'RendererError', value: 'Renderer error' }])
  // The one line comes from the initialization, so loading the client logged no failure.
  expect(log).toHaveLength(1)
})

test('failures of the backend are messages when the product knows them, and exceptions otherwise', async () => {
  const { captureSidecarSentryEvent, events } = await createReporting()
  const detail = classifyBackendStartupError({
    reason: 'backend-unreachable',
    debugMessage: 'connect ECONNREFUSED',
    context: { base_url: 'https://127.0.0.1:18100' },
  })
  // The product error decides here: its name becomes the message, and the detail text is not used.
  captureSidecarSentryEvent('backend-lost', 'unused', { code: 1 }, detail)
  captureSidecarSentryEvent('spawn-error', 'spawn ENOENT', { stack: 'Error' })
  captureSidecarSentryEvent('', '', {})

  const [message, exception, empty] = await events(3)
  expect(message).toMatchObject({
    message: 'system.backend.unavailable',
    level: 'warning',
    tags: { component: 'sidecar', reason: 'backend-lost', error_code: '1039', 'network.failure': 'connect_failed' },
    // Whole to its last level.
    extra: { code: 1, error_detail: { context: { network: { route: '/api/health' } } } },
  })
  expect(exception?.exception?.values).toEqual([{ type: 'SidecarStartupError', value: 'spawn ENOENT' }])
  expect(empty).toMatchObject({
    tags: { reason: 'unknown' },
    exception: { values: [{ value: 'Sidecar startup failure' }] },
  })
})

test('no secret, no name of the user and nothing of the machine leaves with a report', async () => {
  const { captureRendererSentryEvent, captureSidecarSentryEvent, events, receiver } = await createReporting()
  const output = `{"access_token": "${TOKEN}"}\nAuthorization: Basic ${TOKEN}\nopen /home/ann/data`
  captureSidecarSentryEvent('health-check-failed', output, { recentOutput: output, backendLogPath: '/home/ann/log' })
  captureRendererSentryEvent({
    message: `GET /a?token=${TOKEN}`,
    stack: `Error: password=${TOKEN}\n    at a (file:///home/ann/a.js:1:1)`,
    url: `file:///home/ann/index.html?token=${TOKEN}`,
    page: `#/a?token=${TOKEN}`,
    reporting: 'exception',
  })
  const sent = await events(2)
  const everything = receiver.received.map(({ body }) => body).join()
  expect(everything).not.toContain(TOKEN)
  // Searches whole request bodies for three letters, so a new field that happens to contain them,
  // such as channel, fails here too.
  expect(everything).not.toContain('ann')
  expect(sent[0]).not.toHaveProperty('server_name')
  // Pins the complete list, so an added context that describes the device or the operating system
  // fails the test.
  expect(Object.keys(sent[0]?.contexts ?? {}).sort()).toEqual(['runtime', 'trace'])
})

test('a page that sends nonsense harms nothing', async () => {
  const { captureRendererSentryEvent, events } = await createReporting()
  // Converting this object to text throws, since neither method can be called; the reports have to
  // skip it instead.
  const odd = { toString: 1, valueOf: 1 }
  captureRendererSentryEvent(undefined)
  captureRendererSentryEvent([odd])
  captureRendererSentryEvent({
    message: odd,
    reporting: odd,
    page: odd,
    stack: odd,
    url: odd,
    network: odd,
    line: [odd],
  })
  captureRendererSentryEvent({ reporting: 'x'.repeat(200), errorName: odd, network: [odd], apiCode: odd })
  captureRendererSentryEvent({ message: 'still here' })
  // Each of the five calls still gives one report, and those without usable content carry the
  // default message.
  const sent = await events(5)
  expect(sent[3]).toMatchObject({ message: 'Renderer error', tags: { reporting: 'x'.repeat(120) } })
  expect(sent[4]?.exception?.values?.[0]?.value).toBe('still here')
})
