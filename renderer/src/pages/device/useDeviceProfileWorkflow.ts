import { useState } from 'react'
import { api } from '../../shared/api'
import type { DeviceProfileId } from '../../shared/device/profiles'
import { applyDeviceProfile, isSoftwareDeviceSetup, normalizeDeviceSetupDraft } from '../../shared/device/setup'
import type { JsonObject } from '../../shared/records/record'
import { buildDeviceModelCards } from './deviceModelCards'
import type { SetupSaves } from './steps/useSetupSaves'

interface DeviceProfileOptions {
  setup: JsonObject
  followerOnly: boolean
  saves: SetupSaves
}

/** Chooses the arms: a press on a card saves it. */
export function useDeviceProfileWorkflow({ setup, followerOnly, saves }: DeviceProfileOptions) {
  const [savingId, setSavingId] = useState<DeviceProfileId | null>(null)
  const cards = buildDeviceModelCards(setup, followerOnly)

  async function selectDeviceProfile(profileId: DeviceProfileId) {
    // One card stands for several arms. Choosing it again must not put another arm, with nothing bound, in their place;
    // only arms that exist in software alone give way to the real ones.
    const isChosen = cards.some((card) => card.selected && card.profileId === profileId)
    if (saves.saving || (isChosen && !isSoftwareDeviceSetup(setup))) return
    const { robot_type, robot_model, leader_type } = applyDeviceProfile(normalizeDeviceSetupDraft(setup), profileId)
    const profile = { robot_type, robot_model, robot_id: robot_type, leader_type, leader_id: leader_type }
    setSavingId(profileId)
    await saves.change({
      stage: 'model',
      touchesArms: true,
      save: async () => {
        await api.saveSetupProfile(profile)
        await saves.confirm(profile, ['robot_type', 'robot_model', 'leader_type'])
      },
    })
    setSavingId(null)
  }

  return { cards, savingId, selectDeviceProfile }
}
