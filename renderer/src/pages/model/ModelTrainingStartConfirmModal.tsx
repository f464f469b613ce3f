/*
 * Sums up a cloud training and asks for consent before it starts. Everything is read from the live
 * form at each render, not from a copy made on opening, so a price that arrives or changes
 * meanwhile shows up here. Confirming calls start again with confirmed set, and closing goes to
 * cancelConfirmation.
 */
import { Cloud } from 'lucide-react'
import { datasetDisplayName } from '../../shared/dataset'
import { useT } from '../../shared/i18n'
import { ConfirmDialog } from '../../shared/kit/ConfirmDialog'
import { Notice } from '../../shared/kit/layout'
import { ModelFacts } from './ModelFacts'
import { BalanceText } from './TrainingPrice'
import { computeHardwareDisplayName, trainingHardwarePriceText } from './trainingHardware'
import { trainingPolicyLabel } from './trainingPolicy'
import { trainingBudgetNotice } from './trainingQuote'
import type { TrainingForm } from './useTrainingForm'
import type { TrainingStart } from './useTrainingStart'

interface ModelTrainingStartConfirmModalProps {
  form: TrainingForm
  start: TrainingStart
}

/** The last word before money is spent. */
export function ModelTrainingStartConfirmModal({ form, start }: ModelTrainingStartConfirmModalProps) {
  const t = useT()
  // Hardware can be null; its name and rate rows then get null instead of a call to the helpers.
  const { hardware, price } = form
  // The tone "bad" also brings up the link to billing. It does not lock the confirm button: that
  // depends on start.canConfirm alone. The message has the role status, so screen readers are told
  // when it changes.
  const budget = trainingBudgetNotice(price, t)
  return (
    <ConfirmDialog
      title={t('model.startConfirm.title')}
      confirmLabel={t('model.startConfirm.submit')}
      confirmIcon={<Cloud aria-hidden />}
      disabled={!start.canConfirm}
      onClose={start.cancelConfirmation}
      onConfirm={() => start.start({ confirmed: true })}
    >
      <ModelFacts
        rows={[
          [t('model.startConfirm.dataset'), datasetDisplayName(form.dataset)],
          [t('model.startConfirm.policy'), trainingPolicyLabel(form.policy, form.cloudModel, t)],
          [t('model.trainSteps'), String(form.trainSteps)],
          [t('model.startConfirm.hardware'), hardware && computeHardwareDisplayName(hardware, form.hardwareId)],
          [t('model.startConfirm.rate'), hardware && trainingHardwarePriceText(hardware, t)],
          [t('model.startConfirm.balance'), <BalanceText key="balance" price={price} />],
        ]}
      />
      <Notice tone={budget.tone}>
        <strong className="training-charge" role="status">
          {budget.message}
        </strong>
      </Notice>
      {budget.tone === 'bad' && (
        <a className="button" data-variant="secondary" href="#/settings?section=billing">
          {t('model.hardware.topUp')}
        </a>
      )}
    </ConfirmDialog>
  )
}
