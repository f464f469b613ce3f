import type { ReactNode } from 'react'
import { classNames } from './classNames'

interface PanelCardProps {
  as?: 'section' | 'article' | 'div'
  className?: string
  children: ReactNode
}

export function PanelCard({ as: Element = 'section', className, children }: PanelCardProps) {
  return <Element className={classNames('panel-card', className)}>{children}</Element>
}
