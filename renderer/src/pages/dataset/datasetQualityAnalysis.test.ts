/*
 * Checks how an answer about episode quality is read and how candidates and selections follow from
 * it. The first tests feed in mixed spellings, numbers as text and unusable values. The later ones
 * share one small analysis of three episodes lasting 9, 4 and 12 seconds.
 */
import { describe, expect, test } from 'vitest'
import {
  normalizeDatasetQualityAnalysis,
  qualityCandidateGroups,
  qualityDurationBounds,
  qualitySelectionCounts,
  qualitySelectionError,
} from './datasetQualityAnalysis'

describe('an analysis', () => {
  test('is read from either spelling', () => {
    // The snake case count is null, so the camel case one beside it has to be used.
    const analysis = normalizeDatasetQualityAnalysis({
      datasetId: 'a',
      episode_count: null,
      episodeCount: '2',
      metrics: [{ episode_index: 1, durationS: '8.5', movement_percentile: 0, changePercentile: 'high' }],
      suggestions: { lowMovement: ['1', 'x', {}], duration_bounds_s: { min: 1, max: '9' } },
      warnings: ['Short', null, { error: { message: 'Dark' } }],
    })
    // A percentile of 0 is kept as a real value, while 'high' becomes null. Entries of the
    // suggestions that are no numbers are left out.
    expect(analysis).toMatchObject({
      datasetId: 'a',
      episodeCount: 2,
      metrics: [{ episodeIndex: 1, frameCount: 0, durationS: 8.5, movementPercentile: 0, changePercentile: null }],
      suggestions: { lowMovement: [1], highChange: [], durationBoundsS: { min: 1, max: 9 } },
      warnings: ['Short', 'Dark'],
    })
  })

  test.each([null, 'x', { metrics: {}, suggestions: { duration_bounds_s: { min: 1 } }, warnings: 'x' }])(
    'that says nothing is empty: %j',
    (answer) => {
      const analysis = normalizeDatasetQualityAnalysis(answer)
      expect(analysis).toMatchObject({ episodeCount: 0, metrics: [], warnings: [] })
      // Bounds with just a minimum are no bounds, and without metrics the range falls back to 0
      // and 0.
      expect(qualityDurationBounds(analysis)).toEqual({ min: 0, max: 0 })
    },
  )
})

/**
 * The suggestions name episode 7, which has no metric, and name episode 2 twice.
 */
const analysis = normalizeDatasetQualityAnalysis({
  metrics: [9, 4, 12].map((duration_s, episode_index) => ({ episode_index, duration_s })),
  suggestions: { low_movement: [2, 7, 0, 2] },
})

test('without suggested bounds, every episode lies within', () => {
  // The durations have to be sorted as numbers: as text, 12 would come before 4.
  expect(qualityDurationBounds(analysis)).toEqual({ min: 4, max: 12 })
})

// The limits themselves lie within, so 4 and 12 are not outside of 4 to 12. A range that is upside
// down leaves out every episode.
test.each([
  { range: { min: 4, max: 12 }, outside: [] },
  { range: { min: 5, max: 12 }, outside: [1] },
  { range: { min: 4, max: 8 }, outside: [0, 2] },
  { range: { min: 20, max: 1 }, outside: [0, 1, 2] },
])('outside of $range lie $outside', ({ range, outside }) => {
  const { duration, lowMovement } = qualityCandidateGroups(analysis, range)
  expect(duration.map(({ episodeIndex }) => episodeIndex)).toEqual(outside)
  // Episode 7 is dropped; order and repetition stay as suggested, whatever the range.
  expect(lowMovement.map(({ episodeIndex }) => episodeIndex)).toEqual([2, 0, 2])
})

// The last two cases exclude more than there is: `kept` stops at 0, and a total of 0 gives no
// error.
test.each([
  { total: 3, excluded: [], kept: 3, error: 'none' },
  { total: 3, excluded: [1, 2], kept: 1, error: null },
  { total: 3, excluded: [0, 1, 2], kept: 0, error: 'all' },
  { total: 1, excluded: [0, 1], kept: 0, error: 'all' },
  { total: 0, excluded: [1], kept: 0, error: null },
])('of $total without $excluded, $kept are kept: $error', ({ total, excluded, kept, error }) => {
  const indices = new Set<number>(excluded)
  expect(qualitySelectionCounts(total, indices)).toEqual({ kept, excluded: excluded.length })
  expect(qualitySelectionError(total, indices)).toBe(error)
})
