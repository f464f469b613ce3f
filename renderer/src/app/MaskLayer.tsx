import { type ComponentProps, useEffect, useRef, useState } from 'react'

/**
 * Covers the window while the page behind it, which is then `inert`, cannot be used. The focus comes here, unless a
 * dialog above has it, and goes back afterwards.
 */
export function MaskLayer(attributes: ComponentProps<'div'>) {
  const layer = useRef<HTMLDivElement>(null)
  const [opener] = useState(() => document.activeElement)

  useEffect(() => {
    const focused = document.activeElement
    if (!focused || focused === document.body || focused.closest('[inert]')) layer.current?.focus()
    return () => {
      if (document.activeElement === document.body && opener instanceof HTMLElement) opener.focus()
    }
  }, [opener])

  return <div {...attributes} ref={layer} className="mask" tabIndex={-1} />
}
