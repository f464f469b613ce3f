/*
 * Wraps its children in a `panel-card` box whose element the caller chooses, a `section` by
 * default, and passes `busy` on as `aria-busy`.
 */
import type { ReactNode } from 'react'
import { classNames } from './classNames'

interface PanelCardProps {
  as?: 'section' | 'article' | 'div'
  className?: string
  /** What the card shows is still being read. */
  busy?: boolean
  children: ReactNode
}

export function PanelCard({ as: Element = 'section', className, busy, children }: PanelCardProps) {
  return (
    <Element className={classNames('panel-card', className)} aria-busy={busy}>
      {children}
    </Element>
  )
}
