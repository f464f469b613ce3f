import { type ReactNode, useEffect, useRef } from 'react'

interface DeviceStepHeadingProps {
  title: string
  hint: string
  /** What can be done to the whole step. */
  children?: ReactNode
}

/** Begins every step, and takes the focus that the last step's button has taken away with it. */
export function DeviceStepHeading({ title, hint, children }: DeviceStepHeadingProps) {
  const heading = useRef<HTMLHeadingElement>(null)
  useEffect(() => {
    if (document.activeElement === document.body) heading.current?.focus({ preventScroll: true })
  }, [])

  return (
    <header className="device-heading">
      <div>
        <h2 ref={heading} tabIndex={-1}>
          {title}
        </h2>
        <p>{hint}</p>
      </div>
      {children}
    </header>
  )
}
