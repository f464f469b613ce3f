import { type SpawnOptions, spawn } from 'node:child_process'
import { tryAppendLog } from './log-retention'

/** A command line as logs and error messages show it; never something to run. */
export function formatCommand(command: string, args: readonly string[]): string {
  return [command, ...args].map((part) => (/[\s"]/.test(part) ? `"${part.replaceAll('"', '\\"')}"` : part)).join(' ')
}

export type RunOptions = Omit<SpawnOptions, 'stdio' | 'shell'> & { logPath?: string }

/** Runs a program to its end, without a command shell. Rejects unless it exits with 0. A signal ends it at once. */
export function spawnForOutput(
  command: string,
  args: string[],
  { logPath, ...options }: RunOptions = {},
): Promise<{ stdout: string; stderr: string }> {
  const commandLine = formatCommand(command, args)
  if (logPath) tryAppendLog(logPath, `spawn: ${commandLine}`)
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, {
      killSignal: 'SIGKILL',
      ...options,
      stdio: ['ignore', 'pipe', 'pipe'],
      windowsHide: true,
    })
    let stdout = ''
    let stderr = ''
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      stdout += text
    })
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      stderr += text
    })
    child.on('error', reject)
    child.on('close', (code) => {
      if (code === 0) resolve({ stdout, stderr })
      else reject(new Error(`${commandLine} exited with code ${code}: ${stderr || stdout}`))
    })
  })
}
