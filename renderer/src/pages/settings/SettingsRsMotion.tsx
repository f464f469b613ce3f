import { useEffect, useRef, useState } from 'react'
import { api, type JsonObject } from '../../shared/api'
import { Button } from '../../shared/Button'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { ProductField } from '../../shared/layout'
import {
  RS_MIT_KP_JOINTS,
  type RsMitKpDraft,
  rsMitKpApiPayload,
  rsMitKpControlValues,
  rsMotionCapApiPayload,
  rsMotionCapSelectValue,
} from '../../shared/rsMotion'
import { SettingsRow } from './SettingsRow'

interface SettingsRsMotionProps {
  rsMotion: unknown
  action: AsyncAction
  reloadSettings: () => void
}

/** How far and how stiffly the K330 RS follower moves. */
export function SettingsRsMotion({ rsMotion, action, reloadSettings }: SettingsRsMotionProps) {
  const t = useT()
  const [typed, setTyped] = useState<RsMitKpDraft | null>(null)
  const sent = useRef<RsMitKpDraft | null>(null)
  const gains = typed ?? rsMitKpControlValues(rsMotion)
  const cap = rsMotionCapSelectValue(rsMotion)
  const caps = [
    { value: 'default', label: t('settings.rsMotion.default') },
    { value: '12', label: t('settings.rsMotion.safe') },
    { value: '0', label: t('settings.rsMotion.disabled') },
  ]

  // What was saved stays in the fields until the stored values have been read again.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each reading brings the stored values.
  useEffect(() => setTyped((last) => (last === sent.current ? null : last)), [rsMotion])

  /** The values are checked within the action, so that a refusal shows like any other. */
  async function save(changes: () => JsonObject) {
    const saved = await action.run(async () => api.updateRsFollowerMotion(changes()), t('settings.rsMotion.updated'))
    if (saved) reloadSettings()
    return saved
  }

  const fields = [
    ...RS_MIT_KP_JOINTS.map((joint) => ({
      name: t(`settings.rsMotion.joint.${joint}`),
      value: gains.mitKp[joint],
      change: (text: string) => setTyped({ ...gains, mitKp: { ...gains.mitKp, [joint]: text } }),
    })),
    {
      name: t('settings.rsMotion.gripperMitKp'),
      value: gains.gripperMitKp,
      change: (text: string) => setTyped({ ...gains, gripperMitKp: text }),
    },
  ]

  return (
    <>
      <div className="settings-heading">
        <h3>{t('settings.rsMotion.title')}</h3>
        <p>{t('settings.rsMotion.desc')}</p>
      </div>
      <SettingsRow as="label" title={t('settings.rsMotion.cap')} description={t('settings.rsMotion.hint')}>
        <select
          value={cap}
          disabled={action.busy}
          onChange={({ currentTarget }) => save(() => rsMotionCapApiPayload(currentTarget.value))}
        >
          {caps.map(({ value, label }) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
          {!caps.some(({ value }) => value === cap) && <option value={cap}>{cap}°</option>}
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
          {fields.map(({ name, value, change }) => (
            <ProductField key={name} label={name}>
              <input
                type="number"
                min={0}
                max={500}
                step={0.1}
                value={value}
                onChange={({ currentTarget }) => change(currentTarget.value)}
              />
            </ProductField>
          ))}
        </fieldset>
        <small>{t('settings.rsMotion.mitKpHint')}</small>
        <Button type="submit" variant="secondary" disabled={action.busy}>
          {t('settings.rsMotion.saveMitKp')}
        </Button>
      </form>
    </>
  )
}
