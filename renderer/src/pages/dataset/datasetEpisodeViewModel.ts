/*
 * Turns the records of a dataset, its detail and its preview into what the page shows: the episode
 * list with its filters and tabs, one row per episode, and the playback of the selected one.
 * `datasetEpisodes` comes first, as its result feeds the list, and single episodes from it go to
 * the rows and the playback. The functions keep no state between calls; texts come from the
 * translator passed in. A value that was not read is shown as the translated placeholder and not
 * as zero. Repairs are found by episode index throughout.
 */
import type { JsonObject } from '../../shared/api'
import {
  datasetEpisodeCount,
  datasetEpisodesWithPreview,
  datasetFps,
  datasetPreviewAssetSrc,
  datasetPreviewEpisodeFor,
  datasetPreviewSeries,
  datasetPreviewVideos,
  datasetRecordId,
} from '../../shared/dataset'
import type { Translator } from '../../shared/i18n'
import { firstPresent } from '../../shared/records/record'
import type { EpisodeRepair } from './datasetRepairViewModel'
import type { DatasetReplayPresentation } from './datasetReplay'
import { type Episode, episodesOf } from './dataViewModel'

export type EpisodeFilter = 'all' | 'repairable' | 'review'
/** Which camera the still pictures show. */
export type FrameMode = 'first' | 'last'

/** The open dataset's episodes, from the best of what was read so far. Without any list of them, only their number. */
export function datasetEpisodes(dataset: JsonObject, detail: JsonObject | null, preview: JsonObject | null) {
  // An empty array counts as known too: it means that there are no episodes, whereas a missing one
  // means that nobody has read them.
  const known = [detail, preview, dataset].some((record) => Array.isArray(record?.episodes))
  const rows = datasetEpisodesWithPreview(detail, preview)
  // The dataset's own record serves just when detail and preview yield no rows.
  const episodes = episodesOf(rows.length > 0 ? { episodes: rows } : dataset)
  // Once known, the total is the length of the list, so it can't disagree with what is listed.
  // Before that, the detail's count goes before the dataset's.
  return { known, episodes, total: known ? episodes.length : datasetEpisodeCount(detail ?? dataset) }
}

/**
 * An issue is enough, even without the flag.
 */
const needsReview = ({ flags, issues }: Episode) => flags.includes('review') || issues.length > 0

export function passesFilter(
  episode: Episode,
  filter: EpisodeFilter,
  repairs: ReadonlyMap<number, EpisodeRepair>,
): boolean {
  // What remains after 'all' and 'review' is 'repairable', which asks merely whether a repair
  // exists for the index. A new filter value would fall into this branch unless it gets its own.
  return filter === 'all' || (filter === 'review' ? needsReview(episode) : repairs.has(episode.episode_index))
}

interface EpisodeListInput {
  t: Translator
  episodes: readonly Episode[]
  /** Whether the episodes are all that there are, and not merely not read. */
  known: boolean
  /**
   * Null when not even the number is known; the summary then shows the placeholder.
   */
  total: number | null
  repairs: ReadonlyMap<number, EpisodeRepair>
  filter: EpisodeFilter
  /** Empty for all tasks. */
  taskFilter: string
  fps: number | null
}

/** What stands above the episodes, and which of them are listed. */
export function buildEpisodeList({ t, episodes, known, total, repairs, filter, taskFilter, fps }: EpisodeListInput) {
  const unknown = t('common.unknown')
  // The task has to match exactly, including its case. The tab counts and the list start from
  // this; the summary and the task tabs start from all episodes, so choosing a task doesn't make
  // the other tabs vanish.
  const inTask = episodes.filter(({ task_text }) => !taskFilter || task_text === taskFilter)
  const durations = episodes.map(({ duration_sec }) => duration_sec)
  // One missing duration makes the whole sum unknown, as a partial sum would look like a total.
  // The sum is rounded before it is split: 119.6 becomes 120 and reads 2m 00s, where rounding the
  // rest alone could give 60 seconds.
  const seconds =
    !known || durations.includes(null)
      ? null
      : Math.round(durations.reduce<number>((sum, duration) => sum + duration!, 0))
  // Counts within the chosen task by default; the summary passes all episodes instead. The chosen
  // filter plays no part, so each label tells what a press on it would list.
  const count = (of: EpisodeFilter, among = inTask) => among.filter((one) => passesFilter(one, of, repairs)).length
  return {
    summary: t('data.detail.summary', {
      episodes: total ?? unknown,
      minutes: seconds === null ? unknown : Math.floor(seconds / 60),
      seconds: seconds === null ? unknown : String(seconds % 60).padStart(2, '0'),
      fps: fps ?? unknown,
      review: known ? count('review', [...episodes]) : unknown,
    }),
    filters: known
      ? (['all', 'repairable', 'review'] as const).map((value) => ({
          value,
          label: t(`data.integrity.filter.${value}`, { count: count(value) }),
        }))
      : [],
    tasks: taskTabs(episodes),
    listed: inTask.filter((episode) => passesFilter(episode, filter, repairs)),
  }
}

/** One tab a task. When no episode has a task, one empty tab: there the dataset's task can be given. */
function taskTabs(episodes: readonly Episode[]) {
  // Episodes without a task are gathered under the empty string.
  const counts = new Map<string, number>()
  for (const { task_text } of episodes) counts.set(task_text, (counts.get(task_text) ?? 0) + 1)
  // Drops the empty task and sorts by plain string comparison, so the order doesn't depend on the
  // language or on the order of the episodes.
  const named = [...counts].filter(([task]) => task).sort(([one], [other]) => (one < other ? -1 : 1))
  // With 'pick', 'place' and '' there are two tabs; with nothing but '' there is one empty tab;
  // without episodes there is none.
  return (named.length > 0 ? named : [...counts]).map(([task, count]) => ({ task, count }))
}

/**
 * The backend counts from 0 and the name from 1, so index 1 reads "Episode 2". Without a backend
 * index the number would mean nothing, so the episode's id is used, and the placeholder when that
 * is empty.
 */
const episodeName = ({ has_backend_index, episode_index, episode_id }: Episode, t: Translator) =>
  has_backend_index ? t('data.episode.number', { number: episode_index + 1 }) : episode_id || t('common.unknown')

export type EpisodeRow = ReturnType<typeof buildEpisodeRow>

/**
 * Both pictures are resolved at once, so a change of camera needs no new row.
 */
export function buildEpisodeRow(
  episode: Episode,
  {
    t,
    preview,
    backendBaseUrl,
    repairs,
  }: {
    t: Translator
    preview: JsonObject | null
    backendBaseUrl: string
    repairs: ReadonlyMap<number, EpisodeRepair>
  },
) {
  const { episode_index, has_backend_index, qualityKey } = episode
  const id = episodeName(episode, t)
  // Rounded to a tenth of a second: 30.04 gives 30, and 8.46 gives 8.5.
  const seconds = episode.duration_sec === null ? t('common.unknown') : Math.round(episode.duration_sec * 10) / 10
  const previewEpisode = datasetPreviewEpisodeFor(preview, episode_index)
  const picture = (mode: FrameMode) => datasetPreviewAssetSrc(cameraPicture(previewEpisode, mode), backendBaseUrl)
  return {
    key: episode.row_key,
    /** Null for an episode that the backend can't be asked about. */
    backendIndex: has_backend_index ? episode_index : null,
    id,
    taskText: episode.task_text,
    pictures: { first: picture('first'), last: picture('last') },
    /** Stands where there is no picture; empty as long as nobody knows. */
    pictureMissing: preview ? t('data.preview.missing') : '',
    imageAlt: {
      first: t('data.frame.imageAlt', { id, frame: t('data.frame.first') }),
      last: t('data.frame.imageAlt', { id, frame: t('data.frame.last') }),
    },
    duration: t('data.episode.seconds', { seconds }),
    frames: t('data.episode.frames', { frames: episode.frames ?? t('common.unknown') }),
    caption: t('data.episode.durationLine', { id, seconds }),
    quality: t(qualityKey),
    qualityTone: QUALITY_TONES[qualityKey],
    repair: repairs.get(episode_index) ?? null,
    reviewMarked: episode.flags.includes('review'),
  }
}

/**
 * Indexed by the episode's quality key, so a new key needs an entry here. Two of the keys share
 * one tone.
 */
const QUALITY_TONES = {
  'data.quality.anomaly': 'anomaly',
  'data.quality.review': 'review',
  'data.quality.normal': 'sound',
  'data.quality.clear': 'sound',
} as const

/**
 * Here 'last' means the second camera, not a later frame. Its picture is looked for under several
 * spellings in this order, and there is no fallback to the first camera's picture.
 */
function cameraPicture(episode: JsonObject | null, mode: FrameMode): unknown {
  const secondCamera = ['wrist_thumbnail', 'wristThumbnail', 'secondary_thumbnail', 'secondaryThumbnail']
  return firstPresent(episode ?? {}, ...(mode === 'last' ? secondCamera : ['thumbnail']))
}

interface PlaybackInput {
  t: Translator
  dataset: JsonObject
  preview: JsonObject | null
  backendBaseUrl: string
  episode: Episode | null
  frameMode: FrameMode
  replay: DatasetReplayPresentation
}

/** What is shown of the selected episode. */
export function buildPlayback({ t, dataset, preview, backendBaseUrl, episode, frameMode, replay }: PlaybackInput) {
  const unknown = t('common.unknown')
  // Stays null without a selected episode, and the helpers below are handed that null.
  const previewEpisode = episode && datasetPreviewEpisodeFor(preview, episode.episode_index)
  const series = datasetPreviewSeries(previewEpisode)
  const { showStop, datasetId, episodeIndex, currentFrame, completedFrames, totalFrames, fps } = replay
  // A replay that names no dataset is taken to belong to the open one; one that names another is
  // not followed.
  const isOfDataset = ['', datasetRecordId(dataset)].includes(datasetId)
  // Both the dataset and the episode have to match, as an episode index alone repeats from dataset
  // to dataset.
  const follows = showStop && isOfDataset && episode !== null && episodeIndex === episode.episode_index
  // To follow a replay takes a current frame, at least one completed frame and a positive rate.
  // The current frame is compared with null because 0 is a valid frame, while 0 completed frames
  // means not to follow yet. The frame count is that of the first series.
  return {
    videos: datasetPreviewVideos(previewEpisode),
    image: datasetPreviewAssetSrc(cameraPicture(previewEpisode, frameMode), backendBaseUrl),
    name: episode ? episodeName(episode, t) : '',
    badge: `${t('data.episode.frames', { frames: episode?.frames ?? unknown })} · ${datasetFps(dataset) ?? unknown} FPS`,
    taskText: episode?.task_text ?? '',
    // Before its first frame, the arm is still on its way to where the episode begins.
    follow:
      follows && currentFrame !== null && completedFrames && fps && fps > 0
        ? {
            frame: currentFrame,
            fps,
            label: t('data.preview.followingReplay', {
              current: completedFrames,
              total: totalFrames ?? episode.frames ?? unknown,
            }),
          }
        : null,
    frameCount: series[0]?.values.length ?? 0,
    curves: series.slice(0, CURVE_COLOURS.length).map(({ kind, name, values }, index) => ({
      key: `${kind}-${name}`,
      label: `${kind}:${name}`,
      colour: CURVE_COLOURS[index]!,
      path: seriesPath(values),
    })),
  }
}

/**
 * The number of colours is also the limit on curves: a seventh series is not drawn until a colour
 * is added.
 */
const CURVE_COLOURS = ['#7c3aed', '#0891b2', '#84cc16', '#f59e0b', '#ef4444', '#64748b']

/** Where the curves lie in their drawing. Each one fills the height, whatever its unit. */
export const PLOT = { left: 46, right: 602, top: 22, bottom: 226 }

/**
 * Gives an SVG path, with a move to the first point and lines to the others.
 */
function seriesPath(values: readonly number[]): string {
  // Has to come first: a single value would divide by zero below, and `reduce` without a start
  // value throws on an empty array.
  if (values.length < 2) return ''
  const lowest = values.reduce((one, other) => Math.min(one, other))
  // The subtraction binds before the `||`, so a flat series gets a span of 1 instead of 0. Its
  // values then all lie on the bottom edge, where dividing by 0 would give NaN.
  const span = values.reduce((one, other) => Math.max(one, other)) - lowest || 1
  return values
    .map((value, index) => {
      // Values are spread evenly from edge to edge: the middle one of three lies at 46 + 0.5 × 556
      // = 324.
      const x = PLOT.left + (index / (values.length - 1)) * (PLOT.right - PLOT.left)
      // SVG counts downwards, so the height is taken off the bottom: the lowest value lies at 226,
      // the highest at 22.
      const y = PLOT.bottom - ((value - lowest) / span) * (PLOT.bottom - PLOT.top)
      return `${index === 0 ? 'M' : 'L'} ${x.toFixed(1)} ${y.toFixed(1)}`
    })
    .join(' ')
}
