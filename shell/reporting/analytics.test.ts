import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { buildAnalyticsEndpoint, createAnalytics, createAnalyticsService, loadAnalyticsConfig } from './analytics'
import type { AnalyticsParameters } from './analytics-parameters'
import type { AnalyticsAnswer } from './analytics-transport'
import { createReportReceiver } from './report-receiver.fixture'

const CONFIGURED = {
  enabled: true,
  collection_url: 'https://collect.example',
  measurement_id: 'G-ABC123',
  api_secret: 'a secret/1',
}

interface Batch {
  client_id: string
  user_id?: string
  events: { name: string; params: AnalyticsParameters }[]
}

const cleanUps: (() => unknown)[] = []
afterEach(() => {
  vi.useRealTimers()
  for (const cleanUp of cleanUps.splice(0)) cleanUp()
})

describe('the configuration', () => {
  test.each([
    { what: 'complete', file: {}, env: {}, enabled: true },
    { what: 'switched off by an empty variable', file: {}, env: { GA_ENABLED: '' }, enabled: false },
    { what: 'on by the text 1', file: { enabled: ' 1 ' }, env: {}, enabled: true },
    { what: 'not on by the text true', file: { enabled: 'true' }, env: {}, enabled: false },
    { what: 'without a service', file: { collection_url: undefined }, env: {}, enabled: false },
    { what: 'with an open connection', file: { collection_url: 'http://collect.example' }, env: {}, enabled: false },
    { what: 'with a foreign measurement id', file: { measurement_id: 'UA-1' }, env: {}, enabled: false },
    { what: 'with a secret that is too long', file: { api_secret: 'x'.repeat(257) }, env: {}, enabled: false },
    { what: 'with a blank variable over its secret', file: {}, env: { GA_API_SECRET: ' ' }, enabled: false },
  ])('$what: enabled is $enabled', ({ file, env, enabled }) => {
    expect(loadAnalyticsConfig({ env, fileConfig: { ...CONFIGURED, ...file } }).enabled).toBe(enabled)
  })

  test('leads to the collecting or the checking address', () => {
    const endpoint = (GA_DEBUG: string) =>
      new URL(buildAnalyticsEndpoint(loadAnalyticsConfig({ env: { GA_DEBUG }, fileConfig: CONFIGURED })))
    expect(endpoint('0').pathname).toBe('/mp/collect')
    expect(endpoint('1').pathname).toBe('/debug/mp/collect')
    expect(Object.fromEntries(endpoint('0').searchParams)).toEqual({
      measurement_id: 'G-ABC123',
      api_secret: 'a secret/1',
    })
  })
})

describe('the service', () => {
  function createService({
    answer = async () => ({ ok: true, status: 204, body: '' }),
    settings = {},
  }: {
    answer?: () => Promise<AnalyticsAnswer>
    settings?: object
  } = {}) {
    vi.useFakeTimers()
    const log: string[] = []
    const batches: Batch[] = []
    const service = createAnalyticsService({
      config: loadAnalyticsConfig({ env: {}, fileConfig: { ...CONFIGURED, ...settings } }),
      clientId: 'client',
      context: { surface: 'desktop', app_version: '1.2.3', language: '' },
      transport: ({ payload }) => {
        // As it is at this moment: later changes of the queue must not show.
        batches.push(structuredClone(payload) as Batch)
        return answer()
      },
      log: (message) => log.push(message),
    })
    const track = (count: number, params = {}) => {
      for (let index = 0; index < count; index++) service.track('work', params)
    }
    return { service, log, batches, track, sizes: () => batches.map(({ events }) => events.length) }
  }

  test('sends what came within a second together, and 25 at once', async () => {
    const { track, sizes, log } = createService()
    track(1)
    await vi.advanceTimersByTimeAsync(900)
    track(23)
    expect(sizes()).toEqual([])
    await vi.advanceTimersByTimeAsync(100)
    expect(sizes()).toEqual([24])
    expect(log.at(-1)).toBe(`analytics sent events=${Array(24).fill('work').join(',')}`)
    track(25)
    expect(sizes()).toEqual([24, 25])
  })

  test('goes on sending after events that came during a slow request', async () => {
    const answers: (() => void)[] = []
    const { track, sizes } = createService({
      answer: () => new Promise((resolve) => answers.push(() => resolve({ ok: true, status: 204, body: '' }))),
    })
    track(1)
    await vi.advanceTimersByTimeAsync(1000)
    track(1)
    await vi.advanceTimersByTimeAsync(2000)
    answers.shift()?.()
    await vi.advanceTimersByTimeAsync(0)
    answers.shift()?.()
    await vi.advanceTimersByTimeAsync(0)
    track(1)
    await vi.advanceTimersByTimeAsync(1000)
    expect(sizes()).toEqual([1, 1, 1])
  })

  test('holds a hundred events, those on their way included', () => {
    const { track, log, batches } = createService({ answer: () => new Promise(() => {}) })
    track(101)
    expect(batches).toHaveLength(1)
    expect(log).toEqual(['analytics queue full dropped event=work'])
  })

  test('keeps the events of different users apart', async () => {
    const { service, track, batches } = createService()
    for (const user of ['ann', null, 'ann', 'not an id']) {
      service.setUserId(user)
      track(1)
    }
    await service.flush()
    expect(batches.map(({ user_id }) => user_id)).toEqual(['ann', undefined, 'ann', undefined])
    expect(batches.map(({ events }) => events[0]?.params.account)).toEqual(['ann', undefined, 'ann', undefined])
  })

  test('writes the fingerprint into the events that wait, and takes it out again', async () => {
    const { service, track, batches } = createService()
    const fingerprints = async (...values: unknown[]) => {
      track(1)
      for (const value of values) service.setFingerprint(value)
      await service.flush()
      return batches.at(-1)?.events[0]?.params.fp
    }
    expect(await fingerprints('007')).toBe('007')
    expect(await fingerprints(1.5, -1, '12a', '1'.repeat(21), {})).toBe('007')
    expect(await fingerprints(42)).toBe('42')
    expect(await fingerprints(null)).toBeUndefined()
  })

  test('never sends more than 25 parameters, whatever a page adds', async () => {
    const { service, batches } = createService({ settings: { debug_view: true } })
    service.setUserId('ann')
    service.setFingerprint('1')
    const many = Object.fromEntries(Array.from({ length: 40 }, (_, index) => [`p${index}`, index]))
    service.track('work', { ...many, surface: 'page', debug_mode: false })
    service.track('page_view', { page_path: '#/Device', page_title: 'mine', ...many })
    service.track('page_view', { page: '#/remote', page_path: '#/remote' })
    await service.flush()
    const [work, view, remote] = batches[0]!.events.map(({ params }) => params)
    expect(Object.keys(work!)).toHaveLength(25)
    expect(Object.keys(view!)).toHaveLength(25)
    expect(work).toMatchObject({ p0: 0, surface: 'desktop', app_version: '1.2.3', debug_mode: true, fp: '1' })
    expect(view).toMatchObject({ page: '#/device', page_title: 'Vantorel Robotics / device' })
    expect(Object.keys(remote!).filter((name) => name.startsWith('page'))).toEqual([])
  })

  test.each([
    { what: 'refuses', answer: async () => ({ ok: false, status: 500, body: '' }) },
    { what: 'cannot be reached', answer: () => Promise.reject(new Error('ECONNREFUSED')) },
    { what: 'answers a check with nonsense', answer: async () => ({ ok: true, status: 200, body: '<' }), debug: true },
  ])('tries again once when the receiver $what, then goes on', async ({ answer, debug = false }) => {
    const { service, track, log, sizes } = createService({ answer, settings: { debug } })
    track(2)
    await service.flush()
    expect(sizes()).toEqual([2, 2])
    expect(log).toEqual(['analytics dropped batch events=2 attempts=2'])
  })

  test('notes what the receiver finds wrong, and does not send that again', async () => {
    const validationMessages = [{ validationCode: 'VALUE INVALID!' }, {}, 7, { validationCode: 'UNREAD' }]
    const { service, track, log, sizes } = createService({
      answer: async () => ({ ok: true, status: 200, body: JSON.stringify({ validationMessages }) }),
      settings: { debug: true },
    })
    track(1)
    await service.flush()
    expect(sizes()).toEqual([1])
    expect(log).toEqual(['analytics debug rejected events=1 validation_codes=VALUEINVALID,unknown,unknown'])
  })
})

describe('an installation', () => {
  async function install(options: Parameters<typeof createReportReceiver>[0] = {}) {
    const folder = mkdtempSync(join(tmpdir(), 'analytics-'))
    const receiver = await createReportReceiver({ secure: true, ...options })
    cleanUps.push(receiver.close, () => rmSync(folder, { recursive: true, force: true }))
    const configurationPath = join(folder, 'analytics-config.json')
    writeFileSync(configurationPath, JSON.stringify({ ...CONFIGURED, collection_url: receiver.address }))
    const log: string[] = []
    return {
      folder,
      configurationPath,
      log,
      batches: () => receiver.received.map(({ body }) => JSON.parse(body) as Batch),
      start() {
        const analytics = createAnalytics({
          applicationFolder: folder,
          stateRoot: () => join(folder, 'state'),
          context: () => ({ surface: 'desktop' }),
          env: {},
          log: (message) => log.push(message),
        })
        analytics.initializeAnalytics()
        return analytics
      },
    }
  }

  test('reports its first start once, under a name that stays', async () => {
    const { folder, start, batches } = await install()
    await start().shutdown()
    await start().shutdown()
    const clientIdPath = join(folder, 'state/analytics-client-id')
    expect(batches()).toHaveLength(1)
    expect(readFileSync(clientIdPath, 'utf8')).toBe(`${batches()[0]?.client_id}\n`)
    expect(statSync(clientIdPath).mode & 0o777).toBe(0o600)

    rmSync(clientIdPath)
    await start().shutdown()
    const [first, again] = batches().map(({ events }) => events[0]!)
    expect(first).toMatchObject({ name: 'first_app_start', params: { success: true, page_path: '#/overview' } })
    expect(again!.params.instance_id).toBe(first!.params.instance_id)
    expect(batches()[1]?.client_id).not.toBe(batches()[0]?.client_id)
  })

  test('whose own name is broken leaves the file alone, and reports without it', async () => {
    const { folder, start, batches, log } = await install()
    await start().shutdown()
    const instanceIdPath = join(folder, 'state/analytics-instance-id')
    writeFileSync(instanceIdPath, 'mine')
    rmSync(join(folder, 'state/analytics-client-id'))
    await start().shutdown()
    expect(readFileSync(instanceIdPath, 'utf8')).toBe('mine')
    expect(batches()[1]?.events[0]?.params).not.toHaveProperty('instance_id')
    expect(log).toContain('analytics instance id malformed, leaving the file untouched')
  })

  test('takes any nonsense from a page, and goes on with the next event', async () => {
    const { start, batches } = await install()
    const analytics = start()
    const nonsense = [undefined, null, 7, 'text', [], [[]], {}, { name: {} }, { name: 'Bad name', params: 1 }]
    for (const payload of nonsense) {
      analytics.trackAnalyticsEvent(payload)
      analytics.setAnalyticsUser(payload)
      analytics.setAnalyticsFingerprint(payload)
    }
    const params = JSON.parse(
      '{ "__proto__": { "polluted": 1 }, "constructor": { "a": 1 }, "password": "x", "kept": 1 }',
    )
    analytics.trackAnalyticsEvent({ name: 'work', params })
    await analytics.shutdown()
    const events = batches().flatMap((batch) => batch.events)
    expect(events.map(({ name }) => name)).toEqual(['first_app_start', 'work'])
    expect(events[1]!.params).toMatchObject({ surface: 'desktop', kept: 1 })
    expect(events[1]!.params).not.toHaveProperty('password')
    expect(events[1]!.params).not.toHaveProperty('polluted')
  })

  test.each([
    { receiver: 'never answers', answer: () => {} },
    { receiver: 'never ends its answer', answer: (response: { write(text: string): void }) => response.write('{') },
  ])('leaves within 1.2 seconds when the receiver $receiver', async ({ answer }) => {
    const { start, batches } = await install({ answer })
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const analytics = start()
    const left = vi.fn()
    void analytics.shutdown().then(left)
    while (batches().length === 0) await new Promise((resolve) => setImmediate(resolve))
    await vi.advanceTimersByTimeAsync(1199)
    expect(left).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(1)
    expect(left).toHaveBeenCalled()
    analytics.trackAnalyticsEvent({ name: 'work' })
    expect(batches()).toHaveLength(1)
  })

  test('never writes its secret into the log', async () => {
    const { start, log, configurationPath } = await install({ answer: (response) => response.destroy() })
    await start().shutdown()
    writeFileSync(configurationPath, `{ "api_secret": ${CONFIGURED.api_secret} }`)
    await start().shutdown()
    expect(log).toEqual([
      'GA analytics initialized',
      'analytics dropped batch events=1 attempts=2',
      'failed to read analytics config: the file is not valid JSON',
      'GA analytics disabled: configuration is missing or incomplete',
    ])
  })
})
