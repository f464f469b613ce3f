import { createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import {
  type BackendStartupStatus,
  nextBackendReadyRevision,
  readBackendStartupStatus,
  subscribeBackendStartupStatus,
} from '../shared/desktop'

interface BackendStartup {
  /** Null before the shell's first word, and always without a shell. */
  status: BackendStartupStatus | null
  /** Grows each time the backend becomes ready; what was read before then is out of date. */
  readyRevision: number
}

const BackendStartupContext = createContext<BackendStartup | null>(null)

export function BackendStartupProvider({ children }: { children: ReactNode }) {
  const [startup, setStartup] = useState<BackendStartup>({ status: null, readyRevision: 0 })

  useEffect(() => {
    let mounted = true
    const apply = (status: BackendStartupStatus | null) => {
      if (!mounted) return
      // In one update: a screen sees the return of the backend once.
      setStartup((previous) => ({
        status,
        readyRevision: nextBackendReadyRevision(
          previous.status?.ready === true,
          status?.ready === true,
          previous.readyRevision,
        ),
      }))
    }
    readBackendStartupStatus().then(apply)
    const unsubscribe = subscribeBackendStartupStatus(apply)
    window.webui?.markBackendRecoveryReady?.()
    return () => {
      mounted = false
      unsubscribe()
    }
  }, [])

  return <BackendStartupContext value={startup}>{children}</BackendStartupContext>
}

export function useBackendStartup(): BackendStartup {
  const startup = useContext(BackendStartupContext)
  if (!startup) throw new Error('useBackendStartup must be used within BackendStartupProvider')
  return startup
}
