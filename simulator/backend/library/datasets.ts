/*
 * Looks up, describes, checks and adds the datasets held in `world.datasets`. A record embeds the
 * repair diagnosis, which is worked out anew at each call and not stored. Episodes have no
 * identifier of their own here: their position in `episodes` is what requests, diagnoses and
 * details refer to, so taking one out renumbers those behind it. The functions for repaired and
 * remaining episodes return new arrays, and only `addDataset` changes the world.
 */
import { randomUUID } from 'node:crypto'
import { requiredText } from '../http/request-body'
import { BackendError, invalidRequest } from '../world/backend-error'
import { numberedName } from '../world/numbered-name'
import { ofProject } from '../world/of-project'
import type { Dataset, Episode, World } from '../world/world'

/** Copies of demonstrations are shorter or longer by a little; less than this part of the usual length is a broken one. */
const SHORTEST_PART = 0.25

export const framesOf = (episodes: readonly Episode[]) =>
  episodes.reduce((sum, { frame_count }) => sum + frame_count, 0)

/**
 * Returns the stored object itself, so changes to it change the world. An `id` of another type
 * matches nothing and ends in the same 404.
 */
export function findDataset(world: World, id: unknown) {
  const dataset = world.datasets.find(({ dataset_id }) => dataset_id === id)
  if (!dataset) throw new BackendError('dataset.not_found', 'The dataset no longer exists.', { status: 404 })
  return dataset
}

/** The episode that a path names. */
export function findEpisode(dataset: Dataset, index: string | undefined) {
  // Digits only: without the pattern, a missing index would become '' and `Number('')` is 0, the
  // first episode. An index past the end gives undefined and so the 404.
  const episode = /^\d+$/.test(index ?? '') ? dataset.episodes[Number(index)] : undefined
  if (!episode) throw new BackendError('dataset.episode.not_found', 'The episode does not exist.', { status: 404 })
  return episode
}

/** A name that no other dataset of the project has, whatever its letters' case. */
export function freeDatasetName(world: World, projectId: string, body: Record<string, unknown>, own?: Dataset) {
  const name = requiredText(body, 'dataset_name')
  if (datasetNameTaken(world, projectId, name, own)) {
    throw new BackendError('dataset.name.duplicate', 'Another dataset already has this name.')
  }
  return name
}

/**
 * `own` is left out by identity, so a dataset can keep its name or change just its case. Only the
 * candidate is trimmed: ' Blocks ' clashes with a stored 'blocks'.
 */
export function datasetNameTaken(world: World, projectId: string | null, name: string, own?: Dataset) {
  return world.datasets
    .filter(ofProject(projectId))
    .some((dataset) => dataset !== own && dataset.dataset_name.toLowerCase() === name.trim().toLowerCase())
}

/**
 * A Set keeps the order of insertion, so the first task is that of the earliest episode that has a
 * text.
 */
const tasksOf = ({ episodes }: Dataset) => [...new Set(episodes.map(({ task_text }) => task_text).filter(Boolean))]

/** What a list says of a dataset. */
export function datasetRecord(dataset: Dataset) {
  // Taken out here so that the spread below does not pass them on; the sources come back only for
  // a merged dataset.
  const { episodes, signals, made_by, source_dataset_ids, ...record } = dataset
  const tasks = tasksOf(dataset)
  return {
    ...record,
    task_text: tasks[0] ?? '',
    task_count: tasks.length,
    episode_count: episodes.length,
    frame_count: framesOf(episodes),
    camera_count: 2,
    status: 'ready',
    ...(made_by === 'merge' && { source_dataset_ids }),
    summary: {
      tasks,
      cameras: ['front', episodes[0]?.second_camera ?? 'side'].map((role) => ({
        key: `observation.images.${role}`,
        role,
        width: 640,
        height: 480,
        fps: dataset.fps,
        codec: 'h264',
      })),
      repair_diagnosis: repairDiagnosis(dataset),
    },
  }
}

export function datasetDetail(dataset: Dataset) {
  // The duration follows from the frames: 150 frames at 30 fps last 5 seconds.
  return {
    ...datasetRecord(dataset),
    episodes: dataset.episodes.map((episode, episode_index) => ({
      episode_index,
      episode_id: `episode_${String(episode_index).padStart(6, '0')}`,
      task_text: episode.task_text,
      duration_s: episode.frame_count / dataset.fps,
      frame_count: episode.frame_count,
      quality: 'good',
      flags: episode.review ? ['review'] : [],
      issues: [],
    })),
  }
}

/** Half of the episodes are at least this long. */
function usualLength({ episodes }: Dataset) {
  // `map` has made a new array, so sorting leaves the episodes in their order.
  const lengths = episodes.map(({ frame_count }) => frame_count).sort((one, other) => one - other)
  // With an even number this is the upper of the two middle lengths: 100 and 300 give 300. No
  // episodes give 0.
  return lengths[Math.floor(lengths.length / 2)] ?? 0
}

/** Looks for what a repair can mend: episodes that broke off, and states that go on after the pictures have ended. */
export function repairDiagnosis(dataset: Dataset) {
  const expected = usualLength(dataset)
  // The position is noted before filtering, which would lose it. The lists below share these
  // objects, so `includes` can compare by identity.
  const numbered = dataset.episodes.map((episode, episode_index) => ({ ...episode, episode_index }))
  // With a usual length of 300 the limit is 75: 74 frames are broken, 75 are not.
  const broken = numbered.filter(({ frame_count }) => frame_count < expected * SHORTEST_PART)
  // A broken episode is not reported as uneven too, because a repair drops it whole.
  const uneven = numbered.filter(
    (episode) => !broken.includes(episode) && episode.frame_count !== episode.picture_count,
  )
  const repairable = broken.length + uneven.length > 0
  // A repaired dataset that has something to mend again is 'repairable'; its origin counts only
  // when nothing is found.
  return {
    status: repairable ? 'repairable' : dataset.made_by === 'repair' ? 'repaired' : 'healthy',
    repairable,
    message: '',
    good_episodes: numbered
      .filter((episode) => !broken.includes(episode) && !uneven.includes(episode))
      .map(({ episode_index }) => episode_index),
    bad_episodes: broken.map(({ episode_index, frame_count }) => ({
      episode_index,
      frame_count,
      expected_frame_count: expected,
      reason: 'low_frame_count',
    })),
    frame_mismatches: uneven.map(({ episode_index, frame_count, picture_count, second_camera = 'side' }) => ({
      episode_index,
      length: frame_count,
      target_length: Math.min(frame_count, picture_count),
      reason: 'video_length',
      video_segments: {
        'observation.images.front': picture_count,
        [`observation.images.${second_camera}`]: picture_count,
      },
    })),
    signals: dataset.signals,
    target_frame_count: expected,
  }
}

/** The episodes as a repair leaves them. */
export function repairedEpisodes(dataset: Dataset): Episode[] {
  const { bad_episodes } = repairDiagnosis(dataset)
  // Filtering comes first, while the index still is the one that the diagnosis means. The episode
  // that sets the usual length is not below a quarter of it, so a dataset with episodes never ends
  // up empty.
  return dataset.episodes
    .filter((_, index) => !bad_episodes.some(({ episode_index }) => episode_index === index))
    .map((episode) => {
      // 300 frames with 280 pictures become 280 of both.
      const length = Math.min(episode.frame_count, episode.picture_count)
      return { ...episode, frame_count: length, picture_count: length }
    })
}

/** The episodes without those that the request lists; at least one must go and one must stay. */
export function remainingEpisodes(dataset: Dataset, indices: unknown): Episode[] {
  // Strings and fractions fail the first test, -1 and numbers past the end the second.
  const isIndex = (index: unknown) => Number.isInteger(index) && dataset.episodes[index as number] !== undefined
  if (!Array.isArray(indices) || indices.length === 0 || !indices.every(isIndex)) {
    throw invalidRequest('The list of episodes names some that do not exist, or none.')
  }
  // An index listed twice takes out just one episode.
  const remaining = dataset.episodes.filter((_, index) => !indices.includes(index))
  if (remaining.length === 0) throw invalidRequest('A dataset must keep at least one episode.')
  return remaining
}

/** A new dataset; what it is made from stays as it is. */
export function addDataset(
  world: World,
  now: number,
  content: Omit<Dataset, 'dataset_id' | 'created_at' | 'signals'> & { signals?: Dataset['signals'] },
) {
  // The order matters: `signals` is a default that the content may replace, while the identifier
  // and the time replace whatever the content brings. The clone keeps episodes from being shared
  // with the source.
  const dataset: Dataset = {
    signals: {},
    ...structuredClone(content),
    dataset_id: `dataset_${randomUUID()}`,
    created_at: new Date(now).toISOString(),
  }
  // New datasets go to the front, so the list runs from the last added to the first.
  world.datasets.unshift(dataset)
  return dataset
}

/**
 * What all demonstrations of one recording have in common; their lengths come separately.
 */
interface Recorded {
  projectId: string
  datasetName: string
  robotType: string
  fps: number
  taskText: string
}

/** The demonstrations that came to their end, by their lengths; none leave no dataset. */
export function addRecordedDataset(world: World, startedAt: number, recorded: Recorded, lengthsMs: number[]) {
  if (lengthsMs.length === 0) return null
  const { projectId, datasetName, robotType, fps, taskText } = recorded
  const setup = world.setups.find(ofProject(projectId))
  // A project without a setup gets 'side' as well.
  const second_camera = setup?.camera_wrist_role === 'gripper' ? 'wrist' : 'side'
  return addDataset(world, startedAt, {
    project_id: projectId,
    // Another dataset may have taken the name in the meantime.
    dataset_name: numberedName(datasetName, (name) => datasetNameTaken(world, projectId, name)),
    robot_type: robotType,
    fps,
    episodes: lengthsMs.map((length, motion) => {
      // Begun frames do not count: 2550 ms at 30 fps are 76.5, so 76. Pictures get the same
      // number, so a fresh recording has no mismatch.
      const frame_count = Math.floor((length * fps) / 1000)
      return { task_text: taskText, frame_count, picture_count: frame_count, review: false, motion, second_camera }
    }),
    made_by: 'recording',
    source_dataset_ids: [],
  })
}
