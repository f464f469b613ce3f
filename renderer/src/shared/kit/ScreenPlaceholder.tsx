import { RefreshCw } from 'lucide-react'
import { useT } from '../i18n'
import { Button } from './Button'
import { ErrorNotice } from './layout'

interface ScreenPlaceholderProps {
  title: string
  /** Why the data could not be read; empty while it is being read. */
  error: string
  onRetry: () => unknown
  /** Stands in for a part of the screen, which keeps its own heading. */
  part?: boolean
}

/** Stands in for a screen whose data is not there: without it the screen would claim that there is nothing. */
export function ScreenPlaceholder({ title, error, onRetry, part = false }: ScreenPlaceholderProps) {
  const t = useT()
  if (!error) {
    return (
      <p className="screen-loading" data-part={part} role="status">
        {title} · {t('common.loading')}
      </p>
    )
  }
  return (
    <div className="screen-failure">
      {!part && <h1>{title}</h1>}
      <ErrorNotice error={error} />
      <Button variant={part ? 'secondary' : 'primary'} icon={<RefreshCw aria-hidden />} onClick={() => onRetry()}>
        {t('common.refresh')}
      </Button>
    </div>
  )
}
