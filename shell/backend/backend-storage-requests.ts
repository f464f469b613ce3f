/*
 * Asks the backend about its storage work and has it rebuild its resource index. Success needs an
 * ok HTTP status and code 200 in the JSON body. The first function throws otherwise, the second
 * returns the failure as a value.
 */
import type { JsonRecord } from '../../contract/webui'
import { asRecord } from '../system/json-record'
import { backendFetch } from './backend-http'

/** What the backend is busy with. */
export async function fetchActiveStorageTasks(baseUrl: string, timeout?: number): Promise<JsonRecord[]> {
  const answer = await backendFetch(new URL('/api/storage/active-tasks', baseUrl).href, { timeout })
  const envelope = asRecord(answer.ok ? await answer.json() : null)
  const { tasks } = asRecord(envelope.result)
  if (envelope.code !== 200 || !Array.isArray(tasks)) {
    throw new Error(`active-tasks request failed status=${answer.status}`)
  }
  return tasks
}

/** Reading everything that a large data folder holds takes its time. */
const REBUILD_TIMEOUT_MS = 30 * 60_000

export async function rebuildResourceIndexForDataMigration(
  baseUrl: string,
): Promise<{ ok: true } | { ok: false; error: string }> {
  try {
    const url = new URL('/api/storage/resource-index/rebuild', baseUrl).href
    const answer = await backendFetch(url, { method: 'POST', timeout: REBUILD_TIMEOUT_MS })
    const { code, msg, detail } = asRecord(await answer.json().catch(() => null))
    if (answer.ok && code === 200) return { ok: true }
    // The first text that is not empty wins: the debug message, then `msg`, then the bare HTTP
    // status.
    return { ok: false, error: String(asRecord(detail).debug_message || msg || `HTTP ${answer.status}`) }
  } catch (error) {
    // A rejected request becomes a result as well.
    return { ok: false, error: (error as Error).message }
  }
}
