import { useT } from '../../shared/i18n'
import { isLocalComputeHardware, trainingCreditsDisplayCount } from './trainingHardware'
import { trainingBudgetNotice } from './trainingQuote'
import type { TrainingForm } from './useTrainingForm'

/** What the selected hardware costs, and what there is to pay it with. */
export function TrainingPrice({ form: { hardware, price, locked } }: { form: TrainingForm }) {
  const t = useT()
  // Nothing selected costs nothing, but it isn't free either.
  if (!hardware) return null
  if (isLocalComputeHardware(hardware)) return t('model.hardware.localFree')
  return (
    <span className="training-price">
      {/* The price of a training at work was agreed to before it began. */}
      {!locked && <strong>{trainingBudgetNotice(price, t).message}</strong>}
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
  const count = trainingCreditsDisplayCount(price.balance)
  return count === null ? t('model.hardware.balanceUnavailable') : t('model.hardware.balanceValue', { count })
}
