import { useState } from 'react'
import { ApiError, api } from '../../../shared/api'
import { writeOrFind } from '../../../shared/api/writeOrFind'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { useT } from '../../../shared/i18n'
import { projectBillingCheckoutUiStatus } from './billingCheckoutPoll'
import { newBillingIdempotencyKey } from './billingKeys'
import { findOrderOfCharge, type OpenCharge, openChargeOf } from './openCharge'
import { type BillingCheckoutTarget, checkoutStatusKeys } from './pendingCheckout'
import { billingRows } from './useBillingDetails'

/** A second press so soon after a charge was meant for that charge. */
const SECOND_PRESS_MS = 1000
let lastChargeEnded = Number.NEGATIVE_INFINITY

const newKey = () => newBillingIdempotencyKey('desktop-topup')

/** By package and account. Whoever leaves the screen and comes back still has them. */
const underWay = new Map<string, Promise<unknown>>()

/** The longest that a charge is under way: a page that is closed meanwhile learns of no end. */
const CHARGE_LIMIT_MS = 60_000

interface Dependencies {
  action: AsyncAction
  accountId: string
  reload: () => void
}

/** Charges the saved card at once, and never again without a question when the answer was lost. */
export function useSavedCardPurchase({ action, accountId, reload }: Dependencies) {
  const t = useT()
  const [doubtful, setDoubtful] = useState<{ target: BillingCheckoutTarget; cardId: string; open: OpenCharge } | null>(
    null,
  )

  async function charge({ productKey }: BillingCheckoutTarget, cardId: string, doubt: OpenCharge | null) {
    const memory = openChargeOf(accountId, productKey)
    const idempotencyKey = doubt?.idempotencyKey ?? newKey()
    const order = { package_id: productKey, payment_method_id: cardId, idempotency_key: idempotencyKey }
    const startedAt = Date.now()
    const result = await action.runResult(async () => {
      // Nothing is charged that could not be remembered.
      memory.keep({ idempotencyKey, startedAt, endedAt: startedAt + CHARGE_LIMIT_MS })
      const charging = writeOrFind(
        () => api.topupCredits(order),
        () => {
          const ended = { idempotencyKey, startedAt, endedAt: Date.now() }
          memory.keep(ended)
          return findPaidOrder(ended, productKey)
        },
      ).finally(() => underWay.delete(memory.key))
      underWay.set(memory.key, charging)
      const answer = await charging
      memory.settle()
      tellOutcome(answer, t('settings.packages.topupDone'))
    })
    lastChargeEnded = performance.now()
    const open = memory.read()
    if (!result.ok && open && isRefused(result.error)) {
      // "Exists already" may be the answer to the charge itself, sent a second time, and no refusal says anything of the
      // charge before it. Only the key has had its day: it would be refused again.
      const isDoubtful = doubt !== null || [408, 409].includes(result.error.status)
      if (isDoubtful) memory.keep({ ...open, ...doubt, idempotencyKey: newKey() })
      else memory.settle()
    }
    reload()
  }

  function tellOutcome(order: unknown, done: string) {
    const status = projectBillingCheckoutUiStatus(order)
    if (status === 'failed' || status === 'payment_failed') throw new Error(t(checkoutStatusKeys[status]))
    action.setMessage(status === 'reviewing' ? t(checkoutStatusKeys.reviewing) : done)
  }

  async function buy(target: BillingCheckoutTarget, cardId: string) {
    if (action.busy || performance.now() - lastChargeEnded < SECOND_PRESS_MS) return
    const memory = openChargeOf(accountId, target.productKey)
    const open = memory.read()
    if (!open) {
      await charge(target, cardId, null)
      return
    }
    await action.run(async () => {
      // Who cannot look knows as little as who finds nothing.
      const seen = underWay.get(memory.key) ?? findPaidOrder(open, target.productKey)
      const order = await seen.catch(() => undefined)
      if (!order) {
        setDoubtful({ target, cardId, open })
        return
      }
      memory.settle()
      lastChargeEnded = performance.now()
      tellOutcome(order, t('settings.chargeAgain.notNeeded', { name: target.label }))
      reload()
    })
  }

  return {
    buy,
    /** Asked when nothing shows whether the last charge went through; null otherwise. */
    question: doubtful && {
      name: doubtful.target.label,
      busy: action.busy,
      onClose: () => setDoubtful(null),
      async onConfirm() {
        setDoubtful(null)
        await charge(doubtful.target, doubtful.cardId, doubtful.open)
      },
    },
  }
}

async function findPaidOrder(charge: OpenCharge, packageId: string) {
  const order = findOrderOfCharge(charge, packageId, billingRows(await api.getBillingOrders()))
  return order && ['fulfilled', 'paid', 'reviewing'].includes(projectBillingCheckoutUiStatus(order)) ? order : undefined
}

/** An answer that cannot be read, or one of a gateway on the way, refuses nothing. */
const isRefused = (error: unknown): error is ApiError & { status: number } =>
  error instanceof ApiError && error.status !== null && error.status >= 400 && error.status < 500
