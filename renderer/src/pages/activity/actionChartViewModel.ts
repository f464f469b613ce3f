import type { ActionTrajectory } from './actionTrajectory'

const CHART_WIDTH = 420
/** The area is drawn wider than its units, but never with more points than a screen has pixels. */
const MOST_POINTS = 1600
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
    values,
    number: index + 1,
    visible: !hidden.includes(index + 1),
  }))
  const visible = joints.filter((joint) => joint.visible)
  const marked = Math.min(hoverIndex ?? timestamps.length - 1, timestamps.length - 1)
  const x = scale(timestamps, CHART_WIDTH)
  const y = scale(
    visible.flatMap(({ values }) => values.filter((value) => value !== null)),
    height,
  )
  const point = (value: number, index: number) =>
    [x(timestamps[index]!), height - y(value)].map((place) => Number(place.toFixed(1))) as [number, number]
  return {
    width: CHART_WIDTH,
    height,
    legend: joints.map(({ name, number, visible }) => ({ name, number, visible })),
    lines: visible.map(({ name, number, values }) => {
      const value = values[marked] ?? null
      return {
        name,
        number,
        strokes: strokes(values).map((stroke) => stroke.map((index) => point(values[index]!, index).join()).join(' ')),
        dot: value === null ? null : point(value, marked),
        /** Null where the arm told nothing. */
        reading: value === null ? null : value.toFixed(3),
      }
    }),
    markedX: x(timestamps[marked]!),
    markedTime: timestamps[marked]!.toFixed(2),
  }
}

/** The samples to draw, without those that would lie on others; a gap in the values ends a stroke. */
function strokes(values: readonly (number | null)[]): number[][] {
  const perPoint = Math.ceil((2 * values.length) / MOST_POINTS)
  const all: number[][] = [[]]
  for (let start = 0; start < values.length; start += perPoint) {
    const bucket = values.slice(start, start + perPoint)
    const told = bucket.filter((value) => value !== null)
    // The extremes, so that no jerk of the arm is lost.
    const extremes = [bucket.indexOf(Math.min(...told)), bucket.indexOf(Math.max(...told))]
    const drawn = [...new Set(extremes)].filter((index) => index >= 0).sort((one, other) => one - other)
    all.at(-1)!.push(...drawn.map((index) => start + index))
    if (told.length < bucket.length) all.push([])
  }
  // A single sample between two gaps is a dot, which takes two points.
  return all.filter(({ length }) => length > 0).map((stroke) => (stroke.length === 1 ? [...stroke, ...stroke] : stroke))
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
