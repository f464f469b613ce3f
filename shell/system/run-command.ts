import { type SpawnOptions, spawn } from 'node:child_process'
import { win32 } from 'node:path'

export type ProgramOptions = Omit<SpawnOptions, 'stdio' | 'shell' | 'windowsHide'>

/** Windows starts no script by its first line, and the stand-ins of outside programs are scripts for Node. */
export function programCommand(
  command: string,
  args: readonly string[],
  platform: NodeJS.Platform = process.platform,
): [command: string, args: readonly string[]] {
  const isScript = platform === 'win32' && win32.isAbsolute(command) && !/\.exe$/i.test(command)
  return isScript ? [process.execPath, [command, ...args]] : [command, args]
}

/** The one way to start a program that the shell listens to: no command shell, no window of its own. */
export function startProgram(command: string, args: readonly string[], options: ProgramOptions = {}) {
  return spawn(...programCommand(command, args), { ...options, stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true })
}

export interface EndedRun {
  /** Null when the program did not start or was ended by a signal. */
  exitCode: number | null
  stdout: string
  stderr: string
  /** Why it did not start, or that nobody wanted its end any more. */
  error?: NodeJS.ErrnoException
}

/** Collects what a program says until it is gone. */
export function runToEnd(command: string, args: readonly string[], options?: ProgramOptions) {
  const child = startProgram(command, args, options)
  const ended = new Promise<EndedRun>((resolve) => {
    const run: EndedRun = { exitCode: null, stdout: '', stderr: '' }
    for (const output of ['stdout', 'stderr'] as const) {
      child[output].setEncoding('utf8').on('data', (text: string) => {
        run[output] += text
      })
    }
    child.on('error', (error) => {
      run.error = error
      if (!child.pid) resolve(run)
    })
    // Its own children may keep the output open, but nobody waits for the last words of what was cancelled.
    child.on('exit', () => run.error && resolve(run))
    child.on('close', (exitCode) => resolve({ ...run, exitCode: run.error ? null : exitCode }))
  })
  return { process: child, ended }
}

/** Runs a program to its end and tells how it ended, whatever happened. A program ended by a signal counts as 1. */
export async function runCommandCapture(
  command: string,
  args: readonly string[],
  options?: ProgramOptions,
): Promise<{ code: number; stdout: string; stderr: string }> {
  const { exitCode, stdout, stderr, error } = await runToEnd(command, args, options).ended
  return error
    ? { code: 127, stdout, stderr: `${stderr}\n${error.message}`.trim() }
    : { code: exitCode ?? 1, stdout, stderr }
}

/** Starts a program that outlives this one. Rejects when it cannot be started. */
export function startDetached(
  command: string,
  args: readonly string[],
  options: Pick<SpawnOptions, 'cwd' | 'windowsHide'> = {},
): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { ...options, detached: true, stdio: 'ignore' })
    child.once('error', reject)
    child.once('spawn', () => {
      child.unref()
      resolve()
    })
  })
}
