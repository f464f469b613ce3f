interface ProgressBarProps {
  label: string
  /** Null while nobody knows. */
  percent: number | null
  /** Something moves, because the work goes on without a figure; false leaves the bar empty. */
  indeterminate?: boolean
}

export function ProgressBar({ label, percent, indeterminate = percent === null }: ProgressBarProps) {
  return (
    <div
      className="progress-bar"
      data-indeterminate={indeterminate}
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={indeterminate ? undefined : (percent ?? undefined)}
    >
      <div style={indeterminate ? undefined : { width: `${percent ?? 0}%` }} />
    </div>
  )
}
