import { RefreshCw } from 'lucide-react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { SettingsRow } from './SettingsRow'

interface UnreadSettingsRowProps {
  title: string
  /** Why the setting could not be read. */
  error: string
  onRetry: () => void
}

/** Stands in for a setting whose control would show, and perhaps save, what nobody has chosen. */
export function UnreadSettingsRow({ title, error, onRetry }: UnreadSettingsRowProps) {
  const t = useT()
  return (
    <SettingsRow title={title} description={error}>
      <Button variant="secondary" compact icon={<RefreshCw aria-hidden />} onClick={onRetry}>
        {t('common.refresh')}
      </Button>
    </SettingsRow>
  )
}
