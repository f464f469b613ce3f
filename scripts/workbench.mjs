import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isWorkbench, looksLikeManagedBackend, portOwner } from './processes.mjs'
import { giveUp, root } from './setup.mjs'

const DEFAULT_PORT = 18100
const ANSWER_WAIT_MS = 2000

function somebodyListens(port) {
  return new Promise((resolve) => {
    const socket = connect(port, '127.0.0.1')
    const settle = (listens) => {
      socket.destroy()
      resolve(listens)
    }
    socket.once('connect', () => settle(true)).once('error', () => settle(false))
  })
}

const portOf = ({ WEBUI_DESKTOP_BACKEND_PORT, WEBUI_BACKEND_PORT }) =>
  Number(WEBUI_DESKTOP_BACKEND_PORT || WEBUI_BACKEND_PORT) || DEFAULT_PORT
const ANOTHER_PORT = 'choose another port with WEBUI_DESKTOP_BACKEND_PORT.'

function refuseBeside(pid) {
  giveUp(
    `The workbench is already running${pid && ` (process ${pid})`}. Close it first, or give this one its own port and folders ` +
      'with WEBUI_DESKTOP_BACKEND_PORT, XDG_CONFIG_HOME and XDG_DATA_HOME.',
  )
}

/** An address that one process can listen at, and that the system frees however that process ends. */
function startLock(port) {
  const name = `vantorel-start-${process.getuid?.() ?? 'user'}-${port}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  // Linux keeps such a name in no folder. A Mac has only files, which a killed process leaves behind.
  return process.platform === 'linux' ? `\0${name}` : join(tmpdir(), name)
}

/** The process that holds the lock, as it says itself; empty when it is too busy to say, null when there is none. */
function holderOf(lock) {
  return new Promise((resolve) => {
    const socket = connect(lock)
    socket.once('data', (pid) => resolve(String(pid)))
    socket.once('error', ({ code }) => resolve(['ECONNREFUSED', 'ENOENT'].includes(code) ? null : ''))
    socket.once('close', () => resolve(''))
    socket.setTimeout(ANSWER_WAIT_MS, () => socket.destroy())
  })
}

/** The workbench whose backend holds a port; empty when there is none, or when it cannot be seen. */
function workbenchAt(port) {
  const parent = portOwner(port)?.parent
  return parent && isWorkbench(parent) ? parent : ''
}

/** Stops here when another start on this port is under way: until its backend listens, the port does not tell. */
export async function refuseSecondStart(environment = process.env) {
  const lock = startLock(portOf(environment))
  for (;;) {
    const server = createServer((socket) => {
      socket.on('error', () => {})
      socket.end(String(process.pid))
    })
    try {
      await once(server.listen(lock), 'listening')
      // Nobody's question may end an open workbench, whatever becomes of it.
      server.on('error', () => {}).unref()
      // A workbench that starts itself anew does so as its last deed.
      process.once('exit', () => server.close())
      return
    } catch (error) {
      if (error.code !== 'EADDRINUSE') {
        console.warn(`Whether another start is under way cannot be seen: ${error.message}`)
        return
      }
    }
    const holder = await holderOf(lock)
    // One that was stopped in its terminal does not answer, and can only be ended by its number.
    if (holder !== null) refuseBeside(holder || workbenchAt(portOf(environment)))
    if (process.platform === 'darwin') rmSync(lock, { force: true })
  }
}

/** Whoever sets one of these has a backend of his own, and perhaps real arms. */
const ROBOT_BACKEND = [
  'WEBUI_DESKTOP_BACKEND_REPO_ROOT',
  'WEBUI_DESKTOP_RUNTIME_PYTHON',
  'WEBUI_DESKTOP_SIDECAR_ROOT',
  'WEBUI_BACKEND_BASE_URL',
]

/** In the path of the Python that plays the robot backend. A workbench that starts itself anew names it. */
const SIMULATED = /simulator[\\/]runtime/

const namesRobotBackend = (environment) => ROBOT_BACKEND.some((name) => environment[name]?.trim())

/** Stops here when another program, or an open workbench, holds the backend's port. */
export async function refuseBusyPort(environment = process.env) {
  const { WEBUI_BACKEND_BASE_URL, WEBUI_DESKTOP_BACKEND_REPO_ROOT, WEBUI_DESKTOP_SIDECAR_ROOT } = environment
  // Then none is started, and the one that runs may be at this very port.
  if (WEBUI_BACKEND_BASE_URL && !WEBUI_DESKTOP_BACKEND_REPO_ROOT && !WEBUI_DESKTOP_SIDECAR_ROOT) return
  const port = portOf(environment)
  if (port > 65_535) giveUp(`WEBUI_DESKTOP_BACKEND_PORT is ${port}, and a port is 65535 at most.`)
  if (!(await somebodyListens(port))) return
  const owner = portOwner(port)
  // Another user's workbench would let this one in, to its arms and data.
  if (!owner) {
    giveUp(`Port ${port} is used by a program that cannot be seen from here, perhaps another user's: ${ANOTHER_PORT}`)
  }
  const isBackend = looksLikeManagedBackend(owner.command)
  // A backend left behind by a shell that is gone is taken over; one whose shell lives belongs to an open window.
  if (isBackend && isWorkbench(owner.parent)) refuseBeside(owner.parent)
  // Real arms never pass for simulated ones, nor these for real ones.
  const wantsSimulated = !namesRobotBackend(environment) || SIMULATED.test(environment.WEBUI_DESKTOP_RUNTIME_PYTHON)
  if (!isBackend || SIMULATED.test(owner.command) !== wantsSimulated) {
    giveUp(
      `Port ${port} is used by another program (process ${owner.pid}: ${owner.command.slice(0, 80)}). End it, or ${ANOTHER_PORT}`,
    )
  }
}

/** Lets the browser start while the rest is looked at and loaded. It ends with this process, should that give up. */
export async function openWindowEarly() {
  const { openFirstWindow } = await import('../dist/shell/first-window.js')
  await openFirstWindow()
}

/** Runs the built shell in this process, on the simulated backend unless the environment names another. */
export async function runWorkbench(settings = {}) {
  const { env } = process
  Object.assign(env, settings)
  if (!namesRobotBackend(env)) {
    env.WEBUI_DESKTOP_RUNTIME_PYTHON = join(root, 'simulator/runtime/bin/python')
    env.WEBUI_DESKTOP_BACKEND_REPO_ROOT = join(root, 'simulator')
    env.WEBUI_EDGE_AGENT_ROOT ??= join(root, 'dist/edge-agent')
    env.WEBUI_ACCOUNT_PORTAL ??= `https://127.0.0.1:${portOf(env)}`
  }
  if (process.platform === 'linux' && !env.DISPLAY && !env.WAYLAND_DISPLAY) {
    console.log('There is no display: the window runs headless. End it with Ctrl+C.')
  }
  await import('../dist/shell/main.js')
}
