/*
 * Checks how the backend's address follows from the bridge value and the page, and which plain
 * addresses have an https form. The first table stubs window, from which both are read at each
 * call; the second works on the address alone.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { backendWebSocketUrl, getBackendBaseUrl, httpsFormOf, joinBackendUrl } from './backendAddress'

afterEach(() => {
  vi.unstubAllGlobals()
})

// A bridge value wins once it is trimmed. Without one the port is 18100, with https for file pages
// and loopback hosts and the page's own scheme elsewhere.
test.each([
  [' https://127.0.0.1:4100/ ', 'file:///app/index.html', 'https://127.0.0.1:4100/', 'wss://127.0.0.1:4100/ws'],
  [' ', 'file:///app/index.html', 'https://127.0.0.1:18100', 'wss://127.0.0.1:18100/ws'],
  [undefined, 'http://localhost:5173/', 'https://localhost:18100', 'wss://localhost:18100/ws'],
  [undefined, 'http://[::1]:5173/', 'https://[::1]:18100', 'wss://[::1]:18100/ws'],
  [undefined, 'http://192.168.0.7/', 'http://192.168.0.7:18100', 'ws://192.168.0.7:18100/ws'],
])('with the bridge value %o the page %s speaks to %s', (backendBaseUrl, page, base, socket) => {
  vi.stubGlobal('window', { location: new URL(page), webui: { backendBaseUrl } })
  expect([getBackendBaseUrl(), backendWebSocketUrl('/ws')]).toEqual([base, socket])
})

// localhost.example only begins like a loopback name, and https needs no second form; both give
// null.
test.each([
  ['http://127.0.0.1:4100/', 'https://127.0.0.1:4100/api'],
  ['http://[::1]:4100', 'https://[::1]:4100/api'],
  ['http://localhost.example:4100', null],
  ['https://localhost:4100', null],
])('a request that %s does not answer goes to %s', (base, next) => {
  const secure = httpsFormOf(base)
  expect(secure && joinBackendUrl(secure, '/api')).toBe(next)
})
