import { useEffect, useEffectEvent, useRef } from 'react'
import { readPictures } from './pictureStream'

interface Props {
  src: string
  alt: string
  ready: boolean
  /** Called with every picture. */
  onReady?: () => void
  /** Called when the stream cannot be had, breaks or ends. */
  onError?: () => void
}

/**
 * Shows a camera's endless image stream. The stream is read here because an image element that loads one by itself
 * keeps the last picture, as if it were live, when the camera has gone.
 */
export function CameraStreamImage({ src, alt, ready, onReady, onError }: Props) {
  const image = useRef<HTMLImageElement>(null)
  const fail = useEffectEvent(() => onError?.())

  useEffect(() => {
    const shown = image.current!
    const watching = new AbortController()
    async function watch() {
      try {
        for await (const picture of readPictures(src, watching.signal)) {
          // A page that can't keep up misses pictures instead of showing them late.
          if (!shown.complete) continue
          URL.revokeObjectURL(shown.src)
          shown.src = URL.createObjectURL(picture)
        }
        throw new Error('The image stream has ended.')
      } catch (error) {
        if (watching.signal.aborted) return
        console.debug('The camera has no image stream any more.', error)
        fail()
      }
    }
    void watch()
    return () => {
      watching.abort()
      URL.revokeObjectURL(shown.src)
    }
  }, [src])

  return <img ref={image} className="camera-preview__media" data-ready={ready} alt={alt} onLoad={onReady} />
}
