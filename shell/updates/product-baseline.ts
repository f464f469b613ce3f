import type { JsonRecord } from '../../contract/webui'
import { asRecord, parseJson } from '../system/json-record'
import { startUpdater, type Updater } from './product-update'

/** Fills the product store with the release that came with the application, and makes it the active one. */
export async function importProductBaseline({
  baselineRoot,
  signal,
  ...updater
}: Updater & { baselineRoot: string; signal?: AbortSignal }): Promise<JsonRecord> {
  if (!Number.isInteger(updater.shellContract) || updater.shellContract <= 0) {
    throw new Error('Product baseline import requires a positive shell contract')
  }
  const run = startUpdater(updater, ['product-import-baseline', '--baseline-root', baselineRoot], { signal })
  const { exitCode, stdout, stderr, error } = await run.ended
  if (error) throw error
  const record = asRecord(parseJson(stdout))
  if (exitCode === 0 && record.status === 'ok') return record
  throw new Error(String(record.message || stderr.trim() || 'Product baseline import failed'))
}
