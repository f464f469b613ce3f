import { ChevronDown } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { Button } from '../shared/kit/Button'
import { classNames } from '../shared/kit/classNames'

interface DropdownProps {
  className?: string
  /** The button's accessible name; its children are what it shows. */
  label: string
  tooltip?: string
  icon?: ReactNode
  toggle: ReactNode
  panelId?: string
  panelLabel: string
  /** A menu holds menu items; without it the panel is a plain group of links or buttons. */
  menu?: boolean
  open: boolean
  onToggle: () => void
  onClose: () => void
  children: ReactNode
}

/** A button with a panel below it, which goes when the operator turns to anything else. */
export function Dropdown({
  className,
  label,
  tooltip,
  icon,
  toggle,
  panelId,
  panelLabel,
  menu = false,
  open,
  onToggle,
  onClose,
  children,
}: DropdownProps) {
  const root = useRef<HTMLDivElement>(null)
  const panel = useRef<HTMLElement>(null)
  const button = useRef<HTMLButtonElement>(null)

  const closeFromOutside = useEffectEvent((event: PointerEvent) => {
    if (!root.current?.contains(event.target as Node)) onClose()
  })
  const closeOnEscape = useEffectEvent((event: globalThis.KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault() // A dialog below the menu stays.
    onClose()
  })

  useEffect(() => {
    if (!open) return
    const onPointerDown = (event: PointerEvent) => closeFromOutside(event)
    const onKeyDown = (event: globalThis.KeyboardEvent) => closeOnEscape(event)
    document.addEventListener('pointerdown', onPointerDown)
    document.addEventListener('keydown', onKeyDown)
    const { current: ownPanel } = panel
    const { current: ownButton } = button
    return () => {
      document.removeEventListener('pointerdown', onPointerDown)
      document.removeEventListener('keydown', onKeyDown)
      // A focus inside would be lost with the panel.
      const focused = document.activeElement
      if (focused === document.body || ownPanel?.contains(focused)) ownButton?.focus()
    }
  }, [open])

  function moveFocus(event: KeyboardEvent) {
    const items = [...(panel.current?.querySelectorAll<HTMLElement>('a, button:enabled') ?? [])]
    const index = items.indexOf(document.activeElement as HTMLElement)
    const next = {
      ArrowDown: items[(index + 1) % items.length],
      ArrowUp: items.at(index > 0 ? index - 1 : -1),
      Home: items[0],
      End: items.at(-1),
    }[event.key]
    if (!open || !next) return
    event.preventDefault()
    next.focus()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys move the focus among the elements inside.
    <div
      ref={root}
      className={classNames('dropdown', className)}
      data-open={open}
      onKeyDown={moveFocus}
      onBlur={(event) => {
        if (open && event.relatedTarget && !event.currentTarget.contains(event.relatedTarget)) onClose()
      }}
    >
      <Button
        ref={button}
        variant="secondary"
        compact
        icon={icon}
        title={tooltip}
        aria-label={label}
        aria-haspopup={menu ? 'menu' : undefined}
        aria-expanded={open}
        aria-controls={panelId}
        onClick={onToggle}
      >
        {toggle}
        <ChevronDown className="dropdown__chevron" aria-hidden />
      </Button>
      <section
        ref={panel}
        id={panelId}
        className="dropdown__panel"
        role={menu ? 'menu' : undefined}
        aria-label={panelLabel}
        hidden={!open}
      >
        {children}
      </section>
    </div>
  )
}
