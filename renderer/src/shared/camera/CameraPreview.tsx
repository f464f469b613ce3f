import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { WebRtcCameraRole } from '../api'
import { useT } from '../i18n'
import { classNames } from '../kit/classNames'
import { CameraStreamImage } from './CameraStreamImage'
import { WebRtcVideo } from './WebRtcVideo'
import '../../styles/cameraPreview.css'

export interface CameraPreviewItem {
  key: string
  role: WebRtcCameraRole
  /** The address of the camera's image stream; empty when there is nothing to show. */
  src: string
  /** The picture's accessible name, and the placeholder when the item has none. */
  alt: string
  /** Any change restarts the tile. */
  resetKey: string | number
  width?: number
  height?: number
  actualFps?: number
  transport?: 'image' | 'mjpeg' | 'webrtc'
  enabled?: boolean
  label?: string
  labelClassName?: string
  placeholder?: ReactNode
  /** What the tile says until its first picture; `active` makes it say so in any case. */
  startup?: { active?: boolean; title: string; description: string }
}

interface GridProps {
  cameras: CameraPreviewItem[]
  layout?: 'adaptive' | 'stack' | 'side-by-side'
  className?: string
  slotClassName?: string
}

export function CameraPreviewGrid({ cameras, layout = 'adaptive', className, slotClassName }: GridProps) {
  return (
    <div className={classNames('camera-grid', className)} data-layout={layout} data-cameras={cameras.length}>
      {cameras.map((camera) => (
        <div key={camera.key} className={classNames('camera-grid__slot', slotClassName)}>
          <CameraPreviewFrame item={camera} />
        </div>
      ))}
    </div>
  )
}

const STALLED_MS = 2000
/** Whoever had the camera may have let it go by then. */
const RETRY_MS = 4000
/** A stream that has been silent for so long is asked for anew. Agreeing on a video may take half of it. */
const SILENT_MS = 20_000

/** One camera's tile. It keeps its place and its shape whatever becomes of the picture. */
export function CameraPreviewFrame({ item }: { item: CameraPreviewItem }) {
  const { width = 0, height = 0, label, labelClassName } = item
  const aspectRatio = width > 0 && height > 0 ? `${width} / ${height}` : undefined
  // Whatever was known about the picture ends with any of these, and a new one is asked for.
  const picture = JSON.stringify([item.role, item.src, item.resetKey, item.transport, item.enabled])
  const [failure, setFailure] = useState({ picture: '', count: 0 })
  const retries = failure.picture === picture ? failure.count : 0
  return (
    <div className="camera-preview" style={{ aspectRatio }}>
      <CameraPicture
        key={`${picture} ${retries}`}
        item={item}
        isRetry={retries > 0}
        onRetry={() => setFailure({ picture, count: retries + 1 })}
      />
      {label && <span className={classNames('camera-preview__label', labelClassName)}>{label}</span>}
    </div>
  )
}

interface CameraPictureProps {
  item: CameraPreviewItem
  /** The camera has failed before: the tile goes on saying so until there is a picture. */
  isRetry: boolean
  onRetry: () => void
}

function CameraPicture({ item, isRetry, onRetry }: CameraPictureProps) {
  const { role, src, alt, resetKey, transport, enabled = true, placeholder, startup } = item
  const t = useT()
  const [state, setState] = useState<'waiting' | 'ready' | 'stalled' | 'failed'>('waiting')
  const stalling = useRef<ReturnType<typeof setTimeout>>(undefined)
  const failed = state === 'failed'
  const ready = state === 'ready'
  const live = enabled && src !== ''
  const starting = !failed && (startup?.active || (live && !ready && !isRetry))

  // The item's own words are for the beginning: a camera that fell silent is not "connected".
  const isLost = state === 'stalled' && !startup?.active
  const connecting = { title: t('preview.startup.connectingTitle'), description: t('preview.startup.connectingBody') }

  // The item's placeholder is for a camera that nobody asks for a picture.
  const instead = live && !starting ? t('preview.noPicture') : (placeholder ?? alt)

  // A picture that comes after the failure does not undo it.
  const show = (next: 'stalled' | 'ready') => setState((current) => (current === 'failed' ? current : next))
  /** Called with every picture: a picture that stands still must not pass for what the arm is doing now. */
  function showPicture() {
    show('ready')
    clearTimeout(stalling.current)
    stalling.current = setTimeout(() => show('stalled'), STALLED_MS)
  }
  const media = { alt, ready, onReady: showPicture }
  const fail = () => setState('failed')

  const retry = useEffectEvent(onRetry)
  useEffect(() => {
    if (!live || ready) return
    const timer = setTimeout(() => retry(), failed ? RETRY_MS : SILENT_MS)
    return () => clearTimeout(timer)
  }, [live, ready, failed])

  return (
    <>
      {live && !failed && transport === 'webrtc' && (
        <WebRtcVideo {...media} camera={role} fallbackSrc={src} resetKey={resetKey} onFallbackError={fail} />
      )}
      {live && !failed && transport !== 'webrtc' && <CameraStreamImage {...media} src={src} onError={fail} />}
      {(!live || !ready || starting) && (
        <div className="camera-preview__message" role="status">
          {starting && startup ? <StartupBlock {...(isLost ? connecting : startup)} /> : instead}
        </div>
      )}
    </>
  )
}

function StartupBlock({ title, description }: { title: string; description: string }) {
  return (
    <>
      <span className="camera-preview__signal" aria-hidden="true">
        <i />
        <i />
        <i />
      </span>
      <strong>{title}</strong>
      <span>{description}</span>
    </>
  )
}
