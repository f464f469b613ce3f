import { useEffect, useState } from 'react'
import { api } from '../../shared/api'
import { useResource } from '../../shared/hooks/useResource'
import { useReturnToWindow } from '../../shared/hooks/useReturnToWindow'
import { asRecord } from '../../shared/records/record'
import { useCreditBalance } from '../../shared/useCreditBalance'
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

  const credits = useCreditBalance(enabled, moneyKey)
  const isPriced = enabled && gpuType !== ''
  const precheck = useResource(
    async () =>
      isPriced && settledSteps
        ? asRecord(await api.getCloudTrainingBillingPrecheck(gpuType, settledSteps, policy))
        : null,
    [isPriced, gpuType, settledSteps, policy, moneyKey],
  )
  // It also says whether the credits are enough.
  useReturnToWindow(() => void precheck.reload({ silent: true }))

  const answer = precheck.status === 'ready' ? precheck.data : null
  // An answer for anything else than what is on the screen is no price for it.
  const quote = trainingBillingPrecheckMatchesRequest(answer, gpuType, trainSteps, policy) ? answer : null
  const isReading = precheck.status === 'loading' || precheck.status === 'idle'
  const loading = isPriced && trainSteps !== null && (isReading || settledSteps !== trainSteps)
  const balance = trainingBillingPrecheckAvailableCredits(quote) ?? credits.balance
  return {
    quote,
    loading,
    /** The price may have told the balance already. */
    walletLoading: credits.loading && balance === null,
    balance,
    ready:
      !loading &&
      trainingBillingPrecheckEstimatedCredits(quote) !== null &&
      trainingBillingPrecheckBudgetStatus(quote) !== 'unknown',
    /** Asks for the price anew. */
    renew: () => precheck.reload(),
  }
}
