import { afterEach, expect, test, vi } from 'vitest'
import { hasActiveRemoteControlSession } from './edge'

afterEach(() => vi.restoreAllMocks())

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
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => {
    if (answer === null) throw new TypeError('nobody there')
    return typeof answer === 'string' ? new Response(answer) : Response.json(answer)
  })
  expect(await hasActiveRemoteControlSession()).toBe(active)
})
