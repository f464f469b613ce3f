import { runCommandCapture } from './run-command'

export type EndSignal = 'SIGTERM' | 'SIGKILL'

export const windowsKillTreeArgs = (pid: number) => ['/PID', String(pid), '/T', '/F']

/**
 * Windows knows no request to end. The nearest thing is the Ctrl+C of a console: the program was started with a hidden
 * one, which also reaches the programs that it has started itself. After a relaunch of the shell they ignore it, since
 * they inherit that from a process in a group of its own: the second signal ends them.
 */
export function windowsInterruptArgs(pid: number): string[] {
  const script = `
    $ErrorActionPreference = 'Stop'
    Add-Type -Namespace VantorelRobotics -Name Console -MemberDefinition '
      [DllImport("kernel32.dll")] public static extern bool FreeConsole();
      [DllImport("kernel32.dll")] public static extern bool AttachConsole(uint process);
      [DllImport("kernel32.dll")] public static extern bool SetConsoleCtrlHandler(IntPtr handler, bool ignore);
      [DllImport("kernel32.dll")] public static extern bool GenerateConsoleCtrlEvent(uint signal, uint group);'
    [void][VantorelRobotics.Console]::FreeConsole()
    if (-not [VantorelRobotics.Console]::AttachConsole(${pid})) { exit 1 }
    [void][VantorelRobotics.Console]::SetConsoleCtrlHandler([IntPtr]::Zero, $true)
    if (-not [VantorelRobotics.Console]::GenerateConsoleCtrlEvent(0, 0)) { exit 1 }
    Start-Sleep -Milliseconds 200`
  return ['-NoProfile', '-NonInteractive', '-Command', script]
}

/**
 * Asks a process to end, or ends it. Throws when that is impossible. On Windows it takes a moment to ask, and a process
 * that cannot be asked is ended at once, with all that it has started.
 */
export async function signalProcess(
  pid: number,
  signal: EndSignal,
  { platform = process.platform, run = runCommandCapture }: { platform?: string; run?: typeof runCommandCapture } = {},
): Promise<void> {
  if (platform !== 'win32') {
    process.kill(pid, signal)
    return
  }
  const timeout = 15_000
  if (signal === 'SIGTERM') {
    if ((await run('powershell.exe', windowsInterruptArgs(pid), { timeout })).code === 0) return
  }
  const { code, stderr } = await run('taskkill.exe', windowsKillTreeArgs(pid), { timeout })
  if (code !== 0) throw new Error(stderr.trim() || `taskkill exited with code ${code}`)
}
