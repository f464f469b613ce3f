import { api } from '../api'
import { unconfirmedError } from '../api/requests'
import { collectResourceWarnings } from '../api/tolerant'
import { asRecord, type JsonObject } from '../records/record'
import { isActiveRun, runId, runOwnsHardware } from '../run'
import { isGoneWork } from './goneWork'

/** Fails when the list may be incomplete: a run that is not seen must never look like an arm at rest. */
export async function loadRuns(): Promise<JsonObject[]> {
  const path = '/api/runs'
  const answer = await api.getRuns()
  const runs = Array.isArray(answer) ? answer : asRecord(answer).items
  if (Array.isArray(runs) && collectResourceWarnings('runs', answer).length === 0) {
    return runs.map(asRecord).filter((run) => !isActiveRun(run) || runOwnsHardware(run) || !isGoneWork(runId(run), run))
  }
  throw unconfirmedError(path, 'Backend run truth is unavailable.', answer, { path, reason: 'run_truth_unavailable' })
}
