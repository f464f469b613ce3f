import { useCallback, useState } from 'react'
import { api, describeApiError } from './api'
import { asRecord, type JsonObject } from './records/record'

/** Who the backend is at the hub. A session that could not be read is no missing one: nobody is asked for a token. */
export function useHuggingFaceSession() {
  const [state, setState] = useState<{ session: JsonObject | null; error: string }>({ session: null, error: '' })

  const take = useCallback((session: unknown) => setState({ session: asRecord(session), error: '' }), [])

  /** Null when it could not be read. */
  const read = useCallback(async (): Promise<JsonObject | null> => {
    try {
      const session = asRecord(await api.getHuggingFaceSession())
      take(session)
      return session
    } catch (error) {
      setState({ session: null, error: describeApiError(error) })
      return null
    }
  }, [take])

  return { ...state, read, take }
}
