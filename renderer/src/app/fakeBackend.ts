import { vi } from 'vitest'

/** The backend's own error; any operation can be answered with it. */
export class Refusal {
  constructor(
    readonly code: number,
    readonly name = `error.${code}`,
  ) {}
}

let backends = 0

/** Puts a shell with a ready backend around the page. An operation without an answer finds nobody there. */
export function connectFakeBackend(bridge: object = {}) {
  const answers: Record<string, unknown> = {
    'GET /api/preferences': { language: 'en', language_configured: true },
    'GET /api/cloud/auth/me': { authenticated: false, user: null },
  }
  const requests: string[] = []
  vi.stubGlobal('webui', {
    appMode: 'desktop',
    // Its own address: a read that an earlier test has left open must not be shared.
    backendBaseUrl: `https://backend-${++backends}.example`,
    getBackendStartupStatus: async () => ({ ready: true, managed: true }),
    ...bridge,
  })
  vi.spyOn(window, 'fetch').mockImplementation(async (input, { method } = {}) => {
    const { pathname, search } = new URL(String(input))
    const operation = `${method} ${pathname}`
    requests.push(operation + search)
    const answer = await answers[operation]
    if (answer === undefined) throw new TypeError(`nobody answers ${operation}`)
    if (!(answer instanceof Refusal)) return Response.json({ code: 200, msg: 'success', result: answer, detail: null })
    const { code, name } = answer
    return Response.json({ code, msg: '', result: null, detail: { name } }, { status: 400 })
  })
  return { answers, requests }
}

/** An answer that the test gives when it likes. */
export function later<Answer>() {
  let give = (_answer: Answer) => {}
  const answer = new Promise<Answer>((resolve) => {
    give = resolve
  })
  return { answer, give }
}
