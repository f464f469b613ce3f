import { useEffect, useEffectEvent } from 'react'
import { api } from '../../shared/api'
import { type CameraLivenessRole, missingCameraRoleKeys } from '../../shared/device/cameraLiveness'
import type { SetupRecord } from '../../shared/device/setup'
import { t } from '../../shared/i18n'
import { pushToast } from '../../shared/kit/toast'
import { type ArmRole, armRolesForSetup, checkArmPresence } from './armPresence'
import { idleWatchLostKey } from './interruptedSessions'

const IDLE_CAMERA_CHECK_INTERVAL_MS = 15_000
const CAMERAS: CameraLivenessRole[] = ['front', 'wrist']

interface Dependencies {
  /** The service is open and nobody uses it; during a session the backend itself watches the hardware. */
  active: boolean
  setup: SetupRecord
  close: () => Promise<boolean>
}

/** Closes a service whose arm or camera was unplugged, before somebody connects to nothing. What was never there is not missed. */
export function useIdleHardwareWatch({ active, setup, close }: Dependencies): void {
  const look = useEffectEvent(() => findHardware(setup))
  const closeFor = useEffectEvent(async (notice: string) => {
    if (await close()) pushToast(notice, 'warning')
  })

  useEffect(() => {
    if (!active) return
    const seen = new Set<Hardware>()
    let over = false
    let looking = false
    async function compare() {
      if (looking) return
      looking = true
      const { present, missing } = await look()
      looking = false
      for (const part of present) seen.add(part)
      const lost = missing.filter((part) => seen.has(part))
      if (lost.length > 0 && !over) await closeFor(lossText(lost))
    }
    void compare()
    const timer = setInterval(compare, IDLE_CAMERA_CHECK_INTERVAL_MS)
    return () => {
      over = true
      clearInterval(timer)
    }
  }, [active])
}

type Hardware = CameraLivenessRole | ArmRole

/** A look that fails tells nothing, neither of what is there nor of what is missing. */
async function findHardware(setup: SetupRecord): Promise<{ present: Hardware[]; missing: Hardware[] }> {
  const [check, arms] = await Promise.all([api.checkCameraStableIds().catch(() => null), checkArmPresence(setup)])
  const missingCameras = missingCameraRoleKeys(check)
  const missing: Hardware[] = [...missingCameras, ...(arms.unknown ? [] : arms.missing)]
  const looked: Hardware[] = [...(check ? CAMERAS : []), ...(arms.unknown ? [] : armRolesForSetup(setup))]
  return { present: looked.filter((part) => !missing.includes(part)), missing }
}

function lossText(lost: Hardware[]): string {
  const arms = lost.filter((part) => part === 'follower' || part === 'leader')
  return t(arms.length < lost.length ? 'remote.session.cameraGoneClosed' : idleWatchLostKey(arms))
}
