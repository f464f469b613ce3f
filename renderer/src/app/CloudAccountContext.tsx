/*
 * Hands a signed-out cloud account to the components beneath the provider. The provider passes one
 * module constant whose flags are false and whose actions do nothing, so readers can call any
 * action without checking for a session. The value keeps its identity between renders, and this
 * context therefore causes no redraw by itself.
 */
import { createContext, type ReactNode, useContext } from 'react'
import type { WelcomeBenefitState } from '../shared/welcomeBenefitState'

export type CloudAuthChange = 'login' | 'register' | 'logout'

export interface CloudAccount {
  accountRevision: number
  authenticated: boolean
  account: string
  sessionStatus: 'idle' | 'loading' | 'ready' | 'error'
  accountMenuOpen: boolean
  logoutOpen: boolean
  logoutBusy: boolean
  authOpen: boolean
  welcomeBenefit: WelcomeBenefitState | null
  welcomeLoading: boolean
  welcomeBusy: boolean
  welcomeError: string
  welcomeReminderOpen: boolean
  regionCurrencyReady: boolean
  setAuthOpen: (open: boolean) => void
  toggleAccountMenu: () => void
  closeAccountMenu: () => void
  openLogout: () => void
  closeLogout: () => void
  logout: () => Promise<void>
  /** Whether an account is signed in afterwards. Never rejects. */
  refreshAfterAuth: (change: CloudAuthChange) => Promise<boolean>
  openWelcomeReminder: () => void
  dismissWelcomeReminder: () => void
  claimWelcome: () => Promise<void>
}

const SIGNED_OUT: CloudAccount = {
  accountRevision: 0,
  authenticated: false,
  account: '',
  sessionStatus: 'idle',
  accountMenuOpen: false,
  logoutOpen: false,
  logoutBusy: false,
  authOpen: false,
  welcomeBenefit: null,
  welcomeLoading: false,
  welcomeBusy: false,
  welcomeError: '',
  welcomeReminderOpen: false,
  regionCurrencyReady: false,
  setAuthOpen: () => {},
  toggleAccountMenu: () => {},
  closeAccountMenu: () => {},
  openLogout: () => {},
  closeLogout: () => {},
  logout: async () => {},
  // Answers `false` because nobody is signed in afterwards, and resolves as the interface
  // promises.
  refreshAfterAuth: async () => false,
  openWelcomeReminder: () => {},
  dismissWelcomeReminder: () => {},
  claimWelcome: async () => {},
}

/**
 * The `null` default marks a missing provider, which the hook can then tell apart from a
 * signed-out account.
 */
const CloudAccountContext = createContext<CloudAccount | null>(null)

export function CloudAccountProvider({ children }: { children: ReactNode }) {
  return <CloudAccountContext value={SIGNED_OUT}>{children}</CloudAccountContext>
}

export function useCloudAccount(): CloudAccount {
  const account = useContext(CloudAccountContext)
  // A component drawn outside the provider fails here at once instead of passing for signed out.
  if (!account) throw new Error('useCloudAccount must be used within CloudAccountProvider')
  return account
}
