import { useState } from 'react'
import { ApiError, api } from '../../../shared/api'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { useT } from '../../../shared/i18n'
import { pushToast } from '../../../shared/kit/toast'
import type { JsonObject } from '../../../shared/records/record'
import { newBillingIdempotencyKey } from './billingKeys'
import { billingOrderListIdentity } from './billingOrder'
import { isCharged, type OpenCharge, openChargeOf } from './openCharge'
import type { BillingCheckoutTarget } from './pendingCheckout'
import { billingRows } from './useBillingDetails'

/** A second press so soon after a charge was meant for that charge. */
const SECOND_PRESS_MS = 1000
let lastChargeEnded = Number.NEGATIVE_INFINITY

interface Dependencies {
  action: AsyncAction
  accountId: string
  balance: number | null
  /** Null as long as they have not been read. */
  orders: JsonObject[] | null
  reload: () => void
}

/** Charges the saved card at once, and never again without a question when the answer was lost. */
export function useSavedCardPurchase({ action, accountId, balance, orders, reload }: Dependencies) {
  const t = useT()
  const [doubtful, setDoubtful] = useState<{ target: BillingCheckoutTarget; cardId: string; open: OpenCharge } | null>(
    null,
  )

  async function charge({ productKey }: BillingCheckoutTarget, cardId: string, charge: OpenCharge) {
    const memory = openChargeOf(accountId, productKey)
    const order = { package_id: productKey, payment_method_id: cardId, idempotency_key: charge.idempotencyKey }
    const result = await action.runResult(async () => {
      // Nothing is charged that could not be remembered.
      memory.keep(charge)
      await api.topupCredits(order)
    }, t('settings.packages.topupDone'))
    lastChargeEnded = performance.now()
    if (result.ok || isRefused(result.error)) memory.settle()
    reload()
  }

  async function buy(target: BillingCheckoutTarget, cardId: string) {
    if (action.busy || performance.now() - lastChargeEnded < SECOND_PRESS_MS) return
    const memory = openChargeOf(accountId, target.productKey)
    const open = memory.read()
    if (!open) {
      await charge(target, cardId, {
        idempotencyKey: newBillingIdempotencyKey('desktop-topup'),
        balance,
        orders: orders?.map(billingOrderListIdentity) ?? null,
      })
      return
    }
    await action.run(async () => {
      const [account, ordersNow] = await Promise.all([api.getAccount(), api.getBillingOrders()])
      if (!isCharged(open, target.productKey, account, billingRows(ordersNow))) {
        setDoubtful({ target, cardId, open })
        return
      }
      memory.settle()
      lastChargeEnded = performance.now()
      pushToast(t('settings.packages.topupDone'))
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

/** "Exists already" may be the answer to the charge itself, sent a second time. */
function isRefused(error: unknown) {
  return error instanceof ApiError && error.status !== null && error.status < 500 && error.status !== 409
}
