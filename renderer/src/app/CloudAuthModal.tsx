/*
 * Lets the operator sign in by approving a code on a web page. `useDeviceAuthorization` keeps the
 * request and its error, and this component draws them: one button to begin, then the code and
 * address with ways to reopen or copy, and a retry button once the request is over. Closing and
 * the work after an approval are passed through to that hook.
 */
import { Copy, ExternalLink, LoaderCircle, RotateCcw, ShieldCheck } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useT } from '../shared/i18n'
import { Button } from '../shared/kit/Button'
import { Modal } from '../shared/kit/Modal'
import { pushToast } from '../shared/kit/toast'
import { useDeviceAuthorization } from './useDeviceAuthorization'
import { useNextStepFocus } from './useNextStepFocus'

interface CloudAuthModalProps {
  onClose: () => void
  /** Fails when the account could not be read after the sign-in. */
  onAuthenticated: () => Promise<void>
}

export function CloudAuthModal({ onClose, onAuthenticated }: CloudAuthModalProps) {
  const t = useT()
  const { flow, pending, over, starting, error, setError, start, reopen } = useDeviceAuthorization({
    onClose,
    onAuthenticated,
  })
  // The value changes as the request moves on, for example from `starting` to `pending`. The
  // returned ref is put on the reopen button while the request is pending and on the start or
  // retry button when that one is shown.
  const nextStep = useNextStepFocus(starting ? 'starting' : flow?.status)
  // Empty until there is a flow, because the address field is drawn with it.
  const address = useRef<HTMLInputElement>(null)

  // The other buttons still lead to the request that is over.
  useEffect(() => {
    // Effects run after React has attached the refs, so `nextStep` already points at the retry
    // button that came with this render.
    if (over) nextStep.current?.focus()
  }, [over, nextStep])

  async function copyAddress() {
    // Clears an earlier message first, so a copy that works does not stand beside an old failure.
    setError('')
    try {
      // Rejects when the browser withholds the clipboard. The address field is then focused and
      // selected, which leaves the operator one key press from copying it.
      await navigator.clipboard.writeText(flow?.verification_uri_complete ?? '')
      pushToast(t('settings.cloud.device.copySuccess'), 'success', { placement: 'top-center' })
    } catch {
      address.current?.focus()
      address.current?.select()
      setError(t('settings.cloud.device.copyFailed'))
    }
  }

  return (
    <Modal
      className="sign-in"
      title={t('settings.cloud.modal.loginTitle')}
      onClose={onClose}
      footer={
        <>
          {flow && (
            <>
              <Button
                ref={pending ? nextStep : undefined}
                variant="secondary"
                icon={<ExternalLink aria-hidden />}
                onClick={reopen}
              >
                {t('settings.cloud.device.reopen')}
              </Button>
              <Button variant="secondary" icon={<Copy aria-hidden />} onClick={copyAddress}>
                {t('settings.cloud.device.copyUrl')}
              </Button>
            </>
          )}
          {(!flow || over) && (
            <Button
              ref={nextStep}
              variant="primary"
              icon={flow ? <RotateCcw aria-hidden /> : <ExternalLink aria-hidden />}
              busy={starting}
              data-autofocus
              onClick={start}
            >
              {t(flow ? 'settings.cloud.device.retry' : 'settings.cloud.device.continue')}
            </Button>
          )}
        </>
      }
    >
      <div className="sign-in__intro">
        {pending ? <LoaderCircle className="spinner" aria-hidden /> : <ShieldCheck aria-hidden />}
        <div>
          <h3>{t(pending ? 'settings.cloud.device.waitTitle' : 'settings.cloud.device.title')}</h3>
          <p>{t(pending ? 'settings.cloud.device.waitBody' : 'settings.cloud.device.body')}</p>
        </div>
      </div>
      {flow && (
        <>
          <div className="sign-in__code" aria-live="polite">
            <span>{t('settings.cloud.device.codeLabel')}</span>
            <strong>{flow.user_code}</strong>
          </div>
          <label className="field">
            <span className="field__label">{t('settings.cloud.device.urlLabel')}</span>
            <input
              ref={address}
              type="url"
              readOnly
              value={flow.verification_uri_complete}
              onFocus={(event) => event.currentTarget.select()}
            />
            <small>{t('settings.cloud.device.manualHint')}</small>
          </label>
        </>
      )}
      {error && <p role="alert">{error}</p>}
    </Modal>
  )
}
