import { execFileSync } from 'node:child_process'

const powershell = (script) => ['powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', script]]

export function listenerQuery(port, platform = process.platform) {
  return platform === 'win32'
    ? powershell(`(Get-NetTCPConnection -LocalPort ${port} -State Listen | Select-Object -First 1).OwningProcess`)
    : ['lsof', ['-nP', '-a', `-iTCP:${port}`, '-sTCP:LISTEN', '-t']]
}

/** Answers with the process, its parent and its command line. */
export function processQuery(pid, platform = process.platform) {
  return platform === 'win32'
    ? powershell(
        `$p = Get-CimInstance Win32_Process -Filter "ProcessId = ${pid}"; "$($p.ProcessId) $($p.ParentProcessId) $($p.CommandLine)"`,
      )
    : // Else it may cut the line at the width of a terminal.
      ['ps', ['-ww', '-o', 'pid=,ppid=,args=', '-p', String(pid)]]
}

function ask([command, args]) {
  try {
    return execFileSync(command, args, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim()
  } catch {
    return '' // There is none, or the tool is missing.
  }
}

function describe(pid) {
  const [, ...facts] = /^(\d+)\s+(\d+)\s+(.+)$/s.exec(ask(processQuery(pid))) ?? []
  return facts.length > 0 ? { pid: Number(facts[0]), parent: Number(facts[1]), command: facts[2] } : null
}

/** The program that listens on a TCP port of this machine, if that can be told. */
export function portOwner(port) {
  const [pid] = ask(listenerQuery(port)).split('\n')
  return pid ? describe(pid) : null
}

/** Tells an open workbench, or one that is starting, from all else, whose backend a new one may end. */
export const isWorkbenchCommand = (command) => /\b(?:start|dev)\.mjs|shell[\\/]main\.js/.test(command)

export const isWorkbench = (pid) => isWorkbenchCommand(describe(pid)?.command ?? '')

/** Also under a server of its own, as its developers start it. */
export const looksLikeManagedBackend = (command) => /backend\.(?:desktop_entry|app:create_app)/.test(command)
