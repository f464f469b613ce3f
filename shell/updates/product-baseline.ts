/*
 * Runs the updater program once to import a bundled release, and turns its answer into either a
 * record or an exception.
 */
import type { JsonRecord } from '../../contract/webui'
import { asRecord, parseJson } from '../system/json-record'
import { runUpdater, type Updater } from './product-update'

/** Fills the product store with the release that came with the application, and makes it the active one. */
export async function importProductBaseline({
  baselineRoot,
  signal,
  ...updater
}: Updater & { baselineRoot: string; signal?: AbortSignal }): Promise<JsonRecord> {
  if (!Number.isInteger(updater.shellContract) || updater.shellContract <= 0) {
    throw new Error('Product baseline import requires a positive shell contract')
  }
  const command = ['product-import-baseline', '--baseline-root', baselineRoot] as [string, ...string[]]
  const { exitCode, stdout, stderr, error } = await runUpdater(updater, command, { signal })
  // An error from the run itself goes first, before the output is looked at.
  if (error) throw error
  const record = asRecord(parseJson(stdout))
  // Exit code 0 is not enough: the answer must also say ok. Otherwise its message is preferred to
  // stderr, and a fixed text comes last.
  if (exitCode === 0 && record.status === 'ok') return record
  throw new Error(String(record.message || stderr.trim() || 'Product baseline import failed'))
}
