import { api } from '../../shared/api'
import { collectResourceWarnings } from '../../shared/api/tolerant'
import { collectionListItems } from '../../shared/collection'
import { usePart } from '../../shared/hooks/usePart'
import { asRecord } from '../../shared/records/record'

export type CollectionParts = ReturnType<typeof useCollectionParts>

/** What recordings are made with. All but the setup is read only while the next recording is planned: a stop needs a free connection. */
export function useCollectionParts(planning: boolean) {
  const toPlan = (load: () => Promise<unknown>) => async () => (planning ? load() : null)
  return {
    setup: usePart('setup', api.getSetup, asRecord),
    datasets: usePart('datasets', toPlan(api.getDatasets), readDatasets, [planning]),
    rsMotion: usePart('rsMotion', toPlan(api.getRsFollowerMotion), asRecord, [planning]),
    sampling: usePart('sampling', toPlan(loadSampling), readSampling, [planning]),
  }
}

const readDatasets = (datasets: unknown) => collectionListItems({ datasets }, 'datasets')

/** Only together, and of one moment, they tell whether the operator has chosen the sampling rate. */
async function loadSampling() {
  const [setup, preferences] = await Promise.all([api.getSetup(), api.getPreferences()])
  const warnings = [...collectResourceWarnings('setup', setup), ...collectResourceWarnings('preferences', preferences)]
  // Whatever is missing of the two, the rate is not known.
  return { setup, preferences, warnings: warnings.map(({ message }) => ({ message })) }
}

function readSampling(answer: unknown) {
  const { setup, preferences } = asRecord(answer)
  return { setup: asRecord(setup), preferences: asRecord(preferences) }
}
