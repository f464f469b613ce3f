import type { IncomingMessage, ServerResponse } from 'node:http'
import { createServer } from 'node:https'
import { BackendError, invalidRequest } from './backend-error'
import type { Route } from './operation'
import { isWelcome } from './origin'
import { createRouter } from './router'
import type { Store } from './store'

const LARGEST_BODY = 4 * 1024 * 1024

interface Dependencies {
  certificate: string
  store: Store
  routes: readonly Route[]
  log: (line: string) => void
}

export function createBackendServer({ certificate, store, routes, log }: Dependencies) {
  const findRoute = createRouter(routes)

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const { method = 'GET', url = '/', headers } = request
    if (!isWelcome(request)) {
      response.writeHead(403).end()
      return 'refused'
    }
    if (headers.origin) {
      response.setHeader('Access-Control-Allow-Origin', headers.origin)
      response.setHeader('Vary', 'Origin')
      response.setHeader('Access-Control-Expose-Headers', 'Content-Disposition')
    }
    if (method === 'OPTIONS') {
      response.writeHead(204, {
        'Access-Control-Allow-Methods': 'GET, POST, PUT, PATCH, DELETE',
        'Access-Control-Allow-Headers': 'Content-Type',
        'Access-Control-Allow-Private-Network': 'true',
        'Access-Control-Max-Age': '600',
      })
      response.end()
      return null
    }

    const [path = '/', search = ''] = url.split('?', 2)
    let route = 'unknown path'
    try {
      const found = findRoute(method, path)
      if (!found) {
        throw new BackendError('system.request.unknown', 'The backend has no such operation.', { status: 404 })
      }
      route = found.route
      const body = await readJson(request)
      const result = store.transact((world) =>
        found.target({
          world,
          now: Date.now() + world.clockAheadMs,
          path: found.parameters,
          query: new URLSearchParams(search),
          body,
        }),
      )
      if (result === undefined) response.writeHead(204).end()
      else sendJson(response, 200, { code: 200, msg: 'success', result, detail: null })
    } catch (error) {
      const failure =
        error instanceof BackendError
          ? error
          : new BackendError('system.unknown', 'The simulated backend failed.', { status: 500 })
      if (failure !== error) log(`${route} failed: ${error instanceof Error ? error.stack : error}`)
      sendJson(response, failure.status, failure.envelope())
    }
    return route
  }

  return createServer({ key: certificate, cert: certificate }, (request, response) => {
    const started = performance.now()
    void answer(request, response).then((route) => {
      // Method and route only: bodies, queries and ids can carry secrets.
      if (route) log(`${route} ${response.statusCode} ${Math.round(performance.now() - started)} ms`)
    })
  })
}

function sendJson(response: ServerResponse, status: number, value: unknown) {
  response.writeHead(status, {
    'Content-Type': 'application/json',
    'Cache-Control': 'no-store',
    'X-Content-Type-Options': 'nosniff',
  })
  response.end(JSON.stringify(value))
}

async function readJson(request: IncomingMessage): Promise<Record<string, unknown>> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request) {
    size += chunk.length
    if (size > LARGEST_BODY)
      throw new BackendError('system.request.too_large', 'The request is too large.', { status: 413 })
    chunks.push(chunk)
  }
  if (size === 0) return {}
  let value: unknown
  try {
    value = JSON.parse(Buffer.concat(chunks).toString('utf8'))
  } catch {
    throw invalidRequest('The request is not valid JSON.')
  }
  if (typeof value !== 'object' || value === null || Array.isArray(value)) {
    throw invalidRequest('The request must be a JSON object.')
  }
  return value as Record<string, unknown>
}
