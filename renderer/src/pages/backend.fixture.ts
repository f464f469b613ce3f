import { vi } from 'vitest'

type Answer = object | ((body: unknown) => object | Promise<object>)

/**
 * Puts a shell and a backend around a screen, which answers as the test says and refuses all else. Returns what was
 * changed on it, in order, with the bodies.
 */
export function connectBackend(answers: Record<string, Answer>) {
  const changes: unknown[][] = []
  const trackAnalyticsEvent = vi.fn()
  vi.stubGlobal('webui', { backendBaseUrl: 'https://backend.example', trackAnalyticsEvent })
  vi.spyOn(window, 'fetch').mockImplementation(async (input, init) => {
    const { pathname, search } = new URL(String(input))
    const method = init?.method ?? 'GET'
    const operation = `${method} ${pathname}${search}`
    const body = typeof init?.body === 'string' ? JSON.parse(init.body) : undefined
    if (method !== 'GET') changes.push(body === undefined ? [operation] : [operation, body])
    const answer = answers[operation]
    if (answer === undefined) {
      const detail = { name: 'test.refused', user_message: `Refused: ${operation}` }
      return Response.json({ code: 1, msg: 'refused', result: null, detail }, { status: 500 })
    }
    const result = typeof answer === 'function' ? await answer(body) : answer
    return Response.json({ code: 200, msg: 'success', result, detail: null })
  })
  return { changes, trackAnalyticsEvent }
}
