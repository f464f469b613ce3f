import { useState } from 'react'
import { describeApiError, type JsonObject } from '../../shared/api'
import { makeDataset } from './readDatasets'

interface DatasetCopyOptions {
  /** Those that there are already. */
  datasets: readonly JsonObject[]
  create: (name: string) => Promise<unknown>
  /** Told the new dataset's record, which may be empty. */
  onCreated: (dataset: JsonObject, name: string) => unknown
}

export type DatasetCopy = ReturnType<typeof useDatasetCopy>

/** Makes a new dataset out of another one, under a name that the operator confirms. */
export function useDatasetCopy({ datasets, create, onCreated }: DatasetCopyOptions) {
  const [name, setName] = useState<string | null>(null)
  const [error, setError] = useState('')
  const [busy, setBusy] = useState(false)

  async function submit() {
    const submitted = name?.trim()
    if (busy || !submitted) return
    setBusy(true)
    setError('')
    try {
      const dataset = await makeDataset(submitted, datasets, () => create(submitted))
      setName(null)
      onCreated(dataset, submitted)
    } catch (failure) {
      setError(describeApiError(failure))
    } finally {
      setBusy(false)
    }
  }

  return {
    /** Null while nobody is asked. */
    name,
    error,
    busy,
    open(proposedName: string) {
      setError('')
      setName(proposedName)
    },
    close: () => !busy && setName(null),
    rename: setName,
    submit,
  }
}
