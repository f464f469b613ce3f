import { join } from 'node:path'
import { isDigest } from '../installation/digest-marker'
import { asRecord, readJson } from '../system/json-record'

const DEFAULT_START_TIMEOUT_MS = 45_000

interface ProductJournal {
  schema: 2
  release_digest: string
  previous_release: string | null
  phase: string
  updated_at?: string
}

/** What the updater notes about the release that it activated last. */
export function readProductJournal(storeRoot: string): ProductJournal | null {
  try {
    const journal = asRecord(readJson(join(storeRoot, 'journal.json')))
    const release_digest = String(journal.release_digest).trim()
    const phase = typeof journal.phase === 'string' ? journal.phase.trim() : ''
    if (Number(journal.schema) !== 2 || !isDigest(release_digest) || !phase) return null
    return {
      schema: 2,
      release_digest,
      previous_release: isDigest(journal.previous_release) ? journal.previous_release : null,
      phase,
      ...(typeof journal.updated_at === 'string' && { updated_at: journal.updated_at }),
    }
  } catch {
    return null // No journal: no release is waiting.
  }
}

/** A new release may import its whole runtime before it reports anything, and running out of time rolls it back. */
export function resolveManagedBackendHealthTimeoutMs({
  storeRoot,
  releaseDigest,
  startTimeoutMs,
  runtimeImportTimeoutMs,
}: {
  storeRoot: string
  releaseDigest: string | null | undefined
  startTimeoutMs: number
  runtimeImportTimeoutMs: number
}): number {
  const positive = (value: number, otherwise: number) => (Number.isFinite(value) && value > 0 ? value : otherwise)
  const base = positive(startTimeoutMs, DEFAULT_START_TIMEOUT_MS)
  if (!isDigest(releaseDigest)) return base
  const journal = readProductJournal(storeRoot)
  if (journal?.phase !== 'health-pending' || journal.release_digest !== releaseDigest) return base
  return Math.max(base, positive(runtimeImportTimeoutMs, base))
}
