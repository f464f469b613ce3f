import { OctagonAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import { api, backendHeardAt } from '../shared/api'
import { delay } from '../shared/api/delay'
import type { ArmsScreen } from '../shared/arms/armsQuestion'
import { useWindowHolder } from '../shared/arms/useQuitGuard'
import { useT } from '../shared/i18n'
import { Button } from '../shared/kit/Button'
import { useBackendStartup } from './contexts/BackendStartupContext'
import { navigate } from './routes'

interface ArmsNoticeProps {
  /** Nobody can tell whether an arm is at work. */
  unclear: boolean
  /** The screen with the stop of an arm at work. */
  waiting: ArmsScreen | null
}

/** The first thing on the screen about an arm whose stop is not on it. */
export function ArmsNotice({ unclear, waiting }: ArmsNoticeProps) {
  const t = useT()
  const { usable } = useBackendStartup()
  const wasAtWork = useWindowHolder() !== null
  const silent = useBackendSilence(wasAtWork && usable)
  const outOfReach = wasAtWork && (!usable || silent)
  if (!outOfReach && waiting) {
    return (
      <p className="arms-notice" data-tone="warn" role="alert">
        <OctagonAlert aria-hidden />
        {t('navigationGuard.armAtWork')}
        <Button variant="danger" onClick={() => navigate(waiting)}>
          {t('navigationGuard.toStop')}
        </Button>
      </p>
    )
  }
  if (!outOfReach && !unclear) return null
  return (
    <p className="arms-notice" data-tone={outOfReach ? 'bad' : 'warn'} role="alert">
      <OctagonAlert aria-hidden />
      {t(outOfReach ? 'navigationGuard.armMayMove' : 'navigationGuard.armUnknown')}
    </p>
  )
}

const LISTEN_MS = 1000
const SILENCE_MS = 2000

/** One question that hangs is no silence, and a slow backend answers something else meanwhile. */
async function answersInTime(): Promise<boolean> {
  const askedAt = performance.now()
  const answer = Promise.any([api.getActiveSessionZero(), api.getActiveCalibration()]).catch(() => {})
  await Promise.race([answer, delay(SILENCE_MS)])
  return backendHeardAt() >= askedAt
}

/** A backend that is frozen still counts as ready for a while. */
function useBackendSilence(listening: boolean): boolean {
  const [silent, setSilent] = useState(false)
  useEffect(() => {
    if (!listening) return
    let timer: ReturnType<typeof setTimeout>
    let current = true
    async function listen() {
      const isSilent = !(await answersInTime())
      if (!current) return
      setSilent(isSilent)
      timer = setTimeout(listen, LISTEN_MS)
    }
    void listen()
    return () => {
      current = false
      clearTimeout(timer)
      setSilent(false)
    }
  }, [listening])
  return silent
}
