import { OctagonAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import { api, backendHeardAt } from '../shared/api'
import { delay } from '../shared/api/delay'
import { useWindowHolder } from '../shared/arms/useQuitGuard'
import { useT } from '../shared/i18n'
import { useBackendStartup } from './contexts/BackendStartupContext'

/**
 * The first thing on the screen when an arm was at work and no stop can reach it any more, or when nobody can tell
 * whether one is at work.
 */
export function ArmsNotice({ unclear }: { unclear: boolean }) {
  const t = useT()
  const { usable } = useBackendStartup()
  const wasAtWork = useWindowHolder() !== null
  const silent = useBackendSilence(wasAtWork && usable)
  const outOfReach = wasAtWork && (!usable || silent)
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
  const questions = [api.getActiveSessionZero(), api.getActiveCalibration()].map((answer) => answer.catch(() => {}))
  await Promise.race([...questions, delay(SILENCE_MS)])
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
