import type { Translator } from '../../shared/i18n'
import type { Tone } from '../../shared/layout'
import { asRecord, firstPresent, type ProjectRecord, str } from '../../shared/project'
import { nonNegative, signedNumber, trainingCreditsDisplayCount } from './trainingHardware'

/** The cloud's estimate for one GPU, step count and policy. Amounts are ledger credits. */
type MaybeQuote = ProjectRecord | null

export type TrainingBudgetStatus = 'unknown' | 'sufficient' | 'insufficient'

export const trainingBillingPrecheckEstimatedCredits = (quote: MaybeQuote) =>
  nonNegative(firstPresent(quote ?? {}, 'estimated_credits', 'estimatedCredits'))

export const trainingBillingPrecheckAvailableCredits = (quote: MaybeQuote) =>
  signedNumber(firstPresent(quote ?? {}, 'available_credits', 'availableCredits'))

export const trainingBillingPrecheckReason = (quote: MaybeQuote) => str(quote?.reason, '').toLowerCase()

function quotedSteps(quote: ProjectRecord): number | null {
  const steps = nonNegative(firstPresent(quote, 'train_steps', 'trainSteps'))
  return Number.isInteger(steps) && steps ? steps : null
}

export function trainingBillingPrecheckBudgetStatus(quote: MaybeQuote): TrainingBudgetStatus {
  if (!quote) return 'unknown'
  const canStart = firstPresent(quote, 'can_start', 'canStart')
  if (canStart === true) return 'sufficient'
  if (canStart === false) {
    const lacksCredits = ['insufficient_credits', 'insufficientcredits'].includes(trainingBillingPrecheckReason(quote))
    return lacksCredits ? 'insufficient' : 'unknown'
  }
  const estimate = trainingBillingPrecheckEstimatedCredits(quote)
  const balance = trainingBillingPrecheckAvailableCredits(quote)
  if (estimate === null || balance === null) return 'unknown'
  return balance >= estimate ? 'sufficient' : 'insufficient'
}

/** Whether the quote is for exactly what is on the screen. */
export function trainingBillingPrecheckMatchesRequest(
  quote: MaybeQuote,
  gpuType: string,
  trainSteps: number | null,
  policy = '',
): boolean {
  if (!quote || !gpuType || !trainSteps || str(quote.model, '') !== gpuType) return false
  const quotedPolicy = str(firstPresent(quote, 'policy', 'policyType', 'policy_type'), '').toLowerCase()
  const wantedPolicy = policy.trim().toLowerCase()
  if (quotedPolicy && wantedPolicy && quotedPolicy !== wantedPolicy) return false
  const steps = quotedSteps(quote)
  if (steps === null) return trainingBillingPrecheckReason(quote) === 'train_steps_too_large'
  return steps === trainSteps
}

/** The balance in ledger credits, below zero for arrears; null when the wallet does not tell. */
export function billingWalletCredits(wallet: ProjectRecord | null): number | null {
  const balance = signedNumber(firstPresent(wallet ?? {}, 'creditsRemaining', 'credits_remaining'))
  if (balance !== null) return balance
  const parts = (Array.isArray(wallet?.credits) ? wallet.credits : [])
    .map((part) => signedNumber(firstPresent(asRecord(part), 'live', 'balance', 'amount')))
    .filter((part) => part !== null)
  return parts.length > 0 ? parts.reduce((sum, part) => sum + part, 0) : null
}

interface BudgetSituation {
  loading: boolean
  quote: MaybeQuote
  ready: boolean
}

/** What the operator is told about the charge before saying yes to it. */
export function trainingBudgetNotice(
  { loading, quote, ready }: BudgetSituation,
  t: Translator,
): { tone: Tone; message: string } {
  if (loading) return { tone: 'neutral', message: t('common.loading') }
  const count = trainingCreditsDisplayCount(trainingBillingPrecheckEstimatedCredits(quote))
  const charge = count === null ? '' : t('model.hardware.budgetSufficient', { count })
  if (trainingBillingPrecheckBudgetStatus(quote) === 'insufficient') {
    return { tone: 'bad', message: [t('model.hardware.insufficientCredits'), charge].filter(Boolean).join(' ') }
  }
  if (trainingBillingPrecheckReason(quote) === 'train_steps_too_large') {
    return { tone: 'warning', message: t('model.trainStepsTooLarge') }
  }
  if (ready && charge) return { tone: 'good', message: charge }
  return { tone: 'warning', message: t('model.hardware.budgetUnavailable') }
}
