import { Pause, Play } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { isAbortError } from './api'
import { type DatasetPreviewVideo, datasetPreviewAssetSrc } from './dataset'
import { useT } from './i18n'
import { IconButton } from './kit/Button'
import { Unavailable } from './kit/Unavailable'

const AT_END_S = 0.02
const SEEK_TOLERANCE_S = 0.04
const ALIGN_TOLERANCE_S = 0.1

const ROLE_LABELS = {
  front: 'data.preview.cameraFront',
  side: 'data.preview.cameraSide',
  wrist: 'data.preview.cameraWrist',
  secondary: 'data.preview.cameraSecondary',
} as const

interface DatasetVideoPreviewProps {
  /** The episode's cameras; the first one sets the time. */
  videos: readonly DatasetPreviewVideo[]
  backendBaseUrl: string
  layout: 'horizontal' | 'vertical'
  /** While the arm replays this episode: the frame that it is at. */
  follow: { frame: number; fps: number; label: string } | null
}

/** Plays the films of one episode together, and never beyond the episode. */
export function DatasetVideoPreview({ videos, backendBaseUrl, layout, follow }: DatasetVideoPreviewProps) {
  const t = useT()
  const elements = useRef<(HTMLVideoElement | null)[]>([])
  const followPause = useRef<ReturnType<typeof setTimeout>>(undefined)
  const wasFollowing = useRef(false)
  const [playing, setPlaying] = useState(false)
  const [localTime, setLocalTime] = useState(0)
  /** The addresses of films that could not be read. */
  const [unread, setUnread] = useState<readonly string[]>([])

  const [primary] = videos
  const primaryStart = primary?.fromS ?? 0
  const clipLength = primary ? streamDuration(primary) : 0
  const sources = videos.map(({ asset }) => datasetPreviewAssetSrc(asset, backendBaseUrl))
  const media = videos.map(({ fromS, toS }, index) => `${sources[index]}:${fromS}:${toS ?? ''}`).join('|')

  /** Moves a camera when it is further away than the tolerance. */
  function align(index: number, clipTime: number, toleranceS = 0) {
    const element = elements.current[index]
    const position = mediaPosition(videos[index]!, clipTime)
    if (element && Math.abs(element.currentTime - position) > toleranceS) element.currentTime = position
  }

  function seek(clipTime: number) {
    const bounded = Math.max(0, clipLength ? Math.min(clipTime, clipLength) : clipTime)
    for (const index of videos.keys()) align(index, bounded, SEEK_TOLERANCE_S)
    setLocalTime(bounded)
  }

  function pauseAll() {
    clearTimeout(followPause.current)
    for (const element of elements.current) element?.pause()
    setPlaying(false)
  }

  function startAll() {
    for (const [index, element] of elements.current.entries()) {
      element?.play().catch((error) => {
        // The other cameras go on without one that can't be played.
        if (index === 0 && !isAbortError(error)) setPlaying(false)
      })
    }
    setPlaying(true)
  }

  function togglePlayback() {
    if (follow) return
    if (playing) {
      pauseAll()
      return
    }
    // A film that has ended would begin with its file, which may be another episode.
    if (elements.current[0]?.ended || (clipLength && localTime >= clipLength - AT_END_S)) seek(0)
    startAll()
  }

  function readAgain() {
    for (const element of elements.current) if (element?.error) element.load()
  }

  const followTime = useEffectEvent(() => {
    const clipTime = Math.max(0, (elements.current[0]?.currentTime ?? 0) - primaryStart)
    if (clipLength && clipTime >= clipLength - AT_END_S) {
      seek(clipLength)
      pauseAll()
    } else {
      setLocalTime(clipTime)
      for (const index of videos.keys()) if (index > 0) align(index, clipTime, ALIGN_TOLERANCE_S)
    }
  })

  useEffect(() => {
    if (!playing) return
    // The browser's own time events come too rarely: behind the clip's end, the next episode would flash up.
    let frame = requestAnimationFrame(function step() {
      followTime()
      frame = requestAnimationFrame(step)
    })
    return () => cancelAnimationFrame(frame)
  }, [playing])

  const showFromStart = useEffectEvent(() => {
    pauseAll()
    seek(0)
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: other media are the reason to run again.
  useEffect(() => showFromStart(), [media])

  const followArm = useEffectEvent((frame: number, fps: number) => {
    const target = Math.max(0, frame / fps)
    const current = Math.max(0, (elements.current[0]?.currentTime ?? 0) - primaryStart)
    if (Math.abs(current - target) > Math.max(0.12, 3 / fps)) seek(target)
    startAll()
    // Holds still when the arm reports no newer frame.
    followPause.current = setTimeout(
      () => {
        for (const element of elements.current) element?.pause()
      },
      Math.max(80, 3000 / fps),
    )
  })
  const endFollowing = useEffectEvent(() => {
    if (wasFollowing.current) pauseAll()
  })

  const { frame = null, fps = null } = follow ?? {}
  // biome-ignore lint/correctness/useExhaustiveDependencies: another episode is followed from its own start.
  useEffect(() => {
    if (frame === null || !fps) endFollowing()
    else followArm(frame, fps)
    wasFollowing.current = frame !== null
    return () => clearTimeout(followPause.current)
  }, [frame, fps, primaryStart])

  return (
    <div className="clip-player" data-following={follow !== null}>
      <div className="clip-player__cameras" data-layout={layout} data-count={videos.length}>
        {videos.map(({ role }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the place is what the camera is; its film changes.
          <figure key={index}>
            <video
              ref={(element) => {
                elements.current[index] = element
              }}
              src={sources[index]}
              preload="metadata"
              playsInline
              muted
              onClick={togglePlayback}
              onLoadedMetadata={() => {
                setUnread((known) => known.filter((source) => source !== sources[index]))
                align(index, localTime)
              }}
              onError={() => setUnread((known) => [...known, sources[index]!])}
              onTimeUpdate={index === 0 && playing ? followTime : undefined}
              onEnded={index === 0 ? pauseAll : undefined}
            />
            {unread.includes(sources[index]!) && (
              <Unavailable text={t('device.camera.previewUnavailable')} onRetry={readAgain} />
            )}
            <figcaption>{t(ROLE_LABELS[role])}</figcaption>
          </figure>
        ))}
      </div>
      <div className="clip-player__bar">
        <IconButton
          icon={playing ? <Pause aria-hidden /> : <Play aria-hidden />}
          label={t(playing ? 'data.preview.clipPause' : 'data.preview.clipPlay')}
          disabled={follow !== null}
          onClick={togglePlayback}
        />
        <input
          type="range"
          min={0}
          max={Math.max(0.01, clipLength)}
          step={0.01}
          value={Math.min(localTime, Math.max(0.01, clipLength))}
          aria-label={t('data.preview.clipTimeline')}
          disabled={follow !== null || clipLength === 0}
          onChange={(event) => seek(event.currentTarget.valueAsNumber)}
        />
        <span className="clip-player__time">
          {formatClipTime(localTime)} / {formatClipTime(clipLength)}
        </span>
        {follow && <span className="clip-player__follow">{follow.label}</span>}
      </div>
    </div>
  )
}

/** Seconds; 0 when the film's end is not known. */
function streamDuration({ fromS, toS }: DatasetPreviewVideo) {
  return toS === null ? 0 : Math.max(0, toS - fromS)
}

/** Where a camera's file is at this time of the clip. A shorter film waits at its own end. */
function mediaPosition(video: DatasetPreviewVideo, clipTime: number) {
  const length = streamDuration(video)
  return video.fromS + (length ? Math.min(clipTime, length) : clipTime)
}

export function formatClipTime(seconds: number): string {
  const tenths = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds * 10)) : 0
  const rest = tenths % 600
  return `${Math.floor(tenths / 600)}:${String(Math.floor(rest / 10)).padStart(2, '0')}.${rest % 10}`
}
