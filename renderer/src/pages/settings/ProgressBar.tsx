/**
 * Draws a labelled progress bar that announces the rounded percent but fills to the exact one;
 * with null it has neither value nor width and is marked indeterminate.
 */
interface ProgressBarProps {
  label: string
  /** 0 to 100; null while nobody knows. */
  percent: number | null
}

export function ProgressBar({ label, percent }: ProgressBarProps) {
  return (
    <div
      className="progress-bar settings-progress"
      data-indeterminate={percent === null}
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent === null ? undefined : Math.round(percent)}
    >
      <div style={percent === null ? undefined : { width: `${percent}%` }} />
    </div>
  )
}
