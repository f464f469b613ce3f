import { useState } from 'react'
import { describeApiError, type JsonObject } from '../../shared/api'
import { showActionFailure } from './dataActionFeedback'
import { makeDataset } from './makeDataset'
import { useIsAwaited } from './useIsAwaited'
import type { NameConflict } from './useNameConflict'

interface DatasetCopyOptions {
  create: (name: string) => Promise<unknown>
  /** Told the new dataset's record, which may be empty, and whether somebody still waits for it. */
  onCreated: (dataset: JsonObject, isAwaited: boolean) => unknown
  /** Left out where the backend alone judges the name. */
  conflict?: NameConflict
}

export type DatasetCopy = ReturnType<typeof useDatasetCopy>

/** Makes a new dataset out of another one, under a name that the operator confirms. */
export function useDatasetCopy({ create, onCreated, conflict }: DatasetCopyOptions) {
  const [name, setName] = useState<string | null>(null)
  const [error, setError] = useState('')
  const [busy, setBusy] = useState(false)
  const isAwaited = useIsAwaited()
  // The copy under way may be in the list already.
  const nameError = conflict && (busy ? '' : conflict.messageFor(name ?? ''))

  async function submit() {
    const submitted = name?.trim()
    if (busy || !submitted || nameError) return
    isAwaited.current = true
    setBusy(true)
    setError('')
    try {
      const dataset = await makeDataset(submitted, () => create(submitted))
      if (isAwaited.current) setName(null)
      onCreated(dataset, isAwaited.current)
    } catch (failure) {
      if (!isAwaited.current) showActionFailure(failure)
      else if (!conflict?.takes(failure, submitted)) setError(describeApiError(failure))
    } finally {
      setBusy(false)
    }
  }

  return {
    /** Null while nobody is asked. */
    name,
    /** Undefined where the backend alone judges the name. */
    nameError,
    error,
    busy,
    open(proposedName: string) {
      conflict?.forget()
      setError('')
      setName(proposedName)
    },
    /** A copy under way goes on. */
    close() {
      isAwaited.current = false
      setName(null)
    },
    rename: setName,
    submit,
  }
}
