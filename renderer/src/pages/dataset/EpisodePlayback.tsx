/*
 * Shows one episode: its pictures, the offer to replay it on the arm, and its curves. What is
 * drawn comes ready-made in the playback object, and the preview state decides whether pictures
 * and curves can be shown yet. The replay section depends on its own two flags instead, so it can
 * stand there while the preview is loading or has failed. No state is kept here; presses go to the
 * caller's callbacks.
 */
import { Columns2, Play, RefreshCw, Rows2 } from 'lucide-react'
import { getBackendBaseUrl } from '../../shared/api'
import { DatasetVideoPreview } from '../../shared/DatasetVideoPreview'
import { useT } from '../../shared/i18n'
import { Button, IconButton } from '../../shared/kit/Button'
import { ErrorNotice } from '../../shared/kit/layout'
import { type buildPlayback, PLOT } from './datasetEpisodeViewModel'

/** How far the pictures and curves of the dataset are read. */
export interface EpisodePreviewState {
  /**
   * Wins over the error: while a retry is loading, an error that is still set is not shown.
   */
  loading: boolean
  error: string
  load: () => unknown
}

interface EpisodePlaybackProps {
  /**
   * Typed by what the builder returns, so a change there is checked here.
   */
  playback: ReturnType<typeof buildPlayback>
  preview: EpisodePreviewState
  layout: 'horizontal' | 'vertical'
  onToggleLayout: () => void
  /** Whether the arm can replay the episode now. */
  canReplay: boolean
  /** The arm replays an episode; its stop is at the top of the screen. */
  replaying: boolean
  busy: boolean
  onReplay: () => unknown
}

export function EpisodePlayback({
  playback,
  preview,
  layout,
  onToggleLayout,
  canReplay,
  replaying,
  busy,
  onReplay,
}: EpisodePlaybackProps) {
  const t = useT()
  const { name, videos, image, badge, taskText, follow } = playback
  // The picture area shows the first that applies: loading, an error with a retry, videos, a
  // single image, or the note that nothing is there. The layout button appears from two videos on,
  // and its icon and label name the layout that a press leads to, not the present one.
  return (
    <div className="playback">
      <header className="playback__header">
        <h3>
          {t('data.preview.title')} <strong>{name}</strong>
        </h3>
        <span className="playback__badge">{badge}</span>
        {videos.length > 1 && (
          <IconButton
            icon={layout === 'horizontal' ? <Rows2 aria-hidden /> : <Columns2 aria-hidden />}
            label={t(layout === 'horizontal' ? 'data.preview.layoutVertical' : 'data.preview.layoutHorizontal')}
            onClick={onToggleLayout}
          />
        )}
      </header>
      {preview.loading ? (
        <p className="playback__empty" role="status">
          {t('data.preview.loading')}
        </p>
      ) : preview.error ? (
        <div className="playback__empty">
          <ErrorNotice error={preview.error} />
          <Button variant="secondary" compact icon={<RefreshCw aria-hidden />} onClick={() => preview.load()}>
            {t('common.refresh')}
          </Button>
        </div>
      ) : videos.length > 0 ? (
        <DatasetVideoPreview videos={videos} backendBaseUrl={getBackendBaseUrl()} layout={layout} follow={follow} />
      ) : image ? (
        <img src={image} alt={t('data.preview.title')} />
      ) : (
        <p className="playback__empty">{t('data.preview.assetMissing')}</p>
      )}
      {(canReplay || replaying) && (
        <section className="playback__replay">
          <div>
            <h3>{t('data.robotReplay.title')}</h3>
            <p>{t('data.robotReplay.description')}</p>
            {taskText && <small className="clamped">{taskText}</small>}
          </div>
          {canReplay && (
            <Button variant="secondary" icon={<Play aria-hidden />} disabled={busy} onClick={() => onReplay()}>
              {t('data.robotReplay.action')}
            </Button>
          )}
        </section>
      )}
      {!preview.loading && !preview.error && <EpisodeCurves playback={playback} />}
    </div>
  )
}

function EpisodeCurves({ playback: { curves, frameCount } }: Pick<EpisodePlaybackProps, 'playback'>) {
  const t = useT()
  // The grid takes its edges from the view model's module and the curves arrive as finished paths,
  // so both must use the units of the 620 by 260 view box to lie on each other.
  const { left, right, top, bottom } = PLOT
  // Five values from 0 to 1, as both outer edges get a line too.
  const quarters = [0, 1, 2, 3, 4].map((quarter) => quarter / 4)
  return (
    <section className="playback__curves">
      <h3>{t('data.preview.seriesTitle')}</h3>
      {curves.length === 0 ? (
        <p className="playback__empty">{t('data.preview.seriesMissing')}</p>
      ) : (
        <>
          <svg viewBox="0 0 620 260" role="img" aria-label={t('data.preview.seriesTitle')}>
            {quarters.map((part) => {
              // Each step draws one horizontal and one vertical line. If left were 40 and right
              // 600, the part 0.25 would put x at 40 + 0.25 × 560 = 180.
              const [x, y] = [left + part * (right - left), top + part * (bottom - top)]
              return (
                <path key={part} className="playback__grid" d={`M ${left} ${y} H ${right} M ${x} ${top} V ${bottom}`} />
              )
            })}
            {curves.map(({ key, colour, path }) => (
              <path key={key} stroke={colour} d={path} />
            ))}
            <text x={left} y={255}>
              0
            </text>
            <text x={right} y={255} textAnchor="end">
              {t('data.episode.frames', { frames: frameCount })}
            </text>
          </svg>
          <ul>
            {curves.map(({ key, colour, label }) => (
              <li key={key}>
                <svg viewBox="0 0 1 1" aria-hidden>
                  <rect width="1" height="1" fill={colour} />
                </svg>
                {label}
              </li>
            ))}
          </ul>
        </>
      )}
    </section>
  )
}
