import type { JsonObject } from '../../shared/api'
import { writeOrFind } from '../../shared/api/writeOrFind'
import { datasetDisplayName, datasetRecordId } from '../../shared/dataset'
import { readDatasets } from '../../shared/readDatasets'
import { asRecord } from '../../shared/records/record'
import { givenNames } from '../../shared/savedDataset'

/**
 * Has a new dataset made. One of this name that was not there right before is it, also when its answer was lost. The
 * list on the screen can be older: somebody else's dataset of this name would pass for the new one.
 */
export async function makeDataset(name: string, make: () => Promise<unknown>) {
  givenNames.add(name)
  const before = await readDatasets().catch(() => null)
  const isNew = (dataset: JsonObject) => before?.every((known) => datasetRecordId(known) !== datasetRecordId(dataset))
  return writeOrFind(
    async () => asRecord(await make()),
    async () => (await readDatasets()).find((dataset) => datasetDisplayName(dataset) === name && isNew(dataset)),
  )
}
