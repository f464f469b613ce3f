import { useEffect, useEffectEvent, useState } from 'react'
import { readScreenAgain } from '../shared/api'
import { useActiveTaskNavigation } from '../shared/arms/activeTaskNavigation'
import { areArmsBusy, armsAreBusyElsewhere, askWhatHasArms, isArmsScreen } from '../shared/arms/armsQuestion'
import { letWindowGo } from '../shared/arms/quitGuard'
import { useWindowHolder } from '../shared/arms/useQuitGuard'
import { useReturnToWindow } from '../shared/hooks/useReturnToWindow'
import { useBackendStartup } from './contexts/BackendStartupContext'
import { enterInPlace, type RouteId, routeFromHash } from './routes'

/** Where the operator would lose something if the screen changed. */
const OCCUPIED = '[aria-modal="true"], input:focus, textarea:focus, select:focus'
const ASK_AGAIN_MS = 1000
/** So long after a load, a start that the lost page before it has sent may still take effect. */
const LOST_START_MS = 10_000

interface ArmsScreenState {
  /** For which return of the backend the wanted screen may open. */
  settledRevision: number
  /** Nobody can tell yet whether an arm is at work. */
  unclear: boolean
  /** The screen that was opened because it can stop what has the arms. */
  opened: RouteId | null
}

/**
 * Asks at every load what has the arms, and opens the screen that can stop it or let it go. The page is new to the arms
 * also when the backend has returned, when the account has changed, when a screen was lost with its task at work, and
 * when the arms are found busy elsewhere: by a screen, at a change of screen, or on the return to the window.
 */
export function useArmsScreen(route: RouteId, accountRevision: number) {
  const { usable, readyRevision } = useBackendStartup()
  const guarded = useActiveTaskNavigation().guard !== null
  const isLost = useWindowHolder() !== null && !guarded
  const [{ settledRevision, unclear, opened }, setState] = useState<ArmsScreenState>({
    settledRevision: -1,
    unclear: false,
    opened: null,
  })

  // It is known what has the arms, and its screen is there.
  if (guarded && (unclear || settledRevision !== readyRevision)) {
    setState((previous) => ({ ...previous, unclear: false, settledRevision: readyRevision }))
  }
  if (opened && opened !== route) setState((previous) => ({ ...previous, opened: null }))

  const [callsFromElsewhere, countCall] = useState(0)
  useEffect(() => armsAreBusyElsewhere.subscribe(() => countCall((count) => count + 1)), [])

  // Another program may have set the arms in motion since.
  const lookAgain = useEffectEvent(async () => {
    if (!usable || guarded || settledRevision !== readyRevision) return
    if (await areArmsBusy()) armsAreBusyElsewhere.notify()
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new screen is the reason to look.
  useEffect(() => void (opened || lookAgain()), [route])
  useReturnToWindow(() => document.querySelector(OCCUPIED) ?? lookAgain())

  // A task that was started in the meantime has its screen already.
  const isHeld = useEffectEvent(() => guarded)
  const wasLost = useEffectEvent(() => isLost)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them is a reason to ask anew.
  useEffect(() => {
    if (!usable || isHeld()) return
    let current = true
    async function ask(questions?: Parameters<typeof askWhatHasArms>[0]) {
      const { screen, unanswered } = await askWhatHasArms(questions)
      if (!current || isHeld()) return
      const settled = { settledRevision: readyRevision, unclear: unanswered.length > 0 }
      if (screen) {
        // The screen that is there already may have read that the arms rest.
        if (routeFromHash() === screen) readScreenAgain()
        enterInPlace(screen)
        setState({ ...settled, opened: screen })
      } else {
        setState((previous) => ({ ...previous, ...settled }))
        if (wasLost() && performance.now() < LOST_START_MS) setTimeout(() => current && ask(), ASK_AGAIN_MS)
        else if (unanswered.length > 0) setTimeout(() => current && ask(unanswered), ASK_AGAIN_MS)
        else letWindowGo()
      }
    }
    void ask()
    return () => {
      current = false
    }
  }, [usable, readyRevision, accountRevision, isLost, callsFromElsewhere])

  // A screen that was lost with its task at work waits for no answer: it has the stop itself.
  const settled = settledRevision === readyRevision || (isLost && isArmsScreen(route))
  return {
    /** The wanted screen may open. */
    settled,
    unclear,
    /** The screen is there for the sake of the arms, or may be, whatever the active project is for. */
    isArmsScreen: opened !== null || guarded || isLost || unclear || !settled,
  }
}
