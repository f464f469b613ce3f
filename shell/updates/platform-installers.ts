import { existsSync, statSync } from 'node:fs'
import { dirname, join, resolve, win32 } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { tryAppendLog } from '../system/log-retention'
import { replaceFile } from '../system/replace-file'
import { runCommandCapture, startDetached } from '../system/run-command'
import { applyFailed, UpdateApplyFailure, type UpdateError } from './update-error'

type Log = (message: string) => void

const RELAUNCH_FLAG = '--post-inno-relaunch'
const PKEXEC = '/usr/bin/pkexec'

export function buildWindowsInnoInstallArgs(): string[] {
  return [
    '/CLOSEAPPLICATIONS',
    '/LOG=VantorelRobotics-upgrade.log',
    '/FORCECLOSEAPPLICATIONS',
    '/SP',
    '/NOCANCEL',
    '/SILENT',
    '/VERYSILENT',
    '/SUPPRESSMSGBOXES',
    '/RESTARTAFTERUPDATE',
  ]
}

/** The installer closes this application, replaces it and starts the new one. */
export async function runWindowsInnoUpgrade(installerPath: string, log: Log): Promise<void> {
  const args = buildWindowsInnoInstallArgs()
  log(`starting Inno upgrade installer=${installerPath} args=${args.join(' ')}`)
  await startDetached(installerPath, args, { cwd: dirname(installerPath), windowsHide: true })
}

/**
 * Explorer starts a program as the operator would, without the rights and the environment of an installer.
 * With the first installer: name its launcher here and for the Mac's bundle below, since `process.execPath` is a bare Node.
 */
export async function launchWindowsAppThroughExplorer(
  executablePath = process.execPath,
  windowsFolder = process.env.WINDIR || 'C:\\Windows',
  start = startDetached,
): Promise<{ explorerPath: string; executablePath: string }> {
  const explorerPath = win32.join(windowsFolder, 'explorer.exe')
  await start(explorerPath, [executablePath])
  return { explorerPath, executablePath }
}

/** An installer with higher rights than ours cannot be signalled, but is there. */
function isProcessRunning(pid: number): boolean {
  if (!Number.isInteger(pid) || pid <= 0) return false
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

/**
 * The Windows installer starts the new version as its own child. True when this start has waited for the installer's
 * end and handed over to a fresh one.
 */
export async function bridgeWindowsInstallerRelaunch({
  platform = process.platform,
  argv = process.argv,
  parentPid = process.ppid,
  isRunning = isProcessRunning,
  wait = pause as (ms: number) => Promise<unknown>,
  launchThroughExplorer = launchWindowsAppThroughExplorer as () => Promise<{ executablePath?: string }>,
  relaunch,
  quit,
  log,
  attempts = 100,
  delayMs = 100,
}: {
  platform?: string
  argv?: readonly string[]
  parentPid?: number
  isRunning?: (pid: number) => boolean
  wait?: (ms: number) => Promise<unknown>
  launchThroughExplorer?: () => Promise<{ executablePath?: string }>
  relaunch: (args: readonly string[]) => void
  quit: () => void
  log: Log
  attempts?: number
  delayMs?: number
}): Promise<boolean> {
  if (platform !== 'win32' || !argv.includes(RELAUNCH_FLAG)) return false
  log(`post-Inno relaunch bridge waiting for installer parent pid=${parentPid}`)
  for (let attempt = 1; attempt <= attempts && isRunning(parentPid); attempt += 1) {
    if (attempt < attempts) await wait(delayMs)
  }
  log(
    isRunning(parentPid)
      ? `installer parent pid=${parentPid} still present after bounded wait; continuing with Explorer broker launch`
      : `installer parent pid=${parentPid} exited; handing relaunch to Windows Explorer broker`,
  )
  try {
    const { executablePath } = await launchThroughExplorer()
    log(`Explorer broker launch requested${executablePath ? ` executable=${executablePath}` : ''}`)
  } catch (error) {
    log(`Explorer broker launch failed; relaunching app directly: ${(error as Error).message}`)
    relaunch(argv.slice(2).filter((argument) => argument !== RELAUNCH_FLAG))
  }
  quit()
  return true
}

/** One word for the shell, whatever the path holds. */
const quoted = (path: string) => `'${path.replaceAll("'", `'\\''`)}'`

export function buildMacDmgUpgradeScript(dmgPath: string, bundlePath: string, logPath: string): string {
  return `#!/bin/bash
set -euo pipefail
dmg=${quoted(dmgPath)}
target=${quoted(bundlePath)}
exec >>${quoted(logPath)} 2>&1
echo "[mac-upgrade] starting"
xattr -dr com.apple.quarantine "$dmg" 2>/dev/null || true
mount_point=""
detach() {
  if [ -n "$mount_point" ] && [ -d "$mount_point" ]; then
    hdiutil detach "$mount_point" -quiet 2>/dev/null || true
  fi
}
trap detach EXIT
attached="$(hdiutil attach "$dmg" -nobrowse 2>&1)" || true
while IFS= read -r line; do
  case "$line" in
    */Volumes/*) mount_point="/Volumes/\${line##*/Volumes/}" ;;
  esac
done <<<"$attached"
if [ -z "$mount_point" ] || [ ! -d "$mount_point" ]; then
  echo "[mac-upgrade] failed to mount dmg: $attached" >&2
  exit 1
fi
bundle="$(find "$mount_point" -maxdepth 2 -name '*.app' | head -n 1)" || true
if [ -z "$bundle" ]; then
  echo "[mac-upgrade] .app not found in dmg mount" >&2
  exit 1
fi
ditto "$bundle" "$target"
xattr -dr com.apple.quarantine "$target" 2>/dev/null || true
open "$target"
echo "[mac-upgrade] done"`
}

/** The script copies the new application over this one, which quits meanwhile, and opens it. */
export async function runMacDmgUpgrade(
  dmgPath: string,
  updatesRoot: string,
  log: Log,
  executablePath = process.execPath,
): Promise<void> {
  const bundlePath = dirname(dirname(dirname(executablePath)))
  // Copied anywhere else, the new files would land among those of another program.
  if (!bundlePath.endsWith('.app')) throw new Error(`the running application is no bundle: ${bundlePath}`)
  const script = buildMacDmgUpgradeScript(dmgPath, bundlePath, join(updatesRoot, 'mac-upgrade.log'))
  const scriptPath = join(updatesRoot, 'mac-upgrade.sh')
  replaceFile(scriptPath, `${script}\n`)
  log(`starting mac dmg upgrade dmg=${dmgPath} target=${bundlePath}`)
  await startDetached('/bin/bash', [scriptPath])
}

/**
 * Runs as administrator, and is handed over as text: a file of this user could be exchanged while the password is asked
 * for. For the same reason the package is copied first, and only the copy is checked and installed. Takes the package and
 * its SHA-256.
 */
export function buildLinuxDebUpgradeScript(): string {
  return `set -eu
exec 2>&1
echo "[linux-deb-upgrade] starting"
if [ ! -f "$1" ]; then
  echo "[linux-deb-upgrade] deb missing: $1"
  exit 1
fi
if ! command -v dpkg >/dev/null; then
  echo "[linux-deb-upgrade] dpkg not found"
  exit 127
fi
folder="$(mktemp -d /var/tmp/vantorel-update.XXXXXXXX)"
trap 'rm -rf "$folder"' EXIT
cp "$1" "$folder/package.deb"
if [ "$(sha256sum <"$folder/package.deb")" != "$2  -" ]; then
  echo "[linux-deb-upgrade] the package is not the one that was verified"
  exit 1
fi
echo "[linux-deb-upgrade] installing via dpkg"
dpkg -i "$folder/package.deb"
echo "[linux-deb-upgrade] done"`
}

export function classifyLinuxDebApplyExit(exitCode: unknown, output: string): UpdateError | null {
  const code = Number(exitCode)
  if (!Number.isFinite(code) || code === 0) return null
  const text = output.trim()
  const explained = (message: string) => `${message} (exit ${code})${text && `: ${text}`}`
  const context = { platform: 'linux', exit_code: code }
  if (code === 126 || /not authorized|authorization requires|dismissed|cancelled|canceled/i.test(text)) {
    return {
      ...applyFailed(explained('pkexec denied or cancelled'), { ...context, reason: 'pkexec_cancelled' }),
      code: 1008,
      name: 'system.update.apply_permission_denied',
      user_message: 'Administrator permission is required to install this update.',
    }
  }
  return code === 127
    ? applyFailed(explained('pkexec or dpkg is unavailable'), { ...context, reason: 'pkexec_missing' })
    : applyFailed(explained('linux deb apply failed'), { ...context, reason: 'dpkg_failed' })
}

/** Waits until the administrator prompt is answered and the package is installed. */
export async function runLinuxDebUpgrade(
  { installer_path: packagePath, sha256 }: { installer_path: string; sha256: string },
  updatesRoot: string,
  log: Log,
): Promise<true> {
  const debPath = resolve(packagePath)
  if (!statSync(debPath, { throwIfNoEntry: false })?.isFile()) {
    const context = { platform: 'linux', reason: 'installer_missing' }
    throw new UpdateApplyFailure(applyFailed(`staged deb missing: ${debPath}`, context))
  }
  const script = ['/bin/sh', '-c', buildLinuxDebUpgradeScript(), 'linux-deb-upgrade', debPath, sha256]
  log(`starting linux deb upgrade deb=${debPath} via pkexec`)
  const { code, stdout, stderr } = existsSync(PKEXEC)
    ? // With the display's variables, or no agent could ask for the password.
      await runCommandCapture(PKEXEC, script, { env: process.env, cwd: updatesRoot })
    : { code: 127, stdout: '', stderr: `pkexec not found at ${PKEXEC}` }
  tryAppendLog(join(updatesRoot, 'linux-deb-upgrade.log'), stdout.trim())
  // What went wrong inside is in the log: a word of dpkg's must not read as a refusal of the operator's.
  const error = classifyLinuxDebApplyExit(code, stderr)
  if (error) {
    log(String(error.debug_message))
    throw new UpdateApplyFailure(error)
  }
  log('linux deb upgrade completed')
  return true
}
