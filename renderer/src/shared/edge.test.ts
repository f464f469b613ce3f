/*
 * Checks how raw answers of the edge agent become session flags, screen phases and errors, with
 * `fetch` replaced so that no agent has to run. The first table takes the whole path from request
 * to verdict, while the second calls the normalizer and the phase function directly. The others
 * look at which answers reject, what is posted and how failures are worded.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  describeEdgeError,
  EdgeApiError,
  getEdgeHealth,
  getEdgeStatus,
  hasActiveRemoteControlSession,
  joinEdgeSession,
  normalizeEdgeStatus,
  remoteUiPhaseFromEdgeStatus,
} from './edge'

afterEach(() => vi.restoreAllMocks())

// A numeric code other than 200 or 0 rejects before the peer is looked at, so 15021 gives false
// even with a ready peer. Otherwise a peer needs a session id that is not blank or a connected ICE
// state, compared without regard to case.
test.each([
  [{ code: 200, result: { peerState: 'connected', sessionId: 's1' } }, true],
  [{ code: 0, result: { ready: true, ice_state: 'Connected' } }, true],
  [{ ready: true, session_id: 's1' }, true],
  // The agent keeps a peer whose connection has failed.
  [{ code: 200, result: { peerState: 'connected', iceState: 'failed', sessionId: ' ' } }, false],
  [{ code: 200, result: { peerState: 'connecting', sessionId: 's1' } }, false],
  [{ code: 15021, result: { ready: true, sessionId: 's1' } }, false],
  ['not JSON', false],
  [null, false],
])('the agent’s answer %o means a session: %s', async (answer, active) => {
  // `null` stands for a failed connection, a string for a body that is sent as it is, and an
  // object for a JSON body.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => {
    if (answer === null) throw new TypeError('nobody there')
    return typeof answer === 'string' ? new Response(answer) : Response.json(answer)
  })
  expect(await hasActiveRemoteControlSession()).toBe(active)
})

// The order of the checks decides. With the service enabled, a failed step and an error still give
// "connecting"; the text 'true' is not the boolean, so that row counts as disabled and its error
// gives "failed".
test.each([
  { status: { peerState: 'connected', iceState: 'failed' }, phase: 'idle' },
  { status: { ready: true, session_id: 's-1' }, phase: 'connected' },
  { status: { remote_enabled: true, step: 'failed', last_error: 'no room' }, phase: 'connecting' },
  { status: { remoteEnabled: 'true', lastError: 'no room' }, phase: 'failed' },
  { status: { step: 'Failed' }, phase: 'failed' },
  { status: { step: 'joining' }, phase: 'connecting' },
  { status: { last_error: '' }, phase: 'idle' },
  { status: 42, phase: 'idle' },
])('the status $status is the phase "$phase"', ({ status, phase }) => {
  expect(remoteUiPhaseFromEdgeStatus(normalizeEdgeStatus(status))).toBe(phase)
})

// A numeric code in the body outranks the HTTP status: 500 with code 0 passes, 200 with code 42
// fails. Without one the status decides, and 1003 is filled in. A body of `null` is valid JSON but
// is treated as no answer.
test.each([
  { ask: getEdgeHealth, http: 200, body: { status: 'healthy' }, failure: null },
  { ask: getEdgeStatus, http: 500, body: { code: 0, result: {} }, failure: null },
  { ask: getEdgeStatus, http: 503, body: {}, failure: { code: 1003, message: 'Zozo Zidaz error 1003' } },
  { ask: getEdgeStatus, http: 200, body: { code: 42, message: 'no' }, failure: { code: 42, message: 'no' } },
  { ask: getEdgeStatus, http: 502, body: null, failure: { message: 'Zozo Zidaz returned non-JSON (HTTP 502)' } },
])('HTTP $http with $body fails as $failure', async ({ ask, http, body, failure }) => {
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json(body, { status: http }))
  const outcome = ask().then(() => null)
  if (failure) await expect(outcome).rejects.toMatchObject(failure)
  else expect(await outcome).toBeNull()
})

test('a blank ticket is not sent, and the caller can give up waiting', async () => {
  const fetch = vi.spyOn(globalThis, 'fetch').mockImplementation(async (_, init) => {
    // The mock replaces the code that would heed the signal, so it has to test for an abort
    // itself.
    init?.signal?.throwIfAborted()
    return Response.json({ code: 200 })
  })
  await joinEdgeSession('  ')
  expect(fetch.mock.lastCall?.[1]?.body).toBe('{}')
  const failure = await getEdgeStatus({ signal: AbortSignal.abort() }).catch((error) => error)
  // The abort is wrapped in an error with code 15004, which has the token "edge_unavailable". Code
  // 42 has no token and its message is blank, so the fallback is left.
  expect(describeEdgeError(failure, '')).toBe('edge_unavailable')
  expect(describeEdgeError(new EdgeApiError(' ', '/', 42), 'unknown')).toBe('unknown')
})
