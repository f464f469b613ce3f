/*
 * Draws the dataset's episodes as an ordered list, as text rows or as picture tiles, each with a
 * button to select it and, where the backend can name it, a toggle beside it. Rows, selection and
 * marks come down as props, and presses go back up through one report object that stays the same
 * for the list's whole life. That constancy lets the memoised items skip redrawing, while a ref
 * refreshed after each render leads the report to the current callbacks. An effect brings a newly
 * selected episode into sight.
 */
import { Check, Flag, ImageOff } from 'lucide-react'
import { memo, useEffect, useRef, useState } from 'react'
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
  /**
   * Gets the row's key, which an episode without a backend index has too; the two toggles below
   * get the backend index.
   */
  onSelect: (key: string) => void
  onToggleMark: (index: number) => void
  onToggleReview: (index: number) => void
}

export function EpisodeList(props: EpisodeListProps) {
  const { rows, mode, camera, selectedKey, busy, marked, reviewingIndex } = props
  // An episode that is not drawn anew still reports to those who listen now.
  const latest = useRef(props)
  // Without a dependency list this runs after every render of the list, so a press reads the
  // latest callbacks even from an item that was skipped.
  useEffect(() => {
    latest.current = props
  })
  // The initialiser runs once, so the items get the identical object every time. A new one per
  // render would fail their === comparison and redraw them all.
  const [report] = useState(() => ({
    select: (key: string) => latest.current.onSelect(key),
    toggleMark: (index: number) => latest.current.onToggleMark(index),
    toggleReview: (index: number) => latest.current.onToggleReview(index),
  }))
  const list = useRef<HTMLOListElement>(null)
  // One chosen elsewhere on the screen comes into sight. Only the list moves, never the page.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another selection is the reason to run again.
  useEffect(() => {
    // The chosen item is looked up in the DOM, where the render has already marked it. With none
    // there, nothing scrolls.
    const chosen = list.current?.querySelector('[data-selected="true"]')?.getBoundingClientRect()
    if (!chosen) return
    const { top, bottom } = list.current!.getBoundingClientRect()
    // Only an item wholly out of sight moves the list; one partly visible stays put. The window's
    // height counts too, since the list may reach below the screen. With the list's top at 100 and
    // the item's at 700, scrollTop grows by 600, which brings the item to the list's top edge as
    // far as the scroll range allows.
    if (chosen.bottom < top || chosen.top > Math.min(bottom, window.innerHeight)) {
      list.current!.scrollTop += chosen.top - top
    }
  }, [selectedKey])
  return (
    <ol ref={list} className="episode-list" data-mode={mode}>
      {rows.map((row) => (
        <EpisodeItem
          key={row.key}
          row={row}
          mode={mode}
          camera={camera}
          selected={row.key === selectedKey}
          busy={busy}
          marked={marked && row.backendIndex !== null && marked.has(row.backendIndex)}
          reviewing={reviewingIndex !== null && reviewingIndex === row.backendIndex}
          report={report}
        />
      ))}
    </ol>
  )
}

interface EpisodeItemProps extends Pick<EpisodeListProps, 'mode' | 'camera' | 'busy'> {
  row: EpisodeRow
  selected: boolean
  /** Null while no episodes are being marked. */
  marked: boolean | null
  reviewing: boolean
  report: {
    select: (key: string) => void
    toggleMark: (index: number) => void
    toggleReview: (index: number) => void
  }
}

/** One of perhaps thousands: drawn anew only when what it shows has changed. */
const EpisodeItem = memo(
  ({ row, mode, camera, selected, ...toggle }: EpisodeItemProps) => {
    const Entry = mode === 'list' ? ListEntry : Tile
    return (
      <li data-selected={selected} data-marked={toggle.marked === true} data-repair={row.repair?.action}>
        <button
          type="button"
          className="episode-list__select"
          aria-pressed={selected}
          onClick={() => toggle.report.select(row.key)}
        >
          <Entry row={row} camera={camera} />
        </button>
        <EpisodeToggle row={row} {...toggle} />
      </li>
    )
  },
  ({ row, ...before }, { row: nextRow, ...after }) =>
    (Object.keys(after) as (keyof typeof after)[]).every((name) => before[name] === after[name]) &&
    (row === nextRow || JSON.stringify(row) === JSON.stringify(nextRow)),
)

function ListEntry({ row, camera }: { row: EpisodeRow; camera: FrameMode }) {
  const { id, taskText, duration, frames, quality, qualityTone, repair, pictures, imageAlt } = row
  // Without a picture from the chosen camera the row falls back to the first one, and the alt text
  // follows the same choice.
  const shown = pictures[camera] ? camera : 'first'
  return (
    <>
      <EpisodePicture src={pictures[shown]} alt={imageAlt[shown]} missing={row.pictureMissing} />
      <span className="episode-list__text">
        <strong>{id}</strong>
        <small>
          {duration} · {frames}
        </small>
        {taskText && <small className="clamped">{taskText}</small>}
        {repair && <small className="episode-list__reason">{repair.reason}</small>}
      </span>
      <span className="episode-badge" data-tone={repair?.action ?? qualityTone}>
        {repair?.label ?? quality}
      </span>
    </>
  )
}

/**
 * Unlike the list entry, a tile does not fall back to another camera: without a picture from the
 * chosen one it shows the missing text.
 */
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
  // Holds the address that failed, not a yes or no, so that a new address is tried at once without
  // a reset.
  const [unread, setUnread] = useState('')
  if (src && src !== unread) {
    return <img className="episode-list__picture" src={src} alt={alt} loading="lazy" onError={() => setUnread(src)} />
  }
  // A picture that failed to load leaves the icon alone. With no address the missing text is
  // shown, and the icon only if there is such a text.
  return (
    <span className="episode-list__picture">
      {(src || missing) && <ImageOff aria-hidden />}
      {!src && <small>{missing}</small>}
    </span>
  )
}

/** Beside the episode: whether it goes, or whether somebody shall look at it again. */
function EpisodeToggle({
  row: { backendIndex, id, reviewMarked },
  marked,
  busy,
  reviewing,
  report,
}: Pick<EpisodeItemProps, 'row' | 'marked' | 'busy' | 'reviewing' | 'report'>) {
  const t = useT()
  if (backendIndex === null) return null
  // Null and false differ here: false means that marking is under way and this episode is not
  // marked.
  if (marked !== null) {
    return (
      <button
        type="button"
        className="episode-list__toggle"
        data-kind="remove"
        aria-pressed={marked}
        aria-label={id}
        disabled={busy}
        onClick={() => report.toggleMark(backendIndex)}
      >
        <Check aria-hidden />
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
      disabled={busy || reviewing}
      onClick={() => report.toggleReview(backendIndex)}
    >
      <Flag aria-hidden />
    </button>
  )
}
