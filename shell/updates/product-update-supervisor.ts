import { rmSync } from 'node:fs'
import type { JsonRecord, ProductUpdatePhase, ProductUpdateStatus } from '../../contract/webui'
import { isRecord, readJsonObject } from '../system/json-record'
import { channelSilent, type ProductUpdateService, type UpdaterError, updaterSilent } from './product-update'

type Snapshot = Omit<ProductUpdateStatus, 'available'>

/** A download in which nothing moves for so long has ended. */
const STALLED_MS = 3 * 60_000
/** Checking and unpacking gigabytes on a slow disk says nothing for longer. */
const STUCK_MS = 30 * 60_000

const STAGE_PHASES = ['downloading', 'verifying', 'expanding'] as const

/** What the updater last wrote about a download; null when there is nothing to read. */
export function readProgressFile(path: string): JsonRecord | null {
  const record = readJsonObject(path).value
  return record?.schema === 1 ? record : null
}

interface Options {
  service: Pick<ProductUpdateService, 'stageAsync'>
  progressFile: string
  /** Hears of every change. */
  onChange?: (snapshot: Snapshot) => void
  readProgress?: (path: string) => JsonRecord | null
  pollIntervalMs?: number
}

/** Remembers what the last check found, and runs one download at a time. */
export function createProductUpdateSupervisor({
  service,
  progressFile,
  onChange = () => {},
  readProgress = readProgressFile,
  pollIntervalMs = 250,
}: Options) {
  if (typeof service?.stageAsync !== 'function' || !progressFile) {
    throw new Error('Product Update supervisor requires an async updater service and progress file')
  }
  let check: JsonRecord | null = null
  let phase: ProductUpdatePhase = 'idle'
  let progress: JsonRecord | null = null
  let failure: (Error & Partial<UpdaterError>) | null = null
  let stagedDigest = ''
  let stage: ReturnType<ProductUpdateService['stageAsync']> | null = null
  let pollTimer: NodeJS.Timeout | undefined
  /** What the updater wrote last, about whatever release. */
  let lastWords = ''
  /** Counted in looks, not by a clock: no time in which the computer slept is held against the updater. */
  let quietLooks = 0
  let silence: Error | null = null

  function snapshot(base: JsonRecord = {}): Snapshot {
    const updateAvailable = check?.update_available === true
    const idle = !stage && phase !== 'applying'
    return {
      ...base,
      ...check,
      checked: check !== null,
      update_available: updateAvailable,
      update_phase: phase,
      downloading: stage !== null,
      progress,
      error: failure?.message ?? null,
      error_code: typeof failure?.code === 'number' ? failure.code : null,
      error_name: failure?.errorName ?? '',
      staged: stagedDigest !== '',
      staged_release_digest: stagedDigest || null,
      actions: {
        can_check: idle,
        can_download: idle && updateAvailable && !stagedDigest,
        can_apply: !stage && phase === 'ready' && stagedDigest !== '',
      },
    }
  }

  function changed() {
    onChange(snapshot())
    return snapshot()
  }

  /** The last record also tells how far a download had come that has just ended. */
  function readLatestProgress(): boolean {
    const record = readProgress(progressFile)
    const words = JSON.stringify(record)
    if (words !== lastWords) quietLooks = 0
    lastWords = words
    if (!record || (check?.release_digest && record.release_digest !== check.release_digest)) return false
    progress = record
    return true
  }

  function poll() {
    quietLooks += 1
    if (readLatestProgress()) {
      phase = STAGE_PHASES.find((name) => name === progress?.phase) ?? phase
      changed()
    }
    const atWork = phase === 'verifying' || phase === 'expanding'
    if (silence || quietLooks * pollIntervalMs < (atWork ? STUCK_MS : STALLED_MS)) return
    silence = atWork ? updaterSilent() : channelSilent()
    stage?.stop()
  }

  function endStage() {
    stage = null
    clearInterval(pollTimer)
    changed()
  }

  function staged(record: JsonRecord) {
    if (!record.release_digest || record.release_digest !== check?.release_digest) {
      throw new Error('Product update staging returned an unexpected release digest')
    }
    readLatestProgress()
    stagedDigest = String(record.release_digest)
    phase = 'ready'
    progress = { ...progress, state: 'ready', phase: 'ready', percent: 100 }
    failure = null
  }

  function failed(reason: Error) {
    readLatestProgress()
    phase = 'failed'
    failure = silence ?? reason
  }

  return Object.freeze({
    snapshot,

    setChecked(record: unknown) {
      check = isRecord(record) ? { ...record } : null
      failure = null
      if (check?.update_available === true) {
        // What was downloaded before is not the release that is offered now.
        if (stagedDigest !== check.release_digest && phase !== 'applying') stagedDigest = ''
        if (!stagedDigest) phase = 'available'
      } else {
        stagedDigest = ''
        progress = null
        phase = check ? 'current' : 'idle'
      }
      return changed()
    },

    /** The channel did not answer, so nobody knows whether there is anything new. What is staged can still be applied. */
    checkFailed(reason: Error) {
      if (stage || phase === 'applying') return
      failure = reason
      if (!stagedDigest) phase = 'failed'
      changed()
    },

    startDownload() {
      if (stage) return snapshot()
      if (check?.update_available !== true || !check.release_digest) {
        throw new Error('No checked Product update is available')
      }
      try {
        rmSync(progressFile, { force: true })
      } catch {
        // Records about another release are passed over anyway.
      }
      failure = null
      progress = null
      stagedDigest = ''
      phase = 'downloading'
      lastWords = ''
      quietLooks = 0
      silence = null
      try {
        stage = service.stageAsync({ expectedReleaseDigest: String(check.release_digest), progressFile })
      } catch (reason) {
        phase = 'failed'
        failure = reason as Error
        changed()
        throw reason
      }
      pollTimer = setInterval(poll, pollIntervalMs).unref()
      void stage.completion.then(staged).catch(failed).then(endStage)
      return changed()
    },

    /** The release that the application is about to restart into. */
    markApplying(): string {
      if (!stagedDigest || stage) throw new Error('No staged Product Release is ready to apply')
      phase = 'applying'
      changed()
      return stagedDigest
    },

    /** The application stays as it is, and the release can be tried again. */
    applyFailed() {
      phase = 'ready'
      changed()
    },

    stop() {
      clearInterval(pollTimer)
      stage?.stop()
    },
  })
}
