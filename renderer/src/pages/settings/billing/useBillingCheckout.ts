import { useEffect, useRef, useState } from 'react'
import { api } from '../../../shared/api'
import type { RegionCurrency } from '../../../shared/api/region'
import { writeOrFind } from '../../../shared/api/writeOrFind'
import { openExternalPage } from '../../../shared/desktop/externalPage'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { useT } from '../../../shared/i18n'
import { pushToast } from '../../../shared/kit/toast'
import { asRecord, firstPresent, type JsonObject } from '../../../shared/records/record'
import { trackCancelOrder, trackServicePurchase, trackServicePurchaseSuccess } from './billingAnalytics'
import {
  checkoutExpiryErrorKeys,
  emptyBillingCheckoutExpirySelection,
  validateBillingCheckoutExpiry,
} from './billingCheckoutExpiry'
import {
  type BillingCheckoutPollResult,
  billingCheckoutPollIsTerminal,
  projectBillingCheckoutUiStatus,
} from './billingCheckoutPoll'
import { newBillingIdempotencyKey } from './billingKeys'
import { billingOrderListIdentity, billingOrderState, findBillingOrderHistoryItem } from './billingOrder'
import {
  type BillingPaymentMethod,
  paymentMethodId,
  paymentOptionsForCurrency,
  productizedBillingPaymentMethod,
} from './billingPayment'
import { isBillingProductPurchasable } from './billingProduct'
import type { SettingsBilling } from './billingViewModel'
import { creditPackageName } from './creditPackage'
import { newBillingRecords } from './newBillingRecords'
import {
  type BillingCheckoutTarget,
  checkoutTargetForOrder,
  checkoutTargetForPackage,
  isPayable,
  type PendingBillingCheckout,
  pendingCheckoutFromPayload,
  requirePaymentSurface,
} from './pendingCheckout'
import { useCheckoutStatusPoll } from './useCheckoutStatusPoll'
import type { useSavedCardPurchase } from './useSavedCardPurchase'

interface Dependencies {
  /** Billing is what the operator sees. */
  active: boolean
  billing: SettingsBilling
  /** As billing lists them; null as long as they have not been read. */
  orders: JsonObject[] | null
  regionCurrency: RegionCurrency
  action: AsyncAction
  savedCard: ReturnType<typeof useSavedCardPurchase>
  reloadSettings: () => void
  reloadDetails: () => void
  /** Where the operator learns about payment methods. */
  showHistory: () => void
}

interface Checkout {
  open: boolean
  target: BillingCheckoutTarget | null
  pending: PendingBillingCheckout | null
  paymentPageOpened: boolean
  /** Grows each time that the operator is led to a payment, which is then looked after afresh. */
  round: number
}

const CLOSED: Checkout = { open: false, target: null, pending: null, paymentPageOpened: false, round: 0 }

/** Buys credits: from the choice of a package to the day on which billing says that the order is fulfilled. */
export function useBillingCheckout({
  active,
  billing: { sources, features },
  orders,
  regionCurrency,
  action,
  savedCard,
  reloadSettings,
  reloadDetails,
  showHistory,
}: Dependencies) {
  const t = useT()
  const [{ open, target, pending, paymentPageOpened, round }, setCheckout] = useState(CLOSED)
  const [wantedMethod, setWantedMethod] = useState<BillingPaymentMethod | null>(null)
  const [expiry, setExpiry] = useState(emptyBillingCheckoutExpirySelection)
  const turns = useRef({ last: 0, shown: 0 })
  const closings = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever goes to another section has left as well.
  useEffect(() => () => void closings.current++, [active])

  // The region may become known only now, and offer other methods: what is listed, shown and ordered stays one.
  const offered = paymentOptionsForCurrency(sources.paymentOptions, regionCurrency)
  const payable = offered.filter(({ available }) => available)
  const method = (payable.find(({ id }) => id === wantedMethod) ?? payable[0])?.id ?? null

  const readExpiry = () => (target?.asksForExpiry ? validateBillingCheckoutExpiry(expiry) : null)
  const expiryErrorOf = (read: ReturnType<typeof readExpiry>) =>
    read?.valid === false ? t(checkoutExpiryErrorKeys[read.reason]) : ''

  function reload() {
    reloadSettings()
    reloadDetails()
  }

  /** Shows what was asked for at this turn, unless something newer is shown: a paid order never looks unpaid again. */
  function showAnswer(turn: number, change: (shown: Checkout) => Checkout) {
    if (turn < turns.current.shown) return false
    turns.current.shown = turn
    setCheckout(change)
    return true
  }

  function beginCheckout(next: BillingCheckoutTarget) {
    if (!features.hostedCheckout) {
      void buyDirectly(next)
      return
    }
    if (!method) {
      pushToast(t('settings.checkout.noPaymentMethods'), 'warning')
      return
    }
    setWantedMethod(null)
    setExpiry(emptyBillingCheckoutExpirySelection)
    setCheckout({ ...CLOSED, open: true, target: next })
  }

  function beginTopup(packageId: string) {
    const chosen = sources.creditPackages.find(({ id }) => id === packageId)
    if (!chosen || action.busy) return
    const product = sources.products.find(
      ({ productKey, productType }) => productKey === packageId && productType === 'grant',
    )
    if (features.hostedCheckout && !(product && isBillingProductPurchasable(product, Date.now()))) {
      pushToast(t('settings.checkout.catalogUnavailable'), 'warning')
      reloadDetails()
      return
    }
    beginCheckout(checkoutTargetForPackage(chosen, creditPackageName(chosen), product?.grantExpiresMode === 'request'))
  }

  /** Charges the saved payment method at once. */
  async function buyDirectly(next: BillingCheckoutTarget) {
    if (!features.creditTopupAvailable) return
    const saved = sources.paymentMethods.find(({ isDefault, is_default }) => (isDefault ?? is_default) === true)
    if (!saved) {
      pushToast(t('settings.payment.requiredForTopup'), 'warning')
      showHistory()
      return
    }
    await savedCard.buy(next, paymentMethodId(saved))
  }

  /** Places the order. Money moves only when the operator pays it. */
  async function createBillingCheckout() {
    if (!target || !method || !features.creditTopupAvailable || action.busy) return
    const closedBefore = closings.current
    await action.run(async () => {
      // Read anew: a time that lay ahead when it was typed may have passed.
      const expiryRead = readExpiry()
      if (expiryRead?.valid === false) throw new Error(expiryErrorOf(expiryRead))
      const request = {
        product_key: target.productKey,
        payment_method: method,
        idempotency_key: newBillingIdempotencyKey('desktop-package'),
        ...(expiryRead?.valid && expiryRead.payload),
      }
      const answer = await writeOrFind(
        () => api.topupCredits(request),
        () => takeUpPlacedOrder(target.productKey, method),
      )
      const order = pendingCheckoutFromPayload(answer, { orderNo: '', paymentMethod: method, title: target.label })
      if (!order) throw new Error('Billing checkout did not return an order number.')
      trackServicePurchase(order.orderNo, order.productKey)
      // Whoever has left meanwhile is not led to a payment; the order waits in the history.
      if (closings.current === closedBefore) await leadToPayment(order)
    })
    // The new order may be paid long after this dialog was closed.
    reloadDetails()
  }

  /** An order whose answer was lost is paid, and no second one placed. */
  async function takeUpPlacedOrder(productKey: string, method: BillingPaymentMethod) {
    const placed = (await newBillingRecords(orders)).find(
      (order) =>
        projectBillingCheckoutUiStatus(order) === 'awaiting_payment' &&
        firstPresent(order, 'product_key', 'productKey') === productKey &&
        firstPresent(order, 'payment_method', 'paymentMethod') === method,
    )
    return placed && api.retryBillingCheckout(billingOrderListIdentity(placed))
  }

  async function leadToPayment(order: PendingBillingCheckout, taken?: Partial<Checkout>) {
    requirePaymentSurface(order)
    showAnswer(++turns.current.last, (shown) => ({
      ...shown,
      ...taken,
      pending: order,
      paymentPageOpened: false,
      round: shown.round + 1,
    }))
    if (order.paymentMethod !== 'braintree' || !isPayable(order)) return
    if (!(await openExternalPage(order.checkoutUrl))) throw new Error('Could not open the secure payment page.')
    setCheckout((shown) => (shown.pending?.orderNo === order.orderNo ? { ...shown, paymentPageOpened: true } : shown))
  }

  async function syncPendingCheckout(order: PendingBillingCheckout): Promise<BillingCheckoutPollResult> {
    const turn = ++turns.current.last
    const next = pendingCheckoutFromPayload(await api.syncBillingOrder(order.orderNo), order)
    if (!next) throw new Error('Billing did not return an order status.')
    const isNews = showAnswer(turn, (shown) => {
      if (shown.pending?.orderNo !== order.orderNo) return shown
      if (next.status === 'fulfilled') return CLOSED
      // A look by hand doesn't start the automatic ones again.
      const paused = shown.pending.status === 'polling_paused' && next.status === 'awaiting_payment'
      return { ...shown, pending: paused ? { ...next, status: 'polling_paused' } : next }
    })
    if (next.status === 'fulfilled') {
      trackServicePurchaseSuccess(order.orderNo)
      pushToast(t('settings.checkout.fulfilled'), 'success', { key: order.orderNo })
    }
    const isOver = billingCheckoutPollIsTerminal(next.status)
    if (isOver) reload()
    return isOver && isNews ? 'terminal' : 'pending'
  }

  function setStatus(from: PendingBillingCheckout['status'], status: PendingBillingCheckout['status']) {
    setCheckout((shown) =>
      shown.pending?.status === from ? { ...shown, pending: { ...shown.pending, status } } : shown,
    )
  }

  // The list goes on being read when the checks have paused, and after a failed payment that is tried again in the browser.
  const listed = pending && findBillingOrderHistoryItem(orders ?? [], pending.orderNo)
  const listedStatus = listed && projectBillingCheckoutUiStatus(listed)
  const isOpen =
    pending && (!billingCheckoutPollIsTerminal(pending.status) || (listedStatus ?? pending.status) !== pending.status)
  useCheckoutStatusPoll(
    isOpen ? `${pending.orderNo} ${round} ${listedStatus}` : null,
    async () => {
      if (!pending) return 'terminal'
      setStatus('polling_paused', 'awaiting_payment')
      return syncPendingCheckout(pending)
    },
    () => setStatus('awaiting_payment', 'polling_paused'),
  )

  /** What is known of an order before billing answers; null for one that cannot be paid through here. */
  function pendingFallbackForOrder(orderNo: string): PendingBillingCheckout | null {
    if (pending?.orderNo === orderNo) return pending
    const row = findBillingOrderHistoryItem(orders ?? [], orderNo)
    const method = productizedBillingPaymentMethod(firstPresent(row ?? {}, 'payment_method', 'paymentMethod'))
    return row && method && pendingCheckoutFromPayload(row, { orderNo, title: t('settings.orders.title') })
  }

  async function retryBillingOrderCheckout(orderNo: string) {
    const known = pendingFallbackForOrder(orderNo)
    if (!known || action.busy) return
    const closedBefore = closings.current
    await action.run(async () => {
      const order = pendingCheckoutFromPayload(await api.retryBillingCheckout(orderNo), known)
      if (!order) throw new Error('Billing checkout did not return an order number.')
      // Whoever has put it off meanwhile is not led back.
      if (closings.current !== closedBefore) return
      await leadToPayment(order, {
        open: true,
        target: checkoutTargetForOrder(order, findBillingOrderHistoryItem(orders ?? [], orderNo)),
      })
    })
    // Also after a refusal: the order is then no longer what the list says.
    reloadDetails()
  }

  async function cancelPendingBillingOrder(orderNo: string) {
    if (action.busy) return
    const known = pendingFallbackForOrder(orderNo) ?? { orderNo, title: t('settings.orders.title') }
    const cancelled = await action.run(async () => {
      const answer = await writeOrFind(
        () => api.cancelBillingOrder(orderNo),
        async () => {
          const seen = asRecord(await api.getBillingOrder(orderNo))
          return ['closed', 'cancelled', 'canceled'].includes(billingOrderState(seen)) ? seen : undefined
        },
      )
      const order = pendingCheckoutFromPayload(answer, known)
      showAnswer(++turns.current.last, (shown) =>
        order && shown.pending?.orderNo === orderNo ? { ...shown, pending: order } : shown,
      )
    })
    if (cancelled) trackCancelOrder(orderNo)
    reload()
  }

  return {
    beginTopup,
    retryBillingOrderCheckout,
    cancelPendingBillingOrder,
    /** Null while there is nothing to buy or to pay. */
    dialog: open &&
      target && {
        target,
        paymentOptions: offered,
        selectedPaymentMethod: method,
        pendingCheckout: pending,
        paymentPageOpened,
        creating: action.busy,
        expirySelection: expiry,
        expiryError: expiryErrorOf(readExpiry()),
        onSelectPaymentMethod: setWantedMethod,
        onExpiryChange: setExpiry,
        onConfirm: createBillingCheckout,
        onCheckStatus: () => pending && action.run(() => syncPendingCheckout(pending)),
        onRetryOrder: () => pending && retryBillingOrderCheckout(pending.orderNo),
        onCancelOrder: () => pending && cancelPendingBillingOrder(pending.orderNo),
        onClose() {
          closings.current++
          setCheckout(CLOSED)
        },
      },
  }
}
