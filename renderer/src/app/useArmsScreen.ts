import { useEffect, useEffectEvent, useState } from 'react'
import { readScreenAgain } from '../shared/api'
import { useActiveTaskNavigation } from '../shared/arms/activeTaskNavigation'
import {
  type ArmsScreen,
  armsAreBusyElsewhere,
  askWhatHasArms,
  isArmsScreen,
  mayArmsBeBusy,
} from '../shared/arms/armsQuestion'
import { letWindowGo } from '../shared/arms/quitGuard'
import { useWindowHolder } from '../shared/arms/useQuitGuard'
import { useSilentObservation } from '../shared/hooks/useSilentObservation'
import { isOperatorOccupied } from '../shared/kit/openDialogs'
import { useBackendStartup } from './contexts/BackendStartupContext'
import { enterInPlace, type RouteId, routeFromHash } from './routes'

const ASK_AGAIN_MS = 1000
/** Whatever begins without this page knowing has its stop after that time. */
const WATCH_MS = 2500

interface ArmsScreenState {
  /** For which return of the backend the wanted screen may open. */
  settledRevision: number
  /** Nobody can tell yet whether an arm is at work. */
  unclear: boolean
  /** The screen that was opened because it can stop what has the arms. */
  opened: RouteId | null
  /** Where the stop of an arm at work is, while the operator must not be torn away from what he is doing. */
  waiting: ArmsScreen | null
}

async function watch() {
  if (await mayArmsBeBusy()) armsAreBusyElsewhere.notify()
}

/**
 * Asks at every load what has the arms, and opens the screen that can stop it or let it go. The page is new to the arms
 * also when the backend has returned and when a screen was lost with its task at work. While no screen holds the arms,
 * it goes on looking: they may be set in motion from elsewhere, or by a start that was taken for lost.
 */
export function useArmsScreen(route: RouteId) {
  const { usable, readyRevision } = useBackendStartup()
  const guarded = useActiveTaskNavigation().guard !== null
  const isLost = useWindowHolder() !== null && !guarded
  const [{ settledRevision, unclear, opened, waiting }, setState] = useState<ArmsScreenState>({
    settledRevision: -1,
    unclear: false,
    opened: null,
    waiting: null,
  })
  const isSettled = settledRevision === readyRevision

  // It is known what has the arms, and its screen is there.
  if (guarded && (unclear || waiting || !isSettled)) {
    setState((previous) => ({ ...previous, unclear: false, waiting: null, settledRevision: readyRevision }))
  }
  if (opened && opened !== route) setState((previous) => ({ ...previous, opened: null }))

  const [callsFromElsewhere, countCall] = useState(0)
  useEffect(() => armsAreBusyElsewhere.subscribe(() => countCall((count) => count + 1)), [])

  useSilentObservation(usable && !guarded && isSettled, WATCH_MS, watch)

  // A task that was started in the meantime has its screen already.
  const isHeld = useEffectEvent(() => guarded)
  const isTornAway = useEffectEvent((screen: ArmsScreen) => isSettled && screen !== route && isOperatorOccupied())

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them is a reason to ask anew.
  useEffect(() => {
    if (!usable || isHeld()) return
    let current = true
    async function ask(questions?: Parameters<typeof askWhatHasArms>[0]) {
      const { screen, unanswered } = await askWhatHasArms(questions)
      if (!current || isHeld()) return
      const settled = { settledRevision: readyRevision, unclear: unanswered.length > 0, waiting: null }
      if (screen && isTornAway(screen)) {
        setState((previous) => ({ ...previous, ...settled, waiting: screen }))
        setTimeout(() => current && ask(), ASK_AGAIN_MS)
      } else if (screen) {
        // The screen that is there already may have read that the arms rest.
        if (routeFromHash() === screen) readScreenAgain()
        enterInPlace(screen)
        setState({ ...settled, opened: screen })
      } else {
        setState((previous) => ({ ...previous, ...settled }))
        if (unanswered.length > 0) setTimeout(() => current && ask(unanswered), ASK_AGAIN_MS)
        else letWindowGo()
      }
    }
    void ask()
    return () => {
      current = false
    }
  }, [usable, readyRevision, isLost, callsFromElsewhere])

  // A screen that was lost with its task at work waits for no answer: it has the stop itself.
  const settled = isSettled || (isLost && isArmsScreen(route))
  return {
    /** The wanted screen may open. */
    settled,
    unclear,
    waiting,
    /** The screen is there for the sake of the arms, or may be, whatever the active project is for. */
    isArmsScreen: opened !== null || guarded || isLost || unclear || !settled,
  }
}
