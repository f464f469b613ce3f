import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { isProcessAlive, probePort } from '../backend/port-ownership'
import { freePort } from '../system/free-port.fixture'
import { createEdgeAgentConfiguration } from './edge-agent-configuration'
import { createEdgeAgentSupervisor } from './edge-agent-supervisor'

/** Answers like the real program; `HUNG` hangs its status, `SLOW` loads for long, `STUBBORN` ignores the terminate signal. */
const AGENT = `#!/usr/bin/env node
const { createServer } = require('node:http')
if (process.env.STUBBORN) process.on('SIGTERM', () => {})
const server = createServer((request, response) => {
  if (process.env.HUNG && request.url.endsWith('/status')) return
  response.end(JSON.stringify({ status: 'ok', pid: process.pid, profile: process.env.ACTIVE_PROFILE }))
})
setTimeout(() => server.listen(Number(process.env.AGENT_PORT), '127.0.0.1'), process.env.SLOW ? 3000 : 0)
`

const listens = (port: number) =>
  probePort('127.0.0.1', port).then(
    () => false,
    () => true,
  )

const cleanUps: (() => unknown)[] = []
afterEach(async () => {
  for (const cleanUp of cleanUps.splice(0).reverse()) await cleanUp()
})

async function setUp({ knobs = {}, template = 'server: local\n' }: { knobs?: object; template?: string | null } = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'edge-'))
  cleanUps.push(() => rmSync(folder, { recursive: true, force: true }))
  const program = join(folder, 'edge-agent', 'edge_agent')
  mkdirSync(join(folder, 'edge-agent', 'config'), { recursive: true })
  writeFileSync(program, AGENT)
  chmodSync(program, 0o755)
  if (template !== null) writeFileSync(join(folder, 'edge-agent', 'config', 'test.yaml'), template, { mode: 0o400 })

  const port = await freePort()
  const env: NodeJS.ProcessEnv = { PATH: process.env.PATH, AGENT_PORT: String(port), ...knobs }
  const log: string[] = []
  const state = { quitting: false }
  const common = {
    packaged: false,
    resourcesPath: null,
    applicationFolder: folder,
    userDataRoot: () => join(folder, 'user'),
    env,
    log: (line: string) => log.push(line),
  }
  const configuration = createEdgeAgentConfiguration({ ...common, backendPayloadRoot: () => null })
  const supervisor = createEdgeAgentSupervisor({
    ...common,
    configuration,
    platform: process.platform,
    isQuitting: () => state.quitting,
    healthBaseUrl: `http://127.0.0.1:${port}`,
    timings: { stopGraceMs: 300, watchdogIntervalMs: 50, watchdogStatusTimeoutMs: 200 },
  })
  cleanUps.push(() => {
    state.quitting = true
    return supervisor.stop()
  })
  async function startElsewhere(command: string, args: string[]) {
    const child = spawn(command, args, { env: { ...env, PROGRAM: program }, stdio: 'ignore', detached: true })
    cleanUps.push(() => {
      try {
        process.kill(-child.pid!, 'SIGKILL')
      } catch {
        // It has ended, with all that it had started.
      }
    })
    await vi.waitFor(async () => expect(await listens(port)).toBe(true), 5000)
    return child
  }
  const startByHand = () => startElsewhere(program, [])
  return { folder, env, log, state, port, configuration, supervisor, startByHand, startElsewhere }
}

test('one agent serves everybody who asks, with an identity of its own, and is gone after the stop', async () => {
  const { folder, supervisor } = await setUp()
  const [first, second] = await Promise.all([
    supervisor.ensureEdgeAgentForIdentity(),
    supervisor.ensureEdgeAgentForIdentity(),
  ])
  expect(first).toEqual({ started: true, reason: 'spawned', pid: expect.any(Number) })
  expect(second).toBe(first)
  expect(readFileSync(join(folder, 'user/edge-agent/config/test.yaml'), 'utf8')).toMatch(
    /^server: local\n\nrunMode: auto\ndeviceId: edge-[0-9a-z]{6}\ndeviceSecret: "edge-[0-9a-z]{20}"$/,
  )
  expect(await supervisor.ensure()).toEqual({ started: false, reason: 'already-running' })

  await supervisor.stop()
  expect(isProcessAlive(first.pid!)).toBe(false)
})

test('an agent that ignores the terminate signal is killed, and two stops are one', async () => {
  const { supervisor, log } = await setUp({ knobs: { STUBBORN: '1' } })
  const { pid } = await supervisor.ensureEdgeAgentForIdentity()
  await Promise.all([supervisor.stop(), supervisor.stop()])
  expect(isProcessAlive(pid!)).toBe(false)
  expect(log.filter((line) => line.startsWith('edge-agent: stopping'))).toHaveLength(1)
})

test('nothing starts behind a quit', async () => {
  const { supervisor, state } = await setUp()
  const ensuring = supervisor.ensureEdgeAgentForIdentity()
  state.quitting = true
  expect(await ensuring).toEqual({ started: false, reason: 'quitting' })
  expect(supervisor.getPid()).toBeNull()
})

test('an agent that somebody else started is used and left running', async () => {
  const { supervisor, startByHand } = await setUp()
  const { pid } = await startByHand()
  expect(await supervisor.ensureEdgeAgentForIdentity()).toEqual({ started: false, reason: 'already-running' })
  await supervisor.stop()
  expect(isProcessAlive(pid!)).toBe(true)
})

test('a missing program, configuration or permission is told apart', async () => {
  const { folder, env, supervisor, configuration } = await setUp({ template: null })
  expect(configuration.seedEdgeAgentProfile()).toEqual({ ok: false, reason: 'no-config-template' })
  expect(await supervisor.ensure()).toEqual({ started: false, reason: 'bundle-incomplete' })
  rmSync(join(folder, 'edge-agent'), { recursive: true })
  expect(await supervisor.ensure()).toEqual({ started: false, reason: 'bundle-missing' })
  env.WEBUI_EDGE_AGENT_DISABLE = '1'
  expect(await supervisor.ensure()).toEqual({ started: false, reason: 'disabled' })
})

test('a deadlocked agent is replaced, and no other process that mentions its name is touched', async () => {
  const { env, log, supervisor, startByHand } = await setUp({ knobs: { HUNG: '1' } })
  const deadlocked = await startByHand()
  const ended = once(deadlocked, 'exit')
  const editor: ChildProcess = spawn('sleep', ['60'], { argv0: 'editor edge_agent.yaml', stdio: 'ignore' })
  cleanUps.push(() => editor.kill('SIGKILL'))
  await supervisor.ensureEdgeAgentForIdentity()
  delete env.HUNG

  supervisor.startEdgeWatchdog()
  expect(await ended).toEqual([null, 'SIGKILL'])
  await vi.waitFor(() => expect(log).toContain('edge-agent: watchdog respawn complete'), 5000)
  expect(supervisor.getPid()).toBeGreaterThan(0)
  expect(isProcessAlive(editor.pid!)).toBe(true)
})

/** Gives up as soon as it hears anything. */
const EAR = `require('node:net').createServer((socket) => socket.on('data', () => process.exit(1))).listen(process.env.AGENT_PORT, '127.0.0.1')`

test('another program on the port hears nothing, neither before nor while the agent loads', async () => {
  const { env, supervisor, startElsewhere } = await setUp()
  env.SLOW = '1'
  const loading = supervisor.ensureEdgeAgentForIdentity()
  const stranger = await startElsewhere(process.execPath, ['-e', EAR])
  const refused = { started: false, reason: 'another-program' }
  expect(await loading).toEqual(refused)
  expect(supervisor.getPid()).toBeNull()
  expect(await supervisor.ensure()).toEqual(refused)
  expect(await supervisor.whoAnswers()).toBe('another-program')
  expect(supervisor.mayPageAsk()).toBe(false)
  expect(await supervisor.endAtOnce()).toBe(false)
  expect(isProcessAlive(stranger.pid!)).toBe(true)
})

test('the agent of another open workbench is left to it, until that one has gone', async () => {
  const { supervisor, startElsewhere } = await setUp()
  const start = `require('node:child_process').spawn(process.env.PROGRAM, { stdio: 'ignore' })`
  const workbench = await startElsewhere(process.execPath, ['-e', start, '/opt/dist/shell/main.js'])
  supervisor.startEdgeWatchdog()
  expect(await supervisor.ensureEdgeAgentForIdentity()).toEqual({ started: false, reason: 'another-workbench' })
  expect(await supervisor.endAtOnce()).toBe(false)
  expect(supervisor.mayPageAsk()).toBe(false)

  workbench.kill('SIGKILL')
  await vi.waitFor(async () => expect(await supervisor.whoAnswers()).toBe('left-over'), 5000)
  expect(supervisor.mayPageAsk()).toBe(true)
  expect(await supervisor.ensure()).toEqual({ started: false, reason: 'already-running' })
})
