import { type Dispatch, type SetStateAction, useEffect, useState } from 'react'
import { api, readScreenAgain, subscribeCloudAuthInvalidation } from '../../shared/api'
import { setAnalyticsUser, trackAnalyticsEvent } from '../../shared/desktop/analytics'
import { useReturnToWindow } from '../../shared/hooks/useReturnToWindow'
import { t } from '../../shared/i18n'
import { pushToast, SESSION_ENDED } from '../../shared/kit/toast'
import { useBackendStartup } from './BackendStartupContext'
import { type CloudIdentity, NOBODY, readCloudIdentity } from './cloudIdentity'

export type CloudAuthChange = 'login' | 'register' | 'logout'

interface CloudSession {
  identity: CloudIdentity
  /** Of the last read. A failed one leaves the account as it was. */
  sessionStatus: 'idle' | 'loading' | 'ready' | 'error'
  accountRevision: number
}

const VALIDATE_AGAIN_MS = 60_000
/** Until then, somebody who is signed in may look signed out. */
const READ_AGAIN_MS = 5000

const UNKNOWN: CloudSession = { identity: NOBODY, sessionStatus: 'idle', accountRevision: 0 }

/** The page's view of the cloud session, which the local backend holds. */
export function useCloudSession() {
  const { usable, readyRevision } = useBackendStartup()
  const [session, setSession] = useState(UNKNOWN)
  const [actions] = useState(() => createActions(setSession))

  useEffect(() => subscribeCloudAuthInvalidation(actions.invalidate), [actions])

  // biome-ignore lint/correctness/useExhaustiveDependencies: a backend that has returned may know another session.
  useEffect(() => {
    if (usable) void actions.readAtStart()
  }, [usable, readyRevision, actions])

  // The operator may come back from a sign-in in the browser whose dialog is closed already.
  useReturnToWindow(actions.lookForSignIn)

  return { ...session, ...actions }
}

function createActions(setSession: Dispatch<SetStateAction<CloudSession>>) {
  // What counts now, not at the last drawing: several requests can fail in one turn.
  let current = UNKNOWN
  let lastRead = 0
  /** Replies to this read and to earlier ones come too late. */
  let lastOutdated = 0
  let signedInAt = 0
  let validation: ReturnType<typeof setTimeout> | undefined

  function change(part: Partial<CloudSession>) {
    current = { ...current, ...part }
    setSession(current)
  }

  /** What was read for another account, or for nobody, is read again. What the operator has typed stays. */
  function growAccountRevision() {
    change({ accountRevision: current.accountRevision + 1 })
    readScreenAgain()
  }

  function signOut() {
    lastOutdated = lastRead
    setAnalyticsUser(null)
    change({ identity: NOBODY })
  }

  /**
   * True when the identity is known afterwards, from this read or from something newer. A silent one takes nothing from
   * the screens until it is done.
   */
  async function read({ validateRemote, silent = false }: { validateRemote: boolean; silent?: boolean }) {
    const number = ++lastRead
    if (!silent) change({ sessionStatus: 'loading' })
    const ask = () => api.getCloudMe({ validateRemote: false })
    const readAgainIn = (ms: number) => {
      clearTimeout(validation)
      validation = setTimeout(() => void read({ validateRemote: true, silent: true }), ms)
    }
    clearTimeout(validation)
    try {
      const answer = await api.getCloudMe({ validateRemote }).catch(() => {
        // The cloud may be out of reach, which signs nobody out: what the backend has kept counts meanwhile.
        readAgainIn(VALIDATE_AGAIN_MS)
        return ask()
      })
      if (number <= lastOutdated) return true
      lastOutdated = number
      const identity = readCloudIdentity(answer)
      const { account: before } = current.identity
      if (identity.account !== before) signedInAt = performance.now()
      setAnalyticsUser(identity.userId || null)
      change({ identity, sessionStatus: 'ready' })
      // What is on the screen belongs to the other one.
      if (before && identity.account !== before) growAccountRevision()
      return true
    } catch {
      if (number <= lastOutdated) return true
      if (number === lastRead) {
        if (!silent) change({ sessionStatus: 'error' })
        readAgainIn(READ_AGAIN_MS)
      }
      return false
    }
  }

  return {
    /** The cloud may answer late: nobody who is signed in is asked to log in meanwhile. */
    async readAtStart() {
      await read({ validateRemote: false })
      await read({ validateRemote: true, silent: true })
    },
    growAccountRevision,

    /** For an error that says that the session is gone; one that was asked for before the last sign-in means another. */
    invalidate(askedAt: number) {
      if (!current.identity.account || askedAt < signedInAt) return
      signOut()
      change({ sessionStatus: 'ready' })
      growAccountRevision()
      // For a request that nobody waits for. The screen tells of the others itself.
      pushToast(t('model.cloud.loginRequired'), 'warning', { key: SESSION_ENDED })
    },

    /** Also of another account, by another program: what is shown and paid for must be of one. */
    async lookForSignIn() {
      const { account } = current.identity
      const isAsBefore = () => current.sessionStatus === 'ready' && current.identity.account === account
      if (!isAsBefore()) return
      const answer = await api.getCloudMe({ validateRemote: !account }).catch(() => null)
      const found = readCloudIdentity(answer).account
      if (!found || found === account || !isAsBefore()) return
      await read({ validateRemote: false })
      if (!account) growAccountRevision()
    },

    async refreshAfterAuth(authChange: CloudAuthChange): Promise<boolean> {
      const signedOut = authChange === 'logout'
      // At once: the read may wait long for the cloud.
      if (signedOut) {
        signOut()
        growAccountRevision()
      }
      // After a sign-in, the backend has just validated the session itself.
      const known = await read({ validateRemote: signedOut })
      const { account, userId } = current.identity
      if (!signedOut || account) growAccountRevision()
      if (!known || !account) return false
      if (!signedOut && userId) trackAnalyticsEvent('login_success', { login_method: authChange })
      return true
    },
  }
}
