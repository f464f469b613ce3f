import { datasetCanRepair } from '../../shared/dataset'
import type { Translator } from '../../shared/i18n'
import type { JsonObject } from '../../shared/records/record'
import { trainingHardwareAvailable, trainingHardwareGpuType } from './trainingHardware'
import type { TrainingMode } from './trainingJob'

interface TrainingStartSituation {
  mode: TrainingMode
  jobActive: boolean
  /** Why nobody knows whether a training is at work. */
  jobsError: string
  catalogUnavailable: boolean
  /** What is still being read. */
  loading: 'model.dataset' | 'model.hardware' | 'model.policy' | null
  dataset: JsonObject | null
  /** Why the datasets could not be read. */
  datasetsError: string
  trainSteps: number | null
  batchSizeValid: boolean
  hardware: JsonObject | null
  /** This computer can train the policy. */
  trainsHere: boolean
  sessionReady: boolean
  authenticated: boolean
  lacksCredits: boolean
}

/** Why a training cannot begin now; empty when nothing stands in its way but the operator's word on its price. */
export function trainingStartObstacle(situation: TrainingStartSituation, t: Translator): string {
  const { mode, hardware } = situation
  const isCloud = mode === 'cloud'
  if (situation.jobActive) return t('model.activeConflict')
  if (situation.jobsError) return situation.jobsError
  if (situation.catalogUnavailable) return t('common.apiUnavailable')
  if (situation.loading) return `${t(situation.loading)} · ${t('common.loading')}`
  if (!situation.dataset) return situation.datasetsError || t('data.empty.datasets')
  if (datasetCanRepair(situation.dataset)) return t('data.action.corrupted')
  if (situation.trainSteps === null || !situation.batchSizeValid) return t('model.trainStepsPositive')
  // Where this computer can train as well, nobody has to pay.
  const choose = situation.trainsHere ? 'model.hardware.choose' : 'model.hardware.selectRequired'
  if (!hardware && situation.trainsHere) return t(choose)
  if (!hardware || !trainingHardwareAvailable(hardware)) return t(isCloud ? choose : 'model.hardware.unavailable')
  if (!isCloud) return ''
  if (!trainingHardwareGpuType(hardware)) return t(choose)
  if (!situation.sessionReady) return t('common.apiUnavailable')
  if (!situation.authenticated) return t('model.cloud.loginRequired')
  return situation.lacksCredits ? t('model.hardware.insufficientCredits') : ''
}
