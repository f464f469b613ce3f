import { isLocalComputeHardware } from '../../shared/computeHardware'
import { creditsText } from '../../shared/credits'
import { useT } from '../../shared/i18n'
import { trainingChargeText } from './trainingQuote'
import type { TrainingForm } from './useTrainingForm'

/** What the selected hardware costs, and what there is to pay it with. */
export function TrainingPrice({ form: { hardware, price, locked } }: { form: TrainingForm }) {
  const t = useT()
  // Nothing selected costs nothing, but it isn't free either.
  if (!hardware) return null
  if (isLocalComputeHardware(hardware)) return t('model.hardware.localFree')
  const isRead = !price.loading && !price.walletLoading
  return (
    <span className="training-price">
      {/* The price of a training at work was agreed to before it began. */}
      {isRead && !locked && <strong>{trainingChargeText(price, t)}</strong>}
      <span>
        <BalanceText price={price} />
      </span>
      <a href="#/settings?section=billing">{t('model.hardware.topUp')}</a>
    </span>
  )
}

export function BalanceText({ price }: Pick<TrainingForm, 'price'>) {
  const t = useT()
  if (price.loading || price.walletLoading) return t('common.loading')
  if (price.balance === null) return t('model.hardware.balanceUnavailable')
  return t('model.hardware.balanceValue', { count: creditsText(price.balance) })
}
