import { rmSync } from 'node:fs'
import type { JsonRecord } from '../../contract/webui'
import { isRecord, readJsonObject } from '../system/json-record'
import type { ProductUpdateService } from './product-update'

type Phase =
  'idle' | 'current' | 'available' | 'downloading' | 'verifying' | 'expanding' | 'ready' | 'failed' | 'applying'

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
  onChange?: (snapshot: JsonRecord) => void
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
  let phase: Phase = 'idle'
  let progress: JsonRecord | null = null
  let error: string | null = null
  let stagedDigest = ''
  let stage: ReturnType<ProductUpdateService['stageAsync']> | null = null
  let pollTimer: NodeJS.Timeout | undefined

  function snapshot(base: JsonRecord = {}): JsonRecord {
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
      error,
      staged: stagedDigest !== '',
      staged_release_digest: stagedDigest || null,
      actions: {
        can_check: idle,
        can_download: idle && updateAvailable && !stagedDigest,
        can_apply: !stage && phase === 'ready' && stagedDigest !== '',
      },
    }
  }

  function changed(): JsonRecord {
    onChange(snapshot())
    return snapshot()
  }

  /** The last record also tells how far a download had come that has just ended. */
  function readLatestProgress(): boolean {
    const record = readProgress(progressFile)
    if (!record || (check?.release_digest && record.release_digest !== check.release_digest)) return false
    progress = record
    return true
  }

  function poll() {
    if (!readLatestProgress()) return
    phase = STAGE_PHASES.find((name) => name === progress?.phase) ?? phase
    changed()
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
    error = null
  }

  function failed(reason: Error) {
    readLatestProgress()
    phase = 'failed'
    error = reason.message
  }

  return Object.freeze({
    snapshot,

    setChecked(record: unknown): JsonRecord {
      check = isRecord(record) ? { ...record } : null
      error = null
      if (check?.update_available === true) {
        if (!stagedDigest) phase = 'available'
      } else {
        stagedDigest = ''
        progress = null
        phase = check ? 'current' : 'idle'
      }
      return changed()
    },

    startDownload(): JsonRecord {
      if (stage) return snapshot()
      if (check?.update_available !== true || !check.release_digest) {
        throw new Error('No checked Product update is available')
      }
      try {
        rmSync(progressFile, { force: true })
      } catch {
        // Records about another release are passed over anyway.
      }
      error = null
      progress = null
      stagedDigest = ''
      phase = 'downloading'
      try {
        stage = service.stageAsync({ expectedReleaseDigest: String(check.release_digest), progressFile })
      } catch (reason) {
        phase = 'failed'
        error = (reason as Error).message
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

    stop() {
      clearInterval(pollTimer)
      stage?.process.kill()
    },
  })
}
