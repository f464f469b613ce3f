import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { recordingRecord } from './arms/recording'
import { runRecord } from './arms/run'
import { isWelcome } from './http/origin'
import { createRouter } from './http/router'
import { hasEnded, tasksOf } from './world/tasks'
import type { Task, TaskKind, World } from './world/world'

const COMPARE_MS = 100

interface Dependencies {
  look: <Value>(question: (world: World, now: number) => Value) => Value
  /** Whether a test wants this channel to fail now, be it open or not. */
  isRefused: (route: string) => boolean
}

/** What a channel says now, and whether anything can still follow. */
type Channel = (world: World, now: number, id: string) => { message: unknown; isLast: boolean }

function channel<Kind extends TaskKind>(
  kind: Kind,
  say: (task: Task<Kind>, now: number) => unknown,
  missing: (id: string) => unknown,
): Channel {
  return (world, now, id) => {
    const task = tasksOf(world, kind).find((candidate) => candidate.id === id)
    if (!task) return { message: missing(id), isLast: true }
    return { message: say(task, now), isLast: hasEnded(task, now) }
  }
}

const findChannel = createRouter<Channel>([
  [
    'GET',
    '/ws/recordings/{id}',
    channel(
      'recording',
      (task, now) => ({ type: 'recording_state', recording: recordingRecord(task, now) }),
      (id) => ({ type: 'recording_missing', recording_id: id }),
    ),
  ],
  [
    'GET',
    '/ws/runs/{id}',
    channel(
      'run',
      (task, now) => ({ type: 'run_state', run: runRecord(task, now) }),
      (id) => ({ type: 'run_missing', run_id: id }),
    ),
  ],
])

/** Answers the request for a live channel: each message is the whole state, sent whenever it has changed. */
export async function openLiveChannel(
  request: IncomingMessage,
  socket: Duplex,
  head: Buffer,
  { look, isRefused }: Dependencies,
) {
  const found = isWelcome(request) ? findChannel('GET', (request.url ?? '').split('?')[0]!) : null
  if (!found) {
    socket.end(`HTTP/1.1 ${isWelcome(request) ? '404 Not Found' : '403 Forbidden'}\r\nConnection: close\r\n\r\n`)
    return
  }
  if (isRefused(found.route)) return void socket.destroy()
  const { WebSocketServer } = await import('ws')
  new WebSocketServer({ noServer: true }).handleUpgrade(request, socket, head, (client) => {
    let last = ''
    const tell = () => {
      if (isRefused(found.route)) return client.terminate()
      const { message, isLast } = look((world, now) => found.target(world, now, found.parameters.id!))
      const text = JSON.stringify(message)
      if (text !== last) client.send(text)
      last = text
      if (isLast) client.close()
    }
    const timer = setInterval(() => {
      try {
        tell()
      } catch {
        // Its reason is in the log by now. One record that cannot be told must not end the whole backend.
        client.terminate()
      }
    }, COMPARE_MS)
    client.on('close', () => clearInterval(timer))
    client.on('error', () => client.terminate())
    tell()
  })
}
