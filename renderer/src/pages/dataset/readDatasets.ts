import { api, type JsonObject } from '../../shared/api'
import { writeOrFind } from '../../shared/api/writeOrFind'
import { datasetDisplayName, datasetRecordId } from '../../shared/dataset'
import { asRecord } from '../../shared/records/record'
import { datasetListItems } from './dataViewModel'

export async function readDatasets(): Promise<JsonObject[]> {
  const datasets = await api.getDatasets()
  return datasetListItems({ datasets: Array.isArray(datasets) ? datasets : asRecord(datasets) })
}

/** Has a new dataset made. One of this name that was not there before is it, also when its answer was lost. */
export function makeDataset(name: string, known: readonly JsonObject[], make: () => Promise<unknown>) {
  const ids = new Set(known.map((dataset) => datasetRecordId(dataset)))
  return writeOrFind(
    async () => asRecord(await make()),
    async () =>
      (await readDatasets()).find(
        (dataset) => datasetDisplayName(dataset) === name && !ids.has(datasetRecordId(dataset)),
      ),
  )
}
