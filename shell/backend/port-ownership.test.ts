/*
 * Checks port ownership and process liveness against real child processes, so signals, exit and
 * port release are the operating system's own. A helper spawns a listening Node process and
 * returns its pid and port; the tests look the holder up by port, end it by pid, then probe the
 * port again. The list of children and the temporary folder are shared state, cleared after each
 * test.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { freePort } from '../system/free-port.fixture'
import { createPortOwnership, isProcessAlive, probePort } from './port-ownership'

const HOST = '127.0.0.1'
const ports = createPortOwnership({ shutdownGraceMs: 1000 })
const children: ChildProcess[] = []
let folder: string
let log: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'ports-'))
  log = join(folder, 'runtime-bootstrap.log')
})
afterEach(() => {
  // SIGKILL, because one child ignores SIGTERM; splice empties the list so that no later test
  // signals an old pid.
  for (const child of children.splice(0)) child.kill('SIGKILL')
  rmSync(folder, { recursive: true, force: true })
})

/** A real process that listens on a free port. */
async function listener(name: string, { ignoresSigterm = false } = {}) {
  const port = await freePort()
  const script = `
    ${ignoresSigterm ? "process.on('SIGTERM', () => {})" : ''}
    require('node:net').createServer().listen(${port}, '${HOST}', () => console.log('ready'))`
  // The trailing name only appears on the command line, yet it is all that separates a "left-over"
  // holder from "another-program" here.
  const child = spawn(process.execPath, ['-e', script, name], { stdio: ['ignore', 'pipe', 'inherit'] })
  children.push(child)
  // "ready" is printed once the port is bound, and by then the SIGTERM handler is in place too.
  await once(child.stdout, 'data')
  return { pid: child.pid!, port }
}

test.each([
  { name: 'ends when asked', ignoresSigterm: false, outcome: 'exited after SIGTERM' },
  { name: 'ignores the request', ignoresSigterm: true, outcome: 'exited after SIGKILL' },
])('a stale backend that $name gives its port back', async ({ ignoresSigterm, outcome }) => {
  // Same name, different port: its survival shows that only the given pid is ended.
  const bystander = await listener('backend.desktop_entry')
  const stale = await listener('backend.desktop_entry', { ignoresSigterm })
  await expect(probePort(HOST, stale.port)).rejects.toMatchObject({ code: 'EADDRINUSE' })
  expect(await ports.backendPortHolder(stale.port)).toEqual({ whose: 'left-over', pid: stale.pid })
  expect(await ports.terminateManagedSidecar(stale.pid, log)).toBe(true)
  // Probed once, without a retry: a true answer has to mean that the port is already free.
  await probePort(HOST, stale.port)
  expect(isProcessAlive(stale.pid)).toBe(false)
  expect(isProcessAlive(bystander.pid)).toBe(true)
  expect(readFileSync(log, 'utf8')).toContain(outcome)
})

test('a backend that is no longer alive has left its port', async () => {
  const { pid, port } = await listener('backend.desktop_entry')
  // The loop below blocks the event loop, so Node cannot collect the child; on Linux a check by
  // signal 0 alone would spin forever.
  process.kill(pid, 'SIGKILL')
  // Without a pause, in which its last threads could end.
  while (isProcessAlive(pid));
  await probePort(HOST, port)
})

test('a foreign program keeps its port', async () => {
  const foreign = await listener('another web server')
  expect(await ports.backendPortHolder(foreign.port)).toEqual({ whose: 'another-program', pid: foreign.pid })
  expect(await ports.terminateManagedSidecar(foreign.pid, log)).toBe(false)
  expect(isProcessAlive(foreign.pid)).toBe(true)
})

test('a probe leaves the port free', async () => {
  const port = await freePort()
  expect(await probePort(HOST, port)).toBe(port)
  // A probe that still held the port would make this listen fail, and the wait for "listening"
  // would reject.
  const server = createServer().listen(port, HOST)
  await once(server, 'listening')
  server.close()
})

// Signal 0 to pid 0 reaches the caller's own process group, and to -1 every process it may signal,
// so a bare process.kill would succeed for both.
test.each([0, -1, 1.5, Number.NaN])('%s is no living process', (pid) => {
  expect(isProcessAlive(pid)).toBe(false)
})

test.runIf(process.platform === 'linux')(
  'a process that has ended is not alive before its parent collects it',
  async () => {
    // exec keeps the shell's pid but replaces it with a sleep that never waits for its child.
    const parent = spawn('sh', ['-c', 'sleep 60 & echo $!; exec sleep 60'], { stdio: ['ignore', 'pipe', 'inherit'] })
    children.push(parent)
    const pid = Number((await once(parent.stdout, 'data'))[0])
    expect(isProcessAlive(pid)).toBe(true)
    // The shell still collects its children; what it turns into does not.
    await vi.waitFor(() => expect(readFileSync(`/proc/${parent.pid}/comm`, 'utf8')).toBe('sleep\n'), 5000)
    process.kill(pid, 'SIGKILL')
    await vi.waitFor(() => expect(isProcessAlive(pid)).toBe(false), 5000)
    // The ended process still has its table entry, so signal 0 succeeds although it counts as not
    // alive.
    expect(process.kill(pid, 0)).toBe(true)
  },
)
