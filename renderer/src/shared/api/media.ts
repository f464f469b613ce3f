/*
 * Builds the addresses for camera previews and live sockets, and sends the requests that set up
 * WebRTC video. Image elements and sockets open their addresses themselves, so those helpers
 * return text and send nothing. The video offer and the release of the cameras go out as requests.
 */
import { backendWebSocketUrl, getBackendBaseUrl, joinBackendUrl } from './backendAddress'
import { requestJson } from './client'
import { get, path, post, SOON } from './requests'

export type WebRtcCameraRole = 'front' | 'secondary'

export interface WebRtcSessionDescription {
  type: 'offer' | 'answer'
  sdp: string
}

export interface CameraStreamMode {
  width: number
  height: number
  fps: number
}

/** The revision makes the address new, so that an image element opens a fresh stream. */
function streamUrl(streamPath: string, camera: string, revision: number, mode?: CameraStreamMode) {
  // The size is sent whole or not at all: 640 by 480 at 30 gives `&width=640&height=480&fps=30`.
  const size = mode ? `&width=${mode.width}&height=${mode.height}&fps=${mode.fps}` : ''
  return joinBackendUrl(getBackendBaseUrl(), `${streamPath}?${camera}&_=${revision}${size}`)
}

/**
 * The revision stays 0 unless the caller raises it, and calls with equal arguments give equal
 * addresses.
 */
export const getCollectionCameraPreviewStreamUrl = (role: WebRtcCameraRole, revision = 0, mode?: CameraStreamMode) =>
  streamUrl('/api/collection/camera-preview-source.mjpeg', `role=${role}`, revision, mode)
export const getRecordingPreviewUrl = (camera: 'front' | 'side', revision = 0) =>
  streamUrl('/api/recordings/live-preview.mjpeg', `camera=${camera}`, revision)
export const getRunPreviewUrl = (camera: 'front' | 'side', revision = 0, mode?: CameraStreamMode) =>
  streamUrl('/api/runs/live-preview.mjpeg', `camera=${camera}`, revision, mode)
export const getRecordingWebSocketUrl = (recordingId: string) =>
  backendWebSocketUrl(path`/ws/recordings/${recordingId}`)
export const getRunWebSocketUrl = (runId: string) => backendWebSocketUrl(path`/ws/runs/${runId}`)

export const getMediaVideoStatus = (camera: 'front' | 'side') => get(`/api/media/video/status?camera=${camera}`, SOON)
/**
 * Copies `type` and `sdp` into a plain body, so further fields of the offer are not sent. The
 * signal lets the caller abandon the exchange.
 */
export const postMediaVideoOffer = (offer: WebRtcSessionDescription, camera: WebRtcCameraRole, signal?: AbortSignal) =>
  requestJson<WebRtcSessionDescription>(`/api/media/video/offer?camera=${camera}`, {
    method: 'POST',
    body: { type: offer.type, sdp: offer.sdp },
    signal,
  })
/** Lets go of the cameras, so that a recording or a run can open them. */
export const releaseSetupCameraPreview = () => post('/api/setup/camera-preview/release', {}, { limitMs: 3000 })
