import { RefreshCw } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'

/** Stands where something could not be read, which is not the same as nothing. */
export function SettingsUnavailable({ text, onRetry }: { text: string; onRetry: () => void }) {
  const t = useT()
  return (
    <div className="settings-unavailable">
      <p>{text}</p>
      <Button variant="secondary" compact icon={<RefreshCw aria-hidden />} onClick={onRetry}>
        {t('common.refresh')}
      </Button>
    </div>
  )
}
