import { spawnSync } from 'node:child_process'
import type { Outcome } from '../../contract/webui'

const KEY_MAP: Readonly<Record<string, { windows: number; mac: number }>> = {
  ArrowRight: { windows: 0x27, mac: 124 },
  ArrowLeft: { windows: 0x25, mac: 123 },
  Escape: { windows: 0x1b, mac: 53 },
}

interface KeyPress {
  tool: 'powershell' | 'osascript'
  args: string[]
}

/** The tool that presses a key, or why there is none. */
export function nativeKeyPress(keyName: string, platform: NodeJS.Platform, keyScript: string): KeyPress | string {
  const name = keyName.trim()
  const key = Object.hasOwn(KEY_MAP, name) && KEY_MAP[name]
  if (!key) return `unsupported_key:${name || '<empty>'}`
  if (platform === 'win32') {
    const options = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-WindowStyle', 'Hidden']
    return { tool: 'powershell', args: [...options, '-File', keyScript, String(key.windows)] }
  }
  if (platform === 'darwin') {
    return { tool: 'osascript', args: ['-e', `tell application "System Events" to key code ${key.mac}`] }
  }
  return 'unsupported_platform'
}

interface Dependencies {
  /** Path of send-virtual-key.ps1. */
  keyScript: string
  log: (message: string) => void
  platform?: NodeJS.Platform
  run?: (tool: string, args: string[]) => { error?: Error; status: number | null; stdout: string; stderr: string }
}

/** Presses the keys that the collection screen reacts to, as if the operator had pressed them. */
export function createRecordingNativeControl({
  keyScript,
  log,
  platform = process.platform,
  run = (tool, args) => spawnSync(tool, args, { encoding: 'utf8', windowsHide: true }),
}: Dependencies) {
  function press(keyName: string): Outcome {
    const keyPress = nativeKeyPress(keyName, platform, keyScript)
    if (typeof keyPress === 'string') return { ok: false, error: keyPress }
    const { error, status, stdout, stderr } = run(keyPress.tool, keyPress.args)
    if (error) return { ok: false, error: error.message }
    if (status === 0) return { ok: true }
    return { ok: false, error: stderr.trim() || stdout.trim() || `${keyPress.tool} exited ${status}` }
  }

  return {
    sendNativeRecordingKey(keyName: string): Outcome {
      const outcome = press(keyName)
      log(`recording native key key=${keyName} ok=${outcome.ok} error=${outcome.ok ? '-' : outcome.error}`)
      return outcome
    },
  }
}
