/*
 * Merges local and cloud training jobs into one history and turns each into a row ready for
 * display. The entries come first: they tag each job with its mode and fix the order. The rows are
 * then made from them, with the mode deciding on status, badges and selection, since an id alone
 * does not identify a job. The dataset list is needed only to name datasets that a job mentions by
 * id.
 */
import { cloudTrainResultIsHere } from '../../shared/cloudTrainPullState'
import { formatRobotTypeLabel } from '../../shared/device/profiles'
import type { Translator } from '../../shared/i18n'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'
import { recordTimeText } from '../../shared/records/recordTime'
import { modelDatasetLabel, modelPolicyType } from './modelRecord'
import {
  jobId,
  jobTotalSteps,
  type TrainingJobTarget,
  type TrainingMode,
  type TrainingTone,
  toNumber,
  trainingJobSelectedGpuType,
  trainingJobStatusLabel,
  trainingJobTargetKey,
  trainingJobTone,
} from './trainingJob'

interface TrainingHistoryEntry {
  mode: TrainingMode
  job: JsonObject
}

export interface TrainingHistoryRowViewModel {
  /**
   * Holds the mode because a local and a cloud job may share an id: 'local-7' and 'cloud-7'. A job
   * without an id uses its position, as in 'cloud-job-row-3', so its key changes when the list
   * shifts.
   */
  key: string
  /** Empty for a job that nothing can be done with. */
  id: string
  mode: TrainingMode
  selected: boolean
  title: string
  badges: string[]
  modeLabel: string
  timeLabel: string
  statusLabel: string
  statusTone: TrainingTone
  /** The model of this cloud job is on this computer. */
  downloaded: boolean
  jobLabel: string
}

const createdAt = (job: JsonObject) => firstPresent(job, 'created_at', 'createdAt')

/** Newest first; of two jobs of the same moment the local one. */
export function trainingHistoryEntries(
  localJobs: readonly JsonObject[],
  cloudJobs: readonly JsonObject[],
): TrainingHistoryEntry[] {
  // A missing or unreadable date gives NaN, which would upset the sorting; as 0 it counts as the
  // start of 1970.
  const time = ({ job }: TrainingHistoryEntry) => Date.parse(str(createdAt(job), '')) || 0
  // The sort is stable, so listing the local jobs first is what settles a tie in their favour.
  return [
    ...localJobs.map((job) => ({ mode: 'local' as const, job })),
    ...cloudJobs.map((job) => ({ mode: 'cloud' as const, job })),
  ].sort((one, other) => time(other) - time(one))
}

export function trainingHistoryRows(
  entries: readonly TrainingHistoryEntry[],
  selected: TrainingJobTarget | null,
  datasets: readonly JsonObject[],
  t: Translator,
): TrainingHistoryRowViewModel[] {
  return entries.map(({ mode, job }, index) => {
    const id = jobId(job)
    const dataset = modelDatasetLabel(job, datasets, t('common.unknown'))
    const steps = jobTotalSteps(job)
    // The check for an id keeps a job without one from matching a target with an empty id, as both
    // keys would read 'cloud:'.
    return {
      key: `${mode}-${id || `job-row-${index}`}`,
      id,
      mode,
      selected: id !== '' && trainingJobTargetKey(selected) === trainingJobTargetKey({ mode, id }),
      title: steps === null ? dataset : t('model.history.titleWithSteps', { dataset, steps }),
      badges: jobBadges(job, mode, t),
      modeLabel: t(mode === 'cloud' ? 'model.cloud' : 'model.local'),
      timeLabel: recordTimeText(createdAt(job), (time) => t('model.history.today', { time }), {
        fallback: t('common.unknown'),
      }),
      statusLabel: trainingJobStatusLabel(job, mode, t),
      statusTone: trainingJobTone(job, mode),
      downloaded: mode === 'cloud' && cloudTrainResultIsHere(job),
      jobLabel: id && t('model.history.job', { job: id }),
    }
  })
}

function jobBadges(job: JsonObject, mode: TrainingMode, t: Translator) {
  const needs = asRecord(firstPresent(job, 'device_requirements', 'deviceRequirements'))
  // What the job says of its own training goes before the device requirements; the same holds for
  // motors and cameras.
  const robot =
    firstPresent(job, 'train_robot_type', 'trainRobotType') ?? firstPresent(needs, 'robot_type', 'robotType')
  // A missing count becomes NaN, which is not above 0, so its badge is left out just like that of
  // a 0.
  const motors = toNumber(
    firstPresent(job, 'train_motor_dof', 'trainMotorDof') ?? firstPresent(needs, 'motor_dof', 'motorDof'),
  )
  const cameras = toNumber(
    firstPresent(job, 'train_camera_count', 'trainCameraCount') ?? firstPresent(needs, 'camera_count', 'cameraCount'),
  )
  // Parts that don't apply are false or empty here, and the filter removes both. A local job with
  // 6 motors and 2 cameras keeps '6 DOF', the camera count and its policy.
  return [
    str(robot, '') && formatRobotTypeLabel(robot),
    motors > 0 && `${motors} DOF`,
    cameras > 0 && `${t('data.preview.cameraCount')} ${cameras}`,
    mode === 'cloud' && trainingJobSelectedGpuType(job),
    modelPolicyType(job, t('common.unknown')).toUpperCase(),
  ].filter((badge) => typeof badge === 'string' && badge !== '') as string[]
}
