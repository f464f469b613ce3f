import type { ReactNode } from 'react'

interface SettingsRowProps {
  /** "label" when the row holds one control and names it. */
  as?: 'div' | 'label'
  title: ReactNode
  description?: ReactNode
  children?: ReactNode
}

/** One setting: what it is on the left, its control on the right. */
export function SettingsRow({ as: Element = 'div', title, description, children }: SettingsRowProps) {
  return (
    <Element className="settings-row">
      <span className="settings-row__text">
        <strong>{title}</strong>
        {description && <small>{description}</small>}
      </span>
      {children && <span className="settings-row__control">{children}</span>}
    </Element>
  )
}
