/*
 * Shows an error message beside an input, through a portal into the body. The component measures
 * the input and `bubblePlace` turns that rectangle and the window size into a position, without
 * touching the page. Resizing and scrolling measure again.
 */
import { type CSSProperties, type RefObject, useLayoutEffect, useState } from 'react'
import { createPortal } from 'react-dom'

interface FieldErrorBubbleProps {
  id: string
  input: RefObject<HTMLInputElement | null>
  message: string
}

const GAP = 8
const ROOM_ABOVE = 64
const NARROWEST = 220

/** Drawn over the page, so that no scrolling list cuts it off; it follows its input. */
export function FieldErrorBubble({ id, input, message }: FieldErrorBubbleProps) {
  const [place, setPlace] = useState<{ below: boolean; style: CSSProperties } | null>(null)

  // A layout effect measures before the browser paints, so the first empty render is not seen.
  useLayoutEffect(() => {
    const follow = () => {
      if (input.current) setPlace(bubblePlace(input.current.getBoundingClientRect(), window))
    }
    follow()
    window.addEventListener('resize', follow)
    // Scroll events of inner lists do not bubble; only capturing hears them here.
    window.addEventListener('scroll', follow, true)
    return () => {
      window.removeEventListener('resize', follow)
      window.removeEventListener('scroll', follow, true)
    }
  }, [input])

  if (!place) return null
  return createPortal(
    <div id={id} className="field-error-bubble" data-below={place.below} style={place.style} role="alert">
      {message}
    </div>,
    document.body,
  )
}

export function bubblePlace(
  input: Pick<DOMRect, 'left' | 'top' | 'bottom' | 'width'>,
  { innerWidth, innerHeight }: Pick<Window, 'innerWidth' | 'innerHeight'>,
): { below: boolean; style: CSSProperties } {
  const below = input.top < ROOM_ABOVE
  // The window wins over the minimum: a field 100 wide gets 220, but 184 in a window of 200.
  const width = Math.min(Math.max(NARROWEST, input.width), innerWidth - 2 * GAP)
  return {
    below,
    style: {
      left: Math.max(GAP, Math.min(input.left, innerWidth - GAP - width)),
      width,
      ...(below ? { top: input.bottom + GAP } : { bottom: innerHeight - input.top + GAP }),
    },
  }
}
