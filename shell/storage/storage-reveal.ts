/*
 * Finds the path behind a zone, an export or a receipt and shows it to the operator.
 * showStorageItem passes the request to resolveStorageRevealTarget, which picks the path from the
 * manifest or the state root and throws if it is not acceptable. A directory is then opened and a
 * file revealed; errors from either step are logged and become an answer with ok: false.
 */
import { existsSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { JsonRecord, Outcome } from '../../contract/webui'
import type { DesktopRuntime } from '../desktop-runtime/port'
import { asRecord } from '../system/json-record'
import { liesWithin, readRecord, type StoragePlace, safeId } from './storage-records'

/**
 * A zone that is not listed is refused even if the manifest has a root for it, as with state.
 */
const REVEALABLE_ZONES = [
  'config',
  'data',
  'operations',
  'runtimes',
  'components',
  'updates',
  'cache',
  'logs',
  'diagnostics',
  'temp',
  'trash',
]

/** The page names an item; where it lies is looked up, and must be a place for it. */
export function resolveStorageRevealTarget({ manifestPath, stateRoot }: StoragePlace, request: JsonRecord): string {
  const kind = String(request.kind ?? '').trim()
  if (!['zone', 'export', 'receipt'].includes(kind)) throw new Error(`unsupported reveal kind: ${kind || 'missing'}`)
  // Checked before any file is read, because the identifier becomes part of file names below.
  const id = safeId(request.id, 'reveal id')
  const roots = asRecord(readRecord(manifestPath).roots)
  if (kind === 'zone') {
    if (!REVEALABLE_ZONES.includes(id)) throw new Error('storage zone is not revealable')
    const root = roots[id]
    if (typeof root !== 'string' || !existsSync(root)) throw new Error('storage zone does not exist')
    return resolve(root)
  }
  if (kind === 'export') {
    const { path } = readRecord(join(stateRoot, 'storage-exports', `${id}.json`))
    const exports = join(String(roots.diagnostics), 'exports')
    // The path comes from the export's record, so it must lie in the exports folder of the
    // diagnostics zone before the disk is asked for it.
    if (typeof path !== 'string' || !liesWithin(exports, path) || !existsSync(path)) {
      throw new Error('storage export path is unsafe')
    }
    return resolve(path)
  }
  const transaction = join(stateRoot, 'storage-transactions', id)
  // The order decides: the first of these that exists is shown, so the transaction's own record
  // serves only when neither receipt is there.
  const receipts = [
    join(stateRoot, 'cleanup-receipts', `${id}.json`),
    join(transaction, 'switch-receipt.json'),
    join(transaction, 'transaction.json'),
  ]
  const receipt = receipts.find(existsSync)
  if (!receipt) throw new Error('storage receipt is unavailable')
  return receipt
}

interface Dependencies extends Pick<DesktopRuntime, 'openPath' | 'revealFile'> {
  place: () => StoragePlace
  log: (message: string) => void
}

/** Shows stored things in the system's file manager. */
export function createStorageReveal({ place, openPath, revealFile, log }: Dependencies) {
  return async function showStorageItem(payload: unknown): Promise<Outcome> {
    const request = asRecord(payload)
    try {
      const target = resolveStorageRevealTarget(place(), request)
      // Throws if the target has vanished since it was looked up, which the catch below turns into
      // an answer.
      if (statSync(target).isDirectory()) {
        const problem = await openPath(target)
        if (problem) throw new Error(problem)
      } else {
        revealFile(target)
      }
      log(`storage-show-item kind=${request.kind} id=${request.id}`)
      return { ok: true }
    } catch (error) {
      const { message } = error as Error
      log(`storage-show-item failed: ${message}`)
      return { ok: false, error: message }
    }
  }
}
