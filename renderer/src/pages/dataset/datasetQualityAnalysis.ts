/*
 * Reads the backend's quality analysis of a dataset into a fixed shape and works out which
 * episodes to suggest and whether a selection can be copied. `normalizeDatasetQualityAnalysis`
 * comes first: the groups and the bounds rely on its arrays and finite numbers and don't check
 * them again. The bounds are a starting range, and the range finally used is passed to
 * `qualityCandidateGroups` by the caller. The selection functions need just a total and the set of
 * excluded indices.
 */
import { asRecord, firstPresent, num, str } from '../../shared/records/record'
import { diagnosticTexts } from './dataViewModel'

export interface DatasetQualityMetric {
  /**
   * Links a metric to the suggestions, which name episodes by this index and not by position.
   */
  episodeIndex: number
  frameCount: number
  durationS: number
  movementScore: number
  /** Among the dataset's episodes, as a fraction of 1. */
  movementPercentile: number | null
  changeScore: number
  changePercentile: number | null
}

interface DurationRange {
  min: number
  max: number
}

/** What the recorded trajectories tell of each episode, and which ones are worth a look. */
export interface DatasetQualityAnalysis {
  datasetId: string
  fingerprint: string
  episodeCount: number
  analyzedEpisodeCount: number
  metrics: DatasetQualityMetric[]
  /**
   * The bounds are null unless both ends are finite numbers.
   */
  suggestions: { lowMovement: number[]; highChange: number[]; durationBoundsS: DurationRange | null }
  warnings: string[]
}

export function normalizeDatasetQualityAnalysis(value: unknown): DatasetQualityAnalysis {
  const analysis = asRecord(value)
  const suggestions = asRecord(analysis.suggestions)
  const { min, max } = asRecord(firstPresent(suggestions, 'duration_bounds_s', 'durationBoundsS'))
  // A missing end becomes NaN here, which the finite check below turns into no bounds at all. Text
  // such as '9' becomes 9.
  const bounds = { min: Number(min), max: Number(max) }
  return {
    datasetId: str(firstPresent(analysis, 'dataset_id', 'datasetId'), ''),
    fingerprint: str(analysis.fingerprint, ''),
    episodeCount: num(firstPresent(analysis, 'episode_count', 'episodeCount')),
    analyzedEpisodeCount: num(firstPresent(analysis, 'analyzed_episode_count', 'analyzedEpisodeCount')),
    metrics: Array.isArray(analysis.metrics) ? analysis.metrics.map(readMetric) : [],
    suggestions: {
      lowMovement: finiteNumbers(firstPresent(suggestions, 'low_movement', 'lowMovement')),
      highChange: finiteNumbers(firstPresent(suggestions, 'high_change', 'highChange')),
      durationBoundsS: Number.isFinite(bounds.min) && Number.isFinite(bounds.max) ? bounds : null,
    },
    warnings: diagnosticTexts(analysis.warnings),
  }
}

function readMetric(value: unknown): DatasetQualityMetric {
  const metric = asRecord(value)
  return {
    episodeIndex: num(firstPresent(metric, 'episode_index', 'episodeIndex')),
    frameCount: num(firstPresent(metric, 'frame_count', 'frameCount')),
    durationS: num(firstPresent(metric, 'duration_s', 'durationS')),
    movementScore: num(firstPresent(metric, 'movement_score', 'movementScore')),
    movementPercentile: percentile(firstPresent(metric, 'movement_percentile', 'movementPercentile')),
    changeScore: num(firstPresent(metric, 'change_score', 'changeScore')),
    changePercentile: percentile(firstPresent(metric, 'change_percentile', 'changePercentile')),
  }
}

/**
 * Null means that there is no usable number, so it can't be mistaken for 0, the lowest rank.
 */
const percentile = (value: unknown) => (Number.isFinite(Number(value)) ? Number(value) : null)
/**
 * Anything but an array gives an empty list, and single entries that are no numbers are dropped:
 * ['1', 'x'] gives [1].
 */
const finiteNumbers = (value: unknown) => (Array.isArray(value) ? value.map(Number).filter(Number.isFinite) : [])

/** The episodes worth a look. One may stand in several groups. */
export function qualityCandidateGroups({ metrics, suggestions }: DatasetQualityAnalysis, { min, max }: DurationRange) {
  // Should two metrics share an index, the later one is found here, while the duration group still
  // goes through both.
  const byIndex = new Map(metrics.map((metric) => [metric.episodeIndex, metric]))
  // `flatMap` flattens the empty array away, so an index without a metric disappears: [2, 7, 0, 2]
  // gives the metrics of 2, 0 and 2.
  const known = (indices: readonly number[]) => indices.flatMap((index) => byIndex.get(index) ?? [])
  return {
    duration: metrics.filter(({ durationS }) => durationS < min || durationS > max),
    lowMovement: known(suggestions.lowMovement),
    highChange: known(suggestions.highChange),
  }
}

/** Without a suggestion, every episode lies within. */
export function qualityDurationBounds({ metrics, suggestions }: DatasetQualityAnalysis): DurationRange {
  // Suggested bounds are taken as they are, so episodes may well lie outside of them.
  if (suggestions.durationBoundsS) return suggestions.durationBoundsS
  // `map` has made a new array, so sorting it in place leaves the order of the metrics alone.
  const durations = metrics.map(({ durationS }) => durationS).sort((one, other) => one - other)
  return { min: durations[0] ?? 0, max: durations.at(-1) ?? 0 }
}

/**
 * The difference is held at 0, since the set may hold more indices than the total: 1 episode with
 * 2 excluded keeps 0, not -1.
 */
export const qualitySelectionCounts = (total: number, excluded: ReadonlySet<number>) => ({
  kept: Math.max(0, total - excluded.size),
  excluded: excluded.size,
})

/** Why there is nothing to copy: a copy leaves out at least one episode and keeps at least one. */
export function qualitySelectionError(total: number, excluded: ReadonlySet<number>): 'none' | 'all' | null {
  // Asked first, so an empty selection gives 'none' even when the total is 0.
  if (excluded.size === 0) return 'none'
  // With a total of 0 there is no 'all' to speak of, so any exclusion gives null.
  return total > 0 && excluded.size >= total ? 'all' : null
}
