import { api, describeApiError } from '../../../shared/api'
import { delay } from '../../../shared/api/delay'
import { collectResourceWarnings, logResourceWarnings } from '../../../shared/api/tolerant'
import { deviceHasArms } from '../../../shared/arms/armsQuestion'
import { asRecord } from '../../../shared/records/record'

export type DevicePageData = Awaited<ReturnType<typeof loadDevicePageData>>

const PARTS = {
  setup: api.getSetup,
  calibration: api.getActiveCalibration,
  calibrationLatest: api.getLatestCalibration,
  motion: api.getMotionVerificationStatus,
  motionLatest: api.getLatestMotionVerification,
  // Whatever arm this project has: another one's may have been left in compensation.
  gravityActive: api.getActiveGravityCompensation,
  sessionZero: api.getActiveSessionZero,
}

/** Arms at work do not wait longer than this for the rest. */
const PATIENCE_MS = 1500

/**
 * Everything that tells how far the setup has come. Fails as a whole when one part of it cannot be read: a task that is
 * not seen must never look like arms at rest. Only arms at work are shown without the rest, for their stop and release.
 */
export async function loadDevicePageData() {
  const parts: Partial<Record<keyof typeof PARTS, unknown>> = {}
  let failure = ''
  let tellArms = () => {}
  const armsAreSeen = new Promise<void>((resolve) => {
    tellArms = resolve
  })
  const reads = Object.entries(PARTS).map(async ([key, read]) => {
    const reply = await read().catch((error: unknown) => {
      failure = describeApiError(error)
      throw error
    })
    logResourceWarnings(key, collectResourceWarnings(key, reply))
    parts[key as keyof typeof PARTS] = reply
    if (deviceHasArms(readTasks())) tellArms()
  })
  const readTasks = () => ({
    calibration: { active: parts.calibration, latest: parts.calibrationLatest },
    motion: { active: parts.motion, latest: parts.motionLatest },
    gravityActive: parts.gravityActive,
    sessionZero: parts.sessionZero,
  })
  await Promise.race([Promise.allSettled(reads), Promise.all([armsAreSeen, delay(PATIENCE_MS)])])
  const isPartial = () => Object.keys(parts).length < reads.length
  if (isPartial() && !deviceHasArms(readTasks())) await Promise.all(reads)
  return { ...readTasks(), setup: asRecord(parts.setup), isPartial: isPartial(), failure }
}
