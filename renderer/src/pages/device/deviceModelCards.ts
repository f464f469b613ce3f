/*
 * Builds the cards for choosing a pair of arms and marks the one that matches the setup.
 * Follower-only projects see the same list under the follower's name and need no leader for a card
 * to be marked.
 */
import { type DeviceGuideFamily, type ProductHardwareComboId, productHardwareComboId } from '../../shared/device/guides'
import type { DeviceProfileId } from '../../shared/device/profiles'
import { type SetupRecord, setupLeaderType, setupRobotType } from '../../shared/device/setup'

/** The pairs of arms that are sold together; the name of the follower alone serves projects without a leader. */
const PRODUCT_HARDWARE_COMBOS: readonly {
  /**
   * Must be valid as both kinds of id, since it is compared with the combo of the setup and handed
   * on as a profile id.
   */
  id: ProductHardwareComboId & DeviceProfileId
  title: string
  followerTitle: string
  family: DeviceGuideFamily
}[] = [
  { id: 'k330-rs', title: 'Polvo Arm Q57 + K330 RS', followerTitle: 'Polvo K330 RS', family: 'k330' },
  { id: 'k330-dm', title: 'Polvo Arm Q57 + K330 DM', followerTitle: 'Polvo K330 DM', family: 'k330' },
  { id: 'so100', title: 'SOARM + SOARM', followerTitle: 'SOARM', family: 'so-arm' },
]

export interface DeviceModelCard {
  profileId: DeviceProfileId
  title: string
  family: DeviceGuideFamily
  selected: boolean
}

export function isProfileChosen(setup: SetupRecord, followerOnly: boolean): boolean {
  return setupRobotType(setup) !== '' && (followerOnly || setupLeaderType(setup) !== '')
}

export function buildDeviceModelCards(setup: SetupRecord, followerOnly: boolean): DeviceModelCard[] {
  // While the choice is incomplete this is null, which equals no id, so no card is marked.
  const selectedId = isProfileChosen(setup, followerOnly) ? productHardwareComboId(setup) : null
  return PRODUCT_HARDWARE_COMBOS.map(({ id, title, followerTitle, family }) => ({
    profileId: id,
    title: followerOnly ? followerTitle : title,
    family,
    selected: id === selectedId,
  }))
}
