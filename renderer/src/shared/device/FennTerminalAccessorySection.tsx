/*
 * Renders the controls of the handheld terminal from loosely typed backend records. `status` and
 * `ports` are read afresh on each render, and `fennAccessory` turns them into the port list, the
 * suggested port and the labels. The component keeps no state of its own: port choice, connecting,
 * disconnecting and mode changes go out through callbacks, and the display follows once the owner
 * passes new props.
 */
import { Plug } from 'lucide-react'
import { useT } from '../i18n'
import { Button } from '../kit/Button'
import { Notice, ProductField, ProductPreferenceRow } from '../kit/layout'
import { asRecord } from '../records/record'
import { str } from '../records/settingsRecord'
import {
  type FennMode,
  fennModeSelectOptions,
  fennModes,
  fennPortPath,
  fennPortSelectOptions,
  fennPorts,
  fennStatusLabel,
  normalizeFennMode,
  suggestedFennPort,
} from './fennAccessory'

interface FennTerminalAccessorySectionProps {
  status: unknown
  /** The ports record of the backend. */
  ports: unknown
  /** The operator's choice; empty for the one that suggests itself. */
  selectedPort: string
  /** Stands where the terminal's screen tells no state. */
  screenStatusFallback?: string
  /**
   * Empty text shows no notice.
   */
  error: string
  /**
   * Disables the port list, Connect and Disconnect; the mode buttons get it through
   * `fennModeSelectOptions`.
   */
  busy: boolean
  onPortChange: (path: string) => void
  /**
   * Gets the port shown in the list, which may be the suggestion, so `onPortChange` need not have
   * run before.
   */
  onConnect: (path: string) => unknown
  onDisconnect: () => unknown
  onModeChange: (mode: FennMode) => unknown
}

/** The handheld terminal: how it is connected, and what its buttons command. */
export function FennTerminalAccessorySection(props: FennTerminalAccessorySectionProps) {
  const { error, busy, onPortChange, onConnect, onDisconnect, onModeChange } = props
  const t = useT()
  const status = asRecord(props.status)
  const screen = asRecord(status.screen)
  // Only a literal `true` counts as connected; otherwise Disconnect stays disabled.
  const connected = status.connected === true
  // Shown in the rows alone; the list keeps showing `port`, even while connected.
  const connectedPort = str(status.port, '')
  const ports = fennPorts(props.ports)
  // The choice wins even when its port is no longer listed: the list then gets an extra option for
  // it, so that the select has a match. With neither a choice nor a suggestion the port is empty,
  // that option reads as no port, and Connect is disabled.
  const port = props.selectedPort || suggestedFennPort(status, ports)
  // The labels double as React keys, so the four texts must differ in every language.
  const rows = [
    [t('settings.fenn.status'), fennStatusLabel(status, t)],
    [t('settings.fenn.port'), connectedPort || t('common.unavailable')],
    [
      t('settings.fenn.screen'),
      `${str(screen.primary, t('common.empty'))} · ${str(screen.status, props.screenStatusFallback ?? t('common.empty'))}`,
    ],
    [t('settings.fenn.footer'), str(screen.footer, t('common.empty'))],
  ] as const

  return (
    <>
      <div>
        {rows.map(([label, value]) => (
          <ProductPreferenceRow key={label} label={label} value={value} />
        ))}
      </div>
      {error && <Notice tone="bad">{error}</Notice>}
      <ProductField label={t('settings.fenn.port')}>
        <select
          value={port}
          disabled={busy || connected || ports.length === 0}
          onChange={({ currentTarget }) => onPortChange(currentTarget.value)}
        >
          {!ports.some((listed) => fennPortPath(listed) === port) && (
            <option value={port}>{port || t('settings.fenn.noPort')}</option>
          )}
          {fennPortSelectOptions(ports, t).map(({ key, ...option }) => (
            <option key={key} value={option.value} disabled={option.disabled}>
              {option.label}
            </option>
          ))}
        </select>
      </ProductField>
      <div className="button-row">
        <Button
          variant="primary"
          icon={<Plug aria-hidden />}
          disabled={busy || connected || !port}
          onClick={() => onConnect(port)}
        >
          {t('settings.fenn.connect')}
        </Button>
        <Button variant="secondary" disabled={busy || !connected} onClick={() => onDisconnect()}>
          {t('settings.fenn.disconnect')}
        </Button>
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would draw a frame of its own. */}
      <div className="button-row" role="group" aria-label={t('settings.fenn.mode')}>
        {fennModeSelectOptions(fennModes, normalizeFennMode(status.mode), busy, connected, t).map((mode) => (
          <Button
            key={mode.id}
            variant={mode.selected ? 'primary' : 'secondary'}
            aria-pressed={mode.selected}
            disabled={mode.disabled}
            onClick={() => onModeChange(mode.id)}
          >
            {mode.label}
          </Button>
        ))}
      </div>
    </>
  )
}
