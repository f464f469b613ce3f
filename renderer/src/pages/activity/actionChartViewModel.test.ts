/*
 * Checks how a raw answer becomes a trajectory, and how that becomes chart strokes, readings and a
 * marked sample. Most cases run through both steps, so the expected strings depend on the reader's
 * filtering as well as on the scaling. The drawing area is 420 units wide and here 100 high, with
 * y growing downwards.
 */
import { expect, test } from 'vitest'
import { buildActionChartViewModel, hoveredSample } from './actionChartViewModel'
import { readTrajectory } from './actionTrajectory'

/**
 * Joints in `hidden` count from 1. The record needs at least one readable time, because the view
 * model reads the marked timestamp without a check.
 */
const chart = (record: object, { hidden = [] as number[], hoverIndex = null as number | null } = {}) =>
  buildActionChartViewModel({ trajectory: readTrajectory(record)!, height: 100, hidden, hoverIndex })

test('what is no trajectory is none, and a value that is no number leaves its place', () => {
  expect([null, {}, { timestamps_s: [0] }, { series: [] }].map(readTrajectory)).toEqual([null, null, null, null])
  // The second time is unreadable, so samples 0 and 2 remain and the joint's values become 1 and
  // null. "dead" has no number at these samples and is dropped; the nameless series gets the name
  // "joint".
  const series = [{ values: [1, 'x', null] }, { name: 'dead', values: ['x'] }]
  expect(readTrajectory({ timestamps_s: [0, 'x', '0.1'], series })).toMatchObject({
    frameCount: 2,
    timestamps: [0, 0.1],
    series: [{ name: 'joint', values: [1, null] }],
  })
})

test('six joints are drawn, hiding one stretches the others and brings no seventh', () => {
  const series = Array.from({ length: 8 }, (_, index) => ({
    name: `j${index + 1}`,
    values: [0, index === 0 ? 100 : 10],
  }))
  const all = chart({ timestamps_s: [2, 4], series })
  // The joints share one scale. With values from 0 to 100, a 10 lies at 100 - 10 = 90, while the
  // first joint reaches the top at 0.
  expect(all.lines.flatMap(({ strokes }) => strokes)).toEqual(['0,100 420,0', ...Array(5).fill('0,100 420,90')])
  // Without the first joint the largest value is 10, so the others now reach 0. The cut to six
  // comes before hiding, which is why j7 does not move up.
  const others = chart({ timestamps_s: [2, 4], series }, { hidden: [1] })
  expect(others.legend).toHaveLength(6)
  expect(others.lines.map(({ name, strokes }) => `${name} ${strokes}`)).toEqual(
    ['j2', 'j3', 'j4', 'j5', 'j6'].map((name) => `${name} 0,100 420,0`),
  )
})

test('one sample, a still joint and missing values do no harm', () => {
  // With one sample the range is zero, and the smallest range of 0.001 prevents a division by
  // zero. The lone point is doubled so that the stroke has a length of two points.
  const single = chart({ timestamps_s: [5], series: [{ name: 'a', values: [3, 4] }] })
  expect(single).toMatchObject({
    markedX: 0,
    markedTime: '5.00',
    lines: [{ strokes: ['0,100 0,100'], reading: '3.000' }],
  })
  // The values are filled up with null to match the three times, so the marked last sample has
  // neither dot nor reading.
  const short = chart({ timestamps_s: [0, 1, 2], series: [{ name: 'a', values: [3] }] })
  expect(short).toMatchObject({ markedTime: '2.00', lines: [{ dot: null, reading: null }] })
  // Five samples lie 105 units apart. The null at 210 ends the first stroke, and the next begins
  // at 315.
  const broken = chart({ timestamps_s: [0, 1, 2, 3, 4], series: [{ name: 'a', values: [0, 1, null, 1, 0] }] })
  expect(broken.lines[0]!.strokes).toEqual(['0,100 105,0', '315,0 420,100'])
})

test('a long recording is drawn with no more points than pixels, and no jerk is lost', () => {
  // 20,000 samples make buckets of 25, thus 800 buckets with at most two points each. The 9 at
  // sample 7777 is the single maximum and must survive as the one point at height 0.
  const values = Array.from({ length: 20_000 }, (_, sample) => (sample === 7777 ? 9 : Math.sin(sample / 500)))
  const { lines } = chart({ timestamps_s: values.map((_, sample) => sample), series: [{ name: 'a', values }] })
  const points = lines[0]!.strokes[0]!.split(' ')
  expect(points.length).toBeLessThan(1700)
  expect(points.filter((point) => point.endsWith(',0'))).toHaveLength(1)
})

// With 11 samples over 100 pixels from 100 on, 160 gives 0.6 * 10 = 6. Pointers outside the area
// are clamped to the first or last sample.
test.each([
  { pointer: 90, sample: 0 },
  { pointer: 100, sample: 0 },
  { pointer: 160, sample: 6 },
  { pointer: 500, sample: 10 },
])('the pointer at $pointer marks sample $sample', ({ pointer, sample }) => {
  expect(hoveredSample(pointer, { left: 100, width: 100 } as DOMRect, 11)).toBe(sample)
})
