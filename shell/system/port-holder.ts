import { readdirSync, readFileSync, readlinkSync, statSync } from 'node:fs'
import { connect } from 'node:net'
import { isWorkbenchCommand } from '../../scripts/processes.mjs'
import { runCommandCapture } from './run-command'

/**
 * Whose program answers on a port of this computer. Only `own`, which this shell has started, and a `left-over` of this
 * user's, which no workbench watches any more, may be handed anything.
 */
export interface PortHolder {
  whose: 'nobody' | 'own' | 'left-over' | 'another-workbench' | 'another-program'
  /** Null when there is none, or when this user cannot see it. */
  pid: number | null
}

interface ProcessFacts {
  parent: number
  isThisUsers: boolean
  command: string
}

/** What the system tells about ports and processes. */
export interface SystemView {
  /** As far as this user can see them; null stands for one that he cannot. */
  listeners(port: number): Promise<(number | null)[]>
  /** Null for a process that is gone. */
  describe(pid: number): Promise<ProcessFacts | null>
}

/** Windows names a parent that is long gone, whose number a descendant may have by now. */
const MAX_GENERATIONS = 20
/** 127.0.0.1 and "every address", as the kernel writes them for both versions of the protocol. */
const ANSWERS_AT_LOOPBACK = /^(?:0{8}|0100007F|0{32}|0{16}FFFF0000(?:0{8}|0100007F))$/

function orEmpty(read: () => string) {
  try {
    return read()
  } catch {
    return '' // It has just ended, or is another user's.
  }
}

function processWithFile(file: string): number | null {
  for (const pid of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    const folder = `/proc/${pid}/fd`
    const numbers = orEmpty(() => readdirSync(folder).join()).split(',')
    if (numbers.some((number) => orEmpty(() => readlinkSync(`${folder}/${number}`)) === file)) return Number(pid)
  }
  return null
}

/** From the kernel's own files: the start of the backend must not depend on a tool that a machine may lack. */
export const linuxView: SystemView = {
  async listeners(port) {
    const found: (number | null)[] = []
    for (const table of ['tcp', 'tcp6']) {
      const lines = orEmpty(() => readFileSync(`/proc/net/${table}`, 'utf8')).split('\n')
      for (const line of lines.slice(1)) {
        const [, local = '', , state, , , , uid, , inode] = line.trim().split(/\s+/)
        const [address = '', localPort = ''] = local.split(':')
        if (state !== '0A' || Number.parseInt(localPort, 16) !== port || !ANSWERS_AT_LOOPBACK.test(address)) continue
        found.push(Number(uid) === process.getuid?.() ? processWithFile(`socket:[${inode}]`) : null)
      }
    }
    return found
  },
  async describe(pid) {
    const [, parent] = /^.*\) \S (\d+) /s.exec(orEmpty(() => readFileSync(`/proc/${pid}/stat`, 'utf8'))) ?? []
    const owner = statSync(`/proc/${pid}`, { throwIfNoEntry: false })?.uid
    if (!parent || owner === undefined) return null
    const command = orEmpty(() => readFileSync(`/proc/${pid}/cmdline`, 'utf8')).replaceAll('\0', ' ')
    return { parent: Number(parent), isThisUsers: owner === process.getuid?.(), command: command.trim() }
  },
}

export const macView: SystemView = {
  async listeners(port) {
    const { stdout } = await runCommandCapture('lsof', ['-nP', '-a', `-iTCP:${port}`, '-sTCP:LISTEN', '-t'])
    return stdout.split('\n').filter(Boolean).map(Number)
  },
  async describe(pid) {
    // Else it may cut the line at the width of a terminal, and with it the word that names the program.
    const { stdout } = await runCommandCapture('ps', ['-ww', '-o', 'ppid=,uid=,command=', '-p', String(pid)])
    const [, parent, owner, command = ''] = /^\s*(\d+)\s+(\d+)\s+(.*)/s.exec(stdout) ?? []
    if (!parent) return null
    return { parent: Number(parent), isThisUsers: Number(owner) === process.getuid?.(), command: command.trim() }
  },
}

/** The word for the state is in the system's language, but only a listener has no port on the other side. */
export function readNetstat(table: string, port: number): number[] {
  const rows = [...table.matchAll(/^\s*TCP\s+\S+:(\d+)\s+\S+:0\s.*?(\d+)\s*$/gm)]
  return rows.filter(([, localPort]) => Number(localPort) === port).map(([, , pid]) => Number(pid))
}

const windowsView: SystemView = {
  listeners: async (port) => readNetstat((await runCommandCapture('netstat.exe', ['-ano'])).stdout, port),
  async describe(pid) {
    const script = `
      $p = Get-CimInstance Win32_Process -Filter "ProcessId = ${pid}"
      if (-not $p) { exit }
      $owner = (Invoke-CimMethod -InputObject $p -MethodName GetOwnerSid).Sid
      $user = [Security.Principal.WindowsIdentity]::GetCurrent().User.Value
      "$($p.ParentProcessId) $($owner -eq $user) $($p.CommandLine)"`
    const { stdout } = await runCommandCapture('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', script])
    const [, parent, isThisUsers, command = ''] = /^(\d+) (\w+) (.*)/s.exec(stdout.trim()) ?? []
    return parent ? { parent: Number(parent), isThisUsers: isThisUsers === 'True', command } : null
  },
}

const VIEWS: Partial<Record<NodeJS.Platform, SystemView>> = { linux: linuxView, win32: windowsView }

/** Longer than Windows takes to refuse. A program that hangs may not even take the connection. */
const CONNECT_WAIT_MS = 3000

function somebodyAnswers(port: number) {
  return new Promise<boolean>((resolve) => {
    const socket = connect({ port, host: '127.0.0.1', timeout: CONNECT_WAIT_MS })
    const settle = (answers: boolean) => {
      socket.destroy()
      resolve(answers)
    }
    for (const event of ['connect', 'timeout']) socket.once(event, () => settle(true))
    socket.once('error', () => settle(false))
  })
}

const ownView = VIEWS[process.platform] ?? macView

/** Null for a process that is gone. */
export const describeProcess = (pid: number) => ownView.describe(pid)

interface Question {
  /** The process that this shell has started. */
  own?: number | null | undefined
  /** Whether a command line is that of the program which is looked for. */
  isOurProgram: (command: string) => boolean
  view?: SystemView
}

/** The one place that decides whose program a process is. */
export async function ownerOf(
  pid: number,
  { own, isOurProgram, view = ownView }: Question,
): Promise<Exclude<PortHolder['whose'], 'nobody'>> {
  const program = await view.describe(pid)
  if (!program?.isThisUsers) return 'another-program'
  // What was started for it may have handed its work to a program of its own.
  let watched = false
  let ancestor = program.parent
  for (let generation = 0; ancestor > 1 && ancestor !== process.pid && generation < MAX_GENERATIONS; generation += 1) {
    if (ancestor === own) return 'own'
    const facts = await view.describe(ancestor)
    if (!facts) break
    watched ||= isWorkbenchCommand(facts.command)
    ancestor = facts.parent
  }
  if (!isOurProgram(program.command)) return 'another-program'
  return watched ? 'another-workbench' : 'left-over'
}

export async function findPortHolder(port: number, question: Question): Promise<PortHolder> {
  // Tells also a listener that does not serve this address. Nothing is sent.
  if (!(await somebodyAnswers(port))) return { whose: 'nobody', pid: null }
  const { own, view = ownView } = question
  const listeners = await view.listeners(port)
  if (own && listeners.includes(own)) return { whose: 'own', pid: own }
  const [pid = null] = listeners
  return { whose: pid === null ? 'another-program' : await ownerOf(pid, question), pid }
}
