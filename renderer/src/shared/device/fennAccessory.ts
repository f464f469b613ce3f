import type { Translator } from '../i18n'
import type { JsonObject } from '../records/record'
import { asRecord, firstPresent } from '../records/record'
import { str } from '../records/settingsRecord'

/** The modes of the Fenn terminal accessory, in the order of their buttons. */
export const fennModes = ['model', 'dataset', 'jog'] as const

export type FennMode = (typeof fennModes)[number]

export interface FennPortSelectOption {
  key: string
  value: string
  label: string
  disabled: boolean
}

export interface FennModeSelectOption {
  id: FennMode
  label: string
  selected: boolean
  disabled: boolean
}

export function normalizeFennMode(value: unknown): FennMode {
  const mode = str(value, '').toLowerCase()
  return fennModes.find((known) => known === mode) ?? 'model'
}

export function fennPorts(payload: unknown): JsonObject[] {
  const { ports } = asRecord(payload)
  return Array.isArray(ports) ? ports.map(asRecord) : []
}

export function fennPortPath(port: JsonObject): string {
  return str(port.path, '')
}

/** The port in use, else the first that the robot leaves free. Where it leaves none, the backend has the last word. */
export function suggestedFennPort(status: JsonObject, ports: JsonObject[]): string {
  const [first] = [...ports.filter((port) => port.reserved !== true), ...ports]
  return str(status.port, '') || (first ? fennPortPath(first) : '')
}

export function fennPortLabel(port: JsonObject, fallback: string): string {
  const name = str(firstPresent(port, 'display_name', 'displayName', 'description', 'manufacturer'), '')
  return [name, fennPortPath(port)].filter(Boolean).join(' - ') || fallback
}

/** A port that the robot uses stays in the list, so that the operator sees why it cannot be chosen. */
export function fennPortSelectOptions(ports: JsonObject[], t: Translator): FennPortSelectOption[] {
  return ports.map((port, index) => {
    const path = fennPortPath(port)
    const reserved = port.reserved === true
    const label = fennPortLabel(port, t('settings.fenn.noPort'))
    return {
      key: path || String(index),
      value: path,
      label: reserved ? `${label} · ${t('settings.fenn.reserved')}` : label,
      disabled: !path || reserved,
    }
  })
}

export function fennModeSelectOptions(
  modes: readonly FennMode[],
  currentMode: FennMode,
  busy: boolean,
  connected: boolean,
  t: Translator,
): FennModeSelectOption[] {
  return modes.map((mode) => ({
    id: mode,
    label: t(`settings.fenn.mode.${mode}`),
    selected: mode === currentMode,
    disabled: busy || !connected,
  }))
}

export function fennStatusLabel(status: JsonObject, t: Translator): string {
  return status.connected === true ? t('status.ready') : str(status.status, t('common.unavailable'))
}
