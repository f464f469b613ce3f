/*
 * Builds the backend's entry once with Vite and runs the result as real child processes, so that
 * kills, exit codes and console output can be checked. The tests go through `start`, which waits
 * for the ready line or the exit and hands back the process with a way to send it requests. Where
 * a test starts the backend again, it passes the same folder, since the world saved there is what
 * links one life to the next.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { Agent, request } from 'node:https'
import { createServer } from 'node:net'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from './backend-under-test.fixture'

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

/**
 * Port 0 lets the system pick a free one, so the real port is read from the ready line. A backend
 * that exits first ends the wait too: the caller then gets its output and exit code, but no port
 * to ask.
 */
async function start(folder: string, environment: Record<string, string> = {}) {
  const backend = spawn(process.execPath, [join(built, 'desktop-entry.js')], {
    env: { ...process.env, WEBUI_BACKEND_STORAGE_ROOT: folder, WEBUI_BACKEND_PORT: '0', ...environment },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  onTestFinished(() => void backend.kill('SIGKILL'))
  // Subscribed right after the spawn, so that an early exit isn't missed; as a promise it can be
  // awaited more than once.
  const exited = once(backend, 'exit')
  let output = ''
  for (const stream of [backend.stdout, backend.stderr]) stream.on('data', (text) => (output += text))
  while (!output.includes('backend ready') && backend.exitCode === null) {
    await Promise.race([once(backend.stdout, 'data'), exited])
  }
  const port = /ready on https:.*:(\d+)/.exec(output)?.[1]
  const agent = new Agent({ keepAlive: true, rejectUnauthorized: false })
  onTestFinished(() => agent.destroy())

  // Resolves with the `result` member whatever the status is, and rejects when the connection
  // breaks.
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
  return { backend, exited, ask, output: () => output }
}

// The list is newest first, so confirmed names are put in front and compared with the tail of what
// the next life returns. In the first life nothing is confirmed yet, and the checks only ask that
// the scenario begins with at most one project.
test('killed at any moment, it comes back with all that it had confirmed', async () => {
  const folder = temporaryFolder()
  let confirmed: string[] = []
  for (let life = 0; life < 6; life++) {
    const { backend, exited, ask } = await start(folder, { SIMULATOR_SCENARIO: 'first-run' })
    const create = (name: string) => ask('POST', '/api/projects', { name, project_type: 'ai_training' })
    const names = (await ask('GET', '/api/projects')).map(({ name }) => name)
    // The write that was under way may have been stored without its answer getting out; nothing else may differ.
    expect(names.slice(names.length - confirmed.length)).toEqual(confirmed)
    expect(names.length - confirmed.length).toBeLessThanOrEqual(1)
    // Takes over an unanswered write that was stored after all: from now on it must survive as
    // well.
    confirmed = names

    for (const name of [`Life ${life}, first`, `Life ${life}, second`]) {
      await create(name)
      confirmed.unshift(name)
    }
    const last = `Life ${life}, last`
    // The catch is attached at once, because the kill may reject this request before anything
    // awaits it.
    const answer = create(last).catch(() => null)
    // Waits 0 to 5 ms, a little longer in each life, so that the kill meets the write at different
    // stages.
    await new Promise((resolve) => setTimeout(resolve, life))
    backend.kill('SIGKILL')
    if (await answer) confirmed.unshift(last)
    // The next life uses the same folder and must not begin while this process still runs.
    await exited
  }
})

// SIGKILL leaves the backend no chance to note the end of the run, so the second start has to
// conclude from the saved world that it failed.
test('work with the arms ends with its backend, and a run can be taken up again', async () => {
  const folder = temporaryFolder()
  const first = await start(folder)
  const run = await first.ask('POST', '/api/runs', { run_backend: 'local_inference', model_id: 'model_blocks_act' })
  first.backend.kill('SIGKILL')
  await first.exited
  const { ask } = await start(folder)
  expect((await ask('GET', '/api/runs'))[0]).toMatchObject({
    status: 'failed',
    can_reconnect: true,
    error: { code: 6013 },
  })
  const { run_id } = run as unknown as { run_id: string }
  const reconnect = async () =>
    expect(await ask('POST', `/api/runs/${run_id}/reconnect`)).toMatchObject({
      status: 'starting',
      can_reconnect: false,
    })
  // Each try sends the request again until an answer matches, for up to 5 seconds.
  await vi.waitFor(reconnect, 5000) // The arm was let go only just now.
})

test.each([
  { what: 'cut short', text: '{"projects":[' },
  { what: 'of another shape', text: '{"projects":{}}' },
  { what: 'too old', text: '{"datasets":[{"dataset_id":"dataset_1"}]}' },
])('a saved world that is $what is set aside', async ({ text }) => {
  const folder = temporaryFolder()
  const home = join(folder, 'simulated-backend')
  mkdirSync(home)
  writeFileSync(join(home, 'world.json'), text)
  const { ask } = await start(folder)
  // Three projects are what a start without a saved world or a chosen scenario has; none of the
  // texts above could supply them.
  expect(await ask('GET', '/api/projects')).toHaveLength(3)
  const [aside] = readdirSync(folder).filter((name) => name.startsWith('simulated-backend-unreadable-'))
  expect(readFileSync(join(folder, aside!, 'world.json'), 'utf8')).toBe(text)
})

test('it tells its progress before it listens and ends at once when asked', async () => {
  const { backend, exited, output } = await start(temporaryFolder())
  // Position 0 means that nothing, not even on stderr, was printed before the progress line.
  expect(output().indexOf('WEBUI_BACKEND_STARTUP_PROGRESS {"phase":"runtime-imports"')).toBe(0)
  backend.kill('SIGTERM')
  // Code 0 with no signal shows that the process ended itself; one killed by SIGTERM would give
  // null and the signal's name.
  expect(await exited).toEqual([0, null])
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

// The stop is sent first and must be ignored. Code 7 instead of 0 then proves that the ordered
// exit ended the process, and the dropped request rejects because it gets no answer.
test('a start can be made to go wrong', async () => {
  const faults = {
    progress: [[0, 'ordered line']],
    ignoresStop: true,
    exit: { afterMs: 600, code: 7 },
    operations: [{ operation: 'GET /api/projects', effect: 'drop' }],
  }
  const environment = { SIMULATOR_CONTROL: '1', SIMULATOR_START_FAULTS: JSON.stringify(faults) }
  const { backend, exited, ask, output } = await start(temporaryFolder(), environment)
  backend.kill('SIGTERM')
  await expect(ask('GET', '/api/projects')).rejects.toThrow()
  expect(await exited).toEqual([7, null])
  expect(output()).toMatch('ordered line')
})
