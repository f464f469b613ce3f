/*
 * Runs the client against a faked fetch and checks results together with the order of what
 * happened on the way. loadPage loads the modules afresh and returns the client with one list of
 * requests, reports, sign-outs and rebuild events. The tables cover the reply envelope, the
 * sharing and repeating of requests, and the rebuild of the index. The later tests, many of them
 * on a faked clock, cover time limits, stops that cut off reads, and reads that hang while
 * connections are scarce.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { ApiError } from './apiError'

const REBUILD = 'POST /api/storage/resource-index/rebuild'

/**
 * A body that is a string goes out as it is, anything else as JSON; 'no reply' makes fetch reject.
 */
type Reply = { status: number; body: unknown } | 'no reply'

const success = (result: unknown) => ({ status: 200, body: { code: 200, msg: 'success', result, detail: null } })
/**
 * The HTTP status and the envelope's code are given apart, so a test can set them against each
 * other, as failure(200, 3101, ...) does.
 */
const failure = (status: number, code: number, name: string, detail = {}) => ({
  status,
  body: { code, msg: 'refused', result: null, detail: { name, ...detail } },
})
/** Known by its name, whatever its code; the last scenario has the code alone. */
const indexMissing = failure(409, 9, 'system.resource_index.rebuild_required')

/** A freshly loaded page in front of a backend that answers as `reply` says, with a record of all that happens. */
async function loadPage(
  reply: (request: string, nth: number) => Reply | Promise<Reply>,
  backendBaseUrl = 'https://127.0.0.1:18100',
) {
  // One list for requests and callbacks alike, so that a test can state the order between them.
  const happened: string[] = []
  const counts = new Map<string, number>()
  vi.stubGlobal('window', {
    location: { protocol: 'file:', hostname: '', pathname: '/dist/index.html' },
    webui: {
      backendBaseUrl,
      captureRendererError: ({ network }: { network: { method: string; route: string } }) =>
        happened.push(`reported ${network.method} ${network.route}`),
    },
  })
  vi.stubGlobal('fetch', async (url: string, { method, signal }: RequestInit) => {
    // Without its base a request reads GET /api/runs. One that goes to another base, such as the
    // second try over https, keeps its full address and can be told apart in the list.
    const request = `${method} ${url.replace(backendBaseUrl, '')}`
    happened.push(request)
    // Counted from 1 for each method and address, query included, so that reply can answer a
    // repeat differently.
    const nth = (counts.get(request) ?? 0) + 1
    counts.set(request, nth)
    const answer = await reply(request, nth)
    // A request cancelled while the reply was awaited rejects with the signal's reason, as the
    // real fetch does. With a reply that never comes this line is not reached; those tests wrap
    // fetch in withAbort.
    signal?.throwIfAborted()
    if (answer === 'no reply') throw new TypeError('Failed to fetch')
    const body = typeof answer.body === 'string' ? answer.body : JSON.stringify(answer.body)
    // The Response constructor throws if a status of 204 comes with a body.
    return new Response(answer.status === 204 ? null : body, { status: answer.status })
  })
  // Without the reset, open reads, report times and the kept version label would carry over from
  // one test to the next. The three imports follow it and share one fresh set of modules, so the
  // subscriptions below reach the same envelope module that the client uses.
  vi.resetModules()
  const [client, envelope, { endMakingWay }] = await Promise.all([
    import('./client'),
    import('./envelope'),
    import('./yieldingRead'),
  ])
  envelope.subscribeCloudAuthInvalidation(() => happened.push('signed out'))
  client.subscribeResourceIndexBootstrap((event) => happened.push(`rebuild ${event}`))
  client.subscribeResourceIndexRebuildRequired((error) => happened.push(`index missing for ${error.path}`))
  return { ...client, endMakingWay, happened }
}

/**
 * Turns a rejection into a value at once, so a request that fails before the test awaits it is no
 * unhandled rejection, and successes and failures can be compared in one way.
 */
const outcomeOf = (request: Promise<unknown>) =>
  request.then(
    (result) => ({ result }),
    ({ code, errorName, context }: ApiError) => ({ code, errorName, reason: context?.reason }),
  )

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  // Scenarios that answer after 20 ms rely on the real clock, so a faked one must not outlast its
  // test.
  vi.useRealTimers()
})

/**
 * Rows spread this valid envelope and change one field, so that the failure can be traced to that
 * field.
 */
const envelope = { code: 200, msg: 'success', result: 5, detail: null }
const contractFailure = (reason: string) => ({ code: 1046, errorName: 'system.backend.response_invalid', reason })

// The third entry is what outcomeOf has to yield, at least in part. The fourth tells whether
// subscribers hear of a lost sign-in and counts as false where it is left out.
test.each<[string, Reply, object, signedOut?: boolean]>([
  ['a success envelope', success(5), { result: 5 }],
  ['an empty reply', { status: 204, body: '' }, { result: undefined }],
  [
    'another word than "success"',
    { status: 200, body: { ...envelope, msg: 'Success' } },
    contractFailure('invalid_success_envelope'),
  ],
  [
    'a success with a detail',
    { status: 200, body: { ...envelope, detail: {} } },
    contractFailure('invalid_success_envelope'),
  ],
  [
    'a success without the key detail',
    { status: 200, body: { code: 200, msg: 'success', result: 5 } },
    contractFailure('invalid_success_envelope'),
  ],
  ['JSON null', { status: 200, body: null }, contractFailure('invalid_success_envelope')],
  ['a blank body', { status: 200, body: ' ' }, contractFailure('empty_or_invalid_json')],
  ['a page of HTML', { status: 500, body: '<h1>Error</h1>' }, contractFailure('empty_or_invalid_json')],
  ['a foreign error', { status: 404, body: { detail: 'Not Found' } }, contractFailure('invalid_error_envelope')],
  [
    'an error with a result',
    { status: 409, body: { ...failure(409, 1103, 'project.name.duplicate').body, result: {} } },
    contractFailure('invalid_error_envelope'),
  ],
  ['a success on an error status', { status: 500, body: envelope }, contractFailure('invalid_error_envelope')],
  [
    'another code than 200',
    { status: 200, body: { ...envelope, code: 201 } },
    contractFailure('invalid_success_envelope'),
  ],
  ['an error without a name', failure(400, 1103, ' '), contractFailure('invalid_error_envelope')],
  [
    'an error on a success status',
    failure(200, 3101, 'cloud.auth.required'),
    contractFailure('success_status_error_envelope'),
  ],
  ['an error', failure(409, 1103, 'project.name.duplicate'), { code: 1103, errorName: 'project.name.duplicate' }],
  ['a sign-in that is gone, by code', failure(401, 3101, 'cloud.gone'), { code: 3101 }, true],
  ['a sign-in that is gone, by name', failure(401, 9, 'cloud.auth.required'), { code: 9 }, true],
])('%s', async (_, reply, outcome, signedOut = false) => {
  const page = await loadPage(() => reply)
  expect(await outcomeOf(page.requestJson('/api/projects'))).toMatchObject(outcome)
  // Checked for every row, so ordinary errors must not sign the operator out. Neither does code
  // 3101 on a success status, since that reply already fails for its form.
  expect(page.happened.includes('signed out')).toBe(signedOut)
})

test('an error carries what the backend told', async () => {
  // Holds values that the client may not copy blindly: a blank user_message gives way to message,
  // which is trimmed; the trace_id inside the context becomes traceId; diagnostics that are an
  // array become null.
  const detail = {
    user_message: ' ',
    message: ' Port is busy. ',
    retryable: true,
    context: { port: 5, trace_id: 'inner' },
    diagnostics: [],
  }
  const page = await loadPage(() => failure(409, 2001, 'device.port.busy', detail))
  await expect(page.requestJson('/api/setup')).rejects.toMatchObject({
    name: 'ApiError',
    path: '/api/setup',
    message: 'Port is busy.',
    status: 409,
    errorName: 'device.port.busy',
    retryable: true,
    context: { port: 5 },
    diagnostics: null,
    traceId: 'inner',
  })
})

type Page = Awaited<ReturnType<typeof loadPage>>

interface Scenario {
  name: string
  base?: string
  reply: (request: string, nth: number) => Reply | Promise<Reply>
  /**
   * Returns the requests without awaiting them where they are meant to overlap. One that was
   * awaited inside act appears in the list as its bare result.
   */
  act: (page: Page) => unknown[] | Promise<unknown[]>
  outcomes: object[]
  /**
   * The whole list in its exact order; a request or event too many fails the scenario.
   */
  happened: string[]
}

/**
 * Refuses the first request of each method and address, lets the rebuild succeed and answers a
 * repeat with its own text. It goes by the count and not by the rebuild, so a first read sent
 * after the rebuild would be refused too.
 */
const refusedWithoutIndex = (request: string, nth: number) =>
  request === REBUILD ? success({}) : nth === 1 ? indexMissing : success(request)

const scenarios: Scenario[] = [
  {
    name: 'reads of one path at the same time share a request, other paths and queries do not',
    reply: success,
    // All three start in the same turn, before an answer can arrive; two fetches for three results
    // show the sharing.
    act: ({ requestJson }) => ['/api/runs', '/api/runs', '/api/runs?all=true'].map((path) => requestJson(path)),
    outcomes: [{ result: 'GET /api/runs' }, { result: 'GET /api/runs' }, { result: 'GET /api/runs?all=true' }],
    happened: ['GET /api/runs', 'GET /api/runs?all=true'],
  },
  {
    name: 'a read after a write has left is a new request',
    // The POST has a count of its own and answers 1. The 2 of the last read shows that it went out
    // itself instead of joining the first one, which is still open.
    reply: (_, nth) => success(nth),
    act: ({ requestJson }) => [
      requestJson('/api/runs'),
      requestJson('/api/runs', { method: 'POST' }),
      requestJson('/api/runs'),
    ],
    outcomes: [{ result: 1 }, { result: 1 }, { result: 2 }],
    happened: ['GET /api/runs', 'POST /api/runs', 'GET /api/runs'],
  },
  {
    name: 'a read after a failed write does not join one from during it',
    // The first read takes 20 ms and is still open when the write has failed. The last read may
    // not join it, since a write that ends in an error may have changed something all the same.
    reply: (request, nth) =>
      request.startsWith('POST')
        ? failure(500, 1000, 'system.unexpected')
        : nth === 1
          ? new Promise((resolve) => setTimeout(resolve, 20, success('old')))
          : success('new'),
    act: async ({ requestJson }) => {
      const write = requestJson('/api/runs', { method: 'POST', body: {} })
      const during = requestJson('/api/runs')
      await write.catch(() => {})
      return [during, requestJson('/api/runs')]
    },
    outcomes: [{ result: 'old' }, { result: 'new' }],
    happened: ['POST /api/runs', 'GET /api/runs', 'GET /api/runs'],
  },
  {
    name: 'a plain loopback address without a reply is tried once more over https',
    base: 'http://127.0.0.1:18100',
    // The plain http base is cut off the first request, so only the second try has 'https:' in its
    // text.
    reply: (request) => (request.includes('https:') ? success('secure') : 'no reply'),
    act: ({ requestJson }) => [requestJson('/api/setup', { method: 'PUT', body: {} })],
    outcomes: [{ result: 'secure' }],
    happened: ['PUT /api/setup', 'PUT https://127.0.0.1:18100/api/setup'],
  },
  {
    name: 'an error reply is never repeated',
    base: 'http://127.0.0.1:18100',
    // A lost reply at this address would bring a second try over https; a 503 is an answer, so
    // there is none.
    reply: () => failure(503, 1000, 'system.busy'),
    act: ({ requestJson }) => [requestJson('/api/setup', { method: 'PUT', body: {} })],
    outcomes: [{ code: 1000 }],
    happened: ['PUT /api/setup'],
  },
  {
    name: 'a plain address in the network fails at once',
    base: 'http://192.168.0.7:18100',
    // Outside loopback there is no https form to fall back on.
    reply: () => 'no reply',
    act: ({ requestJson }) => [requestJson('/api/setup')],
    outcomes: [{ code: 1039, errorName: 'system.backend.unavailable' }],
    happened: ['GET /api/setup', 'reported GET /api/setup'],
  },
  {
    name: 'failures are reported once a minute for each method and route',
    // Four failures make three reports. The reads of 12 and 34 both count as GET
    // /api/projects/{id}, with the query dropped; run_8f2 is taken for an id as well; the DELETE
    // counts apart from the GET.
    reply: () => 'no reply',
    act: ({ requestJson }) => [
      requestJson('/api/projects/12?tail=1'),
      requestJson('/api/projects/34'),
      requestJson('/api/runs/run_8f2/logs'),
      requestJson('/api/projects/12', { method: 'DELETE' }),
    ],
    outcomes: [{ code: 1039 }, { code: 1039 }, { code: 1039 }, { code: 1039 }],
    happened: [
      'GET /api/projects/12?tail=1',
      'GET /api/projects/34',
      'GET /api/runs/run_8f2/logs',
      'DELETE /api/projects/12',
      'reported GET /api/projects/{id}',
      'reported GET /api/runs/{id}/logs',
      'reported DELETE /api/projects/{id}',
    ],
  },
  {
    name: 'reads that miss the index wait for one rebuild and are repeated',
    reply: refusedWithoutIndex,
    // All three are refused on their first try, wait for the same rebuild and go out again after
    // its end. A rebuild for each read would show up as REBUILD three times.
    act: ({ requestJson }) => ['/api/runs', '/api/models', '/api/datasets'].map((path) => requestJson(path)),
    outcomes: [{ result: 'GET /api/runs' }, { result: 'GET /api/models' }, { result: 'GET /api/datasets' }],
    happened: [
      'GET /api/runs',
      'GET /api/models',
      'GET /api/datasets',
      'rebuild started',
      REBUILD,
      'rebuild completed',
      'GET /api/runs',
      'GET /api/models',
      'GET /api/datasets',
    ],
  },
  {
    name: 'an index that is missing again asks the operator',
    // The runs read is refused once and helped by the rebuild, while the models read is refused
    // each time. It starts after the rebuild has completed, so its refusal is a new loss and goes
    // to the operator instead of into a second rebuild.
    reply: (request, nth) => (request === 'GET /api/models' ? indexMissing : refusedWithoutIndex(request, nth)),
    act: async ({ requestJson }) => [await requestJson('/api/runs'), requestJson('/api/models')],
    outcomes: [{ result: 'GET /api/runs' }, { errorName: 'system.resource_index.rebuild_required' }],
    happened: [
      'GET /api/runs',
      'rebuild started',
      REBUILD,
      'rebuild completed',
      'GET /api/runs',
      'GET /api/models',
      'index missing for /api/models',
    ],
  },
  {
    name: 'a refusal from before the end of the rebuild is no new loss of the index',
    reply: async (request, nth) => {
      // Holds the refusal back until the rebuild that the other read set off has ended. This read
      // had left before that end, so its refusal says nothing about the rebuilt index and it is
      // simply repeated.
      if (request === 'GET /api/models' && nth === 1) await new Promise((resolve) => setTimeout(resolve, 20))
      return refusedWithoutIndex(request, nth)
    },
    act: ({ requestJson }) => [requestJson('/api/runs'), requestJson('/api/models')],
    outcomes: [{ result: 'GET /api/runs' }, { result: 'GET /api/models' }],
    happened: [
      'GET /api/runs',
      'GET /api/models',
      'rebuild started',
      REBUILD,
      'rebuild completed',
      'GET /api/runs',
      'GET /api/models',
    ],
  },
  {
    name: 'a failed rebuild fails the read and asks the operator',
    // The repeated read is refused as well. What the caller gets is the error of the rebuild,
    // system.disk.full, which tells more than the refusal of the read.
    reply: (request) => (request === REBUILD ? failure(500, 1000, 'system.disk.full') : indexMissing),
    act: ({ requestJson }) => [requestJson('/api/runs')],
    outcomes: [{ code: 1000, errorName: 'system.disk.full' }],
    happened: [
      'GET /api/runs',
      'rebuild started',
      REBUILD,
      'rebuild failed',
      'GET /api/runs',
      'index missing for /api/runs',
    ],
  },
  {
    name: 'a rebuild whose answer was lost asks nobody',
    // The rebuild answers with an error although the index is there afterwards. This is why a read
    // is repeated after a failed rebuild too: its success makes the question to the operator
    // needless.
    reply: (request, nth) => (request === REBUILD ? failure(500, 1000, 'lost') : refusedWithoutIndex(request, nth)),
    act: ({ requestJson }) => [requestJson('/api/runs')],
    outcomes: [{ result: 'GET /api/runs' }],
    happened: ['GET /api/runs', 'rebuild started', REBUILD, 'rebuild failed', 'GET /api/runs'],
  },
  {
    name: 'a rebuild that is given up asks the operator',
    // The rebuild would answer after 20 ms, but giveUpIndexRebuild comes after 10. The read is
    // then tried once more and ends with its own refusal.
    reply: (request) => (request === REBUILD ? new Promise((end) => setTimeout(end, 20, success(5))) : indexMissing),
    act: ({ requestJson, giveUpIndexRebuild }) => {
      setTimeout(giveUpIndexRebuild, 10)
      return [requestJson('/api/runs')]
    },
    outcomes: [{ errorName: 'system.resource_index.rebuild_required' }],
    happened: [
      'GET /api/runs',
      'rebuild started',
      REBUILD,
      'rebuild failed',
      'GET /api/runs',
      'index missing for /api/runs',
    ],
  },
  {
    name: 'a write that misses the index asks the operator and is not repeated',
    // Only the code 1049 marks the missing index here, as the name is a different one. A write
    // sets off no rebuild by itself.
    reply: () => failure(409, 1049, 'storage.index'),
    act: ({ requestJson }) => [requestJson('/api/runs', { method: 'POST', body: {} })],
    outcomes: [{ code: 1049 }],
    happened: ['POST /api/runs', 'index missing for /api/runs'],
  },
  {
    name: 'a rebuild that the operator ordered does not ask for itself',
    // The rebuild meets the very refusal that makes other requests ask for a rebuild; here the
    // caller gets the error and no event follows.
    reply: () => indexMissing,
    act: ({ requestJson }) => [requestJson('/api/storage/resource-index/rebuild', { method: 'POST', body: {} })],
    outcomes: [{ errorName: 'system.resource_index.rebuild_required' }],
    happened: [REBUILD],
  },
]

test.each(scenarios.map((scenario) => [scenario.name, scenario] as const))('%s', async (_, scenario) => {
  const { base, reply, act, outcomes, happened } = scenario
  const page = await loadPage(reply, base)
  const requests = await act(page)
  expect(await Promise.all(requests.map((request) => outcomeOf(Promise.resolve(request))))).toMatchObject(outcomes)
  expect(page.happened).toEqual(happened)
})

test('a backend that stays away is reported again after a minute', async () => {
  vi.useFakeTimers()
  const page = await loadPage(() => 'no reply')
  const reports = vi.spyOn(window.webui!, 'captureRendererError')
  // The three failures fall at 0, 59 999 and 60 000 ms. The second is still within the minute and
  // stays silent, the third is a full minute after the first report, which makes two reports.
  for (const waitMs of [59_999, 1, 0]) {
    await outcomeOf(page.requestJson('/api/setup'))
    vi.advanceTimersByTime(waitMs)
  }
  expect(reports).toHaveBeenCalledTimes(2)
  // The page is named by the last part of its path alone: /dist/index.html gives index.html.
  expect(reports).toHaveBeenCalledWith(
    expect.objectContaining({
      message: '[network] renderer -> local-fastapi: GET local_backend.get /api/setup (fetch_failed)',
      apiCode: 1039,
      page: 'index.html',
    }),
  )
})

describe('a cancelled request', () => {
  test('ends with the reason of its caller, without a second try or a report', async () => {
    // No reply from a plain loopback address would otherwise lead to a second try over https, so
    // the single request shows that the cancel was noticed first.
    const page = await loadPage(() => 'no reply', 'http://localhost:18100')
    const reason = new Error('The preview has gone')
    const request = page.requestJson('/api/media/video/offer', {
      method: 'POST',
      body: {},
      signal: AbortSignal.abort(reason),
    })
    // Compared by identity: the caller gets its own reason back and no ApiError around it.
    await expect(request).rejects.toBe(reason)
    expect(page.happened).toEqual(['POST /api/media/video/offer'])
  })

  test('stays a cancel while the reply is being read', async () => {
    const page = await loadPage(() => success({}))
    const cancel = new AbortController()
    vi.stubGlobal('fetch', async () => ({
      status: 200,
      // The status has arrived, so the cancel falls into the reading of the body, which then fails
      // with a TypeError like a broken connection. Only the signal tells the two apart.
      text: async () => {
        cancel.abort()
        throw new TypeError('network error')
      },
    }))
    const request = page.requestJson('/api/media/video/offer', { method: 'POST', body: {}, signal: cancel.signal })
    await expect(request).rejects.toMatchObject({ name: 'AbortError' })
  })
})

test.each([1, 2, 3, 4, 5])('no read shows a state older than the last confirmed write (run %i)', async (run) => {
  vi.useFakeTimers()
  let seed = run
  // A generator seeded with the run number, so every run has its own mix of delays and a failing
  // run can be repeated. The product stays below 2 to the power of 47 and is therefore exact.
  const random = () => {
    seed = (seed * 48271) % 2147483647
    return seed / 2147483647
  }
  const pause = () => new Promise((resolve) => setTimeout(resolve, random() * 100))

  // The state that the backend holds. Each write raises it by 1 and answers with the new number,
  // so a lower number is an older state.
  let state = 0
  const page = await loadPage(async (request) => {
    // One pause before the state is touched and one after it, so answers can arrive in another
    // order than the one in which the requests took effect.
    await pause()
    const answer = request.startsWith('GET') ? state : ++state
    await pause()
    return success(answer)
  })
  let confirmed = 0
  const stale: string[] = []
  async function step() {
    await new Promise((resolve) => setTimeout(resolve, random() * 2000))
    if (random() < 0.3) {
      const written = await page.requestJson<number>('/api/setup/ports', { method: 'PUT', body: {} })
      // Writes can be confirmed out of order; a 6 that arrives after a 7 must leave the 7.
      confirmed = Math.max(confirmed, written)
    } else {
      // Noted before the read starts, because only writes confirmed by then bind it. One confirmed
      // while the read is under way may rightly be missing from its answer.
      const known = confirmed
      const seen = await page.requestJson<number>('/api/setup')
      if (seen < known) stale.push(`saw ${seen} after ${known}`)
    }
  }
  // The 200 steps begin within two seconds and each answer takes up to 200 ms, so many requests
  // overlap. About three in ten are writes.
  const steps = Array.from({ length: 200 }, step)
  await vi.runAllTimersAsync()
  await Promise.all(steps)
  expect(stale).toEqual([])
  // Some 140 of the 200 steps read, and 200 * 0.7 = 140 is about the number of requests that they
  // would send without sharing.
  const reads = page.happened.filter((request) => request === 'GET /api/setup').length
  expect(reads).toBeLessThan(steps.length * 0.7) // Some were shared, or nothing was put to the test.
})

test('the version label keeps the first version that the backend tells', async () => {
  // One entry for each request in turn. The first gives no label, and that must not be kept; the
  // second serves the two calls made together; the third is never asked for, as the count of 2
  // shows.
  const answers: Reply[] = ['no reply', success({ version: 'v1.2.3', app_version: '', build_tag: ' rc1 ' }), 'no reply']
  const page = await loadPage((_, nth) => answers[nth - 1]!)
  expect(await page.fetchAppVersion()).toBe('')
  expect(await Promise.all([page.fetchAppVersion(), page.fetchAppVersion()])).toEqual(['1.2.3 (rc1)', '1.2.3 (rc1)'])
  expect(await page.fetchAppVersion()).toBe('1.2.3 (rc1)')
  expect(page.happened.filter((entry) => entry.startsWith('GET'))).toHaveLength(2)
})

// The first and the last row give no limit and so pin the client's own: 30 seconds for a read and
// 60 for a write.
test.each([
  { request: 'a read', options: {}, limitMs: 30_000 },
  { request: 'a read of a moving arm', options: { limitMs: 3000 }, limitMs: 3000 },
  { request: 'a write', options: { method: 'POST' as const }, limitMs: 60_000 },
])('$request that hangs ends after $limitMs ms, and the next one is new', async ({ options, limitMs }) => {
  vi.useFakeTimers()
  const hanging = new Promise<never>(() => {})
  // Only the first request hangs. The second gets its answer if the client has let go of the first
  // and does not join the new read to it.
  const { requestJson, happened } = await loadPage((_, nth) => (nth === 1 ? hanging : success('here')))
  // The fetch from loadPage looks at the signal only after its reply has come, so it would hang on
  // past an abort without this wrapper.
  vi.stubGlobal('fetch', withAbort(fetch))
  let outcome: unknown
  void outcomeOf(requestJson('/api/actions/runtime', options)).then((result) => (outcome = result))
  // Nothing may have ended one millisecond before the limit and all must have at the limit, which
  // pins it exactly.
  await vi.advanceTimersByTimeAsync(limitMs - 1)
  expect(outcome).toBeUndefined()
  await vi.advanceTimersByTimeAsync(1)
  expect(outcome).toMatchObject({ code: 1040 })
  expect(await outcomeOf(requestJson('/api/actions/runtime', options))).toEqual({ result: 'here' })
  expect(happened).toHaveLength(2)
  // The timers of both requests have to be cleared, that of the answered one too.
  expect(vi.getTimerCount()).toBe(0)
})

// reads counts how often the setup read is sent: twice if the stop cut it off, once if it kept its
// connection.
test.each([
  { stopped: 'an arm', urgent: true, reads: 2 },
  { stopped: 'a training', urgent: false, reads: 1 },
])('the stop of $stopped takes the connections of reads that hang: $urgent', async ({ urgent, reads }) => {
  // Replaced by the resolver of the first read's promise, so the test decides when that answer
  // comes.
  let answer = (_: Reply) => {}
  const { requestJson, endMakingWay, happened } = await loadPage((request, nth) =>
    request === 'GET /api/setup' && nth === 1 ? new Promise((resolve) => (answer = resolve)) : success('again'),
  )
  vi.stubGlobal('fetch', withAbort(fetch))
  const read = outcomeOf(requestJson('/api/setup'))
  await requestJson('/api/runs/r1/stop', { method: 'POST', body: {}, urgent })
  // A read that was cut off is held back until this call; otherwise the test would have to sit out
  // the wait that the next one measures.
  endMakingWay()
  // Reaches the read only if its first request still counts. A read that was cut off has 'again'
  // from its second request.
  answer(success('first'))
  expect(await read).toEqual({ result: urgent ? 'again' : 'first' })
  expect(happened.filter((request) => request === 'GET /api/setup')).toHaveLength(reads)
})

test.each([
  { when: 'it is confirmed', isConfirmed: true, afterMs: 7000 },
  { when: 'it stays without an answer', isConfirmed: false, afterMs: 10_000 },
])(
  'what a stop has cut off is asked for again $afterMs ms later when $when, and only the arms are looked at before',
  async ({ isConfirmed, afterMs }) => {
    vi.useFakeTimers()
    const { requestJson, endMakingWay, happened } = await loadPage(() => new Promise<never>(() => {}))
    vi.stubGlobal('fetch', withAbort(fetch))
    const asked = (path: string) => happened.filter((request) => request === `GET ${path}`).length
    // A limit far beyond the end of the test, so that the preview does not end by its own time.
    void outcomeOf(requestJson('/api/datasets/d1/preview', { limitMs: 300_000 }))
    void outcomeOf(requestJson('/api/datasets/replay/active', { limitMs: 3000 }))
    void outcomeOf(requestJson('/api/datasets/replay/stop-active', { method: 'POST', urgent: true, limitMs: 3000 }))
    await vi.advanceTimersByTimeAsync(1000)
    // Sent once before the stop and once more within the second after it, although the stop itself
    // has no answer yet.
    expect(asked('/api/datasets/replay/active')).toBe(2)
    // Leaves the clock 100 ms before afterMs, and the last step takes it 100 ms past. For 7000 it
    // stands at 1000, 6900 and 7100: endMakingWay at 6900 lets the preview go. In the other row
    // nothing is confirmed, and the preview goes out by itself between 9900 and 10 100.
    await vi.advanceTimersByTimeAsync(afterMs - 1100)
    expect(asked('/api/datasets/d1/preview')).toBe(1)
    if (isConfirmed) endMakingWay()
    await vi.advanceTimersByTimeAsync(200)
    expect(asked('/api/datasets/d1/preview')).toBe(2)
  },
)

test('a read ends in its time also when stops go on taking its connection', async () => {
  vi.useFakeTimers()
  const { requestJson } = await loadPage((request) =>
    request === 'GET /api/setup' ? new Promise<never>(() => {}) : success('stopped'),
  )
  vi.stubGlobal('fetch', withAbort(fetch))
  const read = outcomeOf(requestJson('/api/setup', { limitMs: 10_000 }))
  // Seven stops, at 0, 3, 6 and so on up to 18 seconds, while the read has a limit of 10. If its
  // time began afresh with each new request it would still be open at 21 seconds.
  for (let seconds = 0; seconds < 21; seconds += 3) {
    await requestJson('/api/runs/r1/stop', { method: 'POST', body: {}, urgent: true })
    await vi.advanceTimersByTimeAsync(3000)
  }
  // A read that has ended wins because it comes first in the race; one that has not loses to the
  // plain text, so the test fails instead of waiting.
  expect(await Promise.race([read, 'still open'])).toMatchObject({ code: 1040 })
})

test('a stop takes no time from the reads that it cuts off', async () => {
  vi.useFakeTimers()
  const answersLate = () => new Promise<Reply>((resolve) => setTimeout(resolve, 2000, success('here')))
  const { requestJson } = await loadPage((request) => (request.startsWith('GET') ? answersLate() : success('stopped')))
  vi.stubGlobal('fetch', withAbort(fetch))
  // Each request needs 2000 of the 3000 ms. Cut off at 1900, the read starts over and cannot end
  // before 3900, so it succeeds only if the time spent before the stop is not held against it.
  const read = outcomeOf(requestJson('/api/setup', { limitMs: 3000 }))
  await vi.advanceTimersByTimeAsync(1900)
  await requestJson('/api/runs/r1/stop', { method: 'POST', body: {}, urgent: true })
  await vi.advanceTimersByTimeAsync(3000)
  expect(await read).toEqual({ result: 'here' })
})

test('who joins a read between its headers and its end has heard from the backend', async () => {
  const { requestJson, backendHeardAt } = await loadPage(() => success('unused'))
  // Fed by hand: the headers are there at once, the body only when the test writes it.
  const { readable, writable } = new TransformStream<Uint8Array>()
  const body = writable.getWriter()
  vi.stubGlobal('fetch', async () => new Response(readable))
  void requestJson('/api/setup')
  await vi.waitFor(() => expect(backendHeardAt()).toBeGreaterThan(0))
  // Lies after the headers and before the body. The joined read sends nothing itself, so without a
  // new mark when the body ends, the backend would seem to have been heard before this read asked.
  const askedAt = performance.now()
  const joined = requestJson('/api/setup')
  void body.write(new TextEncoder().encode(JSON.stringify(envelope)))
  void body.close()
  expect(await joined).toBe(5)
  expect(backendHeardAt()).toBeGreaterThanOrEqual(askedAt)
})

test('a service elsewhere that does not answer holds back neither the arms nor other services', async () => {
  vi.useFakeTimers()
  const { requestJson } = await loadPage((request) =>
    request.startsWith('GET /api/huggingface/') ? new Promise(() => {}) : success('here'),
  )
  // Browsers commonly open six connections to one host over HTTP/1.1. Eight hanging reads would
  // take all of them, and the two that are needed would run out of their 3000 ms.
  vi.stubGlobal('fetch', withConnections(6, withAbort(fetch)))
  for (let nth = 0; nth < 8; nth++) void outcomeOf(requestJson(`/api/huggingface/${nth}`))
  const needed = ['/api/setup', '/api/account/session'].map((path) => requestJson(path, { limitMs: 3000 }))
  await vi.advanceTimersByTimeAsync(3000)
  expect(await Promise.all(needed)).toEqual(['here', 'here'])
})

test('however many reads hang, a few connections stay free, and a read that gave its own up comes to its turn', async () => {
  vi.useFakeTimers()
  let open = 0
  const { requestJson, happened } = await loadPage((_, nth) =>
    nth === 1 ? new Promise<never>(() => {}) : success('here'),
  )
  const send = withAbort(fetch)
  vi.stubGlobal('fetch', (...request: Parameters<typeof fetch>) => {
    open++
    return send(...request).finally(() => open--)
  })
  // The first two have time left when the other three end at 10 seconds, and so can show that
  // their turn comes.
  const limits = [30_000, 30_000, 10_000, 10_000, 10_000]
  const reads = limits.map((limitMs, index) => outcomeOf(requestJson(`/api/${index}`, { limitMs })))
  await vi.advanceTimersByTimeAsync(1600)
  // Five were sent and three are open, so two reads have given up their connection without having
  // ended.
  expect(open).toBe(3)
  expect(happened).toHaveLength(5)
  // The clock now stands at 10 100 ms. The last three reads have run out of time and freed their
  // places, and the first two have been sent a second time, which answers 'here'.
  await vi.advanceTimersByTimeAsync(8500)
  const [here, late] = [{ result: 'here' }, { code: 1040 }]
  expect(await Promise.all(reads)).toMatchObject([here, here, late, late, late])
  expect(vi.getTimerCount()).toBe(0)
})

/** As a browser does: what finds no free connection waits for one. */
function withConnections(count: number, send: typeof fetch): typeof fetch {
  let open = 0
  return async (url, init) => {
    // While every place is taken, the request looks again each 10 ms of the faked clock.
    while (open >= count && !init?.signal?.aborted) await new Promise((resolve) => setTimeout(resolve, 10))
    open++
    // Gives the place back after a failure too, or aborted requests would use up the count.
    return send(url, init).finally(() => open--)
  }
}

/** As a browser does: an aborted request ends at once. */
function withAbort(send: typeof fetch): typeof fetch {
  // The race leaves the inner request running and ignores how it ends. Without a signal the second
  // promise never settles, and send alone decides.
  return (url, init) =>
    Promise.race([
      send(url, init),
      new Promise<never>((_, reject) => init?.signal?.addEventListener('abort', () => reject(init.signal?.reason))),
    ])
}
