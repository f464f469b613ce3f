import { createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import { api } from '../../shared/api'
import { useBackendStartup } from './BackendStartupContext'

const AppVersionContext = createContext<string | null>(null)

export function AppVersionProvider({ children }: { children: ReactNode }) {
  const { usable, readyRevision } = useBackendStartup()
  const [label, setLabel] = useState('')

  // biome-ignore lint/correctness/useExhaustiveDependencies: a backend that has returned may answer now.
  useEffect(() => {
    if (!usable) return
    let current = true
    api.fetchAppVersion().then((answer) => {
      if (current) setLabel(answer)
    })
    return () => {
      current = false
    }
  }, [usable, readyRevision])

  return <AppVersionContext value={label}>{children}</AppVersionContext>
}

/** The product's version as the top bar shows it; "" until the backend has told it. */
export function useAppVersion(): string {
  const label = useContext(AppVersionContext)
  if (label === null) throw new Error('useAppVersion must be used within AppVersionProvider')
  return label
}
