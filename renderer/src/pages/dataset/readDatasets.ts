import { api, type JsonObject } from '../../shared/api'
import { unconfirmedError } from '../../shared/api/requests'
import { writeOrFind } from '../../shared/api/writeOrFind'
import { datasetDisplayName, datasetRecordId } from '../../shared/dataset'
import { asRecord } from '../../shared/records/record'
import { datasetListItems } from './dataViewModel'

export async function readDatasets(): Promise<JsonObject[]> {
  const answer = await api.getDatasets()
  const datasets = datasetListItems({ datasets: Array.isArray(answer) ? answer : asRecord(answer) })
  // Nobody is told that there are no datasets, or that one is gone, because the backend named none.
  if (!datasets) throw unconfirmedError('/api/datasets', 'The answer holds no list of datasets.', answer)
  return datasets
}

/**
 * Has a new dataset made. One of this name that was not there right before is it, also when its answer was lost. The
 * list on the screen can be older: somebody else's dataset of this name would pass for the new one.
 */
export async function makeDataset(name: string, make: () => Promise<unknown>) {
  const before = await readDatasets().catch(() => null)
  const isNew = (dataset: JsonObject) => before?.every((known) => datasetRecordId(known) !== datasetRecordId(dataset))
  return writeOrFind(
    async () => asRecord(await make()),
    async () => (await readDatasets()).find((dataset) => datasetDisplayName(dataset) === name && isNew(dataset)),
  )
}
