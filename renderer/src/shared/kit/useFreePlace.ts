import { type RefObject, useLayoutEffect } from 'react'
import { type Area, findFreePlace, sharedArea } from './freePlace'

const CONTROLS = 'button, a[href], input, select, textarea, summary, [role="switch"], [role="slider"]'
const LOOK_INTERVAL_MS = 400
/** Between the element and the controls around it, in pixels. */
const GAP = 8

/**
 * Keeps an element off every control that the operator could want meanwhile, a stop above all. It stays where it is while
 * the pointer or the focus is in it. `content` is looked at anew whenever it changes.
 */
export function useFreePlace(element: RefObject<HTMLElement | null>, side: 'right' | 'center', content: unknown) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: other content has another size.
  useLayoutEffect(() => {
    const look = () => element.current && settle(element.current, side)
    look()
    const timer = setInterval(look, LOOK_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [element, side, content])
}

function settle(element: HTMLElement, side: 'right' | 'center') {
  // The width that is kept for a scroll bar is no place, and only the body's own edge tells it.
  const { right } = document.body.getBoundingClientRect()
  const room = { left: GAP, top: GAP, right: right - GAP, bottom: document.documentElement.clientHeight - GAP }
  const now = element.getBoundingClientRect()
  const isPlaced = element.style.left !== ''
  const isInside = now.bottom <= room.bottom && now.right <= room.right
  if (isPlaced && isInside && element.matches(':hover, :focus-within')) return
  const taken = controlsIn(element, room)
  if (isPlaced && isInside && taken.every((area) => sharedArea(area, now) === 0)) return
  const left = side === 'right' ? room.right - now.width : (right - now.width) / 2
  const place = findFreePlace(now, { ...room, left }, room, taken)
  element.style.left = `${place.left}px`
  element.style.top = `${place.top}px`
}

/** What can be pressed: under a dialog, only what stops an arm. */
function controlsIn(element: HTMLElement, room: Area): Area[] {
  const dialogs = document.querySelectorAll('.dialog-backdrop')
  const top = dialogs[dialogs.length - 1]
  const inReach = [...(top ?? document).querySelectorAll(CONTROLS), ...document.querySelectorAll('.stop-button')]
  return inReach
    .filter((control) => !element.contains(control))
    .map((control) => control.getBoundingClientRect())
    .filter((area) => area.width > 0 && sharedArea(area, room) > 0)
    .map(({ left, top, right, bottom }) => ({
      left: left - GAP,
      top: top - GAP,
      right: right + GAP,
      bottom: bottom + GAP,
    }))
}
