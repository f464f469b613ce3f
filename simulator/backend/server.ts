/*
 * Serves the simulated backend over HTTPS. A request passes the origin check, the router, the
 * reading of its body and any ordered fault before its work runs as one step on the world; the
 * outcome is sent and then logged. Each step first settles the tasks that are due, so time passes
 * in the world only when someone asks. Live channels take another way in but look at the world
 * through the same steps.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { createServer } from 'node:https'
import { setTimeout as delay } from 'node:timers/promises'
import type { Control, Fault } from './control'
import type { Answer, Route } from './http/operation'
import { isWelcome } from './http/origin'
import { createRouter } from './http/router'
import { openLiveChannel } from './live-channels'
import { settleTasks } from './task-results'
import type { Archives } from './world/archives'
import { BackendError, invalidRequest } from './world/backend-error'
import type { Store } from './world/store'
import type { World } from './world/world'

/**
 * In bytes; a body of exactly this size is still accepted. Uploads are not bound by it, as they go
 * to the archives instead of readJson.
 */
const LARGEST_BODY = 4 * 1024 * 1024

interface Dependencies {
  certificate: string
  store: Store
  archives: Archives
  routes: readonly Route[]
  control: Control | null
  /** The time of day in milliseconds. */
  clock: () => number
  log: (line: string) => void
}

/**
 * Tested against the route's pattern, not the requested address. 'POST /x/{id}/stop' matches,
 * 'POST /x/{id}/stopped' and any GET do not.
 */
const STOP_OR_RELEASE = /^POST .*\/(stop|stop-active|confirm-release)$/

export function createBackendServer({ certificate, store, archives, routes, control, clock, log }: Dependencies) {
  // Without a control there are no simulator routes and no faults. The whole route travels along
  // as the target, so a match gives back its handler and body kind.
  const findRoute = createRouter(
    [...routes, ...(control?.routes ?? [])].map((route) => [route[0], route[1], route] as const),
  )

  /** One step of the world at its present time. What has become due is done first, and stays if the step fails. */
  function step<Value>(work: (world: World, now: number) => Value, { irrevocable = false } = {}): Value {
    // Read once, so settling and the work agree on the time. A clock at 1000 with the world 500
    // ahead gives 1500 for both.
    const now = store.read((world) => clock() + world.clockAheadMs)
    try {
      // A transaction of its own, and its failure is only logged, so the work below still gets its
      // turn.
      store.transact((world) => settleTasks(world, now, archives))
    } catch (error) {
      // What has ended leaves its result as soon as the disk has room for it.
      log(`results could not be saved: ${error}`)
    }
    return store.transact((world) => work(world, now), { irrevocable })
  }

  /** For answers that go on: a disk that is full must not end them, nor the process with them. */
  function look<Value>(question: (world: World, now: number) => Value): Value {
    try {
      return step(question)
    } catch (error) {
      log(`the world could not be saved: ${error}`)
      // The question may run a second time here, so it must bear repeating. This time it sees the
      // world without a new settling, and an error of its own now reaches the caller.
      return store.read((world) => question(world, clock() + world.clockAheadMs))
    }
  }

  // Resolves to the text under which the request is logged, or to null for a preflight, which is
  // not logged.
  async function serve(request: IncomingMessage, response: ServerResponse) {
    const { method = 'GET', url = '/', headers } = request
    // Comes before the origin headers are set, so a refused page gets neither permission to read
    // nor a body.
    if (!isWelcome(request)) {
      response.writeHead(403).end()
      return 'refused'
    }
    if (headers.origin) {
      response.setHeader('Access-Control-Allow-Origin', headers.origin)
      response.setHeader('Vary', 'Origin')
      // Without it a page can't see under which name to save a download.
      response.setHeader('Access-Control-Expose-Headers', 'Content-Disposition')
    }
    // A preflight asks only for permission, so it ends before routing and can't use up a fault.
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
    // Stays like this when no route matches, which keeps the requested path out of the log.
    let operation = 'unknown path'
    // Set only while a received archive belongs to nothing yet; the error path removes the archive
    // it names.
    let uploadId = ''
    try {
      const found = findRoute(method, path)
      if (!found) {
        throw new BackendError('system.request.unknown', 'The backend has no such operation.', { status: 404 })
      }
      operation = found.route
      const [, , run, bodyKind] = found.target
      // Read before a fault is played: what was asked for is then done although nobody waits for it any more.
      const body = bodyKind === 'upload' ? {} : await readJson(request)
      const fault = control?.faultFor(operation)
      // True means that the fault has already dealt with the response, so nothing more may be
      // written to it.
      if (fault && (await answersInstead(fault, response))) return operation

      if (bodyKind === 'upload') uploadId = await archives.receive(request)
      // Kept as a function so that it can run now or from a timer, and then with the time of that
      // later moment.
      const work = () =>
        step(
          (world, now) =>
            run({
              world,
              now,
              path: found.parameters,
              query: new URLSearchParams(search),
              body,
              archives,
              origin: `https://${headers.host}`,
              look,
              uploadId,
            }),
          { irrevocable: STOP_OR_RELEASE.test(operation) },
        )
      // The request ends before its work begins. With a name the client gets that error; without
      // one it gets no answer at all, and the log says 'unanswered'.
      if (fault?.effect === 'after') {
        setTimeout(() => void answerless(work), fault.ms)
        if (fault.name) throw new BackendError(fault.name, 'This failure was ordered by a test.')
        return operation
      }
      const result = await work()
      // The work has succeeded, so a failure while answering must no longer remove the archive.
      uploadId = ''
      if (fault?.effect === 'late') await delay(fault.ms)
      // A handler may return a function that writes the response itself, as for a download.
      // Undefined becomes an empty 204, and any other value is wrapped in the success envelope.
      if (fault?.effect === 'lose') response.destroy()
      else if (typeof result === 'function') (result as Answer)(response)
      else if (result === undefined) response.writeHead(204).end()
      else sendJson(response, 200, { code: 200, msg: 'success', result, detail: null })
    } catch (error) {
      if (uploadId) archives.remove(uploadId)
      // Once headers are out, no error can be sent in their place. Cutting the connection keeps a
      // partial answer from looking complete.
      if (response.destroyed || response.headersSent) {
        response.destroy()
        return operation
      }
      const failure =
        error instanceof BackendError
          ? error
          : new BackendError('system.unknown', 'The simulated backend failed.', { status: 500 })
      // The client learns only that the backend failed; the cause goes to the log.
      if (failure !== error) log(`${operation} failed: ${error instanceof Error ? error.stack : error}`)
      sendJson(response, failure.status, failure.envelope())
    }
    return operation
  }

  /** Nobody waits for what becomes of it. */
  async function answerless(work: () => unknown) {
    // Started from a timer, where a rejection that nobody catches would by default end the Node
    // process.
    try {
      await work()
    } catch (error) {
      log(`work without an answer: ${error}`)
    }
  }

  /** Plays what an ordered fault does before the work; true when the work is then not done. */
  async function answersInstead(fault: Fault, response: ServerResponse) {
    if (fault.effect === 'error') throw new BackendError(fault.name, 'This failure was ordered by a test.')
    if (fault.effect === 'delay') await delay(fault.ms)
    // Blocks the whole thread, unlike a delay, so other requests stall too. The cell holds the
    // expected 0 and nobody wakes it, so the wait lasts the full time.
    if (fault.effect === 'busy') Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, fault.ms)
    if (fault.effect === 'drop') response.destroy()
    if (fault.effect === 'body') {
      response.writeHead(fault.status, { 'Content-Type': 'application/json' }).end(fault.text)
    }
    // The effects listed here let the work go on: the first two are over by now, and serve plays
    // the other three later.
    return !['delay', 'busy', 'late', 'lose', 'after'].includes(fault.effect)
  }

  // One PEM text serves as both key and certificate, so it has to contain both.
  const server = createServer({ key: certificate, cert: certificate }, async (request, response) => {
    const started = performance.now()
    const operation = await serve(request, response)
    if (!operation) return
    // Method and route only: bodies, queries and ids can carry secrets.
    const status = response.headersSent ? response.statusCode : 0
    // Status 0 stands for a response whose headers were never sent.
    log(`${operation} ${status || 'unanswered'} ${Math.round(performance.now() - started)} ms`)
    control?.note(operation, status)
  })
  // An archive of many gigabytes takes as long as it takes.
  server.requestTimeout = 0
  server.on('upgrade', (request, socket, head) => {
    openLiveChannel(request, socket, head, {
      look,
      // Any fault ordered for a channel's route refuses it, whatever its effect.
      isRefused: (route) => control?.faultFor(route) !== undefined,
    }).catch(() => socket.destroy())
  })
  return server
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
    // Counted before the chunk is kept, so memory stays bounded even when the client goes on
    // sending.
    size += chunk.length
    if (size > LARGEST_BODY) {
      throw new BackendError('system.request.too_large', 'The request is too large.', { status: 413 })
    }
    chunks.push(chunk)
  }
  // Requests without a body, such as a GET, count as an empty object.
  if (size === 0) return {}
  let value: unknown
  try {
    // Joined before decoding, because a character of several bytes may be split between two
    // chunks.
    value = JSON.parse(Buffer.concat(chunks).toString('utf8'))
  } catch {
    throw invalidRequest('The request is not valid JSON.')
  }
  // Both null and arrays have the type 'object' in JavaScript, so they are excluded by name.
  if (typeof value !== 'object' || value === null || Array.isArray(value)) {
    throw invalidRequest('The request must be a JSON object.')
  }
  return value as Record<string, unknown>
}
