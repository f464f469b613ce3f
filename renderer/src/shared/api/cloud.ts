import type { JsonObject } from './apiError'
import { get, path, post, SOON } from './requests'

/** One sign-in by device authorization. */
export interface CloudDeviceAuthorization {
  flow_id: string
  status: string
  user_code: string
  verification_uri: string
  verification_uri_complete: string
  expires_at: string
  poll_interval_seconds: number
  error: JsonObject | null
  user?: JsonObject | null
}

/** The session as the backend keeps it, or as the cloud confirms it now. */
export const getCloudMe = ({ validateRemote = false } = {}) =>
  get(`/api/cloud/auth/me?${validateRemote ? 'validate_remote=true' : ''}`, SOON)
export const startCloudDeviceAuthorization = () => post<CloudDeviceAuthorization>('/api/cloud/auth/device/start')
export const getCloudDeviceAuthorizationStatus = (flowId: string) =>
  get<CloudDeviceAuthorization>(path`/api/cloud/auth/device/${flowId}`, SOON)
export const logoutCloud = () => post('/api/cloud/auth/logout')
