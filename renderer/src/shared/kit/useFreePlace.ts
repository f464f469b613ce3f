import { type RefObject, useLayoutEffect } from 'react'
import { type Area, coveredBy, findFreePlace, sharedArea, type Taken } from './freePlace'

const CONTROLS =
  'button, a[href], input, select, textarea, summary, [role="switch"], [role="slider"], label:has([type="checkbox"], [type="radio"])'
/** What tells how the arm or the work stands. */
const HEADLINES = 'h1, h2, h3, .readout, [role="alert"]'
const TEXTS = 'p, li, dd, td, .status-badge, img, video'
const LOOK_INTERVAL_MS = 400
/** Between the element and what is around it, in pixels. */
const GAP = 8

/**
 * Keeps an element off every control that the operator could want meanwhile, a stop above all, and off what is read where
 * there is room. It stays where it is while the pointer or the focus is in it. `content` is looked at anew whenever it changes.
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
  const isPlaced = element.style.left !== '' && now.bottom <= room.bottom && now.right <= room.right
  if (isPlaced && element.matches(':hover, :focus-within')) return
  const { needed, read } = takenIn(element, room)
  // A text that changes under the element is no reason to move it about.
  const covered = isPlaced ? coveredBy(now, needed) : Number.POSITIVE_INFINITY
  if (covered === 0) return
  const left = side === 'right' ? room.right - now.width : (right - now.width) / 2
  const place = findFreePlace(now, { left, top: room.top }, room, [...needed, ...read])
  if (place.covered >= covered) return
  element.style.left = `${place.left}px`
  element.style.top = `${place.top}px`
}

/** Under a dialog, only what stops an arm is still of use. */
function takenIn(element: HTMLElement, room: Area): Record<'needed' | 'read', Taken[]> {
  const dialogs = document.querySelectorAll('.dialog-backdrop')
  const top = dialogs[dialogs.length - 1] ?? document
  const areasOf = (found: Iterable<Element>, weight: number) =>
    [...found]
      .filter((other) => !element.contains(other))
      .map((other) => other.getBoundingClientRect())
      .filter((area) => area.width > 0 && sharedArea(area, room) > 0)
      .map(({ left, top, right, bottom }) => ({
        left: left - GAP,
        top: top - GAP,
        right: right + GAP,
        bottom: bottom + GAP,
        weight,
      }))
  return {
    needed: [
      ...areasOf(document.querySelectorAll('.stop-button'), 10),
      ...areasOf(top.querySelectorAll(CONTROLS), 1),
      ...areasOf(top.querySelectorAll(HEADLINES), 0.1),
    ],
    read: areasOf(top.querySelectorAll(TEXTS), 0.001),
  }
}
