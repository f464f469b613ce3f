import { api, describeApiError } from '../../../shared/api'
import { collectResourceWarnings, logResourceWarnings } from '../../../shared/api/tolerant'
import { deviceHasArms } from '../../../shared/arms/armsQuestion'
import { asRecord } from '../../../shared/records/record'

export type DevicePageData = Awaited<ReturnType<typeof loadDevicePageData>>

/**
 * Everything that tells how far the setup has come. Fails as a whole when one part of it cannot be read: a task that is
 * not seen must never look like arms at rest. Only arms at work are shown without their setup, for their stop and release.
 */
export async function loadDevicePageData() {
  const [setup, calibration, latestCalibration, motion, latestMotion, gravityActive, sessionZero] = await Promise.all([
    required('setup', api.getSetup).catch((error: unknown) => ({ unread: error })),
    required('calibration', api.getActiveCalibration),
    required('calibrationLatest', api.getLatestCalibration),
    required('motion', api.getMotionVerificationStatus),
    required('motionLatest', api.getLatestMotionVerification),
    // Whatever arm this project has: another one's may have been left in compensation.
    required('gravityActive', api.getActiveGravityCompensation),
    required('sessionZero', api.getActiveSessionZero),
  ])
  const tasks = {
    calibration: { active: calibration, latest: latestCalibration },
    motion: { active: motion, latest: latestMotion },
    gravityActive,
    sessionZero,
  }
  const { unread } = asRecord(setup)
  if (unread && !deviceHasArms(tasks)) throw unread
  return { ...tasks, setup: unread ? {} : asRecord(setup), failure: unread ? describeApiError(unread) : '' }
}

async function required<Reply>(key: string, load: () => Promise<Reply>): Promise<Reply> {
  const reply = await load()
  logResourceWarnings(key, collectResourceWarnings(key, reply))
  return reply
}
