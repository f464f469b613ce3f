import { once } from 'node:events'
import { createServer as createHttpServer, type RequestListener, type Server } from 'node:http'
import { createServer } from 'node:https'
import type { AddressInfo, LookupFunction } from 'node:net'
import { generate } from 'selfsigned'
import { afterEach, beforeAll, expect, test } from 'vitest'
import {
  backendFetch,
  backendRequest,
  isTrustedLocalBackendHost,
  isTrustedLocalBackendUrl,
  requestJson,
  requestStatus,
} from './backend-http'

let certificate: { private: string; cert: string }
const servers: Server[] = []

beforeAll(async () => {
  certificate = await generate([{ name: 'commonName', value: 'localhost' }], { keyType: 'ec' })
})
afterEach(() => {
  for (const server of servers.splice(0)) {
    server.close()
    server.closeAllConnections()
  }
})

async function serve(listener: RequestListener, { secure = true } = {}) {
  const server = secure
    ? createServer({ key: certificate.private, cert: certificate.cert }, listener)
    : createHttpServer(listener)
  servers.push(server)
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return `${secure ? 'https' : 'http'}://127.0.0.1:${(server.address() as AddressInfo).port}`
}

test.each([
  ['LOCALHOST', true],
  [' 127.0.0.1 ', true],
  ['[::1]', true],
  ['::1', true],
  ['127.0.0.2', false],
  ['localhost.example', false],
  ['', false],
])('the host "%s" is trusted: %s', (host, trusted) => {
  expect(isTrustedLocalBackendHost(host)).toBe(trusted)
})

test('only an address that can be read is trusted', () => {
  expect(isTrustedLocalBackendUrl('https://[::1]:18100/x')).toBe(true)
  expect(isTrustedLocalBackendUrl('127.0.0.1')).toBe(false)
  expect(isTrustedLocalBackendUrl('https://127.0.0.1@example.com/')).toBe(false)
})

test('a self-signed certificate is accepted from the loopback address and from no other host', async () => {
  const url = await serve((_request, response) => response.end('{}'))
  expect(await requestStatus(url, '/api/health')).toBe(200)

  const lookup: LookupFunction = (_host, options, callback) =>
    options.all ? callback(null, [{ address: '127.0.0.1', family: 4 }]) : callback(null, '127.0.0.1', 4)
  const elsewhere = url.replace('127.0.0.1', 'arm.example')
  const answer = new Promise((resolve, reject) => {
    backendRequest(elsewhere, { lookup }, resolve).on('error', reject).end()
  })
  await expect(answer).rejects.toMatchObject({ code: 'DEPTH_ZERO_SELF_SIGNED_CERT' })
})

test('sends method, headers and body, and reads the whole answer', async () => {
  const url = await serve(async (request, response) => {
    let body = ''
    for await (const chunk of request) body += chunk
    response.statusCode = 409
    response.end(JSON.stringify({ method: request.method, type: request.headers['content-type'], body }))
  })
  const answer = await backendFetch(`${url}/api/x`, {
    method: 'post',
    headers: { 'Content-Type': 'text/plain' },
    body: '机械臂',
  })
  expect(answer).toMatchObject({ ok: false, status: 409 })
  expect(await answer.json()).toEqual({ method: 'POST', type: 'text/plain', body: '机械臂' })
})

test('an empty answer is null as JSON; one that is not JSON rejects', async () => {
  const url = await serve((request, response) => {
    if (request.url === '/page') response.end('<html>')
    else response.writeHead(204).end()
  })
  const empty = await backendFetch(url)
  expect([empty.ok, await empty.json(), await empty.text()]).toEqual([true, null, ''])
  expect(await requestJson(url, '/empty')).toBeNull()
  await expect((await backendFetch(`${url}/page`)).json()).rejects.toThrow(SyntaxError)
  await expect(requestJson(url, '/page')).rejects.toThrow(SyntaxError)
})

test.each([{ begins: false }, { begins: true }])(
  'a backend that falls silent ends the request (answer begun: $begins)',
  async ({ begins }) => {
    const url = await serve((_request, response) => void (begins && response.write('{')))
    await expect(backendFetch(url, { timeout: 50 })).rejects.toThrow(`backend request timed out for ${url}`)
  },
)

test('an answer that is cut short rejects', async () => {
  const url = await serve(
    (_request, response) => {
      response.writeHead(200, { 'Content-Length': 100 })
      response.write('{', () => response.destroy())
    },
    { secure: false },
  )
  await expect(backendFetch(url)).rejects.toThrow()
  expect(await requestStatus(url, '/')).toBe(200)
})
