import { useEffect, useEffectEvent } from 'react'
import { api } from '../../shared/api'
import { missingCameraRoleKeys } from '../../shared/device/cameraLiveness'
import type { SetupRecord } from '../../shared/device/setup'
import { t } from '../../shared/i18n'
import { pushToast } from '../../shared/kit/toast'
import { checkArmPresence } from './armPresence'
import { idleWatchLostKey } from './interruptedSessions'

const IDLE_CAMERA_CHECK_INTERVAL_MS = 15_000

interface Dependencies {
  /** The service is open and nobody uses it; during a session the backend itself watches the hardware. */
  active: boolean
  setup: SetupRecord
  close: () => Promise<boolean>
}

/** Closes a service whose arm or camera was unplugged, before somebody connects to nothing. */
export function useIdleHardwareWatch({ active, setup, close }: Dependencies): void {
  const look = useEffectEvent(() => findLostHardware(setup))
  const closeFor = useEffectEvent(async (notice: string) => {
    if (await close()) pushToast(notice, 'warning')
  })

  useEffect(() => {
    if (!active) return
    let over = false
    let looking = false
    const timer = setInterval(async () => {
      if (looking) return
      looking = true
      const notice = await look()
      looking = false
      if (notice && !over) await closeFor(notice)
    }, IDLE_CAMERA_CHECK_INTERVAL_MS)
    return () => {
      over = true
      clearInterval(timer)
    }
  }, [active])
}

/** What to tell of it; null when all is there, or when the look failed. */
async function findLostHardware(setup: SetupRecord): Promise<string | null> {
  const cameras = await api.checkCameraStableIds().catch(() => null)
  if (missingCameraRoleKeys(cameras).length > 0) return t('remote.session.cameraGoneClosed')
  const { missing, unknown } = await checkArmPresence(setup)
  return unknown || missing.length === 0 ? null : t(idleWatchLostKey(missing))
}
