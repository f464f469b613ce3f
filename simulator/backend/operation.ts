import type { World } from './world'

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
}

/** Answers the `result` of the reply; nothing means an empty reply. */
export type Operation = (call: Call) => unknown

export type Route = readonly [method: Method, path: string, operation: Operation]
