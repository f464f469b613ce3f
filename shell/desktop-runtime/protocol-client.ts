import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

export const BROWSER_ENDED = 'The browser has ended.'

/** One conversation: with the browser itself, or with a page that was attached to. */
export interface ProtocolSession {
  send<Method extends keyof Commands>(
    method: Method,
    ...parameters: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']>
  /** Sends without interest in the answer: a page that is gone needs nothing any more. */
  tell<Method extends keyof Commands>(method: Method, ...parameters: Commands[Method]['paramsType']): void
  on<Name extends keyof Events>(event: Name, listener: (details: Events[Name][0]) => void): void
}

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

/** Speaks the browser's debugging protocol over its pipe: JSON texts, each ended by a zero byte. */
export function createProtocolClient(toBrowser: Writable, fromBrowser: Readable) {
  const events = new EventEmitter()
  const waiting = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>()
  let lastId = 0
  let unfinished: Buffer[] = []

  function receive(message: Message) {
    if (message.id === undefined) {
      events.emit(`${message.sessionId ?? ''}:${message.method}`, message.params)
      return
    }
    const answer = waiting.get(message.id)
    waiting.delete(message.id)
    if (message.error) answer?.reject(new Error(message.error.message))
    else answer?.resolve(message.result)
  }

  fromBrowser.on('data', (chunk: Buffer) => {
    let start = 0
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      const text = Buffer.concat([...unfinished, chunk.subarray(start, end)]).toString()
      unfinished = []
      start = end + 1
      try {
        receive(JSON.parse(text))
      } catch (error) {
        // A listener's fault is reported as any other, but must not cost the messages behind this one.
        setImmediate(() => {
          throw error
        })
      }
    }
    if (start < chunk.length) unfinished.push(chunk.subarray(start))
  })
  fromBrowser.on('close', () => {
    for (const { reject } of waiting.values()) reject(new Error(BROWSER_ENDED))
    waiting.clear()
  })
  // A broken pipe means that the browser has ended, which 'close' above and the process's exit report.
  toBrowser.on('error', () => {})
  fromBrowser.on('error', () => {})

  function session(sessionId?: string): ProtocolSession {
    const send: ProtocolSession['send'] = (method, ...[params]) =>
      new Promise((resolve, reject) => {
        if (fromBrowser.destroyed) {
          reject(new Error(BROWSER_ENDED))
          return
        }
        lastId += 1
        waiting.set(lastId, { resolve, reject })
        toBrowser.write(`${JSON.stringify({ id: lastId, sessionId, method, params })}\0`)
      })
    return {
      send,
      tell: (...command) => {
        send(...command).catch(() => {})
      },
      on(event, listener) {
        events.on(`${sessionId ?? ''}:${event}`, listener)
      },
    }
  }

  return { browser: session(), session }
}
