import { asRecord, firstPresent, type JsonObject } from '../../../shared/records/record'
import { str } from '../../../shared/records/settingsRecord'

export type BillingCheckoutUiStatus =
  'awaiting_payment' | 'reviewing' | 'paid' | 'payment_failed' | 'fulfilled' | 'failed'

const BILLING_CHECKOUT_TERMINAL_STATUSES: readonly string[] = ['fulfilled', 'failed', 'payment_failed']

export const billingCheckoutPollIsTerminal = (status: string) => BILLING_CHECKOUT_TERMINAL_STATUSES.includes(status)

const FAILED = [
  ...['closed', 'fulfillment_failed', 'refunded', 'partially_refunded', 'expired', 'cancelled', 'canceled', 'failed'],
]

/** How an order stands for the operator, from any answer about it. */
export function projectBillingCheckoutUiStatus(answer: unknown): BillingCheckoutUiStatus {
  const payload = plainRecord(answer)
  const checkout = plainRecord(payload.checkout)
  const merged = {
    ...plainRecord(payload.result),
    ...plainRecord(payload.data),
    ...checkout,
    ...plainRecord(payload.order ?? checkout.order),
    ...payload,
  }
  const billingStatus = str(firstPresent(merged, 'billing_status', 'billingStatus'), '').toLowerCase()
  const status = billingStatus || str(merged.status, 'pending_payment').toLowerCase()
  // What is merely displayed as completed counts only when billing itself says nothing.
  if (status === 'fulfilled' || status === (billingStatus ? 'granted' : 'completed')) return 'fulfilled'
  if (status === 'review') return 'reviewing'
  if (status === 'payment_failed') return 'payment_failed'
  if (FAILED.includes(status)) return 'failed'
  return status === 'paid' || status === 'fulfilling' ? 'paid' : 'awaiting_payment'
}

const plainRecord = (value: unknown): JsonObject => (Array.isArray(value) ? {} : asRecord(value))

const BILLING_CHECKOUT_POLL = {
  backgroundMaxAttempts: 20,
  backgroundIntervalMs: 3000,
  resumeBurstAttempts: 8,
  resumeBurstIntervalMs: 1500,
} as const

export type BillingCheckoutPollResult = 'pending' | 'terminal'

interface BillingCheckoutPollOptions {
  /** One question; a failure counts as "pending". */
  poll: () => Promise<BillingCheckoutPollResult>
  onAttemptLimitReached: () => void
  isVisible?: () => boolean
}

/**
 * Asks how an order stands, a limited number of times and only while the operator can see the window: none is spent
 * while they pay in the browser or with the phone. Coming back starts afresh.
 */
export function startBillingCheckoutStatusPoll({
  poll,
  onAttemptLimitReached,
  isVisible = () => document.visibilityState === 'visible',
}: BillingCheckoutPollOptions) {
  let stopped = false
  let asking = false
  let restartQueued = false
  let attempts = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  async function tick() {
    if (stopped || asking || !isVisible()) return
    asking = true
    attempts++
    const result = await poll().catch(() => 'pending' as const)
    asking = false
    if (stopped) return
    if (result === 'terminal') {
      stopped = true
    } else if (restartQueued) {
      notifyForeground()
    } else if (!isVisible()) {
      // The next foreground signal goes on.
    } else if (attempts >= BILLING_CHECKOUT_POLL.backgroundMaxAttempts) {
      onAttemptLimitReached()
    } else {
      const { resumeBurstAttempts, resumeBurstIntervalMs, backgroundIntervalMs } = BILLING_CHECKOUT_POLL
      timer = setTimeout(tick, attempts < resumeBurstAttempts ? resumeBurstIntervalMs : backgroundIntervalMs)
    }
  }

  function notifyForeground() {
    if (stopped || !isVisible()) return
    restartQueued = asking
    if (asking) return
    clearTimeout(timer)
    attempts = 0
    void tick()
  }

  function notifyBackground() {
    restartQueued = false
    clearTimeout(timer)
  }

  function stop() {
    stopped = true
    clearTimeout(timer)
  }

  notifyForeground()
  return { stop, notifyForeground, notifyBackground }
}
