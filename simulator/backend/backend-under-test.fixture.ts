import { mkdtempSync, rmSync } from 'node:fs'
import { request } from 'node:https'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { interruptArmsWork } from './arms/interruption'
import { createControl } from './control'
import { ownCertificate } from './http/certificate'
import { routes } from './routes'
import { emptyWorld } from './scenarios/empty-world'
import { SCENARIOS, type ScenarioName } from './scenarios/scenarios'
import { createBackendServer } from './server'
import { openArchives } from './world/archives'
import { openStore } from './world/store'

/** Time stands still until a test moves it, so that a slow machine gets the same answers. */
const NOW = Date.now()

export interface Reply {
  status: number
  headers: Record<string, string | string[] | undefined>
  bytes: Buffer
  /** The envelope, or whatever JSON came; undefined when it was none. */
  // biome-ignore lint/suspicious/noExplicitAny: each test knows what it asked for.
  json: any
}

export function temporaryFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'simulator-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

/** A backend of its own for one test, on a free port and in its own folder. */
export async function startBackend(scenario: ScenarioName = 'established', folder = temporaryFolder()) {
  const control = createControl()
  const store = openStore(folder, SCENARIOS[scenario], emptyWorld)
  const archives = openArchives(join(folder, 'archives'))
  archives.keepOnly(store.mentions)
  const certificate = await ownCertificate(folder)
  const logged: string[] = []
  const log = (line: string) => logged.push(line)
  const server = createBackendServer({ certificate, store, archives, routes, control, clock: () => NOW, log })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  const stop = () => {
    server.close()
    server.closeAllConnections()
  }
  onTestFinished(stop)

  function ask(operation: string, body?: unknown, headers: Record<string, string> = {}): Promise<Reply> {
    const [method, path] = operation.split(' ')
    return new Promise((resolve, reject) => {
      const sending = request(
        { host: '127.0.0.1', port, method, path, headers, rejectUnauthorized: false, agent: false },
        async (response) => {
          const chunks: Buffer[] = []
          for await (const chunk of response) chunks.push(chunk)
          const bytes = Buffer.concat(chunks)
          const isJson = response.headers['content-type'] === 'application/json'
          const json = isJson ? JSON.parse(bytes.toString()) : undefined
          resolve({ status: response.statusCode!, headers: response.headers, bytes, json })
        },
      )
      sending.on('error', reject)
      sending.end(Buffer.isBuffer(body) ? body : body === undefined ? undefined : JSON.stringify(body))
    })
  }

  return {
    folder,
    logged,
    port,
    stop,
    ask,
    /** The `result` of an operation that must succeed. */
    async result(operation: string, body?: unknown) {
      const { json, status } = await ask(operation, body)
      if (json?.msg !== 'success') throw new Error(`${operation}: ${status} ${JSON.stringify(json)}`)
      return json.result
    },
    pass: (ms: number) => ask('POST /simulator/clock', { advance_ms: ms }),
    /** As if the backend had ended and begun again. */
    interrupt: () => store.transact((world) => interruptArmsWork(world, NOW + world.clockAheadMs)),
  }
}
