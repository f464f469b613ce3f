import { useState } from 'react'
import type { JsonObject } from '../../shared/api'
import { useT } from '../../shared/i18n'
import { inlineNameConflictMessage } from '../../shared/nameEdit'
import { datasetNameIsTaken } from './dataViewModel'

export type NameConflict = ReturnType<typeof useNameConflict>

/** Says at a new dataset's name that it is taken: by a listed one, or by the backend's word on one that looked free. */
export function useNameConflict(datasets: readonly JsonObject[]) {
  const t = useT()
  const [refusedName, setRefusedName] = useState<string | null>(null)
  return {
    messageFor: (name: string) =>
      datasetNameIsTaken(name, datasets) || name.trim() === refusedName ? t('data.error.datasetDuplicate') : '',
    /** Whether the failure was about the name; it is then told at the name. */
    takes(error: unknown, name: string) {
      if (!inlineNameConflictMessage(error, name)) return false
      setRefusedName(name)
      return true
    },
    forget: () => setRefusedName(null),
  }
}
