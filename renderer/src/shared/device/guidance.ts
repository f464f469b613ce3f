import { asRecord, firstPresent } from '../records/record'
import { normalizedStatus, stringValue } from './normalization'

/** The backend's replies about access to the devices, as far as they have arrived. */
export interface DeviceGuidanceResources {
  setup?: unknown
  cameras?: unknown
  cameraAccess?: unknown
  canRuntime?: unknown
  canInterfaces?: unknown
}

/** Whether the operating system still denies access, and to which devices. */
export function deviceAuthorizationGuidance({ setup, cameras, cameraAccess }: DeviceGuidanceResources) {
  const access = asRecord(cameraAccess)
  const setupStatus = firstPresent(asRecord(setup), 'authorization_status', 'authorizationStatus')
  const cameraStatuses = [access, asRecord(cameras)].map((record) =>
    stringValue(firstPresent(record, 'camera_access_status', 'cameraAccessStatus')),
  )
  const paths = firstPresent(access, 'pending_paths', 'pendingPaths')
  return {
    required: stringValue(setupStatus) === 'authorization_required' || cameraStatuses.includes('permission_required'),
    pendingPaths: Array.isArray(paths) ? paths.map(String).filter(Boolean) : [],
  }
}

/** Whether the driver of the CAN adapter is missing. */
export function deviceCanGuidance({ setup, canRuntime, canInterfaces }: DeviceGuidanceResources) {
  const runtime = asRecord(canRuntime)
  const interfaces = asRecord(canInterfaces)
  const platform = [runtime, interfaces, asRecord(setup)].map((record) => stringValue(record.platform)).find(Boolean)
  const loadable = firstPresent(runtime, 'pcan_basic_loadable', 'pcanBasicLoadable')
  const reason = stringValue(asRecord(interfaces.diagnostics).reason)
  return { pcanUnavailable: (platform === 'win32' && loadable === false) || reason === 'pcan_runtime_missing' }
}

/** Whether the backend says that this very CAN channel can be used now. */
export function socketCanEnsureConfirmed(answer: unknown, channel: string): boolean {
  const record = asRecord(answer)
  const requested = channel.trim()
  if (!requested || stringValue(record.channel) !== requested) return false
  const platform = normalizedStatus(record.platform)
  if (!platform.startsWith('linux')) {
    // Other systems have no network interface that could be brought up.
    return platform !== '' && ['not_linux', 'not_native_socketcan'].includes(normalizedStatus(record.reason))
  }
  const canState = normalizedStatus(firstPresent(record, 'can_state', 'canState'))
  return normalizedStatus(record.operstate) === 'up' && ['error-active', 'unknown'].includes(canState)
}
