import { expect, onTestFinished, vi } from 'vitest'
import type { Locator } from 'vitest/browser'
import { delay } from '../shared/api/delay'
import { stopActiveTaskAndLeave } from '../shared/arms/activeTaskNavigation'
import { abandonStops } from '../shared/arms/armStop'
import { forgetTyped } from '../shared/hooks/useTyped'
import { dismissToast } from '../shared/kit/toast'
import { abandonSavedLooks } from '../shared/savedDataset'
import { abandonHubTransfers } from './dataset/hubTransfers'

/** A function is given the request's body. It may also answer later, refuse, or fail as a lost connection does. */
type Answer = object | null | undefined | ((body: unknown) => unknown)

let backends = 0

/**
 * Puts a shell and a backend around a page, which answers as the test says and refuses all else. An answer counts for
 * its path with every query, unless there is one for that very query. `changes` are the writes, with their bodies.
 * Everything that the test has replaced is put back at its end.
 */
export function connectBackend(answers: Record<string, Answer>, bridge: object = {}) {
  onTestFinished(() => {
    dismissToast()
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
  })
  // What an earlier test has not confirmed is no business of this backend, nor is the failure of its last requests.
  abandonStops()
  abandonSavedLooks()
  abandonHubTransfers()
  forgetTyped()
  dismissToast()
  // What an earlier backend called gone may be at work in this one.
  sessionStorage.removeItem('vantorel.robotics.arms.gone')
  const requests: string[] = []
  const changes: unknown[][] = []
  const trackAnalyticsEvent = vi.fn()
  // An address of its own: a read that an earlier test has left open must not be shared.
  vi.stubGlobal('webui', { backendBaseUrl: `https://backend-${++backends}.example`, trackAnalyticsEvent, ...bridge })
  vi.spyOn(window, 'fetch').mockImplementation(async (input, init) => {
    const { pathname, search } = new URL(String(input))
    const method = init?.method ?? 'GET'
    const operation = `${method} ${pathname}${search}`
    const body = typeof init?.body === 'string' ? JSON.parse(init.body) : undefined
    requests.push(operation)
    if (method !== 'GET') changes.push(body === undefined ? [operation] : [operation, body])
    const answer = answers[operation] ?? answers[`${method} ${pathname}`]
    const result = await (typeof answer === 'function' ? answer(body) : answer)
    if (result instanceof Response) return result
    if (result === undefined) return refusal(1, 'test.refused', `Refused: ${operation}`)()
    return Response.json({ code: 200, msg: 'success', result, detail: null })
  })
  return { answers, requests, changes, trackAnalyticsEvent }
}

/** For a button that goes when the screen has read again by itself, which it may do at any moment. */
export const pressAtOnce = (button: Locator) => (button.element() as HTMLElement).click()

const clock = performance.now.bind(performance)

/**
 * Presses "Stop and leave" again and again beside arms that never come to rest. Gives what `count` says after each press,
 * and waits less than an operator does.
 */
export async function leaveInVain(presses: number, count: () => number): Promise<number[]> {
  const counts = []
  for (let press = 1; press <= presses; press++) {
    const left = stopActiveTaskAndLeave()
    await delay(500)
    vi.spyOn(performance, 'now').mockImplementation(() => clock() + press * 25_000)
    expect(await left).toBe(false)
    counts.push(count())
  }
  return counts
}

/** The live channels that the page opens from now on, for the test to speak through. */
export function stubChannels(): EventTarget[] {
  const channels: EventTarget[] = []
  vi.stubGlobal(
    'WebSocket',
    class extends EventTarget {
      constructor() {
        super()
        channels.push(this)
      }
      close() {}
    },
  )
  return channels
}

/** Answers with an error of the backend. */
export const refusal =
  (code: number, name = `error.${code}`, message = '') =>
  () =>
    Response.json({ code, msg: '', result: null, detail: { name, user_message: message } }, { status: 500 })

/** Answers as a backend that cannot be reached. */
export function nobodyThere(): never {
  throw new TypeError('nobody there')
}

/** An answer that the test gives when it likes. */
export function later() {
  let give = (_answer: unknown) => {}
  const answer = new Promise((resolve) => {
    give = resolve
  })
  return { answer, give }
}
