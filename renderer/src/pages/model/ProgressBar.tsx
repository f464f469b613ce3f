/**
 * Draws a progress bar whose width and spoken value come from percent, or that has neither while
 * indeterminate.
 */
interface ProgressBarProps {
  label: string
  /** Null while nobody knows. */
  percent: number | null
  /** The work goes on without a figure. */
  indeterminate?: boolean
}

/**
 * Percent is not clamped, so callers keep it within 0 to 100. Null gives a width of 0% and no
 * spoken value.
 */
export function ProgressBar({ label, percent, indeterminate = false }: ProgressBarProps) {
  return (
    <div
      className="progress-bar model-progress"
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
