import { describeTaskErrorNotice, type ErrorNoticeData } from '../../../shared/api'
import { ARM_TONES } from '../../../shared/arms/armTones'
import type { DeviceTaskRecords } from '../../../shared/arms/deviceWork'
import { isHardwareReleasedRuntime } from '../../../shared/arms/hardwareSafety'
import { deviceSetupReadiness } from '../../../shared/device/deviceGuide'
import { isSoftwareDeviceSetup, type SetupRecord } from '../../../shared/device/setup'
import { isDampedHoldMotion, motionVerificationConfirmed } from '../../../shared/device/setupGuard'
import {
  motionVerificationId,
  motionVerificationIsTerminal,
  motionWorkflowState,
  normalizedDeviceState,
  sessionZeroId,
  sessionZeroIsTerminal,
} from '../../../shared/device/workflowRecords'
import type { Translator } from '../../../shared/i18n'
import { firstPresent, str } from '../../../shared/records/record'
import type { ArmsState } from './ArmsPanel'

export type TeleopReadinessState =
  'blocked' | 'ready' | 'preparing' | 'active' | 'stopping' | 'result' | 'verified' | 'failed'

interface TeleopStepInput {
  tasks: DeviceTaskRecords
  setup: SetupRecord
  /** A test was asked for, and the backend has not named it yet. */
  starting: boolean
  stopping: boolean
}

/** Where the teleoperation check stands; the first that fits. What moves comes before what has been proved. */
export function teleopReadinessState({ tasks, setup, starting, stopping }: TeleopStepInput): TeleopReadinessState {
  const { motion: test, sessionZero } = tasks
  const readiness = deviceSetupReadiness(setup)
  const state = normalizedDeviceState(motionWorkflowState(test))
  const exists = motionVerificationId(test) !== ''
  if (exists && !motionVerificationIsTerminal(test)) {
    if (stopping || isDampedHoldMotion(test) || ['stopping', 'releasing'].includes(state)) return 'stopping'
    return ['spawn', 'preflight', 'preparing', 'starting'].includes(state) ? 'preparing' : 'active'
  }
  if (starting || (sessionZeroId(sessionZero) && !sessionZeroIsTerminal(sessionZero))) return 'preparing'
  if (exists && !motionVerificationConfirmed(test)) {
    if (describeTaskErrorNotice(test.error)) return 'failed'
    if (['stopped', 'released'].includes(state) || isHardwareReleasedRuntime(test)) return 'result'
    if (['failed', 'error'].includes(state)) return 'failed'
  }
  if (readiness.teleop) return 'verified'
  return readiness.calibration || isSoftwareDeviceSetup(setup) ? 'ready' : 'blocked'
}

/** Whether the operator saw the follower do something else than the leader, and nothing has been measured since. */
export function teleopJudgedAbnormal(setup: SetupRecord): boolean {
  return str(firstPresent(setup ?? {}, 'teleop_result', 'teleopResult'), '').toLowerCase() === 'abnormal'
}

const TONES: Record<TeleopReadinessState, ArmsState['tone']> = {
  blocked: ARM_TONES.unknown,
  ready: ARM_TONES.ready,
  preparing: ARM_TONES.live,
  active: ARM_TONES.live,
  stopping: ARM_TONES.live,
  result: ARM_TONES.rest,
  verified: ARM_TONES.ready,
  failed: ARM_TONES.failed,
}

/** `trouble` is why the last work but the test itself came to nothing; it is newer than the test. */
export function teleopArmsState(
  state: TeleopReadinessState,
  { motion }: DeviceTaskRecords,
  trouble: ErrorNoticeData | null,
  t: Translator,
): ArmsState {
  const tone = TONES[state]
  if (state === 'stopping' && isDampedHoldMotion(motion)) {
    // The arm is in the operator's hands, so there is nothing to wait for.
    return { tone, label: t('status.dampedHold'), detail: t('device.teleop.dampedHold.body') }
  }
  // Arms that were just lost are not called ready, nor does an earlier test pass for the one that came to nothing.
  if (state === 'failed' || (trouble && ['ready', 'verified'].includes(state))) {
    const error = trouble ?? describeTaskErrorNotice(motion.error)
    const source = [error?.code && `[${error.code}]`, error?.errorName].filter(Boolean).join(' · ')
    return {
      tone: ARM_TONES.failed,
      label: t('status.error'),
      detail: [error?.message, source].filter(Boolean).join(' '),
    }
  }
  return {
    tone,
    label: t(`device.teleop.readiness.${state}.title`),
    detail: t(`device.teleop.readiness.${state}.body`),
  }
}
