import { once } from 'node:events'
import { createServer, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { freePort } from '../system/free-port.fixture'
import {
  createExternalBackendRecovery,
  isBackendCompatible,
  verifyBackendReachable,
  waitForServer,
} from './backend-health'
import { createBackendStatus } from './backend-startup-status'

const servers: Server[] = []
afterEach(() => {
  for (const server of servers.splice(0)) {
    server.close()
    server.closeAllConnections()
  }
})

async function serve(answer: (path: string, response: ServerResponse) => void, port = 0) {
  const server = createServer((request, response) => answer(request.url ?? '', response))
  servers.push(server)
  server.listen(port, '127.0.0.1')
  await once(server, 'listening')
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

const status = (code: number) => (_path: string, response: ServerResponse) => void response.writeHead(code).end()

describe('the wait for the backend', () => {
  test('ends with the first answer below 500, whatever came before', async () => {
    const codes = [503, 500, 401]
    const url = await serve((_path, response) => void response.writeHead(codes.shift() ?? 599).end())
    await waitForServer(url, 5000)
    expect(codes).toEqual([])
  })

  test('says at the deadline what was wrong last', async () => {
    const url = await serve(status(503))
    await expect(waitForServer(url, 1)).rejects.toThrow(
      `timed out waiting for ${url}: health check returned status 503`,
    )
    const silent = await serve(() => {})
    await expect(waitForServer(silent, 1)).rejects.toThrow(`health check request timed out for ${silent}`)
  })

  test('goes on while the deadline moves', async () => {
    let looks = 0
    const url = await serve((_path, response) => void response.writeHead(looks < 3 ? 503 : 200).end())
    await waitForServer(url, 1, {
      deadline: () => {
        looks += 1
        return performance.now() + 1000
      },
    })
    expect(looks).toBe(3)
  })

  test.each([
    { name: 'an answer', answer: () => {} },
    { name: 'the next look', answer: status(503) },
  ])('ends with its signal while it waits for $name', async ({ answer }) => {
    const stop = new AbortController()
    const url = await serve((path, response) => {
      answer(path, response)
      setTimeout(() => stop.abort(), 50)
    })
    await expect(waitForServer(url, 60_000, { signal: stop.signal })).rejects.toThrow('aborted')
  })
})

test.each([
  { version: { version: '1.2.3' }, fits: true },
  { version: { code: 200, result: { version: ' 1.2.3 ' } }, fits: true },
  { version: { version: '1.2.3-beta' }, fits: false },
  { version: { version: '1.2.3', result: null }, fits: false },
  { version: null, fits: false },
  { version: { version: '1.2.3' }, calibration: 404, fits: true },
  { version: { version: '1.2.3' }, calibration: 500, fits: false },
])('a backend with $version and calibration $calibration fits: $fits', async ({ version, calibration = 200, fits }) => {
  const url = await serve((path, response) => {
    if (path === '/api/version') response.end(JSON.stringify(version))
    else response.writeHead(calibration).end()
  })
  expect(await isBackendCompatible(url, { expectedAppVersion: '1.2.3' })).toBe(fits)
})

test('the verdict tells an absent backend from a wrong one', async () => {
  const absent = `http://127.0.0.1:${await freePort()}`
  expect(await verifyBackendReachable(absent, { timeoutMs: 1 })).toMatchObject({
    ready: false,
    managed: false,
    logPath: null,
    detail: { code: 1039, context: { base_url: absent } },
  })
  const wrong = await serve(status(200))
  expect(await verifyBackendReachable(wrong, { expectedAppVersion: '1.2.3' })).toMatchObject({
    ready: false,
    detail: { code: 1000, context: { expected_app_version: '1.2.3' } },
  })
  expect(await verifyBackendReachable(wrong)).toMatchObject({ ready: true, error: null, detail: null })
})

describe('looking for an outside backend', () => {
  function recovery() {
    const backendStatus = createBackendStatus({ windows: () => [] })
    backendStatus.replaceBackendStartupStatus({ ready: false, managed: false, error: 'down' })
    let quitting = false
    const { scheduleExternalBackendRecovery } = createExternalBackendRecovery({
      status: backendStatus,
      isQuitting: () => quitting,
      delayMs: 1,
      log: () => {},
    })
    return {
      backendStatus,
      scheduleExternalBackendRecovery,
      quit: () => {
        quitting = true
      },
    }
  }

  test('notices one that comes up after the first look has failed', async () => {
    const { backendStatus, scheduleExternalBackendRecovery } = recovery()
    const startsAt = Date.now() + 1300
    const url = await serve((_path, response) => void response.writeHead(Date.now() < startsAt ? 503 : 200).end())
    scheduleExternalBackendRecovery(url)
    scheduleExternalBackendRecovery(url)
    await vi.waitFor(
      () => expect(backendStatus.record).toMatchObject({ ready: true, phase: 'ready', error: null }),
      5000,
    )
  })

  test.each(['a managed start takes over', 'the shell quits'])(
    'changes nothing when %s during a look',
    async (event) => {
      const { backendStatus, scheduleExternalBackendRecovery, quit } = recovery()
      let answered = 0
      const url = await serve((_path, response) => {
        if (event === 'the shell quits') quit()
        else backendStatus.updateBackendStartupStatus({ managed: true, starting: true })
        answered += 1
        response.end()
      })
      scheduleExternalBackendRecovery(url)
      // Health and compatibility have both been asked.
      await vi.waitFor(() => expect(answered).toBe(2), 5000)
      await new Promise((resolve) => setTimeout(resolve, 50))
      expect(backendStatus.record.ready).toBe(false)
    },
  )
})
