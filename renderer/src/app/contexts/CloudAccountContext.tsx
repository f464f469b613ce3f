import { createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import { api, describeApiErrorNotice } from '../../shared/api'
import { writeOrFind } from '../../shared/api/writeOrFind'
import { t } from '../../shared/i18n'
import { pushNoticeToast, pushToast } from '../../shared/kit/toast'
import { asRecord } from '../../shared/records/record'
import { useRegionCurrencyReady } from '../../shared/useRegionCurrency'
import { useCloudSession } from './useCloudSession'
import { useWelcomeBenefit } from './useWelcomeBenefit'

const CloudAccountContext = createContext<ReturnType<typeof useCloudAccountState> | null>(null)

export function CloudAccountProvider({ children }: { children: ReactNode }) {
  return <CloudAccountContext value={useCloudAccountState()}>{children}</CloudAccountContext>
}

export function useCloudAccount() {
  const account = useContext(CloudAccountContext)
  if (!account) throw new Error('useCloudAccount must be used within CloudAccountProvider')
  return account
}

function useCloudAccountState() {
  const { identity, sessionStatus, accountRevision, growAccountRevision, refreshAfterAuth } = useCloudSession()
  const { account } = identity
  const [lastAccount, setLastAccount] = useState(account)
  if (account && account !== lastAccount) setLastAccount(account)
  const benefit = useWelcomeBenefit(account, accountRevision, growAccountRevision)
  const regionCurrencyReady = useRegionCurrencyReady()
  const [authOpen, setAuthOpen] = useState(false)
  const [accountMenuOpen, setAccountMenuOpen] = useState(false)
  const [logoutOpen, setLogoutOpen] = useState(false)
  const [logoutBusy, setLogoutBusy] = useState(false)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a question about one account is not answered for the next.
  useEffect(() => {
    setAccountMenuOpen(false)
    setLogoutOpen(false)
  }, [account])

  async function logout() {
    if (logoutBusy) return
    setLogoutBusy(true)
    try {
      await writeOrFind(api.logoutCloud, async () =>
        asRecord(await api.getCloudMe()).authenticated === false ? null : undefined,
      )
    } catch (error) {
      const notice = describeApiErrorNotice(error)
      pushNoticeToast({ ...notice, message: notice.message || t('settings.cloud.logout') })
      return
    } finally {
      setLogoutBusy(false)
    }
    setLogoutOpen(false)
    // The account is signed out already; the read that follows may wait long for the cloud.
    refreshAfterAuth('logout')
    pushToast(t('settings.cloud.logoutDone'))
  }

  return {
    ...benefit,
    account,
    authenticated: account !== '',
    /** Also after it was signed out: what was typed for it waits for its return, and is nothing for another one. */
    lastAccount,
    /** Grows with every change of the account; what was read for an earlier one is out of date. */
    accountRevision,
    sessionStatus,
    regionCurrencyReady,
    authOpen,
    setAuthOpen,
    accountMenuOpen,
    toggleAccountMenu: () => setAccountMenuOpen((open) => !open),
    closeAccountMenu: () => setAccountMenuOpen(false),
    logoutOpen,
    logoutBusy,
    openLogout() {
      setAccountMenuOpen(false)
      setLogoutOpen(true)
    },
    closeLogout: () => setLogoutOpen(false),
    logout,
    /** Reads the session anew; true when an account is signed in afterwards. Never rejects. */
    refreshAfterAuth,
  }
}
