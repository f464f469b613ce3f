import type { ActionTrajectory } from './actionTrajectory'

const CHART_WIDTH = 420
const SMALLEST_RANGE = 0.001
/** More lines than this cannot be told apart. */
const MOST_SERIES = 6

interface ChartInput {
  trajectory: ActionTrajectory
  height: number
  /** Numbers of joints, from 1. */
  hidden: readonly number[]
  /** The sample under the pointer; null for the last one. */
  hoverIndex: number | null
}

/** Where each line of the chart runs, in units of its drawing area, and what it reads at the marked time. */
export function buildActionChartViewModel({ trajectory, height, hidden, hoverIndex }: ChartInput) {
  const { timestamps } = trajectory
  const joints = trajectory.series.slice(0, MOST_SERIES).map(({ name, values }, index) => ({
    name,
    values: values.slice(0, timestamps.length),
    number: index + 1,
    visible: !hidden.includes(index + 1),
  }))
  const visible = joints.filter((joint) => joint.visible)
  const marked = Math.min(hoverIndex ?? timestamps.length - 1, timestamps.length - 1)
  const x = scale(timestamps, CHART_WIDTH)
  const y = scale(
    visible.flatMap(({ values }) => values),
    height,
  )
  const point = (values: readonly number[], index: number) =>
    [x(timestamps[index]!), height - y(values[index]!)].map((place) => Number(place.toFixed(1))) as [number, number]
  return {
    width: CHART_WIDTH,
    height,
    legend: joints.map(({ name, number, visible }) => ({ name, number, visible })),
    lines: visible.map(({ name, number, values }) => ({
      name,
      number,
      points: values.map((_, index) => point(values, index).join()).join(' '),
      dot: marked < values.length ? point(values, marked) : null,
      reading: (values[marked] ?? 0).toFixed(3),
    })),
    markedX: x(timestamps[marked]!),
    markedTime: timestamps[marked]!.toFixed(2),
  }
}

/** Spreads these values over a length, from 0 on. */
function scale(values: readonly number[], length: number) {
  // No spreading into Math.min: a long recording has more samples than a call takes arguments.
  const smallest = values.reduce((least, value) => Math.min(least, value), Number.POSITIVE_INFINITY)
  const largest = values.reduce((most, value) => Math.max(most, value), Number.NEGATIVE_INFINITY)
  const range = Math.max(SMALLEST_RANGE, largest - smallest)
  return (value: number) => ((value - smallest) / range) * length
}

/** The sample that lies under a pointer. */
export function hoveredSample(pointerX: number, { left, width }: DOMRect, samples: number): number {
  const part = Math.min(1, Math.max(0, (pointerX - left) / Math.max(1, width)))
  return Math.round(part * (samples - 1))
}
