import type { ServerResponse } from 'node:http'
import type { Archives } from '../world/archives'
import type { World } from '../world/world'

export type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

/** One request, as an operation sees it. */
export interface Call {
  world: World
  /** Milliseconds; the only clock that an operation may read. */
  now: number
  /** The parameters of the path, decoded. They name things of the world and never become part of a file's path. */
  path: Record<string, string>
  query: URLSearchParams
  /** The JSON object that was sent; empty when there was none. */
  body: Record<string, unknown>
  archives: Archives
  /** The address under which the caller reached this backend. */
  origin: string
  /** Reads the world as it is at a later moment, for answers that go on. */
  look: <Value>(question: (world: World, now: number) => Value) => Value
  /** The archive that an upload brought; empty for every other request. */
  uploadId: string
}

/** For answers that are no JSON: a file, a page, a stream. Called once the change is stored. */
export type Answer = (response: ServerResponse) => void

/**
 * Reads and changes the world before it first waits, so nothing comes between. What it returns becomes the `result`
 * of the reply; nothing means an empty reply.
 */
export type Operation = (call: Call) => unknown

export type Route = readonly [method: Method, path: string, operation: Operation, body?: 'upload']
