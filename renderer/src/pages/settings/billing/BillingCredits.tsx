/*
 * Draws the credits tab: the balance, the packages on offer, the way to redeem a code, and the
 * usage rows. Amounts, hints, failures and permissions arrive finished in the view model, so
 * nothing is calculated here. A press goes up through a callback, and its outcome comes back as a
 * changed view model. The one piece of local state remembers which package was pressed, because
 * the view model says that something is busy but not what.
 */
import { RefreshCw, Ticket } from 'lucide-react'
import { useState } from 'react'
import { useT } from '../../../shared/i18n'
import { Button, onFirstClick } from '../../../shared/kit/Button'
import { Unavailable } from '../../../shared/kit/Unavailable'
import type { SettingsBillingViewModel } from './billingViewModel'

interface BillingCreditsProps {
  viewModel: SettingsBillingViewModel
  /**
   * Gets the offer's id, the same value that marks the pressed button.
   */
  onTopup: (packageId: string) => void
  onRedeem: () => void
  /**
   * Shared by the balance, an empty package list, the redeem section and an empty usage list, so
   * it has to renew all of them.
   */
  onRetry: () => void
}

export function BillingCredits({ viewModel, onTopup, onRedeem, onRetry }: BillingCreditsProps) {
  const t = useT()
  // The busy flag covers the whole view model, and this id narrows it to one button. With p1 and
  // p2 on offer and p2 pressed, p2 alone is drawn as busy. The id stays after the purchase, which
  // does no harm, since it counts only together with the flag.
  const [chosen, setChosen] = useState('')
  // A redeemFailure takes the place of the hint and turns the redeem button into a refresh button.
  // The section is then not marked as disabled, even if redeemDisabled is set, because the refresh
  // can still be pressed.
  const { manage, readOnlyReason, redeemFailure, redeemDisabled } = viewModel
  return (
    <>
      <section className="panel-card billing-balance">
        <h2>{t('settings.billing.credits')}</h2>
        {manage.creditsLoading ? (
          <div className="billing-balance__loading" role="status" aria-label={t('settings.billing.credits')} />
        ) : (
          <p>
            <strong>{manage.creditsValue}</strong>
            {manage.creditsExpiryHint && <span>（{manage.creditsExpiryHint}）</span>}
          </p>
        )}
        {manage.creditsFailure && <Unavailable text={manage.creditsFailure} onRetry={onRetry} />}
      </section>

      <section className="panel-card billing-packages">
        <header>
          <h2>{t('settings.packages.title')}</h2>
          {manage.packagesHint && <p>{manage.packagesHint}</p>}
        </header>
        {manage.packages.length === 0 && <NothingHere {...manage.packagesEmpty} onRetry={onRetry} />}
        <ul hidden={manage.packages.length === 0}>
          {manage.packages.map((offer) => (
            <li key={offer.id} data-recommended={offer.recommended} aria-disabled={offer.readOnly || undefined}>
              <h3>{offer.name}</h3>
              {offer.recommended && (
                <span className="billing-packages__badge">{t('settings.packages.recommended')}</span>
              )}
              <p className="billing-packages__price">
                <strong>{offer.price}</strong>
                <span>{offer.credits}</span>
              </p>
              <dl>
                <div>
                  <dt>{t('settings.packages.discount')}</dt>
                  <dd>{offer.discount}</dd>
                </div>
                <div>
                  <dt>{t('settings.packages.service')}</dt>
                  <dd>{offer.service}</dd>
                </div>
              </dl>
              <Button
                variant="secondary"
                busy={viewModel.busy && offer.id === chosen}
                disabled={offer.actionDisabled}
                title={readOnlyReason || undefined}
                aria-label={`${t('settings.packages.topupAction')} · ${offer.name}`}
                // A dialog may have lain here, and a saved card pays at once.
                onClick={onFirstClick(() => {
                  // Set in the same handler as the purchase, so the id is already in place when
                  // the view model turns busy. Set later, the busy state would for a moment sit on
                  // the package pressed before, or on none.
                  setChosen(offer.id)
                  onTopup(offer.id)
                })}
              >
                {t('settings.packages.topupAction')}
              </Button>
            </li>
          ))}
        </ul>
      </section>

      <section className="panel-card billing-redeem" aria-disabled={(redeemDisabled && !redeemFailure) || undefined}>
        <div>
          <h2>{t('settings.packages.redeemTitle')}</h2>
          <p>{redeemFailure || t('settings.packages.redeemHint')}</p>
        </div>
        {redeemFailure ? (
          <Button variant="secondary" compact icon={<RefreshCw aria-hidden />} onClick={onRetry}>
            {t('common.refresh')}
          </Button>
        ) : (
          <Button
            variant="secondary"
            compact
            icon={<Ticket aria-hidden />}
            disabled={redeemDisabled}
            onClick={onRedeem}
          >
            {t('settings.packages.redeemAction')}
          </Button>
        )}
      </section>

      <section className="panel-card billing-usage">
        <header>
          <h2>{t('settings.billing.usage')}</h2>
          <span>{manage.usageMeta}</span>
        </header>
        {manage.usageDetailRows.length === 0 && <NothingHere {...manage.usageEmpty} onRetry={onRetry} />}
        <ul hidden={manage.usageDetailRows.length === 0}>
          {manage.usageDetailRows.map((row) => (
            <li key={row.key}>
              <strong>{[row.service, row.gpu].join(' · ')}</strong>
              <strong>{row.deduction}</strong>
              <span>{[row.date, row.rate, row.source].join(' · ')}</span>
              <span>{row.duration}</span>
            </li>
          ))}
        </ul>
      </section>
    </>
  )
}

/**
 * Tells a list that is empty from one that could not be read: the first gets a plain sentence, the
 * second also a way to try again. The view model's empty states are spread into it, so they must
 * carry both text and failed.
 */
function NothingHere({ text, failed, onRetry }: { text: string; failed: boolean; onRetry: () => void }) {
  if (failed) return <Unavailable text={text} onRetry={onRetry} />
  return <p className="billing__empty">{text}</p>
}
