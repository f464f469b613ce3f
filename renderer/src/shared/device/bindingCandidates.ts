import type { Translator } from '../i18n'
import { asRecord, firstPresent, num, str } from '../records/record'

/** One port or CAN channel that an arm can be bound to. */
export interface DeviceConnectionCandidate {
  key: string
  /** What a binding saves. */
  value: string
  label: string
  description: string
  /** What helps against the problem that `description` names. */
  statusHint: string
  detail: string
  canBind: boolean
}

/** The list in a reply of the backend, which wraps lists in several ways. */
export function deviceListItems(payload: unknown, key: 'ports' | 'cameras' | 'interfaces'): unknown[] {
  const record = asRecord(payload)
  return [payload, record[key], record.items, asRecord(record[key]).items].find(Array.isArray) ?? []
}

/** The path of a scanned port, which may also come as the bare text. */
export function devicePortPath(port: unknown, fallback = ''): string {
  if (typeof port === 'string') return str(port, fallback)
  return str(firstPresent(asRecord(port), 'path', 'portPath', 'device_path', 'devicePath', 'id'), fallback)
}

export function deviceDisplayName(item: unknown, fallback: string): string {
  return str(firstPresent(asRecord(item), 'display_name', 'displayName', 'name'), fallback)
}

export function canInterfaceChannel(canInterface: unknown, fallback = ''): string {
  return str(firstPresent(asRecord(canInterface), 'channel', 'interface', 'name', 'id'), fallback)
}

/** Whether the channel could be opened. Servos without power do not answer on an open one either. */
export function canInterfaceResponsive(canInterface: unknown): boolean {
  const { responsive, verified } = asRecord(canInterface)
  return responsive === true || verified === true
}

export function canCandidateStatusText(canInterface: unknown, t: Translator): { text: string; hint: string } {
  const record = asRecord(canInterface)
  const status = str(record.status, '')
  const found = num(record.motor_count)
  const expected = num(record.expected_motor_count)
  if (canInterfaceResponsive(record)) {
    const partial = status === 'partial' || (found > 0 && found < expected)
    return partial
      ? { text: t('device.can.partialMotors', { found, expected }), hint: t('device.servoCheck.gridHint') }
      : { text: t('device.can.verified'), hint: '' }
  }
  switch (status) {
    case 'adapter_error':
      return { text: t('device.can.adapterError'), hint: t('device.can.adapterErrorHint') }
    case 'no_response':
      return { text: t('device.can.noResponse'), hint: t('device.can.noResponseHint') }
    case 'port_error':
      return { text: t('device.can.portError'), hint: t('device.can.portErrorHint') }
    default:
      return { text: str(firstPresent(record, 'detail', 'driver', 'operstate'), 'SocketCAN'), hint: '' }
  }
}

export function devicePortBindingCandidateProjections(
  candidates: readonly unknown[],
  transport: 'serial' | 'can',
  t: Translator,
): DeviceConnectionCandidate[] {
  return candidates
    .map((candidate) => {
      const value = transport === 'can' ? canInterfaceChannel(candidate) : devicePortPath(candidate)
      const row = { key: value, value, label: deviceDisplayName(candidate, value) }
      if (transport === 'serial') return { ...row, description: '', statusHint: '', detail: '', canBind: true }
      const { text, hint } = canCandidateStatusText(candidate, t)
      const detail = str(asRecord(candidate).detail, '')
      return { ...row, description: text, statusHint: hint, detail, canBind: canInterfaceResponsive(candidate) }
    })
    .filter(({ value }) => value)
}

export function cameraSourceId(camera: unknown, fallback = ''): string {
  return str(firstPresent(asRecord(camera), 'index_or_path', 'indexOrPath', 'path', 'id'), fallback)
}

export function cameraStableId(camera: unknown, fallback = ''): string {
  return str(firstPresent(asRecord(camera), 'stable_id', 'stableId'), fallback)
}

/** Whether a camera can be found again later. Linux numbers cameras anew at every start. */
export function cameraBindingCandidateAllowed(camera: unknown, platform: string): boolean {
  if (!cameraSourceId(camera)) return false
  return platform === 'darwin' || platform === 'win32' || cameraStableId(camera) !== ''
}

export function deviceCameraBindingOptions(cameras: readonly unknown[]) {
  return cameras.filter((camera) => cameraSourceId(camera)).map(cameraOption)
}

function cameraOption(camera: unknown) {
  const id = cameraSourceId(camera)
  return { id, key: id, label: deviceDisplayName(camera, id) }
}

/** One card for each scanned camera, without a picture where the last one could not be shown. */
export function deviceCameraPreviewCards(cameras: readonly unknown[], failedPreviewIds: ReadonlySet<string>) {
  return cameras
    .filter((camera) => cameraSourceId(camera))
    .map((camera) => {
      const option = cameraOption(camera)
      const picture = str(firstPresent(asRecord(camera), 'preview_image_data_url', 'previewImageDataUrl'), '')
      return {
        ...option,
        identity: [option.id, cameraStableId(camera)].filter(Boolean).join(' · '),
        previewUrl: picture && !failedPreviewIds.has(option.id) ? picture : null,
      }
    })
}
