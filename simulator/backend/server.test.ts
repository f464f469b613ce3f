/*
 * Tests the simulated backend from outside, over real HTTPS and WebSocket connections. Each test
 * starts its own backend, so faults and projects left by one do not reach the next. Effects are
 * checked by a second request or on disk as well as by the reply, since a refused or lost answer
 * alone does not tell whether the work was done. Faults are ordered through the simulator's own
 * routes before the call that should meet them.
 */
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { startBackend } from './backend-under-test.fixture'
import { simulatedRoutes } from './routes'
import { NOT_SIMULATED } from './routes/not-simulated'

// The origin 'null' is the literal text that browsers send for pages without an origin of their
// own. The fourth row guards against comparing only the start of a host name, and the last sends
// no origin at all, so only the Host header can give it away.
test.each<{ from: string; headers: Record<string, string>; readable: boolean }>([
  { from: 'a page of the shell', headers: { origin: 'null' }, readable: true },
  { from: 'a development server', headers: { origin: 'http://localhost:5173' }, readable: true },
  { from: 'a page elsewhere', headers: { origin: 'https://elsewhere.example' }, readable: false },
  { from: 'a page that only looks local', headers: { origin: 'https://localhost.elsewhere.example' }, readable: false },
  { from: 'a foreign name for this machine', headers: { host: 'rebound.example' }, readable: false },
])('$from can read: $readable', async ({ headers, readable }) => {
  const { ask, port } = await startBackend()
  const reply = await ask('POST /api/projects', { name: 'From a page', project_type: 'ai_training' }, headers)
  expect(reply.status).toBe(readable ? 200 : 403)
  expect(reply.headers['access-control-allow-origin']).toBe(readable ? headers.origin : undefined)
  expect(reply.bytes.length > 0).toBe(readable)
  // Asked without the special headers, so this reading succeeds in every row and shows whether the
  // refused POST still created its project.
  const projects = (await ask('GET /api/projects')).json.result
  expect(projects.some(({ name }: { name: string }) => name === 'From a page')).toBe(readable)

  // Upgrades do not pass through the handler for ordinary requests, so their refusal needs its own
  // check. Certificate checking is off so that only the origin or host can decide the outcome.
  const socket = new WebSocket(`wss://127.0.0.1:${port}/ws/runs/none`, { headers, rejectUnauthorized: false })
  const outcome = await new Promise((resolve) => {
    socket.on('message', () => resolve('answered')).on('error', () => resolve('refused'))
  })
  expect(outcome).toBe(readable ? 'answered' : 'refused')
})

test('every operation that is not simulated says so, and none of them is built', async () => {
  const { ask } = await startBackend()
  // Placeholders are filled in, so '/x/{id}' is asked as '/x/some-id'. Promise.all keeps the order
  // of the list, which lets the result be compared line by line.
  const statuses = await Promise.all(
    NOT_SIMULATED.map(async (line) => `${(await ask(line.replace(/\{\w+\}/g, 'some-id'))).status} ${line}`),
  )
  expect(statuses).toEqual(NOT_SIMULATED.map((line) => `501 ${line}`))
  const built = simulatedRoutes.map(([method, path]) => `${method} ${path}`)
  expect(built.filter((line) => NOT_SIMULATED.includes(line))).toEqual([])
  // A path that nobody has listed gets 404, which keeps it distinct from a known operation that
  // answers 501.
  expect((await ask('GET /api/nowhere')).status).toBe(404)
})

test('names from a request never reach the file system', async () => {
  const { ask, folder, result } = await startBackend()
  // Encoding turns the slashes into %2F, so the whole text arrives as one path segment and matches
  // the route's parameter.
  const outside = encodeURIComponent('../../../../etc/passwd')
  expect((await ask(`GET /api/models/${outside}/archive`)).status).toBe(404)
  const archive = (await ask('GET /api/actions/action_wave/export')).bytes
  await result('POST /api/actions/import?name=../escaped', archive)
  // Writes the name straight into the world, past the import, so the export itself has to cope
  // with quotes, slashes and line breaks in its header.
  await result('PATCH /simulator/world', {
    actions: [{ action_id: 'a', name: '../../"x"\r\nSet-Cookie: y', timestamps_s: [0], series: [] }],
  })
  const download = await ask('GET /api/actions/a/export')
  expect(download.headers['content-disposition']).not.toMatch(/[\r\n"/]/)
  // Stored archives may only have names of 36 hexadecimal digits and hyphens, the shape of a UUID,
  // whatever name the import was given.
  expect(readdirSync(join(folder, 'archives')).every((name) => /^[0-9a-f-]{36}$/.test(name))).toBe(true)
  expect(existsSync(join(folder, 'escaped'))).toBe(false)
})

test('a lost or late answer belongs to work that was done', async () => {
  const { ask, result } = await startBackend()
  const create = (name: string) => ask('POST /api/projects', { name, project_type: 'ai_training' })
  const names = async () => (await result('GET /api/projects')).map(({ name }: { name: string }) => name)
  await ask('POST /simulator/faults', { operation: 'POST /api/projects', effect: 'lose' })
  // The connection is cut after the work, so the client sees a failure although the project
  // exists.
  await expect(create('Lost answer')).rejects.toThrow()
  expect(await names()).toContain('Lost answer')

  await ask('POST /simulator/faults', { operation: 'POST /api/projects', effect: 'late', ms: 300 })
  let isAnswered = false
  const late = create('Late answer').then(() => (isAnswered = true))
  // Polls every 10 ms against a delay of 300 ms, so the project is seen while its answer is still
  // held back.
  await expect.poll(names, { interval: 10 }).toContain('Late answer')
  expect(isAnswered).toBe(false)
  await late
})

test('an ordered fault meets exactly the calls that it was ordered for', async () => {
  const { ask } = await startBackend()
  const operation = 'GET /api/preferences'
  const statuses = async (calls: number) => {
    const seen: unknown[] = []
    for (let call = 0; call < calls; call++) {
      seen.push(
        await ask(operation).then(
          ({ status, json }) => json?.code ?? status,
          () => 'dropped',
        ),
      )
    }
    return seen
  }
  // One call is spared and the next two fail, so four calls give 200, 2202, 2202, 200.
  await ask('POST /simulator/faults', { operation, effect: 'error', name: 'device.can.busy', spared: 1, times: 2 })
  expect(await statuses(4)).toEqual([200, 2202, 2202, 200])
  // With times at 0 both calls are dropped, and the fault has to be deleted before the next one
  // succeeds.
  await ask('POST /simulator/faults', { operation, effect: 'drop', times: 0 })
  expect(await statuses(2)).toEqual(['dropped', 'dropped'])
  await ask('DELETE /simulator/faults')
  expect(await statuses(1)).toEqual([200])
})

// In order: broken JSON, JSON that is no object, a missing name, an unknown project type, and 5
// MiB of blanks. The last exceeds the limit of 4 MiB and is refused for its size before anything
// is parsed.
test.each([
  { sent: Buffer.from('{"name":'), status: 422 },
  { sent: Buffer.from('[]'), status: 422 },
  { sent: { project_type: 'ai_training' }, status: 422 },
  { sent: { name: 'x', project_type: 'something' }, status: 422 },
  { sent: Buffer.alloc(5 * 1024 * 1024, ' '), status: 413 },
])('a faulty request is refused with $status', async ({ sent, status }) => {
  const { ask } = await startBackend()
  const reply = await ask('POST /api/projects', sent)
  expect(reply.status).toBe(status)
  expect(reply.json.detail.name).toBeTruthy()
})

// Hides a marker in each place a request can carry one: path parameter, query, body, unknown path
// and malformed body. Exactly four lines are expected, so no failure may add a line of its own.
test('the log names operations and nothing that was sent', async () => {
  const { ask, logged } = await startBackend()
  await ask('GET /api/models/secret-1/archive?token=secret-2')
  await ask('PATCH /api/account/profile', { website: 'secret-3' })
  await ask('GET /secret-4')
  await ask('PATCH /api/preferences', Buffer.from('{"secret-5'))
  expect(logged).toHaveLength(4)
  expect(logged.join()).toMatch('GET /api/models/{modelId}/archive 404')
  expect(logged.join()).not.toMatch('secret')
})
