import { api } from '../../../shared/api'
import { collectResourceWarnings, logResourceWarnings } from '../../../shared/api/tolerant'
import { asRecord } from '../../../shared/records/record'

export type DevicePageData = Awaited<ReturnType<typeof loadDevicePageData>>

/**
 * Everything that tells how far the setup has come. Fails as a whole when one part of it cannot be read: a task that is
 * not seen must never look like arms at rest.
 */
export async function loadDevicePageData() {
  const [setup, calibration, latestCalibration, motion, latestMotion, gravityActive, sessionZero] = await Promise.all([
    required('setup', api.getSetup),
    required('calibration', api.getActiveCalibration),
    required('calibrationLatest', api.getLatestCalibration),
    required('motion', api.getMotionVerificationStatus),
    required('motionLatest', api.getLatestMotionVerification),
    // Whatever arm this project has: another one's may have been left in compensation.
    required('gravityActive', api.getActiveGravityCompensation),
    required('sessionZero', api.getActiveSessionZero),
  ])
  return {
    setup: asRecord(setup),
    calibration: { active: calibration, latest: latestCalibration },
    motion: { active: motion, latest: latestMotion },
    gravityActive,
    sessionZero,
  }
}

async function required<Reply>(key: string, load: () => Promise<Reply>): Promise<Reply> {
  const reply = await load()
  logResourceWarnings(key, collectResourceWarnings(key, reply))
  return reply
}
