/*
 * Asks for an access token in a dialog and sends it to the backend to connect a session. The typed
 * text is held in component state alone; connect trims it, sends it through writeOrFind and clears
 * it whichever way the attempt ends. The resulting session goes to onConnected while the dialog is
 * still shown, and otherwise the screens are asked to read again. A failure stays in the dialog as
 * text.
 */
import { Eye, EyeOff } from 'lucide-react'
import { useId, useState } from 'react'
import { api, describeApiError, readScreenAgain } from './api'
import { writeOrFind } from './api/writeOrFind'
import { useShown } from './hooks/useShown'
import { useT } from './i18n'
import { Button, IconButton } from './kit/Button'
import { submitOnEnter } from './kit/keyboard'
import { ErrorNotice } from './kit/layout'
import { Modal } from './kit/Modal'
import { asRecord } from './records/record'

const TOKEN_PAGE = 'https://huggingface.co/settings/tokens'

interface HuggingFaceConnectModalProps {
  /** There is a token already; nothing tells it from the new one. */
  replaces?: boolean
  onClose: () => void
  /** Told the session's record. */
  onConnected: (session: unknown) => unknown
}

/** Hands an access token to the backend, and keeps nothing of it. */
export function HuggingFaceConnectModal({ replaces = false, onClose, onConnected }: HuggingFaceConnectModalProps) {
  const t = useT()
  const inputId = useId()
  const [token, setToken] = useState('')
  const [legible, setLegible] = useState(false)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const shown = useShown()

  async function connect() {
    const sent = token.trim()
    // Enter in the field calls this without passing the button, so a blank token has to be turned
    // away here as well.
    if (!sent || busy) return
    setBusy(true)
    setError('')
    try {
      const session = await writeOrFind(
        () => api.connectHuggingFaceSession(sent),
        async () => {
          // With a token already in place, a connected session proves nothing about the new one,
          // so the look gives an empty record and finds nothing. Otherwise connected === true is
          // taken as the sign that the write arrived although its answer was lost.
          const seen = replaces ? {} : asRecord(await api.getHuggingFaceSession())
          return seen.connected === true ? seen : undefined
        },
      )
      setToken('')
      // Awaited, so busy lasts until onConnected has settled, and an error thrown there is caught
      // below and shown like a failed connect.
      if (shown.current) await onConnected(session)
      else readScreenAgain()
    } catch (failure) {
      setToken('')
      setError(describeApiError(failure))
    } finally {
      setBusy(false)
    }
  }

  return (
    <Modal
      title={t('settings.hf.connectTitle')}
      onClose={onClose}
      footer={
        <>
          <Button variant="secondary" onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button variant="primary" busy={busy} disabled={!token.trim()} onClick={connect}>
            {t('settings.hf.connect')}
          </Button>
        </>
      }
    >
      <div className="field">
        <label className="field__label" htmlFor={inputId}>
          Access Token
        </label>
        <div className="field-row">
          <input
            id={inputId}
            type={legible ? 'text' : 'password'}
            value={token}
            autoComplete="off"
            spellCheck={false}
            disabled={busy}
            data-autofocus
            onChange={(event) => setToken(event.currentTarget.value)}
            onKeyDown={(event) => submitOnEnter(event, connect)}
          />
          <IconButton
            icon={legible ? <EyeOff aria-hidden /> : <Eye aria-hidden />}
            label={t(legible ? 'settings.hf.hideToken' : 'settings.hf.showToken')}
            disabled={busy}
            onClick={() => setLegible(!legible)}
          />
        </div>
      </div>
      <ErrorNotice error={error} />
      <a
        className="button"
        data-variant="secondary"
        data-compact
        href={TOKEN_PAGE}
        target="_blank"
        rel="noopener noreferrer"
      >
        {t('settings.hf.createToken')}
      </a>
    </Modal>
  )
}
