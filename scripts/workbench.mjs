import { existsSync, readFileSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import { giveUp, portOwner, root } from './setup.mjs'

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

/** Stops here when another program, or an open workbench, holds the backend's port. */
export async function refuseBusyPort(environment = process.env) {
  const port = Number(environment.WEBUI_DESKTOP_BACKEND_PORT) || DEFAULT_PORT
  const owner = (await somebodyListens(port)) && portOwner(port)
  if (!owner) return
  const another = 'choose another port with WEBUI_DESKTOP_BACKEND_PORT.'
  if (!owner.command.includes('backend.desktop_entry')) {
    giveUp(
      `Port ${port} is used by another program (process ${owner.pid}: ${owner.command.slice(0, 80)}). End it, or ${another}`,
    )
  }
  // A backend left behind by a shell that is gone is taken over; one whose shell lives belongs to an open window.
  const parent = `/proc/${owner.parent}/cmdline`
  if (existsSync(parent) && /start\.mjs|dev\.mjs|shell\/main\.js/.test(readFileSync(parent, 'utf8'))) {
    giveUp(`The workbench is already running (process ${owner.parent}). Close it first, or ${another}`)
  }
}

/** Runs the built shell in this process, on the simulated backend unless the environment names another. */
export async function runWorkbench(settings = {}) {
  const { env } = process
  Object.assign(env, settings)
  if (!env.WEBUI_DESKTOP_SIDECAR_ROOT && !env.WEBUI_DESKTOP_RUNTIME_PYTHON) {
    env.WEBUI_DESKTOP_RUNTIME_PYTHON = join(root, 'simulator/runtime/bin/python')
    env.WEBUI_DESKTOP_BACKEND_REPO_ROOT ??= join(root, 'simulator')
    env.WEBUI_EDGE_AGENT_ROOT ??= join(root, 'dist/edge-agent')
    env.WEBUI_ACCOUNT_PORTAL ??= `https://127.0.0.1:${Number(env.WEBUI_DESKTOP_BACKEND_PORT) || DEFAULT_PORT}`
  }
  if (process.platform === 'linux' && !env.DISPLAY && !env.WAYLAND_DISPLAY) {
    console.log('There is no display: the window runs headless. End it with Ctrl+C.')
  }
  await import('../dist/shell/main.js')
}
