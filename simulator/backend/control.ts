import type { Call, Route } from './http/operation'
import { oneOf, positiveNumber, requiredText } from './http/request-body'
import { SCENARIOS, type ScenarioName } from './scenarios/scenarios'
import { BackendError, invalidRequest } from './world/backend-error'
import { ERROR_CODES, type ErrorName } from './world/error-codes'

/** What an ordered fault does to the request that it meets. */
export type Fault =
  | { effect: 'error'; name: ErrorName }
  | { effect: 'body'; status: number; text: string }
  | { effect: 'delay'; ms: number }
  /** Does the work at once, and answers later. */
  | { effect: 'late'; ms: number }
  /** Does the work, and cuts its answer off. */
  | { effect: 'lose' }
  /** Answers with this error, or not at all, and does the work later all the same. */
  | { effect: 'after'; ms: number; name: ErrorName | null }
  /** Cuts the request off; the work is never done. */
  | { effect: 'drop' }
  | { effect: 'hang' }
  /** Keeps the whole backend from everything else, and then does the work. */
  | { effect: 'busy'; ms: number }

interface Order {
  operation: string
  /** How many calls pass unharmed before. */
  spared: number
  /** How many calls then meet the fault; 0 means all that follow. */
  times: number
  fault: Fault
}

/** What tests may do to the simulated backend; offered only when the environment asks for it. */
export function createControl() {
  // The first order for an operation that is still open counts; the next one begins when it is used up.
  let orders: Order[] = []
  const requests: { operation: string; status: number; at: string }[] = []

  const routes: Route[] = [
    ['POST', '/simulator/faults', ({ body }) => orderFault(body)],
    ['DELETE', '/simulator/faults', clearFaults],
    ['POST', '/simulator/clock', moveClock],
    ['POST', '/simulator/scenario', startScenario],
    ['GET', '/simulator/world', ({ world }) => world],
    ['PATCH', '/simulator/world', changeWorld],
    ['GET', '/simulator/requests', () => requests],
  ]

  function orderFault(body: Record<string, unknown>) {
    const { spared = 0, times = 1 } = body
    if (!isCount(spared) || !isCount(times)) throw invalidRequest('"spared" and "times" must be whole numbers.')
    orders.push({ operation: requiredText(body, 'operation'), spared, times, fault: readFault(body) })
    return {}
  }

  function clearFaults() {
    orders = []
    return {}
  }

  return {
    routes,
    orderFault,
    /** The fault that this call of an operation meets, if one was ordered. */
    faultFor(operation: string): Fault | undefined {
      const order = orders.find((candidate) => candidate.operation === operation)
      if (!order) return undefined
      if (order.spared > 0) {
        order.spared--
        return undefined
      }
      if (order.times === 1) orders = orders.filter((candidate) => candidate !== order)
      else if (order.times > 1) order.times--
      return order.fault
    },
    note(operation: string, status: number) {
      requests.push({ operation, status, at: new Date().toISOString() })
    },
  }
}

export type Control = ReturnType<typeof createControl>

const isCount = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 0

function readFault(body: Record<string, unknown>): Fault {
  const effect = oneOf(body, 'effect', ['error', 'body', 'delay', 'late', 'lose', 'after', 'drop', 'hang', 'busy'])
  switch (effect) {
    case 'error':
      return { effect, name: errorName(body) }
    case 'after':
      return { effect, ms: positiveNumber(body, 'ms'), name: 'name' in body ? errorName(body) : null }
    case 'body':
      return { effect, status: positiveNumber(body, 'status'), text: String(body.text ?? '') }
    case 'delay':
    case 'late':
    case 'busy':
      return { effect, ms: positiveNumber(body, 'ms') }
    default:
      return { effect }
  }
}

function errorName(body: Record<string, unknown>) {
  const name = requiredText(body, 'name')
  if (!Object.hasOwn(ERROR_CODES, name)) throw invalidRequest(`There is no error "${name}".`)
  return name as ErrorName
}

function moveClock({ world, body }: Call) {
  world.clockAheadMs += positiveNumber(body, 'advance_ms')
  return { ahead_ms: world.clockAheadMs }
}

function startScenario({ world, body }: Call) {
  const name = oneOf(body, 'name', Object.keys(SCENARIOS) as ScenarioName[])
  Object.assign(world, SCENARIOS[name]())
  return { name }
}

function changeWorld({ world, body }: Call) {
  for (const member of Object.keys(body)) {
    if (!Object.hasOwn(world, member)) throw new BackendError('simulator.world', `The world has no "${member}".`)
  }
  return Object.assign(world, body)
}
