/*
 * Follows one run over a WebSocket and passes what it hears to the live runs. Each loss, whether a
 * failed opening, a close or a reported error, goes through lose, which schedules the next
 * attempt.
 */
import { api, describeTaskErrorNotice } from '../../shared/api'
import { parseJson } from '../../shared/records/record'
import {
  runErrorFromWebSocketPayload,
  runFromWebSocketPayload,
  runId,
  runMissingIdFromWebSocketPayload,
  runStateIsTerminal,
} from '../../shared/run'
import type { LiveRuns } from './liveRuns'

/**
 * Waits between attempts; after the fifth there is no further delay, and no new attempt is made.
 */
const RUN_WEBSOCKET_RECONNECT_DELAYS_MS = [250, 500, 1000, 2000, 4000]

/**
 * Hears of every change of a run at once. A lost channel is opened again some times; until it speaks, the backend has
 * to be asked. Returns the function that ends it.
 */
export function followRun(id: string, liveRuns: LiveRuns): () => void {
  let attempts = 0
  let isComplete = false
  let timer: ReturnType<typeof setTimeout> | undefined
  let leave = () => {}
  liveRuns.openChannel()
  connect()

  function connect() {
    const listening = new AbortController()
    const { signal } = listening
    let socket: WebSocket
    try {
      socket = new WebSocket(api.getRunWebSocketUrl(id))
    } catch {
      return lose()
    }
    leave = () => {
      // The listeners go first, so that closing the socket here is not taken for a loss.
      listening.abort()
      socket.close()
    }
    socket.addEventListener('message', ({ data }) => hear(parseJson(data)), { signal })
    // An error is always followed by the close.
    socket.addEventListener('close', () => !isComplete && lose(), { signal })
  }

  function hear(message: unknown) {
    const run = runFromWebSocketPayload(message)
    if (run && runId(run) === id) {
      // A message about this run makes the full set of attempts available again.
      attempts = 0
      isComplete = runStateIsTerminal(run)
      liveRuns.hear(run)
      return
    }
    const error = runErrorFromWebSocketPayload(message)
    const isMissing = runMissingIdFromWebSocketPayload(message) === id
    if (isMissing) liveRuns.forget(id)
    if (isMissing || error?.run_id === id) {
      // Without leaving first, the later close would count as a second loss.
      leave()
      lose(error)
    }
  }

  function lose(error: unknown = null) {
    // The status stays lost through failed attempts, so the list is read once per loss, and a
    // repeated failure without an error keeps the earlier notice.
    const isFirst = liveRuns.channel().status !== 'lost'
    const transport = { code: 1039, name: 'system.backend.unavailable' }
    liveRuns.loseChannel(error || isFirst ? describeTaskErrorNotice(error ?? transport) : null)
    if (isFirst) void liveRuns.look()
    const delay = RUN_WEBSOCKET_RECONNECT_DELAYS_MS[attempts++]
    if (delay !== undefined) timer = setTimeout(connect, delay)
  }

  return () => {
    clearTimeout(timer)
    leave()
  }
}
