/*
 * Puts the billing page together: the tabs, a notice when access is limited, the panel of the
 * chosen tab and the dialog for a code. The parent owns the tab, the view model and the
 * redemption; this component owns the history filter and whether the dialog is open. Both stay as
 * they are while the section is hidden or the tab changes, because the component itself remains
 * mounted.
 */
import { LogIn, RefreshCw } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { useT } from '../../../shared/i18n'
import { Button } from '../../../shared/kit/Button'
import { Notice } from '../../../shared/kit/layout'
import { BillingCredits } from './BillingCredits'
import { BillingHistory, type BillingOrderActions } from './BillingHistory'
import { BillingRedemptionDialog, type Redemption } from './BillingRedemptionDialog'
import type { BillingHistoryFilter } from './billingOrderRows'
import type { SettingsBillingViewModel } from './billingViewModel'
import type { BillingTab } from './useBillingDetails'

/**
 * The order here is the order on the screen and the one the arrow keys follow.
 */
const billingTabs = [
  { id: 'manage', label: 'settings.tab.balance' },
  { id: 'history', label: 'settings.tab.recharges' },
] as const

interface SettingsBillingSectionProps extends BillingOrderActions {
  /** It keeps its filters while something else is shown. */
  hidden: boolean
  viewModel: SettingsBillingViewModel
  tab: BillingTab
  onSelectTab: (tab: BillingTab) => void
  onLogin: () => void
  onTopup: (packageId: string) => void
  /**
   * Comes from above and not from the dialog, so the typed code does not depend on the dialog
   * being mounted.
   */
  redemption: Redemption
  /** Reads everything again. */
  onRetry: () => void
}

export function SettingsBillingSection({
  hidden,
  viewModel,
  tab,
  onSelectTab,
  onLogin,
  onTopup,
  redemption,
  onRetry,
  ...orderActions
}: SettingsBillingSectionProps) {
  const t = useT()
  // Kept here and not in the history, which is unmounted whenever the other tab is shown and would
  // forget it.
  const [filter, setFilter] = useState<BillingHistoryFilter>({ status: 'all', time: 'all', newestFirst: true })
  const [redeeming, setRedeeming] = useState(false)
  // Stands below the hooks, since React needs them called in the same order at each render, hidden
  // or not.
  if (hidden) return null

  // The chosen tab alone can be reached with the Tab key, so the arrows, Home and End have to move
  // between the tabs.
  function handleBillingTabKeyDown(event: KeyboardEvent) {
    const index = billingTabs.findIndex(({ id }) => id === tab)
    // Both ends wrap around. From the second of two tabs, ArrowRight gives (1 + 1) % 2 = 0, the
    // first; from the first, ArrowLeft asks for at(-1), the last.
    const next = {
      ArrowRight: billingTabs[(index + 1) % billingTabs.length],
      ArrowLeft: billingTabs.at(index - 1),
      Home: billingTabs[0],
      End: billingTabs.at(-1),
    }[event.key]
    // Any other key, Tab among them, keeps what the browser does with it.
    if (!next) return
    event.preventDefault()
    onSelectTab(next.id)
    // The buttons of all tabs are in the document whichever is chosen, so the next one can take
    // the focus before the new tab has been drawn.
    document.getElementById(`billing-tab-${next.id}`)?.focus()
  }

  return (
    <div className="billing">
      <div className="billing__tabs" role="tablist" aria-label={t('settings.billing.credits')}>
        {billingTabs.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            role="tab"
            id={`billing-tab-${id}`}
            aria-selected={id === tab}
            aria-controls={`billing-panel-${id}`}
            tabIndex={id === tab ? 0 : -1}
            onClick={() => onSelectTab(id)}
            onKeyDown={handleBillingTabKeyDown}
          >
            {t(label)}
          </button>
        ))}
      </div>
      {viewModel.accessNotice && (
        <Notice tone="warning">
          <strong>{viewModel.accessTitle}</strong>
          <p>{viewModel.accessNotice}</p>
          {viewModel.showLoginAction ? (
            <Button className="billing__login" variant="primary" compact icon={<LogIn aria-hidden />} onClick={onLogin}>
              {t('settings.cloud.login')}
            </Button>
          ) : (
            <Button
              className="billing__login"
              variant="secondary"
              compact
              icon={<RefreshCw aria-hidden />}
              onClick={onRetry}
            >
              {t('common.refresh')}
            </Button>
          )}
        </Notice>
      )}
      <div
        className="billing__panel"
        role="tabpanel"
        id={`billing-panel-${tab}`}
        aria-labelledby={`billing-tab-${tab}`}
      >
        {tab === 'manage' ? (
          <BillingCredits
            viewModel={viewModel}
            onTopup={onTopup}
            onRedeem={() => setRedeeming(true)}
            onRetry={onRetry}
          />
        ) : (
          <BillingHistory
            viewModel={viewModel}
            filter={filter}
            onFilter={setFilter}
            onRetry={onRetry}
            {...orderActions}
          />
        )}
      </div>
      {redeeming && (
        <BillingRedemptionDialog
          redemption={redemption}
          disabled={viewModel.redeemDisabled || redemption.busy}
          onClose={() => setRedeeming(false)}
        />
      )}
    </div>
  )
}
