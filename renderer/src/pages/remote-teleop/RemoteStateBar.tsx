import { LoaderCircle, Radio, RadioTower } from 'lucide-react'
import { StopButton } from '../../shared/arms/StopButton'
import { useT } from '../../shared/i18n'
import { Button, DeliberateButton } from '../../shared/kit/Button'
import type { RemoteAccess, RemoteHeadline } from './remoteHeadlineViewModel'
import type { PendingStep } from './useRemoteService'

interface RemoteStateBarProps {
  access: RemoteAccess
  headline: RemoteHeadline
  /** For how long somebody has been at the arm; empty while nobody is. */
  duration: string
  pending: PendingStep | null
  onEndSession: () => unknown
  onOpen: () => unknown
  onClose: () => unknown
}

/**
 * The ways to end remote control, and who can move the arm. It stays in sight; the buttons lie on the left, where no
 * toast and no dialog's button ever is.
 */
export function RemoteStateBar(props: RemoteStateBarProps) {
  const { access, headline, duration, pending, onEndSession, onOpen, onClose } = props
  const t = useT()
  const isLive = access === 'connected' || access === 'controlling'
  const isStarting = access === 'opening' || access === 'joining'
  return (
    <div className="arms-bar remote-state" data-access={access}>
      {isLive && (
        <StopButton label={t('remote.disconnect.short')} stopping={pending === 'ending'} onStop={onEndSession} />
      )}
      {access === 'closed' ? (
        <DeliberateButton
          variant="primary"
          className="remote-state__switch"
          role="switch"
          aria-checked={false}
          icon={<RadioTower aria-hidden />}
          disabled={pending !== null && pending !== 'stopping'}
          onClick={onOpen}
        >
          {t('remote.service.open')}
        </DeliberateButton>
      ) : (
        <Button
          variant={isStarting ? 'secondary' : 'danger'}
          className="remote-state__switch"
          role="switch"
          aria-checked={!isStarting}
          aria-busy={pending === 'stopping'}
          icon={pending === 'stopping' ? <LoaderCircle className="spinner" aria-hidden /> : <Radio aria-hidden />}
          // The second press of a double click on "Enable" means neither "Cancel" nor, after a quick start, "Disable".
          onClick={(event) => (isLive || event.detail < 2) && onClose()}
        >
          {t(isStarting ? 'common.cancel' : 'remote.service.close')}
        </Button>
      )}
      <div className="remote-state__headline" data-tone={headline.tone} role="status">
        <strong className="readout" data-tone={headline.tone}>
          {headline.title}
        </strong>
        <span className="remote-state__detail">{headline.detail}</span>
        {/* Not read out each second. */}
        {duration && (
          <span className="remote-state__duration" aria-hidden>
            {duration}
          </span>
        )}
      </div>
    </div>
  )
}
