/*
 * Shows the state of the Hugging Face account and lets the operator connect, replace or clear a
 * token and pick a namespace. Everything shown is derived from `session` on each render; only the
 * open dialog is local state. A change goes to the backend first, and `reloadSettings` then brings
 * a new session back through the props.
 */
import { useState } from 'react'
import { api } from '../../shared/api'
import { HuggingFaceConnectModal } from '../../shared/HuggingFaceConnectModal'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { Button, onFirstClick } from '../../shared/kit/Button'
import { pushToast } from '../../shared/kit/toast'
import { asRecord, firstPresent } from '../../shared/records/record'
import { str } from '../../shared/records/settingsRecord'
import { SettingsRow } from './SettingsRow'
import { UnreadSettingsRow } from './UnreadSettingsRow'

interface SettingsHubRowProps {
  session: unknown
  /** Why the session could not be read; empty when it was. */
  error: string
  action: AsyncAction
  reloadSettings: () => void
}

/** The operator's account at the hub that datasets are shared on. */
export function SettingsHubRow({ session, error, action, reloadSettings }: SettingsHubRowProps) {
  const t = useT()
  const [connecting, setConnecting] = useState(false)
  const hub = asRecord(session)
  // Strictly true, so a session not read yet counts as not connected.
  const connected = hub.connected === true
  const namespace = str(hub.namespace)
  // When this is not true, the clear button is left out, and a connected status line adds the note
  // on an external token.
  const canClearToken = firstPresent(hub, 'can_clear_token', 'canClearToken') === true
  const listed = firstPresent(hub, 'available_namespaces', 'availableNamespaces')
  // Anything but an array becomes an empty list, which hides the namespace choice below.
  const namespaces = Array.isArray(listed) ? listed.map(String) : []
  const status = connected
    ? [
        `@${namespace}`,
        t('settings.hf.connectedStatus'),
        ...(canClearToken ? [] : [t('settings.hf.externalTokenStatus')]),
      ].join(' · ')
    : t('settings.hf.disconnectedStatus')

  // Nobody is asked for a token that the backend may have. An open dialog stays: it may have to say what has failed.
  if (error && !connecting) return <UnreadSettingsRow title="Hugging Face" error={error} onRetry={reloadSettings} />

  async function change(send: () => Promise<unknown>, doneText?: string) {
    // After a failure nothing is read again, and the select still shows the session's namespace
    // because its value is controlled.
    if (await action.run(send, doneText)) reloadSettings()
  }

  // The namespace row needs at least two names, since with one there is nothing to choose.
  return (
    <>
      <SettingsRow title="Hugging Face" description={status}>
        <Button variant="secondary" compact disabled={action.busy} onClick={() => setConnecting(true)}>
          {t(connected ? 'settings.hf.replace' : 'settings.hf.connect')}
        </Button>
        {canClearToken && (
          <Button
            variant="secondary"
            compact
            disabled={action.busy}
            onClick={onFirstClick(() => change(api.clearHuggingFaceToken, t('settings.hf.tokenCleared')))}
          >
            {t('settings.hf.clearToken')}
          </Button>
        )}
      </SettingsRow>
      {namespaces.length > 1 && (
        <SettingsRow as="label" title={t('settings.hf.namespace')}>
          <select
            value={namespace}
            disabled={action.busy}
            onChange={({ currentTarget }) => change(() => api.selectHuggingFaceNamespace(currentTarget.value))}
          >
            {namespaces.map((name) => (
              <option key={name} value={name}>
                @{name}
              </option>
            ))}
          </select>
        </SettingsRow>
      )}
      {connecting && (
        <HuggingFaceConnectModal
          replaces={connected}
          onClose={() => setConnecting(false)}
          onConnected={() => {
            // The modal reports success only through this callback, so closing, telling and
            // reading again all happen here.
            setConnecting(false)
            pushToast(t('settings.hf.connected'))
            reloadSettings()
          }}
        />
      )}
    </>
  )
}
