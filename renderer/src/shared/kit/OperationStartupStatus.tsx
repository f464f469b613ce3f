import { LoaderCircle } from 'lucide-react'
import { classNames } from './classNames'

interface OperationStartupStatusProps {
  title: string
  description: string
  className?: string
}

/** Stands where the operator looks while something that he started is getting ready. */
export function OperationStartupStatus({ title, description, className }: OperationStartupStatusProps) {
  return (
    <div className={classNames('operation-startup', className)} role="status" aria-live="polite" aria-busy>
      <LoaderCircle className="spinner" aria-hidden />
      <strong>{title}</strong>
      <small>{description}</small>
    </div>
  )
}
