import { endWithShell } from './end-with-shell'
import { tryAppendLog } from './log-retention'
import { type ProgramOptions, runToEnd } from './run-command'

/** A command line as logs and error messages show it; never something to run. */
export function formatCommand(command: string, args: readonly string[]): string {
  return [command, ...args].map((part) => (/[\s"]/.test(part) ? `"${part.replaceAll('"', '\\"')}"` : part)).join(' ')
}

export interface RunOptions extends ProgramOptions {
  logPath?: string
  /** For work that must not go on unwatched when the shell is killed. */
  endsWithShell?: boolean
}

/** Runs a program to its end, without a command shell. Rejects unless it exits with 0. A signal ends it at once. */
export async function spawnForOutput(
  command: string,
  args: string[],
  { logPath, endsWithShell = false, ...options }: RunOptions = {},
): Promise<{ stdout: string; stderr: string }> {
  const commandLine = formatCommand(command, args)
  if (logPath) tryAppendLog(logPath, `spawn: ${commandLine}`)
  const { process: program, ended } = runToEnd(command, args, { killSignal: 'SIGKILL', ...options })
  if (endsWithShell) endWithShell(program)
  const { exitCode, stdout, stderr, error } = await ended
  if (error) throw error
  if (exitCode !== 0) throw new Error(`${commandLine} exited with code ${exitCode}: ${stderr || stdout}`)
  return { stdout, stderr }
}
