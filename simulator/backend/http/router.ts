/*
 * Matches a method and path to a row of the route table and returns its target with the decoded
 * parameters. The rows are split and sorted once; a lookup then takes the first that fits, so the
 * sort decides between rivals.
 */
import { BackendError } from '../world/backend-error'

interface Entry<Target> {
  method: string
  path: string
  segments: string[]
  target: Target
}

const isParameter = (segment: string) => segment.startsWith('{')

/** Finds the row that a request means. Literal parts of a path win over parameters, so `…/active` is never an id. */
export function createRouter<Target>(rows: readonly (readonly [method: string, path: string, target: Target])[]) {
  const entries: Entry<Target>[] = rows
    .map(([method, path, target]) => ({ method, path, segments: path.split('/'), target }))
    .sort((one, other) => {
      for (const [index, segment] of one.segments.entries()) {
        // A literal counts 0, a parameter 1: `/a/active` against `/a/{id}` gives 0 - 1 = -1, and
        // the literal goes first.
        const difference = Number(isParameter(segment)) - Number(isParameter(other.segments[index] ?? ''))
        if (difference !== 0) return difference
      }
      return 0
    })

  return function find(method: string, rawPath: string) {
    const segments = rawPath.split('/')
    // An empty segment fills no parameter, so `/a/` does not fit `/a/{id}`.
    const fitting = entries.find(
      (entry) =>
        entry.method === method &&
        entry.segments.length === segments.length &&
        entry.segments.every((segment, index) =>
          isParameter(segment) ? segments[index] : segment === segments[index],
        ),
    )
    if (!fitting) return null
    const parameters: Record<string, string> = {}
    for (const [index, segment] of fitting.segments.entries()) {
      // Decoded after the split, so an encoded slash stays inside its parameter.
      if (isParameter(segment)) parameters[segment.slice(1, -1)] = decoded(segments[index]!)
    }
    return { route: `${method} ${fitting.path}`, parameters, target: fitting.target }
  }
}

function decoded(segment: string) {
  try {
    return decodeURIComponent(segment)
  } catch {
    // A stray "%" makes `decodeURIComponent` throw; the caller gets a 400.
    throw new BackendError('system.request.invalid', 'The address is not encoded correctly.', { status: 400 })
  }
}
