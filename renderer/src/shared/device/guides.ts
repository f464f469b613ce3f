/*
 * Maps a robot type to its family of help pages and to the product card that stands for it. Both
 * rest on the K330 checks in `profiles`, which also accept the virtual arms.
 */
import { HARDWARE_WIKI } from '../desktop/makerAddresses'
import { isK330DmFollower, isK330RsFollower } from './profiles'
import { type SetupRecord, setupRobotType } from './setup'

/** Arms that share their pictures, videos and help pages. */
export type DeviceGuideFamily = 'k330' | 'so-arm'

export type ProductHardwareComboId = 'k330-rs' | 'k330-dm' | 'so100'

/**
 * Both K330 variants open the `k330-dm` page.
 */
const HELP_PAGES: Record<DeviceGuideFamily, string> = {
  k330: `${HARDWARE_WIKI}/robotics/k330-dm`,
  'so-arm': `${HARDWARE_WIKI}/robotics/so-arm`,
}

export function deviceGuideFamily(robotType: unknown): DeviceGuideFamily {
  // An unknown or missing type lands on the SO arm pages, as there is no third family.
  return isK330DmFollower(robotType) || isK330RsFollower(robotType) ? 'k330' : 'so-arm'
}

export function deviceCalibrationGuideUrl(family: DeviceGuideFamily): string {
  return `${HELP_PAGES[family]}#calibration`
}

export function deviceTeleopGuideUrl(family: DeviceGuideFamily): string {
  return `${HELP_PAGES[family]}#teleoperation`
}

/** The card that stands for the chosen arms. */
export function productHardwareComboId(setup: SetupRecord): ProductHardwareComboId {
  const robotType = setupRobotType(setup)
  if (isK330RsFollower(robotType)) return 'k330-rs'
  // 'so100' is likewise the card for SO101 and for a setup without a known robot type.
  return isK330DmFollower(robotType) ? 'k330-dm' : 'so100'
}
