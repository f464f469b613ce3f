/*
 * Asks the backend to apply an update, stops the backend and then runs whatever the answer calls
 * for: the updater for an archive, a platform installer, or a plain relaunch. Up to the shutdown a
 * refusal is simply returned, since nothing has been touched; after it, `refuse` brings the
 * backend back before answering. The pending file in the updates folder describes an installer
 * that is still to be run, and the marker file is left for the next start to remove. Callers that
 * overlap share one attempt through `applying`.
 */
import { createHash } from 'node:crypto'
import { createReadStream, existsSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { JsonRecord } from '../../contract/webui'
import { backendFetch } from '../backend/backend-http'
import { messageOf } from '../system/error-text'
import { asRecord, isRecord, parseJson, readJsonObject } from '../system/json-record'
import { atomicWriteJson } from '../system/replace-file'
import { runLinuxDebUpgrade, runMacDmgUpgrade, runWindowsInnoUpgrade } from './platform-installers'
import { applyFailed, INSTALLER_MODE, UpdateApplyFailure, type UpdateError } from './update-error'
import {
  defaultExpectFiles,
  isUpdaterArchiveKind,
  resolveUpdaterBinary,
  runUpdaterApply,
  validatePendingForUpdaterApply,
} from './updater-bridge'

/** How an update takes the application down, and brings it back when nothing came of it. */
export interface UpdateRestart {
  /** Rejects while a restart would cut something short. */
  assertAllowed: () => Promise<void>
  /** Rejects when the operator has quit meanwhile, who gets no update and no new window. */
  shutdownSidecar: () => Promise<void>
  recoverBackend: () => Promise<void>
  /** Quits past the guard. */
  leave: (next: { relaunch: boolean }) => void
}

/**
 * The folder and the base URL are functions, asked again at each use, so a backend that gets its
 * address later is still found. An empty base URL means that there is no backend to ask.
 */
interface Dependencies {
  platform: string
  env: NodeJS.ProcessEnv
  updatesRoot: () => string
  backendBaseUrl: () => string
  restart: UpdateRestart
  log: (message: string) => void
}

/** An update that the backend has downloaded and made ready. */
interface PendingInstall {
  version: string
  /**
   * Trimmed and in lower case, so that ' DEB ' matches 'deb'; empty when the record names none.
   */
  kind: string
  /**
   * Made absolute by `resolve`, so a relative path counts from the working directory of this
   * process.
   */
  installer_path: string
  url: string
  /**
   * In lower case like the digest that `sha256Of` returns, since the two are compared as plain
   * strings. Empty when the record has none, which `findTampering` refuses.
   */
  sha256: string
}

const cleaned = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toLowerCase()

/**
 * A record without an installer path is no pending install and gives null, whatever else it holds.
 * Other missing fields become empty strings.
 */
function readPendingInstall(record: JsonRecord): PendingInstall | null {
  if (!record.installer_path) return null
  return {
    version: String(record.version ?? ''),
    kind: cleaned(record.kind),
    installer_path: resolve(String(record.installer_path)),
    url: String(record.url ?? ''),
    sha256: cleaned(record.sha256),
  }
}

/**
 * Takes a value for an envelope only when all four marks are there, and otherwise returns it
 * untouched. `detail` may be null, as it only has to be present: `{ code: 200, msg: 'success',
 * result: { kind: 'deb' }, detail: null }` gives `{ kind: 'deb' }`.
 */
function unwrapApiEnvelope(value: unknown): unknown {
  const wrapped =
    isRecord(value) &&
    Number.isFinite(value.code) &&
    typeof value.msg === 'string' &&
    'result' in value &&
    'detail' in value
  return wrapped ? value.result : value
}

/** What the backend says about a refused update, in its own words where it has any. */
export function backendApplyError(content: unknown, status: number): UpdateError {
  const body = asRecord(content)
  // The envelope may itself sit inside a `detail` field. A `result` key in there tells such a
  // wrapper from an envelope whose `detail` merely describes the error.
  const envelope = 'result' in asRecord(body.detail) ? asRecord(body.detail) : body
  const detail = asRecord(envelope.detail)
  // The more specific code wins: 1008 in the detail is used before the envelope's own. With
  // neither, or with one that is no number, NaN leads to 1013 below.
  const code = Number(detail.code ?? envelope.code ?? Number.NaN)
  return {
    code: Number.isFinite(code) ? code : 1013,
    name: detail.name ?? 'system.update.apply_failed',
    user_message: detail.user_message ?? envelope.msg ?? 'The downloaded update could not be verified or started.',
    debug_message: detail.debug_message ?? `apply update failed: ${status}`,
    context: isRecord(detail.context) ? detail.context : { stage: 'apply', reason: 'unknown' },
  }
}

/**
 * Streams the file through the hash, so that a large installer is not held in memory whole. A file
 * that cannot be read rejects.
 */
async function sha256Of(path: string): Promise<string> {
  const hash = createHash('sha256')
  await pipeline(createReadStream(path), hash)
  return hash.digest('hex')
}

/** Restarts into a new version of the desktop application that the backend has made ready. */
export function createDesktopUpdate(dependencies: Dependencies) {
  const { platform, env, updatesRoot, backendBaseUrl, restart } = dependencies
  const log = (message: string) => dependencies.log(`desktop-update: ${message}`)
  // The attempt under way, or null. It holds the promise itself, so a second caller waits for the
  // same result.
  let applying: Promise<JsonRecord> | null = null
  const pendingFile = () => join(updatesRoot(), 'pending-install.json')
  const markerFile = () => join(updatesRoot(), 'upgraded.marker')

  function readPendingFile(): PendingInstall | null {
    // Without a readable value the empty record leads to null, the same as no pending install.
    return readPendingInstall(readJsonObject(pendingFile()).value ?? {})
  }

  // An absent file is no error here, and other failures are only logged: by then the outcome of
  // the update is settled and must not change because of a leftover file.
  function forgetPending() {
    try {
      rmSync(pendingFile(), { force: true })
    } catch (error) {
      log(`failed to remove pending install: ${messageOf(error)}`)
    }
  }

  // A marker that cannot be written is only logged, because the new version is in place or on its
  // way regardless.
  function writeMarker(version: string) {
    try {
      atomicWriteJson(markerFile(), { marked_at: new Date().toISOString(), version })
    } catch (error) {
      log(`failed to write upgrade marker: ${messageOf(error)}`)
    }
  }

  // Meant for failures after the shutdown, when the backend is down. A recovery that fails is
  // logged and does not replace `error`, so the caller still learns why the update failed.
  async function refuse(
    kind: string,
    error: UpdateError,
    { after, mode = INSTALLER_MODE }: { after: string; mode?: string },
  ): Promise<JsonRecord> {
    try {
      log('recovering backend after failed full-update apply')
      await restart.recoverBackend()
    } catch (problem) {
      log(`recover after ${after}: ${messageOf(problem)}`)
    }
    return { applied: false, apply_mode: mode, kind, error }
  }

  // A failure that already carries a record keeps its own code and reason, such as
  // `installer_missing`; any other error is wrapped with the reason 'unknown'.
  const unknownFailure = (error: unknown) =>
    error instanceof UpdateApplyFailure ? error.record : applyFailed(messageOf(error), { platform, reason: 'unknown' })

  /** Installers run with the operator's or higher rights, so they must still be what the backend has verified. */
  async function findTampering(pending: PendingInstall): Promise<UpdateError | null> {
    if (!existsSync(pending.installer_path)) return null // Told apart where it is used.
    if (!pending.sha256) {
      const message = 'pending installer has no sha256; refusing to run it'
      return applyFailed(message, { platform, reason: 'pending_trust_metadata_missing', missing: ['sha256'] })
    }
    if ((await sha256Of(pending.installer_path)) === pending.sha256) return null
    // Without this, `readPendingFile` could offer the same altered installer at the next attempt.
    forgetPending()
    const message = `pending installer does not match its sha256: ${pending.installer_path}`
    return applyFailed(message, { platform, reason: 'artifact_verification_failed' })
  }

  async function applyArchive(updaterPath: string, pending: PendingInstall): Promise<JsonRecord> {
    const { kind } = pending
    const mode = 'updater'
    // This is the archive's own check, since `restartToApplyUpdate` leaves archives out of
    // `findTampering`. The backend is already down here, so even a refusal goes through `refuse`.
    // The version and digest passed on are those that the check returns.
    const trust = validatePendingForUpdaterApply(pending, platform)
    if (!trust.ok) {
      log(`updater apply refused: ${trust.detail.debug_message}`)
      return refuse(kind, trust.detail, { after: 'refused updater apply', mode })
    }
    const outcome = await runUpdaterApply({
      updaterPath,
      artifactPath: pending.installer_path,
      version: trust.version,
      offlineSha256: trust.sha256,
      expectFiles: defaultExpectFiles(platform),
      log: dependencies.log,
    })
    if (!outcome.ok) {
      log(`updater apply failed: ${outcome.detail.debug_message}`)
      // The archive itself is at fault, so the next attempt downloads it again.
      if (outcome.detail.context.rolled_back === true) forgetPending()
      return refuse(kind, outcome.detail, { after: 'failed updater apply', mode })
    }
    // Both files must be settled before `leave`, which ends this process.
    forgetPending()
    writeMarker(trust.version)
    log('updater applied shell slot; relaunching app')
    restart.leave({ relaunch: true })
    return { applied: true, apply_mode: mode, kind }
  }

  async function applyDebianPackage(pending: PendingInstall | null): Promise<JsonRecord> {
    const kind = 'deb'
    try {
      // Without a pending install the empty path resolves to the working directory, which is no
      // regular file, so the upgrade fails with `installer_missing` before any administrator
      // prompt.
      await runLinuxDebUpgrade(pending ?? { installer_path: '', sha256: '' }, updatesRoot(), log)
    } catch (error) {
      log(`linux deb apply failed: ${messageOf(error)}`)
      // The pending file stays after a failure; it is removed only once the package is installed.
      return refuse(kind, unknownFailure(error), { after: 'failed deb apply' })
    }
    forgetPending()
    writeMarker(pending?.version ?? '')
    log('linux deb installed; relaunching app')
    restart.leave({ relaunch: true })
    return { applied: true, apply_mode: INSTALLER_MODE, kind }
  }

  /** Starts an installer that replaces this application once it has quit. False when there is none to start. */
  async function applyPendingUpdateAtStartup(pending: PendingInstall | null): Promise<boolean> {
    if (!pending) {
      log('no pending installer metadata available')
      return false
    }
    const { installer_path: installer, kind, version } = pending
    if (!existsSync(installer)) {
      log(`pending installer missing: ${installer}`)
      return false
    }
    // Keyed by platform and kind together, so an 'inno' installer on Linux finds nothing. The
    // functions only run when called below, so building the table starts nothing.
    const installers: Record<string, [name: string, run: () => Promise<void>]> = {
      'win32 inno': ['Inno', () => runWindowsInnoUpgrade(installer, log)],
      'darwin dmg': ['mac dmg', () => runMacDmgUpgrade(installer, updatesRoot(), log)],
    }
    const found = installers[`${platform} ${kind}`]
    if (!found) {
      log(`no async apply handler for platform=${platform} kind=${kind || 'unknown'}`)
      return false
    }
    const [name, run] = found
    // Done before the start because the installer replaces this application and may close it at
    // any moment, leaving no time for it afterwards.
    forgetPending()
    writeMarker(version)
    try {
      await run()
    } catch (error) {
      log(`failed to launch ${name} upgrade: ${messageOf(error)}`)
      // Thrown on rather than returned as false, so that the caller reports this cause instead of
      // a missing handler.
      throw error
    }
    log(`${name} upgrade launched, exiting current process`)
    return true
  }

  async function restartToApplyUpdate(): Promise<JsonRecord> {
    const answer = await backendFetch(new URL('/api/desktop/update/apply', backendBaseUrl()).href, { method: 'POST' })
    if (!answer.ok) {
      const error = backendApplyError(parseJson(await answer.text()), answer.status)
      // Nothing has been stopped yet, so the refusal is returned without a recovery.
      return { applied: false, apply_mode: INSTALLER_MODE, kind: '', error }
    }
    const result = asRecord(unwrapApiEnvelope(await answer.json()))
    const handedOver = readPendingInstall(result)
    const kind = handedOver?.kind || cleaned(result.kind)
    // These two installers put the new version in place after this process has gone. For them
    // alone the pending file stands in when the answer names no installer: `{ kind: 'inno' }` on
    // 'win32' is completed from `pending-install.json`.
    const replacesItself = ['win32 inno', 'darwin dmg'].includes(`${platform} ${kind}`)
    const pending = handedOver ?? (replacesItself ? readPendingFile() : null)
    // Null for other kinds, but also when no updater is found. An archive then passes the branches
    // below and ends as `no_apply_handler`.
    const updaterPath = isUpdaterArchiveKind(kind) ? resolveUpdaterBinary(env, platform) : null

    // Must come before the shutdown: a file that fails the check then costs no interruption of the
    // backend.
    const tampering = pending && !isUpdaterArchiveKind(kind) ? await findTampering(pending) : null
    if (tampering) {
      log(`pending installer refused: ${tampering.debug_message}`)
      return { applied: false, apply_mode: INSTALLER_MODE, kind, error: tampering }
    }

    // The answer took its time, and somebody may have begun work with the arms.
    await restart.assertAllowed()
    log('update apply acknowledged; shutting down backend before installer')
    // From here on the backend is down, so the failures answered below go through `refuse`. A
    // rejection of this call itself passes to the caller without a recovery, as the operator has
    // quit.
    await restart.shutdownSidecar()
    if (updaterPath && pending) return applyArchive(updaterPath, pending)
    if (platform === 'linux' && kind === 'deb') return applyDebianPackage(pending)
    if (replacesItself) {
      try {
        if (await applyPendingUpdateAtStartup(pending)) {
          // No relaunch, because the installer opens the new version itself; a relaunch would
          // start the application while its files are being replaced.
          restart.leave({ relaunch: false })
          return { applied: true, apply_mode: INSTALLER_MODE, kind }
        }
      } catch (error) {
        return refuse(kind, unknownFailure(error), { after: 'failed installer launch' })
      }
    }
    // An installer was handed over and none of the branches ran it. Going on to the relaunch would
    // report it as applied.
    if (handedOver) {
      const shownKind = kind || 'unknown'
      log(`pending installer could not be launched platform=${platform} kind=${shownKind}`)
      const message = `no apply handler for platform=${platform} kind=${shownKind}`
      const error = applyFailed(message, { reason: 'no_apply_handler', platform, kind })
      return refuse(kind, error, { after: 'missing apply handler' })
    }
    log('apply returned no pending installer; relaunching app')
    // The answer named no installer, so a new start is all that is needed. The reported mode is
    // the backend's own where it gives one, for example 'relaunch'.
    restart.leave({ relaunch: true })
    return { applied: true, apply_mode: result.apply_mode || INSTALLER_MODE, kind }
  }

  return {
    /** A successful update leaves it behind; it has done its work by the next start. */
    consumeDesktopUpdateMarkerAtStartup() {
      if (!existsSync(markerFile())) return
      log('consuming post-upgrade marker')
      try {
        // Failure is only logged, so a marker that cannot be deleted does not stop the application
        // from starting.
        rmSync(markerFile())
      } catch (error) {
        log(`failed to remove upgrade marker: ${messageOf(error)}`)
      }
    },

    async getDesktopUpdateStatus(): Promise<JsonRecord | null> {
      if (!backendBaseUrl()) return null
      const answer = await backendFetch(new URL('/api/desktop/update/status', backendBaseUrl()).href)
      const result = unwrapApiEnvelope(await answer.json())
      // A result that is no record is reported as null, the same as having no backend.
      return isRecord(result) ? result : null
    },

    async restartToApplyDesktopUpdate(): Promise<JsonRecord> {
      if (!backendBaseUrl()) throw new Error('backend is not ready')
      // Each caller passes this check before joining or starting an attempt.
      // `restartToApplyUpdate` asks again after the backend's answer, as things may have changed
      // meanwhile.
      await restart.assertAllowed()
      // Whoever has left the screen and come back gets the same answer, not a second installer.
      applying ??= restartToApplyUpdate().finally(() => {
        // Cleared after success and failure alike, so a refused update can be tried again;
        // otherwise later calls would get the old answer for good.
        applying = null
      })
      return applying
    },
  }
}
