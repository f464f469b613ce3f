/*
 * Turns a calibration job and the arm setup into the plain data that the calibration step draws,
 * with texts already translated. The setup decides whether the arms count as calibrated, while the
 * job decides whether work is going on and how the last attempt ended. The K330 family is shown
 * through stages, other families through joint rows. Nothing here keeps state, so a fresh result
 * has to be built whenever the job or the setup changes.
 */
import { describeTaskErrorNotice, type ErrorNoticeData } from '../../shared/api'
import {
  autoCalibrationJointRows,
  type CalibrationArm,
  type CalibrationJointRow,
  k330CalibrationPresentation,
  soArmManualCalibrationGuidance,
} from '../../shared/device/calibration'
import { type DeviceGuideFamily, deviceGuideFamily } from '../../shared/device/guides'
import { type SetupRecord, setupRobotType } from '../../shared/device/setup'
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
} from '../../shared/device/workflowRecords'
import { deviceSetupReadiness, manualCalibrationAwaitingNext } from '../../shared/deviceGuide'
import type { TranslationKey, Translator } from '../../shared/i18n'
import type { ProjectPurpose, ProjectRecord } from '../../shared/project'
import type { ArmsState } from './ArmsPanel'
import type { CalibrationMethod } from './useCalibrationWorkflow'

export interface CalibrationStepInput {
  job: ProjectRecord
  setup: SetupRecord
  purpose: ProjectPurpose
  method: CalibrationMethod
  /** A job was asked for, and the backend has not named it yet. */
  starting: boolean
  stopping: boolean
  /** Nobody can tell at the moment how the job stands. */
  unobserved: boolean
}

export interface CalibrationRow extends CalibrationJointRow {
  travel: CalibrationJointTravelProgress | null
}

/** What the calibration step shows: arms at work, arms that are calibrated, or how to prepare them. */
export function buildCalibrationStep(input: CalibrationStepInput, t: Translator) {
  // The job and the setup are judged apart: a completed job alone does not give the 'calibrated'
  // view, because that needs the setup's own calibration readiness. Work at hand outranks both, so
  // arms that are calibrated already show 'running' while they are calibrated again.
  const { job, setup, purpose, starting, unobserved } = input
  const family = deviceGuideFamily(setupRobotType(setup))
  const followerOnly = purpose === 'remote_teleop'
  // A job without an id, or one in a terminal state, is not running. A new request therefore
  // counts as work through `starting` alone until its job has an id and is not terminal.
  const running = calibrationJobId(job) !== '' && !calibrationIsTerminal(job)
  const ready = deviceSetupReadiness(setup).calibration
  const atWork = running || starting
  const view = atWork ? 'running' : ready ? 'calibrated' : 'preparing'
  // Picks the reason for a blocked next step. A completed job with a setup that is still not ready
  // gives 'backendNotReady'; with no completed job it is 'notCompleted'.
  const blockedKey = atWork ? 'running' : calibrationIsCompleted(job) ? 'backendNotReady' : 'notCompleted'
  return {
    view,
    family,
    followerOnly,
    hint: t(`device.calibration.productHint${family === 'k330' ? 'K330' : 'So'}${followerOnly ? 'Follower' : ''}`),
    ...(atWork ? runningJob(input, family, running, t) : NO_JOB),
    lastEnding: view === 'preparing' ? lastEnding(input, family, t) : null,
    awaitsOperator: running && manualCalibrationAwaitingNext(calibrationMode(job), job.status),
    nextBlockedReason: ready && !atWork && !unobserved ? undefined : t(`device.calibration.nextBlocked.${blockedKey}`),
  } as const
}

interface RunningJob {
  state: ArmsState | null
  progressPercent: number
  stages: ReturnType<typeof k330CalibrationPresentation>['stages']
  rows: CalibrationRow[]
  centerPoseOf: CalibrationArm | null
}

/**
 * Shared by each state without live job data. It is spread into new objects, but its arrays stay
 * the same instances, so they must not be changed in place.
 */
const NO_JOB: RunningJob = { state: null, progressPercent: 0, stages: [], rows: [], centerPoseOf: null }

function runningJob(
  { job, purpose, stopping }: CalibrationStepInput,
  family: DeviceGuideFamily,
  running: boolean,
  t: Translator,
): RunningJob {
  // Stopping comes first, so neither progress nor prompts of the job show while it ends. The
  // caller's flag, the job's status or its phase is each enough on its own.
  if (stopping || [job.status, job.phase].map(normalizedDeviceState).includes('stopping')) {
    return {
      ...NO_JOB,
      state: { tone: 'warn', label: t('status.stopping'), detail: t('device.teleop.readiness.stopping.body') },
    }
  }
  // Reached while a job is being started. Leaving here keeps the stages and joint rows of an
  // earlier, ended job off the screen.
  if (!running) return { ...NO_JOB, state: { tone: 'warn', label: t('status.preparing'), detail: '' } }

  // The same test sets `awaitsOperator` in the step's result, so tone, label and that flag agree
  // for a running job.
  const awaitsOperator = manualCalibrationAwaitingNext(calibrationMode(job), job.status)
  const k330 =
    family === 'k330' ? k330CalibrationPresentation(job, { followerOnly: purpose === 'remote_teleop' }) : null
  const manual = soArmManualCalibrationGuidance(job)
  // K330 gets no joint rows because its stages take their place. Otherwise the automatic rows come
  // before the manual ones, and each row later gets its travel by motor.
  const rows = k330 ? [] : [...autoCalibrationJointRows(job), ...manual.jointRows]
  const travel = calibrationRangeJointTravel(job)
  const required = calibrationRangeRecommendedTicks(job)
  // Without K330 the percentage comes from the step index and is capped at 100: step 3 of 8 gives
  // 37.5, which rounds to 38.
  return {
    state: {
      // What waits for the operator does not move by itself.
      tone: awaitsOperator ? 'neutral' : 'warn',
      label: t(awaitsOperator ? 'device.calibration.k330.status.awaitingConfirm' : 'device.calibration.inProgress'),
      detail: k330 ? t(k330.promptKey) : soArmPrompt(job, t),
    },
    progressPercent: k330
      ? k330.progressPercent
      : Math.min(100, Math.round((calibrationStepIndex(job) * 100) / calibrationTotalSteps(job))),
    stages: k330?.stages ?? [],
    rows: rows.map((row) => ({ ...row, travel: calibrationJointTravelProgress(row.motor, travel, required) })),
    centerPoseOf: k330 ? null : manual.centerPoseOf,
  }
}

function soArmPrompt(job: ProjectRecord, t: Translator): string {
  // The mode picks which table of prompts applies. Without a known key the job's own prompt is
  // shown untranslated, with an empty string as its fallback.
  const key = calibrationMode(job) === 'auto_feetech' ? autoCalibrationPromptKey(job) : manualCalibrationPromptKey(job)
  return key ? t(key) : calibrationPrompt(job, '')
}

/** How the last calibration ended, when the arms are not calibrated after it. */
function lastEnding({ job, purpose }: CalibrationStepInput, family: DeviceGuideFamily, t: Translator) {
  // No job id means there is no earlier attempt to tell of, so the view shows no ending at all.
  if (!calibrationJobId(job)) return null
  const error: ErrorNoticeData | null = describeTaskErrorNotice(job.error)
  // This is called only for the 'preparing' view, so a completed job here means that the setup
  // does not count as calibrated. The error is kept beside the text, since a completed job may
  // carry one too.
  if (calibrationIsCompleted(job)) return { text: t('device.calibration.nextBlocked.backendNotReady'), error }
  const text =
    family === 'k330'
      ? t(k330CalibrationPresentation(job, { followerOnly: purpose === 'remote_teleop' }).promptKey)
      : soArmPrompt(job, t)
  return { text, error }
}

interface Preparation {
  title: TranslationKey
  points: TranslationKey[]
}

/** How the arms have to stand before the calibration begins. */
export function calibrationPreparation(
  family: DeviceGuideFamily,
  method: CalibrationMethod,
  followerOnly: boolean,
): Preparation {
  // The family is tested before the method, so K330 gets the same preparation whichever method is
  // chosen.
  if (family === 'k330') {
    return {
      title: 'device.calibration.preflightK330Title',
      points: [
        'device.calibration.preflightK330Power',
        'device.calibration.preflightK330Clear',
        followerOnly ? 'device.calibration.preflightK330FollowerPose' : 'device.calibration.preflightK330Pose',
      ],
    }
  }
  if (method === 'manual') {
    // Each key is built from this prefix, so a follower-only title is
    // 'device.calibration.manualPrepareFollowerTitle'. Renaming one of these translations means
    // renaming the whole group.
    const prefix = followerOnly ? 'device.calibration.manualPrepareFollower' : 'device.calibration.manualPrepare'
    return { title: `${prefix}Title`, points: [`${prefix}Power`, `${prefix}Clear`, `${prefix}Pose`] }
  }
  return {
    title: 'device.calibration.preflightSoTitle',
    points: [
      followerOnly ? 'device.calibration.preflightSoFollowerPower' : 'device.calibration.preflightSoPower',
      'device.calibration.preflightSoClear',
      followerOnly ? 'device.calibration.preflightSoFollowerPose' : 'device.calibration.preflightSoPose',
    ],
  }
}
