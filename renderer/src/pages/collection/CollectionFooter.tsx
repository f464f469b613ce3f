import type { ReactNode } from 'react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'

/** Always at the lower edge, so that the next step is always in the same place. */
export function CollectionFooter({ onBack, children }: { onBack?: () => void; children: ReactNode }) {
  const t = useT()
  return (
    <footer className="step-footer collection-footer">
      <Button variant="secondary" disabled={!onBack} onClick={() => onBack?.()}>
        {t('common.back')}
      </Button>
      <div>{children}</div>
    </footer>
  )
}
