import * as account from './account'
import * as actions from './actions'
import { fetchAppVersion, getVersion } from './client'
import * as cloud from './cloud'
import * as control from './control'
import * as dataset from './dataset'
import * as desktop from './desktop'
import * as device from './device'
import * as media from './media'
import * as models from './models'
import * as projects from './projects'
import * as remoteTeleop from './remoteTeleop'
import * as runs from './runs'
import * as storage from './storage'
import * as training from './training'
import * as transfers from './transfers'

/** Every operation of the backend, as `api.getProjects()`. */
export const api = {
  getVersion,
  fetchAppVersion,
  ...transfers,
  ...account,
  ...actions,
  ...cloud,
  ...control,
  ...dataset,
  ...desktop,
  ...device,
  ...media,
  ...models,
  ...projects,
  ...remoteTeleop,
  ...runs,
  ...storage,
  ...training,
}

export * from './apiError'
export { getBackendBaseUrl } from './backendAddress'
export {
  backendHeardAt,
  giveUpIndexRebuild,
  type ResourceIndexBootstrapEvent,
  readScreenAgain,
  subscribeResourceIndexBootstrap,
  subscribeResourceIndexRebuildRequired,
  subscribeWritesInDoubt,
} from './client'
export type { CloudDeviceAuthorization } from './cloud'
export { subscribeCloudAuthInvalidation } from './envelope'
export * from './errorNotice'
export type { CameraStreamMode, WebRtcCameraRole, WebRtcSessionDescription } from './media'
export type { RemoteTeleopSession, RemoteTeleopSessionEvent, RemoteTeleopSessionList } from './remoteTeleop'
