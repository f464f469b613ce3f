import { useCallback } from 'react'

interface Props {
  src: string
  alt: string
  ready: boolean
  onReady?: () => void
  onError?: () => void
}

/** An endless image stream of a camera. */
export function CameraStreamImage({ src, alt, ready, onReady, onError }: Props) {
  // An image that has only left the page goes on loading, and with it the camera stays open.
  const openStream = useCallback(
    (image: HTMLImageElement) => {
      image.src = src
      return () => image.removeAttribute('src')
    },
    [src],
  )
  return (
    <img
      ref={openStream}
      className="camera-preview__media"
      data-ready={ready}
      alt={alt}
      onLoad={onReady}
      onError={onError}
    />
  )
}
