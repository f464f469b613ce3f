import { useEffect, useState } from 'react'
import { api, isAbortError, type WebRtcCameraRole } from '../api'

export type WebRtcPreviewState = 'idle' | 'connecting' | 'playing' | 'fallback'

export const WEBRTC_NEGOTIATION_TIMEOUT_MS = 10_000
const ADDRESS_TIMEOUT_MS = 1_000
const TRACK_TIMEOUT_MS = 8_000

/**
 * Shows a camera's live video in the element. Whatever goes wrong ends in "fallback", which only another camera, another
 * reset key or a new enabling leaves. The element is null while there is none, as during the fallback.
 */
export function useWebRtcPreview(
  video: HTMLVideoElement | null,
  camera: WebRtcCameraRole,
  enabled: boolean,
  resetKey: string | number,
): WebRtcPreviewState {
  const [state, setState] = useState<Exclude<WebRtcPreviewState, 'idle'>>('connecting')
  const attempt = `${camera} ${enabled} ${resetKey}`
  const [shownAttempt, setShownAttempt] = useState(attempt)
  if (shownAttempt !== attempt) {
    // Leaves the fallback, and so brings back the element that the new attempt needs.
    setShownAttempt(attempt)
    setState('connecting')
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new reset key asks for a new attempt.
  useEffect(() => {
    if (!enabled || !video) return
    setState('connecting')
    return startVideo(video, camera, setState)
  }, [video, camera, enabled, resetKey])

  return enabled && (video || state === 'fallback') ? state : 'idle'
}

/** Makes one attempt and returns the function that ends it; an ended attempt reports nothing any more. */
function startVideo(
  video: HTMLVideoElement,
  camera: WebRtcCameraRole,
  report: (state: 'playing' | 'fallback') => void,
): () => void {
  const attempt = new AbortController()
  const { signal } = attempt
  // An attempt that React takes down at once has done no work yet.
  const timers = [setTimeout(() => negotiate().catch(fallBack))]
  let connection: RTCPeerConnection | undefined

  async function negotiate() {
    failAfter(WEBRTC_NEGOTIATION_TIMEOUT_MS, 'WebRTC negotiation timeout')
    const peer = openConnection()
    connection = peer
    peer.addEventListener('track', showTrack, { signal })
    peer.addEventListener('connectionstatechange', () => {
      const { connectionState } = peer
      if (['failed', 'disconnected', 'closed'].includes(connectionState)) fallBack(`connection ${connectionState}`)
    })

    const offer = await peer.createOffer()
    requireH264Codec(offer.sdp)
    await peer.setLocalDescription(offer)
    timers.push(setTimeout(() => requireAddress(peer), ADDRESS_TIMEOUT_MS))
    await until(peer, 'icegatheringstatechange', () => peer.iceGatheringState === 'complete')
    const sdp = peer.localDescription?.sdp
    requireH264Codec(sdp)
    await peer.setRemoteDescription(await api.postMediaVideoOffer({ type: 'offer', sdp }, camera, signal))
    failAfter(TRACK_TIMEOUT_MS, 'WebRTC video track timeout')
    await until(peer, 'track', () => video.srcObject !== null)
    timers.forEach(clearTimeout)
  }

  function showTrack({ streams, track }: RTCTrackEvent) {
    video.srcObject = streams[0] ?? new MediaStream([track])
    video.play().catch((error) => {
      if (!isAbortError(error)) console.debug('WebRTC video play failed', error)
    })
    report('playing')
  }

  /** A browser without any network never ends its search for addresses. */
  function requireAddress(peer: RTCPeerConnection) {
    if (peer.iceGatheringState === 'complete' || peer.localDescription?.sdp.includes('a=candidate:')) return
    fallBack(new Error('WebRTC found no network address'))
  }

  /** Waits no longer than the attempt lasts: what follows is then never reached. */
  function until(peer: RTCPeerConnection, event: string, isDone: () => boolean) {
    return new Promise<void>((resolve) => {
      if (isDone()) resolve()
      else peer.addEventListener(event, () => isDone() && resolve(), { signal })
    })
  }

  function failAfter(ms: number, message: string) {
    timers.push(setTimeout(() => fallBack(new Error(message)), ms))
  }

  function fallBack(reason: unknown) {
    if (signal.aborted) return
    console.debug(`WebRTC ${camera} preview unavailable; using MJPEG`, reason)
    end(reason)
    report('fallback')
  }

  function end(reason: unknown) {
    attempt.abort(reason)
    timers.forEach(clearTimeout)
    connection?.close()
    video.srcObject = null
  }

  return () => end(new DOMException('WebRTC preview unmounted', 'AbortError'))
}

function openConnection(): RTCPeerConnection {
  if (isRemoteHttpOriginBlocked()) throw new Error('WebRTC requires HTTPS on remote HTTP origins.')
  if (!window.RTCPeerConnection) throw new Error('WebRTC is unavailable in this browser.')
  const codecs = RTCRtpReceiver.getCapabilities('video')?.codecs.filter(({ mimeType }) =>
    /^video\/h264$/i.test(mimeType),
  )
  if (!codecs?.length) throw new Error('WebRTC video requires browser H.264 support.')
  const connection = new RTCPeerConnection({ iceServers: [] })
  connection.addTransceiver('video', { direction: 'recvonly' }).setCodecPreferences(codecs)
  return connection
}

export function isRemoteHttpOriginBlocked(origin = window.location.origin): boolean {
  return /^http:\/\/(?!localhost|127\.0\.0\.1)/i.test(origin)
}

export function requireH264Codec(sdp: string | undefined): asserts sdp is string {
  if (!sdp?.toUpperCase().includes('H264/90000')) throw new Error('WebRTC video requires H264/90000')
}
