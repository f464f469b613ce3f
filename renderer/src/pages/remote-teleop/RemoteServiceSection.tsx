/*
 * Draws the card for remote access: errors, a retry button, the pairing code and the form for an
 * invitation. It holds no state of the service; that comes in as props, and requests go back out
 * through the callbacks. A pending step locks the controls that would start another, while copying
 * the code stays possible.
 */
import { Check, Copy, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { CardHeader } from '../../shared/kit/CardHeader'
import { ErrorNotice, ProductField } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import { useCopiedCode } from './useCopiedCode'
import type { PendingStep } from './useRemoteService'

interface RemoteServiceSectionProps {
  /**
   * When empty, the whole block with copy and refresh is left out. Three groups of four are drawn,
   * so ABCDEFGHJKLM reads ABCD EFGH JKLM, and anything past the twelfth character would not be
   * seen.
   */
  pairingCode: string
  /**
   * While on, it also locks the refresh button, whose title then tells why.
   */
  serviceOn: boolean
  /** The agent lets people in by single invitations only. */
  invitesOnly: boolean
  /**
   * Each step disables the refresh button, but only 'refreshing' makes it look busy.
   */
  pending: PendingStep | null
  /**
   * Independent of the error: either can be shown without the other.
   */
  unreachable: boolean
  error: string
  onRefreshPairingCode: () => unknown
  onRetryEdgeConnection: () => unknown
  onConnectInvite: (invite: string) => unknown
}

export function RemoteServiceSection(props: RemoteServiceSectionProps) {
  const { pairingCode, serviceOn, pending, unreachable, error } = props
  const busy = pending !== null
  const t = useT()
  const [copied, copy] = useCopiedCode()
  return (
    <PanelCard className="remote-service">
      <CardHeader eyebrow="REMOTE ACCESS" title={t('remote.service.title')} />
      {error && <ErrorNotice error={error} />}
      {unreachable && (
        <Button
          variant="primary"
          className="remote-service__retry"
          icon={<RefreshCw aria-hidden />}
          disabled={busy}
          onClick={props.onRetryEdgeConnection}
        >
          {t('remote.service.retry')}
        </Button>
      )}
      {pairingCode && (
        <div className="remote-service__code" data-valid={serviceOn}>
          <span>{t('remote.service.pairingCode')}</span>
          {/* In groups, as it is read out over the telephone; copied and selected it has no blanks. */}
          <output>
            {[0, 4, 8].map((start) => (
              <span key={start}>{pairingCode.slice(start, start + 4)}</span>
            ))}
          </output>
          <div className="remote-service__code-actions">
            <Button
              variant="secondary"
              icon={copied ? <Check aria-hidden /> : <Copy aria-hidden />}
              onClick={() => copy(pairingCode)}
            >
              {t(copied ? 'remote.service.copied' : 'remote.service.copy')}
            </Button>
            <Button
              variant="secondary"
              icon={<RefreshCw aria-hidden />}
              busy={pending === 'refreshing'}
              disabled={busy || serviceOn}
              title={serviceOn ? t('remote.service.refreshDisabledHint') : undefined}
              onClick={props.onRefreshPairingCode}
            >
              {t('remote.service.refresh')}
            </Button>
          </div>
        </div>
      )}
      {serviceOn && props.invitesOnly && <InviteForm busy={busy} onConnect={props.onConnectInvite} />}
    </PanelCard>
  )
}

/**
 * What is typed lives only as long as the form is drawn, so it is lost when the service goes off.
 * Submitting does not clear it, and it can be sent again after a failure.
 */
function InviteForm({ busy, onConnect }: { busy: boolean; onConnect: (invite: string) => unknown }) {
  const t = useT()
  const [invite, setInvite] = useState('')
  return (
    <form
      className="remote-service__invite"
      onSubmit={(event) => {
        // Without this, the browser would submit the form itself and load the page anew.
        event.preventDefault()
        // Passed on as typed; trimming only decides whether the button is enabled. While it is
        // disabled, the Enter key does not submit either.
        onConnect(invite)
      }}
    >
      <ProductField label={t('remote.inviteLabel')}>
        <input
          value={invite}
          placeholder={t('remote.invitePlaceholder')}
          autoComplete="off"
          spellCheck={false}
          disabled={busy}
          onChange={(event) => setInvite(event.currentTarget.value)}
        />
      </ProductField>
      <Button variant="primary" type="submit" disabled={busy || !invite.trim()}>
        {t(busy ? 'remote.connecting' : 'remote.connect')}
      </Button>
    </form>
  )
}
