import type { ReactNode } from 'react'
import { Button } from '../../shared/Button'
import { useT } from '../../shared/i18n'

/** Always at the lower edge, so that the next step is always in the same place. */
export function CollectionFooter({ onBack, children }: { onBack?: () => void; children: ReactNode }) {
  const t = useT()
  return (
    <footer className="collection-footer">
      <Button variant="secondary" disabled={!onBack} onClick={() => onBack?.()}>
        {t('common.back')}
      </Button>
      <div>{children}</div>
    </footer>
  )
}
