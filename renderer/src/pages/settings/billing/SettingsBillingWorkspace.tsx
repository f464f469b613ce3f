/*
 * Keeps the state of the billing section and joins the hooks that work on it. The details read for
 * the chosen tab become a view model, and the order rows among them feed the hooks for order
 * detail, redemption, unsettled orders and checkout. Those that can change something are handed
 * reload functions, so the result comes back through the same reads. Checkout comes last because
 * it takes both the view model and the saved card purchase.
 */
import { useEffect, useState } from 'react'
import type { AsyncAction } from '../../../shared/hooks/useAsyncAction'
import { type Language, useT } from '../../../shared/i18n'
import { useRegionCurrency } from '../../../shared/useRegionCurrency'
import { type SettingsAccount, settingsDateTimeText } from '../data/settingsAccount'
import type { SettingsParts } from '../data/useSettingsParts'
import { BillingCheckoutModal } from './BillingCheckoutModal'
import { BillingOrderDetail } from './BillingOrderDetail'
import { createBillingMutationKeys } from './billingKeys'
import { buildSettingsBillingViewModel } from './billingViewModel'
import { ChargeAgainDialog } from './ChargeAgainDialog'
import { SettingsBillingSection } from './SettingsBillingSection'
import { useBillingCheckout } from './useBillingCheckout'
import { type BillingTab, useBillingDetails } from './useBillingDetails'
import { useBillingOrderDetail } from './useBillingOrderDetail'
import { useBillingRedemption } from './useBillingRedemption'
import { useSavedCardPurchase } from './useSavedCardPurchase'
import { useUnsettledOrders } from './useUnsettledOrders'
import '../../../styles/billing.css'

interface SettingsBillingWorkspaceProps {
  /** Its section is chosen. The workspace stays when another one is, and keeps its state. */
  active: boolean
  packages: Pick<SettingsParts['creditPackages'], 'value' | 'loading' | 'missing'>
  account: SettingsAccount
  /** The operator's, for the texts of the catalog. */
  language: Language
  /** The screen's one action runner, which also shows how an action went. */
  action: AsyncAction
  /** Reads the settings and the account again, without a sign of it on the screen. */
  reloadSettings: () => void
  onOpenCloudAuth: () => void
  /** While one order fills the screen, the sections' buttons are away. */
  onOrderDetailShown: (shown: boolean) => void
}

export function SettingsBillingWorkspace({
  active,
  packages,
  account,
  language,
  action,
  reloadSettings,
  onOpenCloudAuth,
  onOrderDetailShown,
}: SettingsBillingWorkspaceProps) {
  const t = useT()
  const regionCurrency = useRegionCurrency()
  const [tab, setTab] = useState<BillingTab>('manage')
  // React uses the function only to make the first state, so later renders get the same keys.
  // Calling it in the body instead would make new ones on each render.
  const [keys] = useState(createBillingMutationKeys)
  const signedIn = account.cloudSignedIn
  const { details, reloadOrders, reload: readDetails } = useBillingDetails({ active, signedIn, tab, language })
  // The hooks below reload silently; only the section's retry calls readDetails without that
  // option.
  const reloadDetails = () => readDetails({ silent: true })
  const billing = buildSettingsBillingViewModel({
    account,
    packages,
    details,
    busy: action.busy,
    regionCurrency,
    nowMs: Date.now(),
    translate: t,
    formatDateTime: settingsDateTimeText,
  })
  const order = useBillingOrderDetail(details.orders.rows)
  const reload = () => {
    reloadSettings()
    reloadDetails()
  }
  // Null keeps orders that are not available apart from a list that is available and empty.
  const orders = details.orders.available ? details.orders.rows : null
  const redemption = useBillingRedemption({ keys, orders, reload })
  const savedCard = useSavedCardPurchase({ action, accountId: account.id, reload })
  useUnsettledOrders({ active, orders: details.orders, reloadOrders, reload })
  const checkout = useBillingCheckout({
    active,
    billing,
    orders,
    regionCurrency,
    action,
    savedCard,
    reloadSettings,
    reloadDetails,
    showHistory: () => setTab('history'),
  })

  const orderShown = order.detail !== null
  // Runs after the first render too, so the parent starts with the right value. The callback is a
  // dependency: a parent that passes a new function each time it renders gets called again each
  // time.
  useEffect(() => onOrderDetailShown(orderShown), [orderShown, onOrderDetailShown])

  return (
    <>
      {active && order.detail && (
        <BillingOrderDetail state={order.detail} onBack={order.close} onRetry={order.openBillingOrderDetail} />
      )}
      <SettingsBillingSection
        hidden={!active || orderShown}
        viewModel={billing.viewModel}
        tab={tab}
        onSelectTab={setTab}
        onLogin={onOpenCloudAuth}
        onTopup={checkout.beginTopup}
        onOpenOrderDetail={order.openBillingOrderDetail}
        onContinuePayment={checkout.retryBillingOrderCheckout}
        onCancelOrder={checkout.cancelPendingBillingOrder}
        onDownloaded={reloadSettings}
        redemption={redemption}
        onRetry={() => {
          reloadSettings()
          readDetails()
        }}
      />
      {active && savedCard.question && <ChargeAgainDialog {...savedCard.question} />}
      {active && checkout.dialog && <BillingCheckoutModal {...checkout.dialog} />}
    </>
  )
}
