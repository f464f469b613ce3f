import { RefreshCw } from 'lucide-react'
import { useT } from '../i18n'
import { Button } from './Button'

/** Stands where something could not be read, which is not the same as nothing. */
export function Unavailable({ text, onRetry }: { text: string; onRetry: () => void }) {
  const t = useT()
  return (
    <div className="unavailable">
      <p>{text}</p>
      <Button variant="secondary" compact icon={<RefreshCw aria-hidden />} onClick={onRetry}>
        {t('common.refresh')}
      </Button>
    </div>
  )
}
