import { useEffect, useEffectEvent, useState } from 'react'
import type { WebRtcCameraRole } from '../api'
import { CameraStreamImage } from './CameraStreamImage'
import { useWebRtcPreview } from './useWebRtcPreview'

interface Props {
  camera: WebRtcCameraRole
  /** The image stream that takes over when there is no video. */
  fallbackSrc: string
  alt: string
  resetKey: string | number
  ready: boolean
  /** Called with every picture. */
  onReady?: () => void
  onFallbackError?: () => void
}

/** A camera's live video; its image stream where video cannot be had. */
export function WebRtcVideo({ camera, fallbackSrc, alt, resetKey, ready, onReady, onFallbackError }: Props) {
  const [video, setVideo] = useState<HTMLVideoElement | null>(null)
  const state = useWebRtcPreview(video, camera, true, resetKey)
  const showPicture = useEffectEvent(() => onReady?.())

  // The video's own events and its time go on when the pictures no longer do.
  useEffect(() => {
    if (!video) return
    let request = video.requestVideoFrameCallback(watch)
    function watch() {
      showPicture()
      request = video!.requestVideoFrameCallback(watch)
    }
    return () => video.cancelVideoFrameCallback(request)
  }, [video])

  if (state === 'fallback') {
    return <CameraStreamImage src={fallbackSrc} alt={alt} ready={ready} onReady={onReady} onError={onFallbackError} />
  }
  return (
    <video
      ref={setVideo}
      className="camera-preview__media"
      data-ready={ready}
      aria-label={alt}
      muted
      playsInline
      autoPlay
      onLoadedData={onReady}
      onPlaying={onReady}
    />
  )
}
