/*
 * Works out the geometry of the loss curve in a fixed drawing area, and finds points and writes
 * step labels for it. The layout hands out its scales x and y with the paths, so whatever else is
 * drawn can share the same coordinates.
 */
import type { LossPoint } from './trainingJob'

export const CHART = { width: 600, height: 190, left: 46, right: 16, top: 18, bottom: 30 }
const PLOT_WIDTH = CHART.width - CHART.left - CHART.right
/**
 * 190 - 18 - 30 leaves 142, so PLOT_BOTTOM is 160.
 */
const PLOT_HEIGHT = CHART.height - CHART.top - CHART.bottom
export const PLOT_BOTTOM = CHART.top + PLOT_HEIGHT

/** The axis of steps reaches the end of the job, so the curve grows from left to right. */
export function trainingLossChartLayout(points: readonly LossPoint[], totalSteps: number | null) {
  // The floor of 1 prevents a division by zero in x; a point beyond totalSteps widens the axis.
  const stepMaximum = points.reduce((most, [step]) => Math.max(most, step), Math.max(totalSteps ?? 0, 1))
  // With a highest loss of 1 the axis ends at 1.08, which leaves room above the peak.
  const lossMaximum = points.reduce((most, [, loss]) => Math.max(most, loss), 0.2) * 1.08
  const x = (step: number) => CHART.left + (step / stepMaximum) * PLOT_WIDTH
  const y = (loss: number) => PLOT_BOTTOM - (loss / lossMaximum) * PLOT_HEIGHT
  const places = points.map(([step, loss]) => `${x(step).toFixed(1)},${y(loss).toFixed(1)}`)
  const line = `M${places.join('L')}`
  const [first, last] = [points[0], points.at(-1)]
  const area =
    first && last
      ? `M${x(first[0]).toFixed(1)},${PLOT_BOTTOM.toFixed(1)}L${places.join('L')}L${x(last[0]).toFixed(1)},${PLOT_BOTTOM.toFixed(1)}Z`
      : ''
  return { stepMaximum, lossMaximum, x, y, line, area }
}

/** Of two points equally near, the earlier. */
export function nearestTrainingLossPointIndex(points: readonly LossPoint[], step: number): number {
  // An empty list gives 0 too, so an index returned here need not have a point.
  let nearest = 0
  points.forEach(([candidate], index) => {
    if (Math.abs(candidate - step) < Math.abs(points[nearest]![0] - step)) nearest = index
  })
  return nearest
}

export function formatTrainingStep(step: number): string {
  // Rounding comes first, so 999.6 becomes "1k" and not "1000"; 1500 becomes "1.5k".
  const whole = Math.round(step)
  return whole < 1000 ? String(whole) : `${(whole / 1000).toFixed(whole % 1000 === 0 ? 0 : 1)}k`
}
