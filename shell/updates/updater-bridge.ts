/*
 * Hands a downloaded archive to a separate updater program and turns its exit code and output into
 * an outcome that the page can show. A caller has to find the program and validate the pending
 * record before the run, because the run repeats neither check. Refusals and failures both carry
 * an UpdateError built by applyFailed. The functions share no state beyond the environment and
 * platform they read by default.
 */
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import type { JsonRecord } from '../../contract/webui'
import { isRecord, parseJson } from '../system/json-record'
import { runCommandCapture } from '../system/run-command'
import { applyFailed, type UpdateError } from './update-error'

/**
 * Passed in each context here, because applyFailed would otherwise report the installer mode; its
 * spread lets this value win.
 */
const UPDATER_MODE = 'updater'
/** There is no backend meanwhile, and nobody but this ends an updater that hangs. */
const APPLY_LIMIT_MS = 10 * 60_000

/**
 * A failure has no payload when stdout did not hold a JSON object, so readers must rely on the
 * detail instead.
 */
export type ApplyOutcome =
  { ok: true; payload: JsonRecord } | { ok: false; payload?: JsonRecord | undefined; detail: UpdateError }

/**
 * Case and surrounding spaces do not matter: " Shell-Archive " is accepted, "installer" is not.
 */
export function isUpdaterArchiveKind(kind: string): boolean {
  return ['shell-archive', 'app-archive'].includes(kind.trim().toLowerCase())
}

/**
 * Null on platforms other than linux, where only the override can name an updater. An empty HOME
 * falls back to the home folder of the system user.
 */
function defaultInstallRoot(env: NodeJS.ProcessEnv, platform: string): string | null {
  const home = env.HOME || homedir()
  return platform === 'linux' && home ? join(home, '.local/share/vantorel-robotics') : null
}

/** What the new version must contain. */
export const defaultExpectFiles = (platform: string) => (platform === 'linux' ? ['vantorel-robotics'] : [])

/** The program that installs archives of the desktop application; null when there is none or it is switched off. */
export function resolveUpdaterBinary(
  env: NodeJS.ProcessEnv = process.env,
  platform: string = process.platform,
): string | null {
  // Only 0 switches the updater off; an unset or empty variable, or a word such as false, leaves
  // it on.
  if (env.WEBUI_SHELL_UPDATE_VIA_UPDATER?.trim() === '0') return null
  const override = env.WEBUI_UPDATER_BIN?.trim()
  const installRoot = defaultInstallRoot(env, platform)
  // An override replaces the default path entirely: when its file does not exist the result is
  // null, not the installed program. A relative override is resolved against the working
  // directory, and a blank one counts as unset.
  const path = override ? resolve(override) : installRoot && join(installRoot, 'bin', 'vantorel-updater')
  return path && existsSync(path) ? path : null
}

/** Only what was verified at download time is applied; nothing is fetched now to make up for a gap. */
export function validatePendingForUpdaterApply(
  pending: { sha256?: unknown; version?: unknown },
  platform: string = process.platform,
): { ok: true; sha256: string; version: string } | { ok: false; detail: UpdateError } {
  // Null and undefined become an empty string here, which then fails the pattern below instead of
  // passing as the word "undefined".
  const sha256 = String(pending.sha256 ?? '')
    .trim()
    .toLowerCase()
  const version = String(pending.version ?? '').trim()
  // Both gaps are collected before refusing, so a record with neither value is reported once as
  // sha256/version.
  const missing = [...(/^[0-9a-f]{64}$/.test(sha256) ? [] : ['sha256']), ...(version ? [] : ['version'])]
  if (missing.length === 0) return { ok: true, sha256, version }
  const detail = applyFailed(
    `pending shell update metadata is missing ${missing.join('/')}; refusing updater apply (fail closed)`,
    { applyMode: UPDATER_MODE, reason: 'pending_trust_metadata_missing', missing, platform },
  )
  return { ok: false, detail }
}

/** An update that was taken back is never a success: the operator is still on the version from before. */
export function classifyUpdaterApplyResult(
  exitCode: number,
  stdout: string,
  stderr: string,
  platform: string = process.platform,
): ApplyOutcome {
  const output = parseJson(stdout.trim())
  // Output that is no JSON object leaves this undefined, and exit code 0 alone is then not enough
  // for success.
  const payload = isRecord(output) ? output : undefined
  const rolledBack = Boolean(payload?.rolled_back)
  if (exitCode === 0 && payload?.status === 'ok' && !rolledBack) return { ok: true, payload }
  // An empty code falls back as well, since this tests for truth and not just for null.
  const reason = String(payload?.code || 'updater_failed')
  const debugMessage = payload
    ? `${reason}: ${payload.message ?? ''}`.trim()
    : `updater exited ${exitCode}${stderr.trim() && `: ${stderr.trim()}`}`
  const context = { applyMode: UPDATER_MODE, reason, platform, exit_code: exitCode, rolled_back: rolledBack }
  const failure = applyFailed(debugMessage, context)
  if (!rolledBack) return { ok: false, payload, detail: failure }
  // The debug message and context of the plain failure are kept, so the updater's own reason stays
  // visible under code 1048; only what the operator reads and the code and name change.
  const detail = {
    ...failure,
    code: 1048,
    name: 'system.update.apply_rolled_back',
    user_message:
      'The update failed its health check and the previous version was restored. You are still on the previous version; download the update again or export logs for support.',
  }
  return { ok: false, payload, detail }
}

export async function runUpdaterApply({
  updaterPath,
  artifactPath,
  version,
  offlineSha256,
  expectFiles,
  log,
  limitMs = APPLY_LIMIT_MS,
}: {
  updaterPath: string
  artifactPath: string
  version?: string
  offlineSha256?: string
  expectFiles: string[]
  log: (message: string) => void
  limitMs?: number
}): Promise<ApplyOutcome> {
  const args = ['apply', '--artifact', artifactPath]
  if (version) args.push('--version', version)
  if (offlineSha256) args.push('--offline-sha256', offlineSha256.trim().toLowerCase())
  for (const file of expectFiles) args.push('--expect-file', file)
  // Logged before the start, so that an updater that hangs or cannot be started still leaves its
  // full command line behind.
  log(`updater-bridge: ${[updaterPath, ...args].join(' ')}`)
  // SIGKILL cannot be caught or ignored by the updater, so the limit holds even for one that no
  // longer reacts.
  const { code, stdout, stderr } = await runCommandCapture(updaterPath, args, {
    signal: AbortSignal.timeout(limitMs),
    killSignal: 'SIGKILL',
  })
  return classifyUpdaterApplyResult(code, stdout, stderr)
}
