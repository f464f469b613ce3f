interface ProgressBarProps {
  label: string
  /** Null while nobody knows. */
  percent: number | null
  /** Something moves, because the work goes on without a figure; false leaves the bar empty. */
  indeterminate?: boolean
  /** What the bar counts, where that is not per cent. */
  count?: { now: number; first: number; last: number }
}

export function ProgressBar({ label, percent, indeterminate = percent === null, count }: ProgressBarProps) {
  const { now, first, last } = count ?? { now: percent ?? undefined, first: 0, last: 100 }
  return (
    <div
      className="progress-bar"
      data-indeterminate={indeterminate}
      role="progressbar"
      aria-label={label}
      aria-valuemin={first}
      aria-valuemax={last}
      aria-valuenow={indeterminate ? undefined : now}
    >
      <div style={indeterminate ? undefined : { inlineSize: `${percent ?? 0}%` }} />
    </div>
  )
}
