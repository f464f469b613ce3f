import type { TranslationKey } from '../../shared/i18n'
import { firstPresent, type JsonObject, str } from '../../shared/records/record'

/** The first of these fields that reads as a number; an empty text reads as 0. */
export function firstOptionalNumber(record: JsonObject, ...names: string[]): number | null {
  for (const name of names) {
    const value = record[name]
    if (value === undefined || value === null || typeof value === 'object') continue
    const number = Number(value)
    if (Number.isFinite(number)) return number
  }
  return null
}

type CameraKey = Extract<TranslationKey, `collection.preview.${'side' | 'gripper' | 'secondary'}`>

/** The setup's second camera. */
export function collectionSecondaryPreview(setup: JsonObject): { enabled: boolean; labelKey: CameraKey } {
  const text = (...names: string[]) => str(firstPresent(setup, ...names), '').toLowerCase()
  if (text('camera_setup_mode', 'cameraSetupMode') !== 'front_side') {
    return { enabled: false, labelKey: 'collection.preview.secondary' }
  }
  const role = text('camera_wrist_role', 'cameraWristRole')
  return {
    enabled: collectionCameraSourcePresent(firstPresent(setup, 'camera_wrist_index', 'cameraWristIndex')),
    labelKey: role === 'side' || role === 'gripper' ? `collection.preview.${role}` : 'collection.preview.secondary',
  }
}

/** Cameras are known by a number, 0 included, or by a path. */
export function collectionCameraSourcePresent(source: unknown): boolean {
  return typeof source === 'number' ? Number.isFinite(source) : typeof source === 'string' && source.trim() !== ''
}

export function collectionPreviewsEnabled(setup: JsonObject): boolean {
  return firstPresent(setup, 'previews_enabled', 'previewsEnabled') === true
}

/** What the address hands to the form when a dataset is recorded once more. */
export function collectionQueryPrefill(query: string): { task: string; episodes: string; duration: string } {
  const values = new URLSearchParams(query)
  const text = (name: string) => values.get(name)?.trim() ?? ''
  const digits = (name: string) => (/^[0-9]+$/.test(text(name)) ? text(name) : '')
  return { task: text('task'), episodes: digits('episodes'), duration: digits('duration') }
}

export function collectionHashQuery(hash = window.location.hash): string {
  return hash.split('?')[1] ?? ''
}
