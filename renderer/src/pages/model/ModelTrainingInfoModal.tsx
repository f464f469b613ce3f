/*
 * Explains the dataset or the policy now chosen in the training form, in a dialog that changes
 * nothing. Two builders, one for each subject, return the same shape, so a single piece of markup
 * serves both. A builder returns an empty string for what does not apply, and the markup leaves
 * that part out. Rows are always shown, with a text for unknown values.
 */
import {
  datasetCameraProfiles,
  datasetDisplayName,
  datasetEpisodeCount,
  datasetFps,
  datasetFrameCount,
  datasetRobotType,
  datasetTaskText,
} from '../../shared/dataset'
import { formatRobotTypeLabel } from '../../shared/device/profiles'
import { type Translator, useT } from '../../shared/i18n'
import { Notice } from '../../shared/kit/layout'
import { Modal } from '../../shared/kit/Modal'
import { str } from '../../shared/records/record'
import { ModelFacts } from './ModelFacts'
import { trainingDatasetCameraSummary } from './modelRecord'
import { trainingPolicyDescription, trainingPolicyLabel } from './trainingPolicy'
import type { TrainingForm } from './useTrainingForm'

interface ModelTrainingInfoModalProps {
  subject: 'dataset' | 'policy'
  form: TrainingForm
  onClose: () => void
}

export function ModelTrainingInfoModal({ subject, form, onClose }: ModelTrainingInfoModalProps) {
  const t = useT()
  const { title, heading, badge, description, notice, rows } =
    subject === 'dataset' ? aboutDataset(form, t) : aboutPolicy(form, t)
  return (
    <Modal title={title} hint={heading} onClose={onClose}>
      {badge && <span className="project-chip model-chip">{badge}</span>}
      {description && <p>{description}</p>}
      {notice && <Notice>{notice}</Notice>}
      <ModelFacts rows={rows} />
    </Modal>
  )
}

/**
 * The form allows no dataset to be chosen, and its info button works even then, so missing values
 * need a text here. Only null counts as unknown: 0 frames stay "0" and a rate of 0 reads "0 Hz".
 */
function aboutDataset({ dataset }: TrainingForm, t: Translator) {
  const unknown = t('common.unknown')
  const cameras = trainingDatasetCameraSummary(datasetCameraProfiles(dataset), t)
  // Null drops the badge, while a count of 0 still gets one.
  const count = datasetEpisodeCount(dataset)
  const fps = datasetFps(dataset)
  return {
    title: t('model.dataset.card.title'),
    heading: datasetDisplayName(dataset),
    badge: count === null ? '' : t('model.dataset.card.episodes', { count }),
    description: datasetTaskText(dataset, ''),
    notice: '',
    rows: [
      [t('model.dataset.card.robot'), formatRobotTypeLabel(datasetRobotType(dataset), unknown)],
      [t('model.dataset.card.frames'), String(datasetFrameCount(dataset) ?? unknown)],
      [t('model.dataset.card.fps'), fps === null ? unknown : `${fps} Hz`],
      [t('model.dataset.card.cameraMode'), cameras.cameraMode],
      [t('model.dataset.card.resolution'), cameras.resolution],
    ] as const,
  }
}

/**
 * The batch size has a row only for cloud training, and a null one reads as the default, not as
 * unknown. Null steps mean the form holds no valid number. Without a cloud model the notice is
 * empty and is not drawn.
 */
function aboutPolicy({ policy, cloudModel, mode, trainSteps, batchSize }: TrainingForm, t: Translator) {
  return {
    title: t('model.policy.card.title'),
    heading: trainingPolicyLabel(policy, cloudModel, t),
    badge: t(mode === 'cloud' ? 'model.cloud' : 'model.local'),
    description: trainingPolicyDescription(policy, cloudModel),
    notice: str(cloudModel?.notice, ''),
    rows: [
      [t('model.trainSteps'), String(trainSteps ?? t('common.unknown'))],
      ...(mode === 'cloud'
        ? [[t('model.trainBatchSize'), String(batchSize ?? t('model.trainBatchSize.default'))] as const]
        : []),
    ] as const,
  }
}
