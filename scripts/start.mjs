import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { giveUp, portOwner, root, setUp } from './setup.mjs'

const DEFAULT_PORT = 18100

/** What points the shell at the simulated backend, unless the operator's environment names another. */
export function workbenchEnvironment(environment = process.env) {
  const simulated = !environment.WEBUI_DESKTOP_SIDECAR_ROOT && !environment.WEBUI_DESKTOP_RUNTIME_PYTHON
  return {
    ...(simulated && {
      WEBUI_DESKTOP_RUNTIME_PYTHON: join(root, 'simulator/runtime/bin/python'),
      WEBUI_DESKTOP_BACKEND_REPO_ROOT: join(root, 'simulator'),
    }),
    ...environment,
  }
}

export function refuseBusyPort(environment = process.env) {
  const port = Number(environment.WEBUI_DESKTOP_BACKEND_PORT) || DEFAULT_PORT
  const owner = portOwner(port)
  if (!owner) return
  const another = `choose another port with WEBUI_DESKTOP_BACKEND_PORT.`
  if (!owner.command.includes('backend.desktop_entry')) {
    giveUp(
      `Port ${port} is used by another program (process ${owner.pid}: ${owner.command.slice(0, 80)}). End it, or ${another}`,
    )
  }
  // A backend whose shell is gone is taken over by the new one; one with a living shell belongs to an open window.
  if (owner.parent > 1 && existsSync(`/proc/${owner.parent}/cmdline`)) {
    giveUp(`The workbench is already running (process ${owner.parent}). Close it first, or ${another}`)
  }
}

/** Runs the built shell and ends as it ends. */
export function runShell(environment) {
  const shell = spawn(process.execPath, [join(root, 'dist/shell/main.js')], { stdio: 'inherit', env: environment })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => shell.kill(signal))
  return new Promise((resolve) => {
    shell.on('exit', (code, signal) => resolve(code ?? (signal ? 1 : 0)))
  })
}

if (process.argv[1]?.endsWith('start.mjs')) {
  setUp()
  refuseBusyPort()
  const { build } = await import('./build.mjs')
  await build()
  if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
    console.log('There is no display: the window runs headless. End it with Ctrl+C.')
  }
  process.exit(await runShell(workbenchEnvironment()))
}
