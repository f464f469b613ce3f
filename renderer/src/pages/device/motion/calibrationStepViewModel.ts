/*
 * Derives what the calibration step shows from the job record, the setup and a few flags of the
 * screen, without keeping state. buildCalibrationStep first settles whether work is under way,
 * then hands over to a builder for running, calibrated or ended arms. The K330 family takes its
 * texts and stages from one presentation, SO arms from prompts, step counts and joint rows.
 * calibrationPreparation stands apart: it takes the family and the chosen method and describes how
 * to place the arms before a start.
 */
import { describeTaskErrorNotice } from '../../../shared/api'
import { ARM_TONES } from '../../../shared/arms/armTones'
import {
  autoCalibrationJointRows,
  type CalibrationArm,
  type CalibrationJointRow,
  k330CalibrationPresentation,
  soArmManualCalibrationGuidance,
} from '../../../shared/device/calibration'
import { deviceSetupReadiness, manualCalibrationAwaitingNext } from '../../../shared/device/deviceGuide'
import { type DeviceGuideFamily, deviceGuideFamily } from '../../../shared/device/guides'
import { isSoArmFollower } from '../../../shared/device/profiles'
import { isSoftwareDeviceSetup, type SetupRecord, setupRobotType } from '../../../shared/device/setup'
import {
  autoCalibrationPromptKey,
  type CalibrationJointTravelProgress,
  calibrationIsCompleted,
  calibrationIsTerminal,
  calibrationJobId,
  calibrationJointTravelProgress,
  calibrationMode,
  calibrationPrompt,
  calibrationRangeJointTravel,
  calibrationRangeRecommendedTicks,
  calibrationStepIndex,
  calibrationTotalSteps,
  manualCalibrationPromptKey,
  normalizedDeviceState,
} from '../../../shared/device/workflowRecords'
import type { TranslationKey, Translator } from '../../../shared/i18n'
import type { ProjectPurpose } from '../../../shared/project/project'
import type { JsonObject } from '../../../shared/records/record'
import type { ArmPose } from '../drawings/MovingArmDrawing'
import type { ArmsState } from './ArmsPanel'
import { teleopJudgedAbnormal } from './teleopStepViewModel'
import type { CalibrationMethod } from './useCalibrationWorkflow'

interface CalibrationStepInput {
  job: JsonObject
  setup: SetupRecord
  purpose: ProjectPurpose
  /** A job was asked for, and the backend has not named it yet. */
  starting: boolean
  stopping: boolean
  /** Nobody can tell at the moment how the job stands. */
  unobserved: boolean
  /** The operator wants to calibrate arms that are calibrated. */
  again: boolean
}

export type CalibrationRow = CalibrationJointRow & { travel: CalibrationJointTravelProgress | null }
/**
 * Taken from the presentation function, so the type follows when its stages change.
 */
export type CalibrationStages = ReturnType<typeof k330CalibrationPresentation>['stages']

export interface PosedArms {
  arms: CalibrationArm[]
  pose: ArmPose
}

/** What the calibration step shows: arms at work, arms that are calibrated, or else how to prepare them. */
export function buildCalibrationStep(input: CalibrationStepInput, t: Translator) {
  const { job, setup, purpose, starting, unobserved, again } = input
  const robotType = setupRobotType(setup)
  const family = deviceGuideFamily(robotType)
  const followerOnly = purpose === 'remote_teleop'
  const isReady = deviceSetupReadiness(setup).calibration
  // An id without a terminal state is enough. A job whose status is missing or unknown therefore
  // counts as running, and the screen does not offer a new start over it.
  const isRunning = calibrationJobId(job) !== '' && !calibrationIsTerminal(job)
  // A start has no job id yet, so it has to be counted separately.
  const atWork = isRunning || starting
  // Chosen even when nothing blocks, and used only if something does. A completed job that is
  // still blocked means that the setup does not report the calibration, or that it cannot be
  // observed now.
  const nextBlockedBy = atWork ? 'running' : calibrationIsCompleted(job) ? 'backendNotReady' : 'notCompleted'
  // At most one of running and calibrated is set; with both null the preparation is due. With
  // again set on calibrated arms both are null, yet the next step stays open, because again does
  // not count as a block. lastEnding is also filled for a job that still runs, so running has to
  // be looked at first.
  return {
    family,
    arms: armsOf(followerOnly),
    running: atWork ? runningCalibration(input, family, isRunning, t) : null,
    calibrated: !atWork && isReady && !again ? calibratedArms(setup, family, followerOnly, t) : null,
    hint: t(`device.calibration.productHint${family === 'k330' ? 'K330' : 'So'}${followerOnly ? 'Follower' : ''}`),
    canChooseMethod: isSoArmFollower(robotType) && !isSoftwareDeviceSetup(setup),
    lastEnding: calibrationJobId(job) && !calibrationIsCompleted(job) ? lastEnding(job, family, followerOnly, t) : null,
    nextBlockedReason:
      isReady && !atWork && !unobserved ? undefined : t(`device.calibration.nextBlocked.${nextBlockedBy}`),
  }
}

interface RunningCalibration {
  state: ArmsState
  /** The job waits until the operator has done his part. */
  awaitsOperator: boolean
  /**
   * Null as long as there is no progress to tell, which differs from 0.
   */
  progressPercent: number | null
  stages: CalibrationStages
  rows: CalibrationRow[]
  pose: PosedArms | null
}

function runningCalibration(
  { job, purpose, stopping }: CalibrationStepInput,
  family: DeviceGuideFamily,
  isRunning: boolean,
  t: Translator,
): RunningCalibration {
  // Shared by the stop and the start on their way: neither may show prompts, rows or a pose of the
  // job.
  const nothingYet = { awaitsOperator: false, progressPercent: null, stages: [], rows: [], pose: null }
  // Comes before the other cases, so that a stop during a start, or while the job waits for the
  // operator, reads as stopping. The backend may tell it by status or by phase, even if this
  // screen did not ask for it.
  if (stopping || [job.status, job.phase].map(normalizedDeviceState).includes('stopping')) {
    const detail = t('device.teleop.readiness.stopping.body')
    return { ...nothingYet, state: { tone: ARM_TONES.live, label: t('status.stopping'), detail } }
  }
  // Only a start gets here without a running job. The record may still be that of the job before,
  // so nothing is read from it.
  if (!isRunning) return { ...nothingYet, state: { tone: ARM_TONES.live, label: t('status.preparing'), detail: '' } }

  const awaitsOperator = manualCalibrationAwaitingNext(calibrationMode(job), job.status)
  const state = (detail: string): ArmsState => ({
    // What waits for the operator does not move by itself.
    tone: awaitsOperator ? ARM_TONES.rest : ARM_TONES.live,
    label: t(awaitsOperator ? 'device.calibration.k330.status.awaitingConfirm' : 'device.calibration.inProgress'),
    detail,
  })
  if (family === 'k330') {
    const { promptKey, progressPercent, stages } = k330CalibrationPresentation(job, {
      followerOnly: purpose === 'remote_teleop',
    })
    // If no stage is active, find gives undefined and the follower is shown.
    const arm = stages.find((stage) => stage.state === 'active')?.id === 'leader' ? 'leader' : 'follower'
    return {
      awaitsOperator,
      state: state(t(promptKey)),
      progressPercent,
      stages,
      rows: [],
      pose: { arms: [arm], pose: 'zero' },
    }
  }
  const { centerPoseOf, jointRows } = soArmManualCalibrationGuidance(job)
  const travel = calibrationRangeJointTravel(job)
  const required = calibrationRangeRecommendedTicks(job)
  // Step 3 of 8 gives 37.5, rounded to 38; an index beyond the total stays at 100. Rows of both
  // calibration kinds are joined, and each looks up its travel by its motor.
  return {
    awaitsOperator,
    state: state(soArmPrompt(job, t)),
    progressPercent: Math.min(100, Math.round((calibrationStepIndex(job) * 100) / calibrationTotalSteps(job))),
    stages: [],
    rows: [...autoCalibrationJointRows(job), ...jointRows].map((row) => ({
      ...row,
      travel: calibrationJointTravelProgress(row.motor, travel, required),
    })),
    pose: centerPoseOf && { arms: [centerPoseOf], pose: 'center' },
  }
}

function soArmPrompt(job: JsonObject, t: Translator): string {
  // A known prompt is translated. Without a key the prompt in the job record is used, and failing
  // that an empty text.
  const key = calibrationMode(job) === 'auto_feetech' ? autoCalibrationPromptKey(job) : manualCalibrationPromptKey(job)
  return key ? t(key) : calibrationPrompt(job, '')
}

function calibratedArms(
  setup: SetupRecord,
  family: DeviceGuideFamily,
  followerOnly: boolean,
  t: Translator,
): ArmsState {
  // Goes before the good news: the setup may count as calibrated although the operator judged the
  // follower's movement abnormal, and then the arms are shown as failed.
  if (teleopJudgedAbnormal(setup)) {
    const label = `${t('device.step.teleop')}: ${t('device.teleop.result.abnormalTitle')}`
    // Whether the follower went astray or a cable was pulled is not known any more.
    return { tone: ARM_TONES.failed, label, detail: '' }
  }
  // A K330 follower alone gets 'device.calibration.k330.prompt.completeFollower'; the const
  // assertion keeps such a built key a literal type that the translator accepts.
  const detailKey =
    family === 'k330'
      ? (`device.calibration.k330.prompt.complete${followerOnly ? 'Follower' : ''}` as const)
      : 'device.calibration.completeBody'
  // The next step of a follower alone is another one than that text names.
  const detail = followerOnly && family === 'so-arm' ? '' : t(detailKey)
  return { tone: ARM_TONES.ready, label: t('device.calibration.completeTitle'), detail }
}

/** How the last calibration ended, when it was not to its end. */
function lastEnding(job: JsonObject, family: DeviceGuideFamily, followerOnly: boolean, t: Translator) {
  // Text and error are independent: a job that was merely stopped can have a text and no error.
  const error = describeTaskErrorNotice(job.error)
  const text = family === 'k330' ? t(k330CalibrationPresentation(job, { followerOnly }).promptKey) : soArmPrompt(job, t)
  return { text, error }
}

/**
 * The order counts: PoseDrawing places the arms from left to right by it, and the manual
 * preparation takes the first one.
 */
const armsOf = (followerOnly: boolean): CalibrationArm[] => (followerOnly ? ['follower'] : ['leader', 'follower'])

/**
 * Narrowed to the calibration texts, so a misspelled key in a preparation fails at compile time,
 * also where it is put together from parts.
 */
type CalibrationKey = Extract<TranslationKey, `device.calibration.${string}`>

interface CalibrationPreparation extends PosedArms {
  title: CalibrationKey
  points: CalibrationKey[]
}

/** How the arms have to stand before the calibration begins. */
export function calibrationPreparation(
  family: DeviceGuideFamily,
  method: CalibrationMethod,
  followerOnly: boolean,
): CalibrationPreparation {
  const arms = armsOf(followerOnly)
  // The method is not looked at for this family; its preparation is the same for each.
  if (family === 'k330') {
    const pose = followerOnly ? 'device.calibration.preflightK330FollowerPose' : 'device.calibration.preflightK330Pose'
    return {
      title: 'device.calibration.preflightK330Title',
      points: ['device.calibration.preflightK330Power', 'device.calibration.preflightK330Clear', pose],
      arms,
      pose: 'zero',
    }
  }
  if (method === 'manual') {
    // For a follower alone the keys become 'device.calibration.manualPrepareFollowerTitle', then
    // the same prefix with Power, Clear and Pose, in the order in which they are listed.
    const prefix = followerOnly ? 'device.calibration.manualPrepareFollower' : 'device.calibration.manualPrepare'
    const points = (['Power', 'Clear', 'Pose'] as const).map((point) => `${prefix}${point}` as const)
    // Only the first arm is posed: the leader when there are two, otherwise the follower.
    return { title: `${prefix}Title`, points, arms: arms.slice(0, 1), pose: 'center' }
  }
  // Empty for two arms, which gives 'preflightSoPower' instead of 'preflightSoFollowerPower'. The
  // title and the Clear point have one text for both cases.
  const who = followerOnly ? 'Follower' : ''
  return {
    title: 'device.calibration.preflightSoTitle',
    points: [
      `device.calibration.preflightSo${who}Power`,
      'device.calibration.preflightSoClear',
      `device.calibration.preflightSo${who}Pose`,
    ],
    arms,
    pose: 'center',
  }
}
