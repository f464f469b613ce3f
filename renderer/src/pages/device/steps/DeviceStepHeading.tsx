import type { ReactNode } from 'react'

interface DeviceStepHeadingProps {
  title: string
  hint: string
  /** The hint tells of something that went wrong. */
  failed?: boolean
  /** What can be done to the whole step. */
  children?: ReactNode
}

export function DeviceStepHeading({ title, hint, failed = false, children }: DeviceStepHeadingProps) {
  return (
    <header className="device-heading">
      <div>
        <h2 tabIndex={-1}>{title}</h2>
        <p data-failed={failed} role="status">
          {hint}
        </p>
      </div>
      {children}
    </header>
  )
}
