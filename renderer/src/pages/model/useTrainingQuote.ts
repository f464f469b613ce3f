import { useEffect, useState } from 'react'
import { api } from '../../shared/api'
import { billingWalletCredits } from '../../shared/credits'
import { useResource } from '../../shared/hooks/useResource'
import { asRecord } from '../../shared/records/record'
import {
  trainingBillingPrecheckAvailableCredits,
  trainingBillingPrecheckBudgetStatus,
  trainingBillingPrecheckEstimatedCredits,
  trainingBillingPrecheckMatchesRequest,
} from './trainingQuote'

const TYPING_PAUSE_MS = 400

interface TrainingQuoteOptions {
  enabled: boolean
  /** Empty without a cloud GPU. */
  gpuType: string
  trainSteps: number | null
  policy: string
  /** Whatever may have moved the balance: the account, a training that began or ended. */
  moneyKey: string
}

/** What the training on the screen would cost, and what there is to pay it with. */
export function useTrainingQuote({ enabled, gpuType, trainSteps, policy, moneyKey }: TrainingQuoteOptions) {
  const [settledSteps, settleSteps] = useState(trainSteps)
  useEffect(() => {
    const timer = setTimeout(() => settleSteps(trainSteps), TYPING_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [trainSteps])

  const wallet = useResource(async () => (enabled ? asRecord(await api.getBillingWallet()) : null), [enabled, moneyKey])
  const isPriced = enabled && gpuType !== ''
  const precheck = useResource(
    async () =>
      isPriced && settledSteps
        ? asRecord(await api.getCloudTrainingBillingPrecheck(gpuType, settledSteps, policy))
        : null,
    [isPriced, gpuType, settledSteps, policy, moneyKey],
  )

  const answer = precheck.status === 'ready' ? precheck.data : null
  // An answer for anything else than what is on the screen is no price for it.
  const quote = trainingBillingPrecheckMatchesRequest(answer, gpuType, trainSteps, policy) ? answer : null
  const isReading = precheck.status === 'loading' || precheck.status === 'idle'
  const loading = isPriced && trainSteps !== null && (isReading || settledSteps !== trainSteps)
  const walletBalance = wallet.status === 'ready' ? billingWalletCredits(wallet.data) : null
  return {
    quote,
    loading,
    walletLoading: enabled && (wallet.status === 'loading' || wallet.status === 'idle'),
    balance: trainingBillingPrecheckAvailableCredits(quote) ?? walletBalance,
    ready:
      !loading &&
      trainingBillingPrecheckEstimatedCredits(quote) !== null &&
      trainingBillingPrecheckBudgetStatus(quote) !== 'unknown',
    /** Asks for the price anew. */
    renew: () => precheck.reload(),
  }
}
