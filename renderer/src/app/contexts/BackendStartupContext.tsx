import { createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import {
  type BackendStartupStatus,
  nextBackendReadyRevision,
  readBackendStartupStatus,
  shouldLoadBackendResources,
  subscribeBackendStartupStatus,
} from '../../shared/desktop/desktop'

interface StartupState {
  /** Null before the shell's first word, and always without a shell. */
  status: BackendStartupStatus | null
  /** Grows each time the backend becomes ready; what was read before then is out of date. */
  readyRevision: number
}

interface BackendStartup extends StartupState {
  /** Whether anything may call the backend without the operator's doing. */
  usable: boolean
}

const BackendStartupContext = createContext<BackendStartup | null>(null)

export function BackendStartupProvider({ children }: { children: ReactNode }) {
  const [startup, setStartup] = useState<StartupState>({ status: null, readyRevision: 0 })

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

  const usable = shouldLoadBackendResources(startup.status, window.webui?.appMode)
  return <BackendStartupContext value={{ ...startup, usable }}>{children}</BackendStartupContext>
}

export function useBackendStartup(): BackendStartup {
  const startup = useContext(BackendStartupContext)
  if (!startup) throw new Error('useBackendStartup must be used within BackendStartupProvider')
  return startup
}
