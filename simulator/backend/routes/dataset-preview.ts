/*
 * Serves what is needed to look through a dataset: films, thumbnails, joint curves and movement
 * scores. Each camera has one film holding all episodes in a row, and the preview tells where in
 * it an episode lies. Joint values are not stored but computed from an episode's motion number and
 * frame count, so the curves and the scores made from them agree.
 */
import { JOINTS } from '../arms/motion'
import { filmFile } from '../cameras/film-file'
import { picturesOf } from '../cameras/picture-stream'
import { answerMedia } from '../http/answers'
import type { Call, Route } from '../http/operation'
import { oneOf } from '../http/request-body'
import { findEpisode } from '../library/datasets'
import type { Dataset, Episode } from '../world/world'
import { datasetOf } from './datasets'

export const datasetPreviewRoutes: Route[] = [
  ['GET', '/api/datasets/{datasetId}/preview', getPreview],
  ['GET', '/api/datasets/{datasetId}/videos/{camera}', getVideo],
  ['GET', '/api/datasets/{datasetId}/episodes/{episodeIndex}/pictures/{camera}', getPicture],
  ['GET', '/api/datasets/{datasetId}/quality-analysis', getQualityAnalysis],
]

const CAMERAS = ['front', 'side'] as const

/** Each episode with its pictures, its place in the cameras' films, and what the joints did and were told. */
function getPreview(call: Call) {
  const dataset = datasetOf(call)
  // The id is encoded because a slash or question mark in it would change the meaning of the
  // address.
  const address = `/api/datasets/${encodeURIComponent(dataset.dataset_id)}`
  let pictures = 0
  const episodes = dataset.episodes.map((episode, episode_index) => {
    // The start must be taken before this episode's pictures are added, the end afterwards. At 30
    // fps, episodes of 300 and 150 pictures lie at 0 to 10 s and 10 to 15 s.
    const video_from_timestamp_s = pictures / dataset.fps
    pictures += episode.picture_count
    // The address names the simulated camera, the key the role it had in the recording. So the
    // second film is always fetched as "side", whatever the episode calls its second camera.
    const video = (camera: string, role: string = camera) => ({
      url: `${address}/videos/${camera}`,
      video_key: `observation.images.${role}`,
      video_from_timestamp_s,
      video_to_timestamp_s: pictures / dataset.fps,
    })
    const picture = (camera: string) => ({ url: `${address}/episodes/${episode_index}/pictures/${camera}` })
    return {
      episode_index,
      thumbnail: picture('front'),
      secondary_thumbnail: picture('side'),
      primary_video: video('front'),
      secondary_video: video('side', episode.second_camera),
      state_series: jointSeries(episode, dataset.fps, 0),
      action_series: jointSeries(episode, dataset.fps, 0.1),
    }
  })
  return { dataset_id: dataset.dataset_id, episodes }
}

/** The follower does what it is told a moment later. */
function jointSeries({ frame_count, motion }: Episode, fps: number, aheadS: number) {
  // The states use aheadS 0 and the actions 0.1, so at 30 fps an action shows the angle the state
  // reaches three frames later.
  return JOINTS.map((name, joint) => ({
    name,
    values: Array.from({ length: frame_count }, (_, frame) => angle(joint, motion, frame / fps + aheadS)),
  }))
}

/** In degrees, after the film in which the arm goes to and fro every four seconds. */
function angle(joint: number, motion: number, seconds: number) {
  // The reach lies between 13 and 37 degrees, depending on joint and motion. For joint 0 and
  // motion 0 it is 25: the angle is 25 at 0 s, 0 at 1 s and -25 at 2 s, rounded to a tenth.
  const reach = 25 + 12 * Math.sin(joint * 1.7 + motion)
  return Math.round(10 * reach * Math.cos((Math.PI / 2) * seconds + joint * 0.6 + motion * 0.1)) / 10
}

const cameraOf = ({ path }: Call) => oneOf(path, 'camera', CAMERAS)

async function getVideo(call: Call) {
  const { fps, episodes } = datasetOf(call)
  // The takes keep the order and picture counts that getPreview adds up; if either differed, its
  // timestamps would point into the wrong episode.
  const takes = episodes.map(({ motion, picture_count }) => ({ start: motion, pictures: picture_count }))
  return answerMedia('video/mp4', await filmFile(cameraOf(call), fps, takes))
}

async function getPicture(call: Call) {
  const { motion } = findEpisode(datasetOf(call), call.path.episodeIndex)
  const pictures = await picturesOf(cameraOf(call))
  // The remainder keeps the index within the list, and the same motion gets the same picture each
  // time. Motion 3 gives 71, which among 60 pictures is number 11.
  return answerMedia('image/jpeg', pictures[(motion * 17 + 20) % pictures.length]!)
}

function getQualityAnalysis(call: Call) {
  const dataset = datasetOf(call)
  const metrics = dataset.episodes.map((episode, episode_index) => ({
    episode_index,
    frame_count: episode.frame_count,
    duration_s: episode.frame_count / dataset.fps,
    movement_score: meanStep(episode, dataset, 0),
    change_score: meanStep(episode, dataset, 0.1),
  }))
  // Percentiles need a second pass because each score is compared with all the others.
  const ranked = metrics.map((metric) => ({
    ...metric,
    movement_percentile: share(metrics, ({ movement_score }) => movement_score <= metric.movement_score),
    change_percentile: share(metrics, ({ change_score }) => change_score <= metric.change_score),
  }))
  // Gives the tenth of the episodes at one end, rounded up: 5 episodes give 1, 11 give 2. A lone
  // episode gives none, having nothing to stand out from. The spread makes a copy, since sort
  // would reorder ranked itself.
  const extremes = (member: 'movement_score' | 'change_score', direction: 1 | -1) =>
    [...ranked]
      .sort((one, other) => direction * (one[member] - other[member]))
      .slice(0, ranked.length < 2 ? 0 : Math.ceil(ranked.length / 10))
      .map(({ episode_index }) => episode_index)
  return {
    dataset_id: dataset.dataset_id,
    fingerprint: `${dataset.dataset_id}-${dataset.episodes.length}`,
    episode_count: metrics.length,
    analyzed_episode_count: metrics.length,
    metrics: ranked,
    suggestions: {
      low_movement: extremes('movement_score', 1),
      high_change: extremes('change_score', -1),
      duration_bounds_s: null,
    },
    warnings: [],
  }
}

/** How far the joints go from one state to the next, on average. */
function meanStep(episode: Episode, { fps }: Dataset, aheadS: number) {
  // Dropping the first value makes index point at the value before. Angles 0, 3 and 1 give steps
  // of 3 and 2, 2.5 on average. With fewer than two frames there are no steps, and the score is 0.
  const steps = jointSeries(episode, fps, aheadS).flatMap(({ values }) =>
    values.slice(1).map((value, index) => Math.abs(value - values[index]!)),
  )
  return steps.length === 0 ? 0 : steps.reduce((sum, step) => sum + step, 0) / steps.length
}

/**
 * The tests use "at most", so an item counts itself: among 1, 2, 2 and 4, a score of 2 gets 0.75
 * and the highest gets 1.
 */
const share = <Item>(items: Item[], test: (item: Item) => boolean) => items.filter(test).length / items.length
