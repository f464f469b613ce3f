import type { ReactNode } from 'react'

interface CardHeaderProps {
  /** The same in every language. */
  eyebrow?: string
  title: string
  /** What stands on the right: a state, or a way on. */
  children?: ReactNode
}

export function CardHeader({ eyebrow, title, children }: CardHeaderProps) {
  return (
    <header className="card-header">
      <div>
        {eyebrow && (
          <small className="card-header__eyebrow" lang="en">
            {eyebrow}
          </small>
        )}
        <h2>{title}</h2>
      </div>
      {children}
    </header>
  )
}
