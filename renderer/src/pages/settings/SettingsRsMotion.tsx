import { useEffect, useRef, useState } from 'react'
import { api, type JsonObject } from '../../shared/api'
import { RsMitKpFields, RsMotionCapOptions } from '../../shared/device/RsMotionFields'
import {
  type RsMitKpDraft,
  rsMitKpApiPayload,
  rsMitKpControlValues,
  rsMotionCapApiPayload,
  rsMotionCapSelectValue,
} from '../../shared/device/rsMotion'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { Unavailable } from '../../shared/kit/Unavailable'
import { SettingsRow } from './SettingsRow'

interface SettingsRsMotionProps {
  rsMotion: unknown
  /** Why the stored values could not be read; empty when they were. */
  error: string
  action: AsyncAction
  reloadSettings: () => void
}

/** How far and how stiffly the K330 RS follower moves. */
export function SettingsRsMotion({ rsMotion, error, action, reloadSettings }: SettingsRsMotionProps) {
  const t = useT()
  const [typed, setTyped] = useState<RsMitKpDraft | null>(null)
  const sent = useRef<RsMitKpDraft | null>(null)
  const gains = typed ?? rsMitKpControlValues(rsMotion)
  const cap = rsMotionCapSelectValue(rsMotion)

  // What was saved stays in the fields until the stored values have been read again.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each reading brings the stored values.
  useEffect(() => setTyped((last) => (last === sent.current ? null : last)), [rsMotion])

  /** The values are checked within the action, so that a refusal shows like any other. */
  async function save(changes: () => JsonObject) {
    const saved = await action.run(async () => api.updateRsFollowerMotion(changes()), t('settings.rsMotion.updated'))
    if (saved) reloadSettings()
    return saved
  }

  const heading = (
    <div className="settings-heading">
      <h3>{t('settings.rsMotion.title')}</h3>
      <p>{t('settings.rsMotion.desc')}</p>
    </div>
  )
  // The usual values in place of the stored ones would say that an arm moves otherwise than it does.
  if (error) {
    return (
      <>
        {heading}
        <Unavailable text={error} onRetry={reloadSettings} />
      </>
    )
  }

  return (
    <>
      {heading}
      <SettingsRow as="label" title={t('settings.rsMotion.cap')} description={t('settings.rsMotion.hint')}>
        <select
          value={cap}
          disabled={action.busy}
          onChange={({ currentTarget }) => save(() => rsMotionCapApiPayload(currentTarget.value))}
        >
          <RsMotionCapOptions screen="settings" cap={cap} />
        </select>
      </SettingsRow>
      <form
        className="settings-form"
        // The browser would refuse finer steps than its arrows make.
        noValidate
        onSubmit={async (event) => {
          event.preventDefault()
          if (await save(() => rsMitKpApiPayload(gains))) sent.current = typed
        }}
      >
        <h4>{t('settings.rsMotion.mitKpTitle')}</h4>
        <fieldset className="settings-fields" data-narrow disabled={action.busy}>
          <RsMitKpFields screen="settings" draft={gains} onChange={setTyped} />
        </fieldset>
        <small>{t('settings.rsMotion.mitKpHint')}</small>
        <Button type="submit" variant="secondary" disabled={action.busy}>
          {t('settings.rsMotion.saveMitKp')}
        </Button>
      </form>
    </>
  )
}
