import { useState } from 'react'
import { api } from '../../shared/api'
import { deviceSetupReadiness } from '../../shared/device/deviceGuide'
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

/** Chooses the arms: a press on a card saves it, after a question where other arms would cost what was set up. */
export function useDeviceProfileWorkflow({ setup, followerOnly, saves }: DeviceProfileOptions) {
  const [savingId, setSavingId] = useState<DeviceProfileId | null>(null)
  const [askedId, setAskedId] = useState<DeviceProfileId | null>(null)
  const cards = buildDeviceModelCards(setup, followerOnly)

  function selectDeviceProfile(profileId: DeviceProfileId) {
    // One card stands for several arms. Choosing it again must not put another arm, with nothing bound, in their place;
    // only arms that exist in software alone give way to the real ones.
    const isChosen = cards.some((card) => card.selected && card.profileId === profileId)
    if (saves.saving || (isChosen && !isSoftwareDeviceSetup(setup))) return
    if (holdsWork(setup)) setAskedId(profileId)
    else void saveProfile(profileId)
  }

  async function saveProfile(profileId: DeviceProfileId) {
    const { robot_type, robot_model, leader_type } = applyDeviceProfile(normalizeDeviceSetupDraft(setup), profileId)
    const profile = { robot_type, robot_model, robot_id: robot_type, leader_type, leader_id: leader_type }
    setSavingId(profileId)
    await saves.change({
      stage: 'model',
      touchesArms: true,
      write: () => api.saveSetupProfile(profile),
      confirm: () => saves.confirm(profile, ['robot_type', 'robot_model', 'leader_type']),
    })
    setSavingId(null)
    setAskedId(null)
  }

  return {
    cards,
    savingId,
    selectDeviceProfile,
    /** The arms for which the operator has to give up what was set up; null for no question. */
    question: askedId && { confirm: () => saveProfile(askedId), cancel: () => setAskedId(null) },
  }
}

/** Whether something was bound, measured or tried that other arms would have to do again. */
function holdsWork(setup: JsonObject): boolean {
  if (isSoftwareDeviceSetup(setup)) return false
  const { robot_port, leader_port, camera_front_index, camera_wrist_index } = normalizeDeviceSetupDraft(setup)
  const { calibration, teleop } = deviceSetupReadiness(setup)
  return Boolean(robot_port || leader_port || camera_front_index || camera_wrist_index || calibration || teleop)
}
