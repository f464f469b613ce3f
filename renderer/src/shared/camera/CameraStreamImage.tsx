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
 * keeps the last picture, as if it were live, when the camera has gone. It is drawn on a canvas because the browser
 * keeps every picture that an image element has shown for some time, which soon takes hundreds of megabytes.
 */
export function CameraStreamImage({ src, alt, ready, onReady, onError }: Props) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const showPicture = useEffectEvent(() => onReady?.())
  const fail = useEffectEvent(() => onError?.())

  useEffect(() => {
    const shown = canvas.current!
    const watching = new AbortController()
    let drawing = false

    async function draw(picture: Blob) {
      drawing = true
      try {
        const bitmap = await createImageBitmap(picture)
        if (watching.signal.aborted) {
          bitmap.close()
          return
        }
        // Any change of its size empties the canvas, even one to the same size.
        if (shown.width !== bitmap.width) shown.width = bitmap.width
        if (shown.height !== bitmap.height) shown.height = bitmap.height
        shown.getContext('bitmaprenderer')!.transferFromImageBitmap(bitmap)
        showPicture()
      } catch (error) {
        console.debug('The camera sent a picture that cannot be read.', error)
      } finally {
        drawing = false
      }
    }

    async function watch() {
      try {
        for await (const picture of readPictures(src, watching.signal)) {
          // A page that can't keep up misses pictures instead of showing them late.
          if (!drawing) void draw(picture)
        }
        throw new Error('The image stream has ended.')
      } catch (error) {
        if (watching.signal.aborted) return
        console.debug('The camera has no image stream any more.', error)
        fail()
      }
    }
    void watch()
    return () => watching.abort()
  }, [src])

  return <canvas ref={canvas} className="camera-preview__media" data-ready={ready} role="img" aria-label={alt} />
}
