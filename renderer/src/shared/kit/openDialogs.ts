import { type RefObject, useEffect, useState } from 'react'
import { READING_MS } from './Button'

interface OpenDialog {
  container: HTMLElement
  /** What had the focus before, and gets it back. */
  opener: HTMLElement | null
  /** Nobody can have read it yet, nor has anybody typed in it. */
  isUnread: boolean
}

// In the order of opening. Only the top one holds the focus; together they keep the page from scrolling.
const openDialogs: OpenDialog[] = []
let pageOverflow = ''

const TAB_STOPS = [
  ...['button:enabled', 'input:enabled', 'select:enabled', 'textarea:enabled', 'a[href]', 'summary', 'video[controls]'],
  '[tabindex]:not([tabindex="-1"])',
].join()
const RAISED_STOP = '.stop-button--in-reach:not(.dialog *), .arms-notice button'

/**
 * Makes an element a dialog for the keyboard as long as it is shown: it takes the focus, keeps it, and gives it back.
 * The element needs `tabIndex={-1}`. A change of `reseat` places the focus anew where it was on a button that has just
 * been disabled.
 */
export function useDialogFocus(container: RefObject<HTMLElement | null>, reseat?: unknown): void {
  useEffect(() => (container.current ? openDialog(container.current) : undefined), [container])

  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of reseat is the reason to run again.
  useEffect(() => {
    // The content may come with the same update, so the focus waits for it.
    setTimeout(() => {
      const element = container.current
      if (element && topDialog()?.container === element) placeFocus(element)
    })
  }, [container, reseat])
}

function openDialog(container: HTMLElement): () => void {
  const opener = document.activeElement instanceof HTMLElement ? document.activeElement : null
  const dialog: OpenDialog = { container, opener, isUnread: true }
  const markAsRead = () => {
    dialog.isUnread = false
  }
  container.addEventListener('input', markAsRead, { once: true })
  setTimeout(markAsRead, READING_MS)
  if (openDialogs.length === 0) {
    pageOverflow = document.body.style.overflow
    document.body.style.overflow = 'hidden'
    window.addEventListener('keydown', keepTabInside)
  }
  openDialogs.push(dialog)
  return () => closeDialog(dialog)
}

function closeDialog(dialog: OpenDialog): void {
  const position = openDialogs.indexOf(dialog)
  openDialogs.splice(position, 1)
  const above = openDialogs[position]
  if (openDialogs.length === 0) {
    document.body.style.overflow = pageOverflow
    window.removeEventListener('keydown', keepTabInside)
  }
  if (!above) dialog.opener?.focus()
  // A dialog opened from this one outlives it and inherits the way back.
  else if (above.opener && dialog.container.contains(above.opener)) above.opener = dialog.opener
  // The one that is on top now may have opened under the one that has gone.
  const top = topDialog()
  if (top && !top.container.contains(document.activeElement)) placeFocus(top.container)
}

/** Whether the operator would lose something if the screen changed, or if a dialog opened by itself. */
export const isOperatorOccupied = () =>
  document.querySelector('[aria-modal="true"], input:focus, textarea:focus, select:focus') !== null

const QUIET_MS = 500

/** For a dialog that can wait: true once it is wanted and no field and no other dialog is in use. */
export function useQuietMoment(wanted: boolean): boolean {
  const [hasCome, setHasCome] = useState(false)
  useEffect(() => {
    if (!wanted) return
    const timer = setInterval(() => isOperatorOccupied() || setHasCome(true), QUIET_MS)
    return () => {
      clearInterval(timer)
      setHasCome(false)
    }
  }, [wanted])
  return wanted && hasCome
}

/** Escape answers this dialog, and none below. */
export const isTopDialog = (container: HTMLElement | null) => topDialog()?.container === container

/** Whether this stands in a dialog that has opened just now. */
export const isInUnreadDialog = (element: Element) =>
  openDialogs.some(({ container, isUnread }) => isUnread && container.contains(element))

/** The last one of the highest layer; the layer is that of the dialog's backdrop. */
function topDialog(): OpenDialog | undefined {
  const layer = ({ container }: OpenDialog) => Number(getComputedStyle(container.parentElement!).zIndex) || 0
  return openDialogs.toSorted((one, other) => layer(one) - layer(other)).at(-1)
}

function placeFocus(container: HTMLElement): void {
  // Whoever is typing in a field stays there.
  if (tabStops(container).some((stop) => stop === document.activeElement)) return
  const marked = container.querySelector<HTMLElement>('[data-autofocus]:not(:disabled, [inert] *)')
  // Where nobody asked for the dialog, the next key was meant for what was there before. A long one is read from its
  // beginning, also where its field comes last.
  const place = container.dataset.unasked ? container : (marked ?? tabStops(container)[0] ?? container)
  place.focus({ preventScroll: true })
}

function keepTabInside(event: KeyboardEvent): void {
  const container = topDialog()?.container
  if (event.key !== 'Tab' || !container) return
  const inside = tabStops(container)
  const focused = document.activeElement
  const isAtEdge = isSameStop(focused, event.shiftKey ? inside[0] : inside.at(-1))
  if (container.contains(focused) && focused !== container && inside.length > 0 && !isAtEdge) return
  event.preventDefault()
  // What stops an arm lies above the dialog, and so belongs to its round.
  const round = [...inside, ...tabStops(document.body, RAISED_STOP)]
  if (event.shiftKey) round.reverse()
  const position = round.findLastIndex((stop) => isSameStop(focused, stop))
  ;(round[position + 1] ?? round[0] ?? container).focus()
}

function tabStops(container: HTMLElement, kind = TAB_STOPS): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(kind)].filter(
    (element) =>
      element.checkVisibility({ visibilityProperty: true }) && !element.closest('[aria-hidden="true"], [inert]'),
  )
}

/** The radio buttons of a group are one stop: Tab leaves the group from any of them. */
function isSameStop(focused: Element | null, stop: Element | undefined): boolean {
  if (focused === stop) return true
  return (
    focused instanceof HTMLInputElement &&
    stop instanceof HTMLInputElement &&
    focused.type === 'radio' &&
    stop.type === 'radio' &&
    focused.name === stop.name
  )
}
