/*
 * Reads the cloud's quotes and turns them into a budget status, a text for the charge and a notice
 * with its tone. Fields are accepted in snake case and camel case alike. The notice builds on the
 * status and the charge text, but none of these checks whether the quote belongs to the current
 * choice; trainingBillingPrecheckMatchesRequest answers that separately.
 */
import { creditsText, nonNegativeNumber, signedNumber } from '../../shared/credits'
import type { Translator } from '../../shared/i18n'
import type { Tone } from '../../shared/kit/layout'
import { firstPresent, type JsonObject, str } from '../../shared/records/record'

/** The cloud's estimate for one GPU, step count and policy. Amounts are ledger credits. */
type MaybeQuote = JsonObject | null

type TrainingBudgetStatus = 'unknown' | 'sufficient' | 'insufficient'

export const trainingBillingPrecheckEstimatedCredits = (quote: MaybeQuote) =>
  nonNegativeNumber(firstPresent(quote ?? {}, 'estimated_credits', 'estimatedCredits'))

/**
 * Signed, unlike the estimate, because a balance can be below zero: -20 against an estimate of 500
 * must read as insufficient.
 */
export const trainingBillingPrecheckAvailableCredits = (quote: MaybeQuote) =>
  signedNumber(firstPresent(quote ?? {}, 'available_credits', 'availableCredits'))

const trainingBillingPrecheckReason = (quote: MaybeQuote) => str(quote?.reason, '').toLowerCase()

const isTooLong = (quote: MaybeQuote) => trainingBillingPrecheckReason(quote) === 'train_steps_too_large'

function quotedSteps(quote: JsonObject): number | null {
  const steps = nonNegativeNumber(firstPresent(quote, 'train_steps', 'trainSteps'))
  // Zero and fractions count as no step count at all.
  return Number.isInteger(steps) && steps ? steps : null
}

export function trainingBillingPrecheckBudgetStatus(quote: MaybeQuote): TrainingBudgetStatus {
  if (!quote) return 'unknown'
  const canStart = firstPresent(quote, 'can_start', 'canStart')
  // The cloud's own verdict goes before any comparison of amounts.
  if (canStart === true) return 'sufficient'
  if (canStart === false) {
    // A refusal for another reason, such as maintenance, says nothing about the balance.
    const lacksCredits = ['insufficient_credits', 'insufficientcredits'].includes(trainingBillingPrecheckReason(quote))
    return lacksCredits ? 'insufficient' : 'unknown'
  }
  const estimate = trainingBillingPrecheckEstimatedCredits(quote)
  const balance = trainingBillingPrecheckAvailableCredits(quote)
  // Compared with null because 0 is a valid amount on both sides.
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
  // The GPU must match to the letter; an empty GPU or a step count of null or 0 matches nothing.
  if (!quote || !gpuType || !trainSteps || str(quote.model, '') !== gpuType) return false
  const quotedPolicy = str(firstPresent(quote, 'policy', 'policyType', 'policy_type'), '').toLowerCase()
  const wantedPolicy = policy.trim().toLowerCase()
  // Policies can only disagree when both sides name one.
  if (quotedPolicy && wantedPolicy && quotedPolicy !== wantedPolicy) return false
  const steps = quotedSteps(quote)
  // A refusal for too many steps may come without a step count, and then fits any count. Any other
  // quote without one fits none.
  return steps === null ? isTooLong(quote) : steps === trainSteps
}

interface BudgetSituation {
  quote: MaybeQuote
  ready: boolean
}

/** What the training will cost, as far as the cloud has told. */
export function trainingChargeText({ quote, ready }: BudgetSituation, t: Translator): string {
  // Asked before ready, so that this refusal is told in any case.
  if (isTooLong(quote)) return t('model.trainStepsTooLarge')
  const credits = trainingBillingPrecheckEstimatedCredits(quote)
  if (!ready || credits === null) return t('model.hardware.budgetUnavailable')
  return t('model.hardware.budgetSufficient', { count: creditsText(credits) })
}

/** What the operator is told about the charge before saying yes to it. */
export function trainingBudgetNotice(
  { loading, quote, ready }: BudgetSituation & { loading: boolean },
  t: Translator,
): { tone: Tone; message: string } {
  // Comes first, so that a quote from before is not shown while a new one is being fetched.
  if (loading) return { tone: 'neutral', message: t('common.loading') }
  const charge = trainingChargeText({ quote, ready }, t)
  // Does not depend on ready: missing credits are told even then, only without the charge, which
  // the filter drops as false.
  if (trainingBillingPrecheckBudgetStatus(quote) === 'insufficient') {
    return {
      tone: 'bad',
      message: [t('model.hardware.insufficientCredits'), ready && charge].filter(Boolean).join(' '),
    }
  }
  return { tone: ready && !isTooLong(quote) ? 'good' : 'warning', message: charge }
}
