/*
 * Tracks whether the signed-in account may claim its welcome benefit, claims it, and decides when
 * the reminder dialog opens. The state lives in a closure made once per mount; a change goes to
 * that copy first and then to React, so asynchronous steps see the latest values. A change of
 * account first forgets and then reads. Two counters guard the replies: one drops reads that a
 * newer read has overtaken, the other drops a claim whose sign-in is over.
 */
import { type Dispatch, type SetStateAction, useEffect, useState } from 'react'
import { api, describeApiErrorNotice } from '../../shared/api'
import { useActiveTaskNavigation } from '../../shared/arms/activeTaskNavigation'
import { t } from '../../shared/i18n'
import { useQuietMoment } from '../../shared/kit/openDialogs'
import { pushToast } from '../../shared/kit/toast'
import { detectRegionCurrency } from '../../shared/regionCurrency'
import {
  claimedWelcomeBenefitFromSuccess,
  isWelcomeBenefitAlreadyClaimedError,
  isWelcomeBenefitClaimable,
  isWelcomeBenefitClaimed,
  isWelcomeBenefitProviderUnavailableError,
  preferSuccessfulWelcomeClaim,
  providerUnavailableWelcomeBenefitState,
  type WelcomeBenefitState,
  welcomeBenefitState,
} from '../../shared/welcomeBenefitState'

interface WelcomeBenefit {
  welcomeBenefit: WelcomeBenefitState | null
  welcomeLoading: boolean
  welcomeBusy: boolean
  welcomeError: string
  reminder: 'unasked' | 'requested' | 'dismissed'
}

const NOTHING: WelcomeBenefit = {
  welcomeBenefit: null,
  welcomeLoading: false,
  welcomeBusy: false,
  welcomeError: '',
  reminder: 'unasked',
}

/** What the signed-in account may claim once. */
export function useWelcomeBenefit(account: string, accountRevision: number, growAccountRevision: () => void) {
  const [{ reminder, ...state }, setState] = useState(NOTHING)
  // Made once, so the growAccountRevision of the first render is the one kept; a caller has to
  // pass one that stays valid.
  const [{ forget, read, ...actions }] = useState(() => createActions(setState, growAccountRevision))
  const { guard: runningTask } = useActiveTaskNavigation()

  // Before the read below: nothing stays for the next account.
  useEffect(() => (account ? forget : undefined), [account, forget])

  // biome-ignore lint/correctness/useExhaustiveDependencies: a claim has changed what the account may do.
  useEffect(() => {
    if (account) read(account)
  }, [account, accountRevision, read])

  const claimable = isWelcomeBenefitClaimable(state.welcomeBenefit)
  // Unasked, the dialog never covers the way to stop a machine.
  const opensByItself = useQuietMoment(claimable && reminder === 'unasked' && !runningTask)
  // On request the dialog also opens while the provider is unavailable; by itself it needs a
  // claimable benefit.
  const opensOnRequest = reminder === 'requested' && (claimable || state.welcomeBenefit?.providerUnavailable === true)
  return {
    ...state,
    ...actions,
    welcomeReminderOpen: opensByItself || opensOnRequest,
    welcomeReminderUnasked: opensByItself,
  }
}

/** A claim may have been met although its answer was lost. */
const hasClaimed = () =>
  api.getWelcomeBenefit().then(
    (report) => isWelcomeBenefitClaimed(welcomeBenefitState(report)),
    () => false,
  )

function createActions(setState: Dispatch<SetStateAction<WelcomeBenefit>>, growAccountRevision: () => void) {
  let current = NOTHING
  let lastRead = 0
  let signIn = 0
  let claimedInThisSignIn = false

  function change(part: Partial<WelcomeBenefit>) {
    current = { ...current, ...part }
    setState(current)
  }

  function afterFailedRead(error: unknown, account: string): WelcomeBenefitState | null {
    // After a claim in this sign-in, a failed read must not take the claimed state off the screen.
    if (claimedInThisSignIn) return current.welcomeBenefit
    if (!isWelcomeBenefitProviderUnavailableError(describeApiErrorNotice(error))) return null
    return providerUnavailableWelcomeBenefitState({ authenticated: true, account })
  }

  // Without a benefit to show, the revision still grows, and the read that follows fetches the
  // state. isNew is false for a claim made earlier, which gets no toast.
  function keepClaim(benefit: WelcomeBenefitState | null, isNew: boolean) {
    if (benefit) {
      claimedInThisSignIn = true
      change({ welcomeBenefit: benefit })
      if (isNew) pushToast(t('welcome.claimed', { credits: String(benefit.credits) }))
    }
    growAccountRevision()
  }

  return {
    forget() {
      // Raising both counters makes replies still under way count for nothing. NOTHING also clears
      // welcomeBusy, which the dropped claim will not do itself.
      lastRead++
      signIn++
      claimedInThisSignIn = false
      change(NOTHING)
    },

    async read(account: string) {
      const number = ++lastRead
      change({ welcomeLoading: !claimedInThisSignIn, welcomeError: '' })
      // The reply becomes a function that runs after the number check, so it works on the benefit
      // as it is then, including a claim met while the read was out. If read 1 answers after read
      // 2 has begun, 1 is not 2 and the reply is dropped.
      const answer = await api.getWelcomeBenefit().then(
        (report) => () => preferSuccessfulWelcomeClaim(current.welcomeBenefit, welcomeBenefitState(report)),
        (error: unknown) => () => afterFailedRead(error, account),
      )
      if (number === lastRead) change({ welcomeBenefit: answer(), welcomeLoading: false })
    },

    async claimWelcome() {
      const offer = current.welcomeBenefit
      if (current.welcomeBusy || offer?.claimed) return
      const claimant = signIn
      change({ welcomeBusy: true, welcomeError: '' })
      try {
        const answer = welcomeBenefitState(await api.claimWelcomeBenefit(await detectRegionCurrency()))
        if (claimant !== signIn) return
        const claimed = isWelcomeBenefitClaimed(answer)
          ? answer
          : (claimedWelcomeBenefitFromSuccess(answer) ?? claimedWelcomeBenefitFromSuccess(offer))
        keepClaim(claimed, true)
      } catch (error) {
        const notice = describeApiErrorNotice(error)
        const isOld = isWelcomeBenefitAlreadyClaimedError(notice)
        const isClaimed = isOld || (await hasClaimed())
        // Checked after hasClaimed, since the account may have changed during that wait too.
        if (claimant !== signIn) return
        if (isClaimed) keepClaim(claimedWelcomeBenefitFromSuccess(offer), !isOld)
        else change({ welcomeError: notice.message || t('welcome.claimFailed') })
      } finally {
        // After another sign-in, the flag may belong to a claim of its own.
        if (claimant === signIn) change({ welcomeBusy: false })
      }
    },

    openWelcomeReminder: () => change({ reminder: 'requested', welcomeError: '' }),
    dismissWelcomeReminder: () => change({ reminder: 'dismissed', welcomeError: '' }),
  }
}
