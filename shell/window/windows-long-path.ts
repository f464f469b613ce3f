import type { Outcome, WindowsLongPathStatus } from '../../contract/webui'
import { spawnForOutput } from '../system/spawn-for-output'

interface Dependencies {
  platform: NodeJS.Platform
  log: (message: string) => void
  run?: (command: string, args: string[]) => Promise<{ stdout: string }>
}

const KEY = String.raw`HKLM\SYSTEM\CurrentControlSet\Control\FileSystem`
const READ = `(Get-ItemProperty -Path 'Registry::${KEY.replace('HKLM', 'HKEY_LOCAL_MACHINE')}' -Name LongPathsEnabled -ErrorAction SilentlyContinue).LongPathsEnabled`
const WRITE = `$p = Start-Process -FilePath reg.exe -ArgumentList 'add "${KEY}" /v LongPathsEnabled /t REG_DWORD /d 1 /f' -Verb RunAs -Wait -PassThru -WindowStyle Hidden; $p.ExitCode`

/** Datasets nest deeper than the 260 characters that Windows allows until this setting is on. */
export function createWindowsLongPath({ platform, log, run = spawnForOutput }: Dependencies) {
  async function powershell(command: string) {
    const { stdout } = await run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', command])
    return stdout.trim()
  }

  return {
    async getWindowsLongPathStatus(): Promise<WindowsLongPathStatus> {
      if (platform !== 'win32') return { supported: false, enabled: null }
      try {
        return { supported: true, enabled: (await powershell(READ)) === '1' }
      } catch (error) {
        log(`windows long path status probe failed: ${(error as Error).message}`)
        return { supported: true, enabled: null }
      }
    },

    async enableWindowsLongPaths(): Promise<Outcome> {
      if (platform !== 'win32') return { ok: false, error: 'unsupported_platform' }
      try {
        const exitCode = await powershell(WRITE)
        if (exitCode !== '0') {
          log(`windows long path enable elevated reg exit=${exitCode}`)
          return { ok: false, error: 'cancelled' }
        }
        // A policy may undo the write at once.
        const value = await powershell(READ)
        if (value !== '1') {
          log(`windows long path enable verify mismatch: ${value}`)
          return { ok: false, error: 'verify_failed' }
        }
        log('windows long paths enabled via UAC (verified)')
        return { ok: true }
      } catch (error) {
        log(`windows long path enable failed: ${(error as Error).message}`)
        return { ok: false, error: 'spawn_failed' }
      }
    },
  }
}
