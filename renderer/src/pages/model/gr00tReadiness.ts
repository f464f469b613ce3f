import { firstPresent, type JsonObject, num, str } from '../../shared/records/record'

type MaybeRecord = JsonObject | null

/** What a GR00T training on this computer needs, in the order in which it is obtained. */
const GR00T_CHECKS = [
  { label: 'model.gr00t.token', fields: ['token_valid', 'tokenValid'] },
  { label: 'model.gr00t.cosmos', fields: ['has_cosmos_access', 'hasCosmosAccess'] },
  { label: 'model.gr00t.runtime', fields: ['has_gr00t_runtime', 'hasGr00tRuntime'] },
  { label: 'model.gr00t.cache', fields: ['has_models_cached', 'hasModelsCached'] },
] as const

export const gr00tChecks = (readiness: MaybeRecord) =>
  GR00T_CHECKS.map(({ label, fields }) => ({ label, ready: Boolean(firstPresent(readiness ?? {}, ...fields)) }))

export const gr00tReady = (readiness: MaybeRecord) => gr00tChecks(readiness).every(({ ready }) => ready)

export const gr00tPrepareStatus = (preparation: MaybeRecord) =>
  str(firstPresent(preparation ?? {}, 'status', 'state'), '')

/** Whatever a job calls its progress, as a figure from 0 to 100. */
export function jobProgress(job: MaybeRecord): number {
  const value = firstPresent(job ?? {}, 'progress_percent', 'progressPercent', 'progress', 'percent')
  return Math.min(100, Math.max(0, num(value)))
}
