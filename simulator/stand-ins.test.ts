/*
 * Runs the simulator's edge agent and updater as real processes and checks what they answer from
 * outside. The agent is copied to a temporary folder, started there and asked over HTTP, from a
 * refused origin first and then through opening, status and closing. The updater is called once
 * per action on a store written by the test, so its calls depend on each other through the files
 * state.json and journal.json.
 */
import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/**
 * The removal is registered with the running test, so this has to be called from inside one; it
 * also happens when the test fails.
 */
function temporaryFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'simulator-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

test('the edge agent opens and closes the remote service, for pages of this machine only', async () => {
  const folder = temporaryFolder()
  cpSync(here('edge-agent'), folder, { recursive: true })
  const agent = spawn(join(folder, 'edge_agent'), { cwd: folder, env: { ...process.env, SIMULATED_EDGE_PORT: '0' } })
  onTestFinished(() => void agent.kill())
  const [line] = await once(agent.stdout, 'data')
  // The agent's first output ends with the port it listens on, so the test needs no fixed one.
  const address = `http://127.0.0.1:${String(line).trim().split(' ').at(-1)}/api/v1/edge`
  // Gives null for a refusal with status 403, and the parsed body for any other status, so errors
  // such as code 1007 can be compared as well. The default origin is the text "null", which
  // browsers send for pages without an origin of their own.
  const post = async (path: string, body: unknown, origin = 'null') => {
    const reply = await fetch(`${address}${path}`, { method: 'POST', headers: { origin }, body: JSON.stringify(body) })
    return reply.status === 403 ? null : ((await reply.json()) as { result: { pairingCode: string } })
  }
  expect(await post('/remote/start', { audience: 'private' }, 'https://elsewhere.example')).toBeNull()
  expect(await post('/remote/start', { audience: 'private', pairingCode: 'short' })).toMatchObject({ code: 1007 })
  const opened = await post('/remote/start', { audience: 'private' })
  // Twelve capitals and digits, without I, O, 0 and 1, which are easily confused.
  expect(opened?.result.pairingCode).toMatch(/^[A-HJ-NP-Z2-9]{12}$/)
  const status = await fetch(`${address}/status`).then((reply) => reply.json())
  expect(status).toMatchObject({ result: { ...opened?.result, remoteEnabled: true, ready: false } })
  expect(await post('/remote/stop', {})).toMatchObject({ result: { remoteEnabled: false, pairingCode: '' } })
})

test('the updater commits and rolls back what the store holds, and claims nothing else', () => {
  const root = temporaryFolder()
  const store = join(root, 'product-store')
  mkdirSync(store)
  writeFileSync(join(store, 'state.json'), '{"schema":2,"active_release":"new","previous_release":"old"}')
  writeFileSync(join(store, 'journal.json'), '{"schema":2,"release_digest":"new","phase":"health-pending"}')
  const common = [
    '--trust-file',
    'trust.json',
    '--platform',
    'linux-x64',
    '--install-root',
    root,
    '--shell-contract',
    '2',
  ]
  const run = (...action: string[]) =>
    JSON.parse(execFileSync(here('updater/vantorel-updater'), [...common, ...action], { encoding: 'utf8' }))

  expect(run('product-status')).toEqual({ status: 'ok', active_release: 'new', previous_release: 'old' })
  // A digest other than that in the journal must leave the journal in place; only the matching one
  // below removes it.
  run('product-commit', '--release-digest', 'another')
  expect(existsSync(join(store, 'journal.json'))).toBe(true)
  run('product-commit', '--release-digest', 'new')
  expect(existsSync(join(store, 'journal.json'))).toBe(false)
  expect(run('product-rollback')).toMatchObject({ active_release: 'old' })
  expect(JSON.parse(readFileSync(join(store, 'state.json'), 'utf8'))).toMatchObject({ active_release: 'old' })
  // spawnSync, because execFileSync throws on the exit code 1 that is expected here.
  const stage = spawnSync(here('updater/vantorel-updater'), [...common, 'product-stage'], { encoding: 'utf8' })
  expect([stage.status, JSON.parse(stage.stdout).status]).toEqual([1, 'error'])
})
