import { api } from '../../shared/api'
import { collectResourceWarnings, loadOptionalResources, type ResourceWarning } from '../../shared/api/tolerant'
import { collectionListItems } from '../../shared/collection'
import { asRecord, type JsonObject } from '../../shared/records/record'

export interface CollectionPageData {
  setup: JsonObject
  /** What only the next recording needs; null when it was left out. */
  plan: { datasets: readonly JsonObject[]; rsMotion: JsonObject; preferences: JsonObject } | null
  warnings: readonly ResourceWarning[]
}

/** Fails without the setup. A recording under way needs nothing else, and its stop needs a free connection. */
export async function loadCollectionPageData(recordingActive: boolean): Promise<CollectionPageData> {
  const [setup, plan] = await Promise.all([api.getSetup(), recordingActive ? null : loadPlan()])
  return {
    setup: asRecord(setup),
    plan,
    warnings: [...collectResourceWarnings('setup', setup), ...(plan?.warnings ?? [])],
  }
}

async function loadPlan() {
  const { datasets, rsMotion, preferences, warnings } = await loadOptionalResources(
    { datasets: api.getDatasets, rsMotion: api.getRsFollowerMotion, preferences: api.getPreferences },
    { datasets: [], rsMotion: {}, preferences: {} },
  )
  return {
    datasets: collectionListItems({ datasets }, 'datasets'),
    rsMotion: asRecord(rsMotion),
    preferences: asRecord(preferences),
    warnings,
  }
}
