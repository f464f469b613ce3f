import { api, type JsonObject } from './api'
import { unconfirmedError } from './api/requests'
import { asRecord } from './records/record'
import { wrappedList } from './records/wrappedList'

/** One of the shapes in which a list of datasets arrives. */
type DatasetListBucket = readonly unknown[] | { items?: unknown; datasets?: unknown }

interface DatasetListPayload {
  items?: DatasetListBucket | null
  datasets?: DatasetListBucket | null
}

/** Undefined when there is no list. */
export function datasetListItems({ items, datasets }: DatasetListPayload): JsonObject[] | undefined {
  return wrappedList({ datasets: items === undefined ? datasets : items }, 'datasets')?.map(asRecord)
}

export async function readDatasets(): Promise<JsonObject[]> {
  const answer = await api.getDatasets()
  const datasets = datasetListItems({ datasets: Array.isArray(answer) ? answer : asRecord(answer) })
  // Nobody is told that there are no datasets, or that one is gone, because the backend named none.
  if (!datasets) throw unconfirmedError('/api/datasets', 'The answer holds no list of datasets.', answer)
  return datasets
}
