import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { Agent, request } from 'node:https'
import { createServer } from 'node:net'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from './backend-under-test'

const entry = fileURLToPath(new URL('desktop-entry.ts', import.meta.url))
// Inside the project, so that the built program finds its packages.
const built = mkdtempSync(join(dirname(entry), '../../node_modules/.simulator-'))

// Real processes start here, on machines that may have much else to do.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 })

beforeAll(() =>
  build({
    configFile: false,
    publicDir: false,
    logLevel: 'error',
    build: { ssr: entry, outDir: built, target: 'node20' },
  }),
)
afterAll(() => rmSync(built, { recursive: true, force: true }))

async function freePort() {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as { port: number }
  server.close()
  return port
}

async function start(folder: string, environment: Record<string, string> = {}) {
  const port = await freePort()
  const backend = spawn(process.execPath, [join(built, 'desktop-entry.js')], {
    env: { ...process.env, WEBUI_BACKEND_STORAGE_ROOT: folder, WEBUI_BACKEND_PORT: String(port), ...environment },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  onTestFinished(() => void backend.kill('SIGKILL'))
  let output = ''
  for (const stream of [backend.stdout, backend.stderr]) stream.on('data', (text) => (output += text))
  while (!output.includes('backend ready') && backend.exitCode === null) {
    await Promise.race([once(backend.stdout, 'data'), once(backend, 'exit')])
  }
  const agent = new Agent({ keepAlive: true, rejectUnauthorized: false })
  onTestFinished(() => agent.destroy())

  function ask(method: string, path: string, body?: unknown) {
    return new Promise<{ name: string }[]>((resolve, reject) => {
      const sending = request({ port, method, path, agent }, (response) => {
        let text = ''
        response.on('data', (chunk) => (text += chunk)).on('error', reject)
        response.on('end', () => resolve(JSON.parse(text).result))
      })
      sending.on('error', reject).end(JSON.stringify(body))
    })
  }
  return { backend, ask, output: () => output }
}

test('killed at any moment, it comes back with all that it had confirmed', async () => {
  const folder = temporaryFolder()
  const confirmed: string[] = []
  for (let life = 0; life < 6; life++) {
    const { backend, ask } = await start(folder, { SIMULATOR_SCENARIO: 'first-run' })
    const names = (await ask('GET', '/api/projects')).map(({ name }) => name)
    // The write that was under way may have been stored without its answer getting out; nothing else may differ.
    expect(names.slice(-confirmed.length || names.length)).toEqual(confirmed)
    expect(names.length - confirmed.length).toBeLessThanOrEqual(1)
    confirmed.splice(0, confirmed.length, ...names)

    const killing = setTimeout(() => backend.kill('SIGKILL'), 20 + life * 17)
    for (let write = 0; ; write++) {
      const name = `Life ${life}, project ${write}`
      const answered = await ask('POST', '/api/projects', { name, project_type: 'ai_training' }).catch(() => null)
      if (!answered) break
      confirmed.unshift(name)
    }
    clearTimeout(killing)
  }
  expect(confirmed.length).toBeGreaterThan(6)
})

test('it tells its progress before it listens and ends at once when asked', async () => {
  const { backend, output } = await start(temporaryFolder())
  expect(output().indexOf('WEBUI_BACKEND_STARTUP_PROGRESS {"phase":"runtime-imports"')).toBe(0)
  backend.kill('SIGTERM')
  expect(await once(backend, 'exit')).toEqual([0, null])
})

test('a port in use is told in a sentence', async () => {
  const other = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void other.close())
  await once(other, 'listening')
  const { port } = other.address() as { port: number }
  const { backend, output } = await start(temporaryFolder(), { WEBUI_BACKEND_PORT: String(port) })
  expect(backend.exitCode).toBe(1)
  expect(output()).toMatch(`Port ${port} is already in use.`)
})

test('a start can be made to go wrong', async () => {
  const faults = {
    progress: [[0, 'ordered line']],
    ignoresStop: true,
    exit: { afterMs: 600, code: 7 },
    operations: [{ operation: 'GET /api/projects', effect: 'drop' }],
  }
  const environment = { SIMULATOR_CONTROL: '1', SIMULATOR_START_FAULTS: JSON.stringify(faults) }
  const { backend, ask, output } = await start(temporaryFolder(), environment)
  backend.kill('SIGTERM')
  await expect(ask('GET', '/api/projects')).rejects.toThrow()
  expect(await once(backend, 'exit')).toEqual([7, null])
  expect(output()).toMatch('ordered line')
})
