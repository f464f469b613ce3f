/*
 * Reads the records that a storage run depends on and throws at the first thing in them that does
 * not fit. A request supplies only identifiers, a digest or an action; these are checked for their
 * form, used to find the files under the state root, and compared with what the files say.
 * loadValidatedPlan comes before a run, and its result goes into loadVerifiedSwitch, which judges
 * what the worker left behind. completeTransaction then closes the record that loadVerifiedSwitch
 * returned.
 */
import { isAbsolute, join, relative, resolve } from 'node:path'
import type { JsonRecord } from '../../contract/webui'
import { isRecord, readJson } from '../system/json-record'
import { atomicWriteJson } from '../system/replace-file'

export interface StoragePlace {
  manifestPath: string
  stateRoot: string
}

export type StorageAction = 'pause' | 'resume' | 'rollback'

const lowerCase = (value: unknown) => String(value ?? '').toLowerCase()

/**
 * Besides throwing, it narrows types: after check(isRecord(value), ...) the compiler treats value
 * as a record.
 */
function check(condition: boolean, message: string): asserts condition {
  if (!condition) throw new Error(message)
}

/** Becomes part of a path, so it may hold nothing that leads elsewhere. */
export function safeId(value: unknown, label: string): string {
  const id = String(value ?? '').trim()
  // One character at least is required, so a missing value, which became an empty text above,
  // fails here as well.
  check(/^[0-9A-Za-z_-]+$/.test(id), `${label} is invalid`)
  return id
}

export function liesWithin(root: string, path: string): boolean {
  // Both sides are made absolute first, so dots inside the path are worked out before the
  // comparison: for root /s/plan and path /s/plan/../x the way is ../x, which is refused.
  const way = relative(resolve(root), resolve(path))
  // An absolute way turns up on Windows when the two lie on different drives. The root itself
  // gives an empty way and counts as within.
  return !way.startsWith('..') && !isAbsolute(way)
}

export function readRecord(path: string): JsonRecord {
  const value = readJson(path)
  check(isRecord(value), `JSON object required: ${path}`)
  return value
}

/** A plan's transaction goes by the plan's identifier. */
export const transactionFolder = (stateRoot: string, planId: string) => join(stateRoot, 'storage-transactions', planId)
export const transactionPath = (stateRoot: string, planId: string) =>
  join(transactionFolder(stateRoot, planId), 'transaction.json')
export const commandPath = (stateRoot: string, planId: string) => join(stateRoot, 'storage-commands', `${planId}.json`)

export interface ValidatedPlan {
  planId: string
  digest: string
  plan: JsonRecord
  /** The storage manifest that the plan was made for. */
  manifest: JsonRecord
}

/** The page names a plan; only what the backend wrote down about it counts. */
export function loadValidatedPlan(
  { manifestPath, stateRoot }: StoragePlace,
  request: { planId?: unknown; digest?: unknown },
): ValidatedPlan {
  const planId = safeId(request.planId, 'planId')
  const digest = lowerCase(request.digest).trim()
  check(/^[0-9a-f]{64}$/.test(digest), 'digest is invalid')
  const manifest = readRecord(manifestPath)
  const plan = readRecord(join(stateRoot, 'storage-plans', `${planId}.json`))
  check(plan.plan_id === planId, 'storage plan identity mismatch')
  check(lowerCase(plan.digest) === digest, 'storage plan digest mismatch')
  // Either field may carry the generation; expected_generation wins when both are there.
  const expected = plan.expected_generation ?? plan.manifest_generation
  // The null checks are needed because Number(null) is 0, so a plan without a generation would
  // otherwise match a manifest of generation 0. Texts that are no numbers become NaN, which equals
  // nothing, and fail too.
  const unchanged = expected != null && manifest.generation != null && Number(expected) === Number(manifest.generation)
  check(unchanged, 'storage plan generation changed')
  return { planId, digest, plan, manifest }
}

export function loadValidatedCommand(
  { stateRoot }: Pick<StoragePlace, 'stateRoot'>,
  request: { transactionId?: unknown; action?: unknown },
) {
  const transactionId = safeId(request.transactionId, 'transactionId')
  // The cast proves nothing by itself; the next line makes it true.
  const action = String(request.action ?? '').trim() as StorageAction
  check(['pause', 'resume', 'rollback'].includes(action), 'storage command action is invalid')
  const command = readRecord(commandPath(stateRoot, transactionId))
  check(command.transaction_id === transactionId, 'storage command transaction identity mismatch')
  check(command.action === action, 'storage command action mismatch')
  // A command needs a transaction that exists already, so one for a plan that was never carried
  // out fails here.
  const transaction = readRecord(transactionPath(stateRoot, transactionId))
  check(transaction.transaction_id === transactionId, 'storage transaction identity mismatch')
  return { transactionId, action, command, transaction }
}

/** What the worker proposes as the new storage manifest; null when it has finished without one. */
export function loadVerifiedSwitch(
  { stateRoot }: Pick<StoragePlace, 'stateRoot'>,
  { planId, digest, manifest }: Pick<ValidatedPlan, 'planId' | 'digest' | 'manifest'>,
): { transaction: JsonRecord; candidate: JsonRecord | null; transactionFile: string } {
  // The digest passed in must be in lower case, as loadValidatedPlan returns it, because only the
  // recorded side is converted below.
  const transactionFile = transactionPath(stateRoot, planId)
  const transaction = readRecord(transactionFile)
  check(transaction.transaction_id === planId, 'storage transaction identity mismatch')
  check(lowerCase(transaction.plan_digest) === digest, 'storage transaction digest mismatch')
  // Has to come before the phase check, which lets nothing but switching through.
  if (transaction.phase === 'completed') return { transaction, candidate: null, transactionFile }
  check(transaction.phase === 'switching', `storage worker stopped in phase ${transaction.phase || 'unknown'}`)

  const folder = transactionFolder(stateRoot, planId)
  const [candidatePath, receiptPath] = ['manifest_candidate_path', 'switch_receipt_path'].map((field) => {
    const path = transaction[field]
    // An empty path is turned down by itself, since resolve would make the current directory of
    // it.
    const inside = typeof path === 'string' && path !== '' && liesWithin(folder, path)
    check(inside, 'storage transaction candidate escaped its transaction directory')
    return resolve(path)
  }) as [string, string]
  const candidate = readRecord(candidatePath)
  const receipt = readRecord(receiptPath)
  check(candidate.schema === 2, 'manifest candidate schema is invalid')
  // Exactly one step is allowed: with a manifest of generation 4 the candidate must say 5, so a
  // candidate made for an older manifest cannot replace a newer one.
  check(Number(candidate.generation) === Number(manifest.generation) + 1, 'manifest candidate generation is invalid')
  check(candidate.active_transaction_id === planId, 'manifest candidate transaction is invalid')
  check(receipt.transaction_id === planId, 'switch receipt transaction is invalid')
  check(lowerCase(receipt.plan_digest) === digest, 'switch receipt digest is invalid')
  check(isRecord(candidate.roots), 'manifest candidate roots are invalid')
  for (const [zone, root] of Object.entries(candidate.roots)) {
    // A relative root would mean another place for each process, depending on its current
    // directory.
    check(typeof root === 'string' && isAbsolute(root), `manifest candidate root is not absolute: ${zone}`)
  }
  return { transaction, candidate, transactionFile }
}

export function completeTransaction(transactionFile: string, transaction: JsonRecord) {
  const updated_at = new Date().toISOString()
  // The new fields stand after the spread, so they replace the old phase, error and time while
  // everything else in the record is kept.
  atomicWriteJson(transactionFile, { ...transaction, phase: 'completed', error: null, updated_at })
}
