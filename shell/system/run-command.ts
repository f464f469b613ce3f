import { type SpawnOptions, spawn } from 'node:child_process'

/** Runs a program to its end and tells how it ended, whatever happened. A program ended by a signal counts as 1. */
export function runCommandCapture(
  command: string,
  args: readonly string[],
  options: Pick<SpawnOptions, 'env' | 'cwd' | 'timeout' | 'windowsVerbatimArguments'> = {},
): Promise<{ code: number; stdout: string; stderr: string }> {
  return new Promise((resolve) => {
    const child = spawn(command, args, { ...options, stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true })
    let stdout = ''
    let stderr = ''
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      stdout += text
    })
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      stderr += text
    })
    child.on('error', (error) => resolve({ code: 127, stdout, stderr: `${stderr}\n${error.message}`.trim() }))
    child.on('close', (code) => resolve({ code: code ?? 1, stdout, stderr }))
  })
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
