import { lstatSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isWorkbench, portOwner } from './processes.mjs'
import { giveUp, root } from './setup.mjs'

const DEFAULT_PORT = 18100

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

const portOf = (environment) => Number(environment.WEBUI_DESKTOP_BACKEND_PORT) || DEFAULT_PORT
const ANOTHER_PORT = 'choose another port with WEBUI_DESKTOP_BACKEND_PORT.'

function refuseBeside(pid) {
  giveUp(
    `The workbench is already running (process ${pid}). Close it first, or give this one its own port and folders ` +
      'with WEBUI_DESKTOP_BACKEND_PORT, XDG_CONFIG_HOME and XDG_DATA_HOME.',
  )
}

/**
 * Stops here when another start on this port is under way: until its backend listens, the port does not tell.
 * Each start leaves a file with its process in its name, and the oldest one goes on.
 */
export function refuseSecondStart(environment = process.env) {
  try {
    const older = olderStart(portOf(environment))
    if (older) refuseBeside(older)
  } catch (error) {
    // Without a folder for temporary files the start goes on all the same.
    console.warn(`Whether another start is under way cannot be seen: ${error.message}`)
  }
}

function olderStart(port) {
  const folder = tmpdir()
  const prefix = `vantorel-start-${process.getuid?.() ?? 'user'}-${port}-`
  const own = join(folder, `${prefix}${process.pid}`)
  rmSync(own, { force: true })
  // Everybody may write in this folder: a link that lies there already is not followed.
  writeFileSync(own, '', { flag: 'wx' })
  process.once('exit', () => rmSync(own, { force: true }))
  const { uid, mtimeMs: since } = lstatSync(own)
  for (const name of readdirSync(folder).filter((file) => file.startsWith(prefix))) {
    const pid = Number(name.slice(prefix.length))
    if (pid === process.pid) continue
    const file = join(folder, name)
    // A stranger's link could lead to a file of this user's.
    const other = lstatSync(file, { throwIfNoEntry: false })
    if (other?.uid !== uid) continue // It has just ended, or is a stranger's.
    const begun = other.mtimeMs
    if (!isWorkbench(pid)) rmSync(file, { force: true })
    else if (begun < since || (begun === since && pid < process.pid)) return pid
  }
  return null
}

/** Stops here when another program, or an open workbench, holds the backend's port. */
export async function refuseBusyPort(environment = process.env) {
  const port = portOf(environment)
  if (port > 65_535) giveUp(`WEBUI_DESKTOP_BACKEND_PORT is ${port}, and a port is 65535 at most.`)
  if (!(await somebodyListens(port))) return
  const owner = portOwner(port)
  // Another user's workbench would let this one in, to its arms and data.
  if (!owner) {
    giveUp(`Port ${port} is used by a program that cannot be seen from here, perhaps another user's: ${ANOTHER_PORT}`)
  }
  if (!owner.command.includes('backend.desktop_entry')) {
    giveUp(
      `Port ${port} is used by another program (process ${owner.pid}: ${owner.command.slice(0, 80)}). End it, or ${ANOTHER_PORT}`,
    )
  }
  // A backend left behind by a shell that is gone is taken over; one whose shell lives belongs to an open window.
  if (isWorkbench(owner.parent)) refuseBeside(owner.parent)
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
  if (!env.WEBUI_DESKTOP_SIDECAR_ROOT && !env.WEBUI_DESKTOP_RUNTIME_PYTHON) {
    env.WEBUI_DESKTOP_RUNTIME_PYTHON = join(root, 'simulator/runtime/bin/python')
    env.WEBUI_DESKTOP_BACKEND_REPO_ROOT ??= join(root, 'simulator')
    env.WEBUI_EDGE_AGENT_ROOT ??= join(root, 'dist/edge-agent')
    env.WEBUI_ACCOUNT_PORTAL ??= `https://127.0.0.1:${portOf(env)}`
  }
  if (process.platform === 'linux' && !env.DISPLAY && !env.WAYLAND_DISPLAY) {
    console.log('There is no display: the window runs headless. End it with Ctrl+C.')
  }
  await import('../dist/shell/main.js')
}
