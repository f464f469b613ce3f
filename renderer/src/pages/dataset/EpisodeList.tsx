import { Check, Flag, ImageOff } from 'lucide-react'
import { memo } from 'react'
import { useT } from '../../shared/i18n'
import type { EpisodeRow, FrameMode } from './datasetEpisodeViewModel'

interface EpisodeListProps {
  rows: readonly EpisodeRow[]
  mode: 'list' | 'thumb'
  camera: FrameMode
  selectedKey: string
  busy: boolean
  /** The episodes marked for removal; null while none are being marked. */
  marked: ReadonlySet<number> | null
  /** The episode whose review mark is being written. */
  reviewingIndex: number | null
  onSelect: (key: string) => void
  onToggleMark: (index: number) => void
  onToggleReview: (index: number) => void
}

/** Drawn anew only when what it shows has changed; its handlers read nothing else. */
export const EpisodeList = memo(EpisodeListItems, (before, after) =>
  (['rows', 'mode', 'camera', 'selectedKey', 'busy', 'marked', 'reviewingIndex'] as const).every(
    (name) => before[name] === after[name],
  ),
)

function EpisodeListItems({ rows, mode, selectedKey, marked, ...rest }: EpisodeListProps) {
  const Entry = mode === 'list' ? ListEntry : Tile
  return (
    <ol className="episode-list" data-mode={mode}>
      {rows.map((row) => (
        <li
          key={row.key}
          data-selected={row.key === selectedKey}
          data-marked={row.backendIndex !== null && marked?.has(row.backendIndex)}
          data-repair={row.repair?.action}
        >
          <button
            type="button"
            className="episode-list__select"
            aria-pressed={row.key === selectedKey}
            onClick={() => rest.onSelect(row.key)}
          >
            <Entry row={row} camera={rest.camera} />
          </button>
          <EpisodeToggle row={row} marked={marked} {...rest} />
        </li>
      ))}
    </ol>
  )
}

function ListEntry({ row, camera }: { row: EpisodeRow; camera: FrameMode }) {
  const { id, taskText, duration, frames, quality, qualityTone, repair, pictures, imageAlt } = row
  const shown = pictures[camera] ? camera : 'first'
  return (
    <>
      <EpisodePicture src={pictures[shown]} alt={imageAlt[shown]} missing={row.pictureMissing} />
      <span className="episode-list__text">
        <strong>{id}</strong>
        <small>
          {duration} · {frames}
        </small>
        {taskText && <small>{taskText}</small>}
        {repair && <small className="episode-list__reason">{repair.reason}</small>}
      </span>
      <span className="episode-badge" data-tone={repair?.action ?? qualityTone}>
        {repair?.label ?? quality}
      </span>
    </>
  )
}

function Tile({ row, camera }: { row: EpisodeRow; camera: FrameMode }) {
  const { caption, repair, pictures, imageAlt } = row
  return (
    <>
      <EpisodePicture src={pictures[camera]} alt={imageAlt[camera]} missing={row.pictureMissing} />
      {repair && (
        <span className="episode-badge" data-tone={repair.action}>
          {repair.label}
        </span>
      )}
      <span className="episode-list__text">
        <strong>{caption}</strong>
        {repair && <small className="episode-list__reason">{repair.reason}</small>}
      </span>
    </>
  )
}

function EpisodePicture({ src, alt, missing }: { src: string; alt: string; missing: string }) {
  if (src) return <img className="episode-list__picture" src={src} alt={alt} loading="lazy" />
  return (
    <span className="episode-list__picture">
      {missing && <ImageOff aria-hidden />}
      <small>{missing}</small>
    </span>
  )
}

/** Beside the episode: whether it goes, or whether somebody shall look at it again. */
function EpisodeToggle({
  row: { backendIndex, id, reviewMarked },
  marked,
  busy,
  reviewingIndex,
  onToggleMark,
  onToggleReview,
}: { row: EpisodeRow } & Pick<
  EpisodeListProps,
  'marked' | 'busy' | 'reviewingIndex' | 'onToggleMark' | 'onToggleReview'
>) {
  const t = useT()
  if (backendIndex === null) return null
  if (marked) {
    const isMarked = marked.has(backendIndex)
    return (
      <button
        type="button"
        className="episode-list__toggle"
        data-kind="remove"
        aria-pressed={isMarked}
        aria-label={id}
        disabled={busy}
        onClick={() => onToggleMark(backendIndex)}
      >
        {isMarked && <Check aria-hidden />}
      </button>
    )
  }
  const label = t(reviewMarked ? 'data.reviewMark.clear' : 'data.reviewMark.set')
  return (
    <button
      type="button"
      className="episode-list__toggle"
      data-kind="review"
      aria-pressed={reviewMarked}
      aria-label={label}
      title={label}
      disabled={busy || reviewingIndex === backendIndex}
      onClick={() => onToggleReview(backendIndex)}
    >
      <Flag aria-hidden />
    </button>
  )
}
