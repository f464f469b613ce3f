/*
 * Turns a raw model record into the texts and rows that a detail page can show as they are. The
 * record is read through the modelRecord helpers or by field name, the datasets serve to name and
 * link the one trained on, and the setup tells which robot to compare with. It is a plain function
 * without state, so its result has to be computed again when the record, the datasets, the setup
 * or the language changes.
 */
import { datasetRecordId } from '../../shared/dataset'
import { formatRobotTypeLabel } from '../../shared/device/profiles'
import type { Translator } from '../../shared/i18n'
import { statusTone } from '../../shared/kit/layout'
import { firstPresent, type JsonObject, str } from '../../shared/records/record'
import {
  modelRobotCompatibility,
  modelSupportedRobotTypes,
  runSetupRobotType,
} from '../../shared/runModelCompatibility'
import {
  modelDatasetId,
  modelDatasetLabel,
  modelDateTimeText,
  modelDetailStatusLabel,
  modelDisplayName,
  modelPolicyType,
  modelRecordId,
  modelSourceKind,
  modelTaskText,
  modelTrainSteps,
} from './modelRecord'

/**
 * Indexed directly by what modelSourceKind returns, so a new kind needs an entry here.
 */
const SOURCE_LABELS = {
  cloud_training: 'model.source.cloudTraining',
  local_training: 'model.source.localTraining',
  imported: 'model.source.imported',
} as const

/**
 * Derived from the function, so a field added to its result is in the type at once.
 */
export type ModelDetailViewModel = ReturnType<typeof modelDetailViewModel>

export function modelDetailViewModel(
  model: JsonObject,
  datasets: readonly JsonObject[],
  setup: JsonObject,
  t: Translator,
) {
  const unknown = t('common.unknown')
  // May be empty: the title then falls back to the word for unknown, and the id's row is dropped
  // from the technical ones.
  const id = modelRecordId(model)
  const sourceLabel = t(SOURCE_LABELS[modelSourceKind(model)])
  const datasetId = modelDatasetId(model)
  // Takes the first present of several spellings, snake case before camel case in the calls below,
  // and gives an empty string when there is none.
  const text = (...names: string[]) => str(firstPresent(model, ...names), '')
  // Each value here must be empty when it is missing, since the filter at the end drops rows by
  // that. This is why the update time is given '' as its fallback. The training rows aren't
  // filtered and stay in place, with unknown for a missing number of steps.
  const technicalRows = [
    [t('model.manage.detailId'), id],
    [t('model.manage.sourceTrainJobId'), text('source_train_job_id', 'sourceTrainJobId')],
    [t('model.manage.updatedAt'), modelDateTimeText(firstPresent(model, 'updated_at', 'updatedAt'), '')],
    [t('model.manage.manifestPath'), text('manifest_path', 'manifestPath')],
    [t('model.manage.loadPath'), text('load_path', 'loadPath')],
    [t('model.manage.bundlePath'), text('bundle_path', 'bundlePath')],
  ] as const
  // The dataset is null only when the model names none. One that is named but not in the list
  // keeps its label and gets an empty href, so it can be shown without a link.
  return {
    id,
    title: modelDisplayName(model, id || unknown),
    task: modelTaskText(model, ''),
    status: modelDetailStatusLabel(model, t),
    // Found in the backend's word: the translated one differs by language.
    statusTone: statusTone(text('status', 'training_status', 'trainingStatus')),
    sourceLabel,
    policy: modelPolicyType(model, unknown).toUpperCase(),
    compatibility: modelRobotCompatibility(model, setup),
    currentRobot: formatRobotTypeLabel(runSetupRobotType(setup), unknown),
    supportedRobots: modelSupportedRobotTypes(model).map((type) => formatRobotTypeLabel(type)),
    dataset: datasetId
      ? {
          label: modelDatasetLabel(model, datasets, datasetId),
          /** Empty for a dataset that is not there any more. */
          href: datasets.some((dataset) => datasetRecordId(dataset) === datasetId)
            ? `#/data?dataset_id=${encodeURIComponent(datasetId)}`
            : '',
        }
      : null,
    trainingRows: [
      [t('model.manage.trainingMethod'), sourceLabel],
      [t('model.manage.detailSteps'), String(modelTrainSteps(model) ?? unknown)],
      [t('model.manage.createdAt'), modelDateTimeText(firstPresent(model, 'created_at', 'createdAt'))],
    ] as const,
    technicalRows: technicalRows.filter(([, value]) => value),
  }
}
