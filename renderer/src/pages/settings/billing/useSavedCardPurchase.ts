import { useState } from 'react'
import { ApiError, api } from '../../../shared/api'
import { delay } from '../../../shared/api/delay'
import { findUntil, isUnclear, leavesDoubt, writeOrFind } from '../../../shared/api/writeOrFind'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { useShown } from '../../../shared/hooks/useShown'
import { useT } from '../../../shared/i18n'
import { pushToast } from '../../../shared/kit/toast'
import { projectBillingCheckoutUiStatus } from './billingCheckoutPoll'
import { newBillingIdempotencyKey } from './billingKeys'
import { billingOrderListIdentity } from './billingOrder'
import { type OpenCharge, openChargeOf, ordersOfCharge, ordersOfPackage } from './openCharge'
import { type BillingCheckoutTarget, checkoutStatusKeys } from './pendingCheckout'
import { billingRows } from './useBillingDetails'

/** A second press so soon after a charge was meant for that charge. */
const SECOND_PRESS_MS = 1000
let lastChargeEnded = Number.NEGATIVE_INFINITY

const newKey = () => newBillingIdempotencyKey('desktop-topup')

/** By package and account. Whoever leaves the screen and comes back still has them. */
const underWay = new Map<string, Promise<unknown>>()

/** No purchase waits longer for the list of orders. Without it, an answer that is lost leaves a question. */
const LIST_LIMIT_MS = 3000
/** Billing lists an order by then, also some time after its payment. */
const ORDER_LIMIT_MS = 10_000

interface Dependencies {
  action: AsyncAction
  accountId: string
  reload: () => void
}

/** Charges the saved card at once, and never again without a question when the answer was lost. */
export function useSavedCardPurchase({ action, accountId, reload }: Dependencies) {
  const t = useT()
  const shown = useShown()
  const [doubtful, setDoubtful] = useState<{ target: BillingCheckoutTarget; cardId: string } | null>(null)

  async function charge({ productKey }: BillingCheckoutTarget, cardId: string) {
    const memory = openChargeOf(accountId, productKey)
    const doubt = memory.read()
    const result = await action.runResult(async () => {
      const charging = send(productKey, cardId, doubt, memory.keep).finally(() => underWay.delete(memory.key))
      underWay.set(memory.key, charging)
      const answer = await charging
      memory.settle()
      tellOutcome(answer, t('settings.packages.topupDone'))
    })
    lastChargeEnded = performance.now()
    const open = memory.read()
    if (!result.ok && open && isRefusal(result.error)) {
      // No refusal says anything of the charge before it. Only the key has had its day: it would be refused again.
      if (doubt || leavesDoubt(result.error)) memory.keep({ ...open, idempotencyKey: newKey() })
      else memory.settle()
    }
    reload()
  }

  function tellOutcome(order: unknown, done: string) {
    const status = projectBillingCheckoutUiStatus(order)
    if (status === 'failed' || status === 'payment_failed') throw new Error(t(checkoutStatusKeys[status]))
    const message = status === 'reviewing' ? t(checkoutStatusKeys.reviewing) : done
    // Whoever has left would otherwise come back and pay again.
    if (shown.current) action.setMessage(message)
    else pushToast(message)
  }

  async function buy(target: BillingCheckoutTarget, cardId: string) {
    if (action.busy || performance.now() - lastChargeEnded < SECOND_PRESS_MS) return
    const memory = openChargeOf(accountId, target.productKey)
    const charging = underWay.get(memory.key)
    const open = memory.read()
    if (!charging && !open) {
      await charge(target, cardId)
      return
    }
    await action.run(async () => {
      const order = await (charging ?? findPaidOrder(open!, target.productKey)).catch((error) => {
        if (charging && !leavesDoubt(error)) throw error
        // Who cannot look knows as little as who finds nothing.
      })
      if (!order) {
        setDoubtful({ target, cardId })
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
        await charge(doubtful.target, doubtful.cardId)
      },
    },
  }
}

async function send(
  packageId: string,
  cardId: string,
  doubt: OpenCharge | null,
  remember: (charge: OpenCharge) => void,
): Promise<unknown> {
  const open = doubt ?? { idempotencyKey: newKey(), ordersBefore: await knownOrders(packageId) }
  // Nothing is charged that could not be remembered.
  remember(open)
  const order = { package_id: packageId, payment_method_id: cardId, idempotency_key: open.idempotencyKey }
  return writeOrFind(
    () => api.topupCredits(order),
    async (error) =>
      leavesDoubt(error) ? findUntil(delay(ORDER_LIMIT_MS), () => findPaidOrder(open, packageId)) : undefined,
  )
}

const readOrders = async (packageId: string) => ordersOfPackage(billingRows(await api.getBillingOrders()), packageId)

const knownOrders = (packageId: string) =>
  Promise.race([
    readOrders(packageId).then((orders) => orders.map(billingOrderListIdentity)),
    delay(LIST_LIMIT_MS).then(() => undefined),
  ]).catch(() => undefined)

const findPaidOrder = async (charge: OpenCharge, packageId: string) =>
  ordersOfCharge(charge, await readOrders(packageId)).find((order) =>
    ['fulfilled', 'paid', 'reviewing'].includes(projectBillingCheckoutUiStatus(order)),
  )

const isRefusal = (error: unknown) =>
  error instanceof ApiError && Math.floor((error.status ?? 0) / 100) === 4 && !isUnclear(error)
