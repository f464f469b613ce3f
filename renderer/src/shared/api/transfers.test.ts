import { afterEach, expect, test, vi } from 'vitest'
import { isAbortError } from './apiError'
import { requestJson } from './client'
import { downloadText, downloadUrl, requestBinaryJsonWithProgress } from './transfers'

const BASE = 'http://127.0.0.1:18100'
const reports = vi.fn()

function stubPage(backendBaseUrl = BASE) {
  vi.stubGlobal('window', { location: { pathname: '/' }, webui: { backendBaseUrl, captureRendererError: reports } })
}

afterEach(() => {
  vi.unstubAllGlobals()
  // The mock is shared by all tests here, so its calls would otherwise carry over into the next
  // one.
  reports.mockClear()
})

/** Stands in for the browser's upload: each attempt ends as the test says, or waits for a cancel. */
function stubUploads(...attempts: ('no reply' | 'waits' | { status: number; responseText: string })[]) {
  // The caller gets this very array, which grows with each `open`, so its length tells how many
  // attempts have begun.
  const urls: string[] = []
  class FakeRequest {
    status = 0
    responseText = ''
    upload: { onprogress?: (event: object) => void } = {}
    onload = () => {}
    onerror = () => {}
    onabort = () => {}
    open = (_method: string, url: string) => urls.push(url)
    setRequestHeader() {}
    abort = () => this.onabort()
    /**
     * Has to be a method on the prototype, unlike the arrow fields above: the stall test wraps
     * `XMLHttpRequest.prototype.send`, and a field on the instance would hide that wrapper.
     */
    send() {
      // `attempts` is a rest parameter and thus a fresh array. Taking from it leaves the test's
      // own list whole, on whose length the cancel test relies.
      const attempt = attempts.shift()!
      // An event without a known total must report nothing; the next one reports 1 / 4 = 0.25.
      this.upload.onprogress?.({ lengthComputable: false, loaded: 1, total: 0 })
      this.upload.onprogress?.({ lengthComputable: true, loaded: 1, total: 4 })
      // From here only `abort` settles the request, through `onabort`.
      if (attempt === 'waits') return
      if (attempt === 'no reply') return this.onerror()
      Object.assign(this, attempt)
      this.onload()
    }
  }
  vi.stubGlobal('XMLHttpRequest', FakeRequest)
  return urls
}

const archive = new Blob(['PK'])
const imported = { status: 200, responseText: '{"code":200,"msg":"success","result":{"id":"m1"},"detail":null}' }

test('an upload without a reply is sent again over https, with its progress', async () => {
  stubPage()
  const urls = stubUploads('no reply', imported)
  const progress: number[] = []
  expect(await requestBinaryJsonWithProgress('/import', archive, (part) => progress.push(part))).toEqual({ id: 'm1' })
  expect(urls).toEqual(['http://127.0.0.1:18100/import', 'https://127.0.0.1:18100/import'])
  // One 0.25 for each attempt: the second sends the archive from its beginning, so progress can
  // repeat or fall back.
  expect(progress).toEqual([0.25, 0.25])
  expect(reports).not.toHaveBeenCalled()
})

test.each([
  ['no reply at all', ['no reply', 'no reply'] as const, { code: 1039 }],
  ['an empty reply', [{ status: 204, responseText: '' }], { context: { reason: 'empty_or_invalid_json' } }],
  [
    'an error on a success status',
    [{ status: 200, responseText: '{"code":9,"msg":"","result":null,"detail":{"name":"model.bad"}}' }],
    { context: { reason: 'invalid_success_envelope' } },
  ],
])('an upload with %s fails', async (_, attempts, failure) => {
  stubPage()
  stubUploads(...attempts)
  await expect(requestBinaryJsonWithProgress('/import', archive, () => {})).rejects.toMatchObject(failure)
})

test.each([
  ['first', ['waits'] as const],
  ['second', ['no reply', 'waits'] as const],
])('a cancel during the %s attempt ends the upload', async (_, attempts) => {
  stubPage()
  const urls = stubUploads(...attempts)
  const cancel = new AbortController()
  const upload = requestBinaryJsonWithProgress('/import', archive, () => {}, cancel.signal)
  // Waits until the last scripted attempt has opened. A cancel sent earlier would hit the first
  // attempt in both cases.
  await vi.waitFor(() => expect(urls).toHaveLength(attempts.length))
  cancel.abort()
  const error = await upload.catch((reason: unknown) => reason)
  expect(isAbortError(error)).toBe(true)
  expect(error).toHaveProperty('message', 'The upload was aborted')
  // A cancelled attempt must not be taken for a missing reply, which would open one more address.
  expect(urls).toHaveLength(attempts.length)
  expect(reports).not.toHaveBeenCalled()
})

test('an upload ends when nothing moves any more, not while it is slow', async () => {
  vi.useFakeTimers()
  stubPage()
  stubUploads('waits')
  let move = () => {}
  const send = XMLHttpRequest.prototype.send
  XMLHttpRequest.prototype.send = function (body) {
    send.call(this, body)
    // Half of the bytes, on purpose: a fraction of 1 would switch the limit from the stall time to
    // the much longer unpacking time.
    move = () => this.upload.onprogress?.call(this, { lengthComputable: true, loaded: 2, total: 4 } as ProgressEvent)
  }
  const upload = requestBinaryJsonWithProgress('/import', archive, () => {}).catch((error: unknown) => error)
  // Five rounds of 59 seconds make 295 seconds, far beyond the 60 second stall limit, yet each
  // move restarts it in time. Only the full minute of silence afterwards ends the upload.
  for (let minute = 0; minute < 5; minute++) {
    await vi.advanceTimersByTimeAsync(59_000)
    move()
  }
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await upload).toMatchObject({ code: 1040 })
  vi.useRealTimers()
})

test('a download that stalls halfway ends, and saves nothing', async () => {
  vi.useFakeTimers()
  stubPage()
  const link = stubSaving()
  vi.stubGlobal('fetch', async (_: string, { signal }: RequestInit) => {
    const body = new ReadableStream({
      start(stream) {
        stream.enqueue(new Uint8Array(3))
        // A real `fetch` breaks its body off when the signal aborts; the stub has to do this
        // itself, or the read would hang for good.
        signal?.addEventListener('abort', () => stream.error(signal.reason))
      },
    })
    return new Response(body)
  })
  const download = downloadUrl('/log').catch((error: unknown) => error)
  // One minute is enough although the first byte may take ten: reading the body restarts the limit
  // with the stall time.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await download).toMatchObject({ code: 1040 })
  expect(link.click).not.toHaveBeenCalled()
  vi.useRealTimers()
})

test('a list that is read after an upload holds what came with it', async () => {
  stubPage()
  stubUploads(imported)
  const answers = ['before', 'after']
  vi.stubGlobal('fetch', async () => {
    // Taken before the delay, so each answer belongs to the order in which the requests began.
    const result = answers.shift()
    // Keeps the first read open while the upload finishes. The second read must then send its own
    // request, not share the answer of the one under way.
    await new Promise((resolve) => setTimeout(resolve, 20))
    return Response.json({ code: 200, msg: 'success', result, detail: null })
  })
  const before = requestJson('/api/models')
  await requestBinaryJsonWithProgress('/import', archive, () => {})
  expect(await Promise.all([before, requestJson('/api/models')])).toEqual(['before', 'after'])
})

/** The link through which the page saves a file. */
function stubSaving() {
  const link = { href: '', download: '', click: vi.fn() }
  vi.stubGlobal('document', { createElement: () => link })
  return link
}

// In the first row the extended name wins over `plain.zip`: it decodes to `a/b?.zip`, the last
// segment stays, and `?` becomes `_`. In the second its escapes are malformed, so the quoted name
// is used, without its leading dots. A name of dots alone ends up empty, and the path supplies the
// name instead.
test.each([
  ["attachment; filename=plain.zip; filename*=UTF-8''a%2Fb%3F.zip", 'b_.zip'],
  ['attachment; filename*=UTF-8\'\'%E0%A4%A; filename="..secret: log.txt"', 'secret_ log.txt'],
  ['ATTACHMENT; FILENAME=run 7.log; size=3', 'run 7.log'],
  ['attachment; filename="C:\\\\logs\\\\"', 'logs'],
  ['attachment; filename="..."', 'Läufe'],
  ['', 'Läufe'],
])('a file served with "%s" is saved as %s', async (disposition, filename) => {
  stubPage()
  const link = stubSaving()
  vi.stubGlobal('fetch', async () => new Response('12345', { headers: { 'Content-Disposition': disposition } }))
  // The trailing slash and the query must not get into the name taken from the path.
  expect(await downloadUrl('/api/runs/L%C3%A4ufe/?tail=1')).toEqual({ filename, size: 5 })
  expect(link.download).toBe(filename)
  expect(link.click).toHaveBeenCalledOnce()
})

const JSON_REPLY = { 'Content-Type': 'application/json; charset=utf-8' }

// A JSON content type marks a message, not a file, so even a well-formed success record is
// refused. Without that type, an error status gives its trimmed text as the message, or the
// address and status when there is no text.
test.each([
  [
    'a JSON record',
    '{"code":200,"msg":"success","result":1,"detail":null}',
    200,
    JSON_REPLY,
    { code: 1046, context: { reason: 'download_json_envelope' } },
  ],
  [
    'an error on a success status',
    '{"code":5025,"msg":"","result":null,"detail":{"name":"run.not_found"}}',
    200,
    JSON_REPLY,
    { context: { reason: 'download_json_envelope' } },
  ],
  ['broken JSON', '{', 200, JSON_REPLY, { context: { reason: 'empty_or_invalid_json' } }],
  [
    'an error',
    '{"code":5025,"msg":"","result":null,"detail":{"name":"run.not_found"}}',
    404,
    JSON_REPLY,
    { code: 5025 },
  ],
  ['an error in words', ' No space left ', 507, {}, { code: null, status: 507, message: 'No space left' }],
  ['an error without words', '', 500, {}, { code: null, message: '/logs failed with 500' }],
])('a download that answers with %s fails and saves nothing', async (_, body, status, headers, failure) => {
  stubPage()
  const link = stubSaving()
  vi.stubGlobal('fetch', async () => new Response(body, { status, headers }))
  await expect(downloadUrl('/logs')).rejects.toMatchObject(failure)
  expect(link.click).not.toHaveBeenCalled()
})

test('a text is saved under its own name, with its size in bytes', () => {
  const link = stubSaving()
  // Five characters but six bytes, as "ä" takes two in UTF-8.
  expect(downloadText('deployment.log', 'Läufe')).toEqual({ filename: 'deployment.log', size: 6 })
  expect(link.download).toBe('deployment.log')
})

test('a download that breaks off fails and saves nothing', async () => {
  stubPage()
  const link = stubSaving()
  // The response itself arrives and only its body fails, hence the stage `read`.
  const body = new ReadableStream({ start: (stream) => stream.error(new TypeError('network error')) })
  vi.stubGlobal('fetch', async () => new Response(body))
  await expect(downloadUrl('/logs')).rejects.toMatchObject({ code: 1039, context: { network: { stage: 'read' } } })
  expect(link.click).not.toHaveBeenCalled()
})

test('a file of any size is saved whole without ever being held whole', async () => {
  stubPage()
  const link = stubSaving()
  let handedOver = 0
  let mostAtOnce = 0
  class WatchedBlob extends Blob {
    constructor(parts: BlobPart[] = [], options?: BlobPropertyBag) {
      super(parts, options)
      // Counts raw bytes only. The last `Blob` is joined from other blobs and adds 0; counting it
      // too would give 160 MB for a file of 80.
      const bytes = parts.reduce((sum, part) => sum + (part instanceof Uint8Array ? part.length : 0), 0)
      mostAtOnce = Math.max(mostAtOnce, bytes)
      handedOver += bytes
    }
  }
  vi.stubGlobal('Blob', WatchedBlob)
  const MB = 1024 * 1024
  let sent = 0
  const body = new ReadableStream({
    pull(stream) {
      // Each of the 80 chunks is one megabyte filled with its own index, 0 to 79, which fits into
      // a byte.
      if (sent === 80) stream.close()
      else stream.enqueue(new Uint8Array(MB).fill(sent++))
    },
  })
  vi.stubGlobal('fetch', async () => new Response(body))
  const saved = vi.spyOn(URL, 'createObjectURL')
  expect(await downloadUrl('/model.zip')).toEqual({ filename: 'model.zip', size: 80 * MB })
  // Parts are closed at 32 MB, so the file goes over as 32, 32 and 16 MB, and the largest stays
  // below the bound of 64.
  expect({ handedOver, isHeldWhole: mostAtOnce > 64 * MB }).toEqual({ handedOver: 80 * MB, isHeldWhole: false })
  expect(link.click).toHaveBeenCalledOnce()
  const content = new Uint8Array(await (saved.mock.calls[0]![0] as Blob).arrayBuffer())
  // The last byte of each megabyte must read 0, 1, 2 and so on, which shows a lost or misplaced
  // chunk.
  expect(Array.from({ length: 80 }, (_, part) => content[(part + 1) * MB - 1])).toEqual([...Array(80).keys()])
})

// An origin is scheme, host and port together, so the backend's own host under https is refused as
// well.
test.each([
  ['https://evil.example/a.zip', 'Download URL must stay on backend origin.'],
  ['//evil.example/a.zip', 'Download URL must stay on backend origin.'],
  ['https://127.0.0.1:18100/a.zip', 'Download URL must stay on backend origin.'],
  ['http://[', 'Download URL is invalid.'],
])('the address %s is refused before any request', async (address, message) => {
  stubPage()
  const fetched = vi.fn()
  vi.stubGlobal('fetch', fetched)
  await expect(downloadUrl(address)).rejects.toMatchObject({ message, status: null })
  expect(fetched).not.toHaveBeenCalled()
})

test('a download never leaves the backend, not even over https or by a doubled slash', async () => {
  stubPage()
  const fetched: string[] = []
  vi.stubGlobal('fetch', async (url: string) => {
    fetched.push(url)
    // A rejected `fetch` counts as no reply and brings on the attempt over https, so both
    // addresses can be checked.
    throw new TypeError('Failed to fetch')
  })
  await expect(downloadUrl(`${BASE}//evil.example/a.zip?x=1`)).rejects.toMatchObject({ code: 1039 })
  // The doubled slash stays part of the path in both. Resolved as a relative address, it would
  // have named a new host.
  expect(fetched).toEqual([`${BASE}//evil.example/a.zip?x=1`, 'https://127.0.0.1:18100//evil.example/a.zip?x=1'])
})
