/*
 * Exercises the readers that turn untyped dataset records into checked values, then the functions
 * that join episodes with their preview and derive addresses, clips and series. Most inputs are
 * deliberately malformed, since the readers must answer with null, an empty value or a shorter
 * list instead of throwing. Together the cases fix which of several candidate fields decides, and
 * which values are converted from text and which are refused.
 */
import { describe, expect, test } from 'vitest'
import {
  datasetCameraProfiles,
  datasetCanRepair,
  datasetDisplayName,
  datasetEpisodeCount,
  datasetEpisodesWithPreview,
  datasetFps,
  datasetFrameCount,
  datasetPreviewAssetSrc,
  datasetPreviewEpisodeFor,
  datasetPreviewSeries,
  datasetPreviewVideos,
  datasetRecordId,
  datasetRepairDiagnosis,
  datasetRobotType,
  datasetTaskDisplay,
} from './dataset'
import { setLanguage, t } from './i18n'

// Texts and numbers fall back differently. An unusable id is skipped for the next name, but the
// first finite number decides even when it is invalid: frame_count -1 hides the summary's 80 and
// gives null, whereas {} is no number and lets 120 through.
test.each([
  { read: datasetRecordId, from: { dataset_id: { value: 'ds_1' } }, gives: '' },
  { read: datasetRecordId, from: { dataset_id: { value: 'ds_1' }, id: 'ds_2' }, gives: 'ds_2' },
  { read: datasetRecordId, from: { dataset_id: 7 }, gives: '' },
  { read: datasetDisplayName, from: { dataset_name: {}, dataset_id: 'ds_1' }, gives: 'ds_1' },
  { read: datasetDisplayName, from: {}, gives: '—' },
  { read: datasetFrameCount, from: { frame_count: {}, summary: { frame_count: 120 } }, gives: 120 },
  { read: datasetFrameCount, from: { frame_count: -1, summary: { frame_count: 80 } }, gives: null },
  { read: datasetFps, from: { fps: 0, summary: { fps: 30 } }, gives: null },
  { read: datasetEpisodeCount, from: { episode_count: 'not-a-count' }, gives: null },
  { read: datasetEpisodeCount, from: { episodes: [{}, null, {}] }, gives: 2 },
  { read: datasetEpisodeCount, from: { episodes: [] }, gives: 0 },
  { read: datasetRobotType, from: { summary: [], device_profile: { robotType: ' so101 ' } }, gives: 'so101' },
])('$read.name of $from is $gives', ({ read, from, gives }) => {
  expect(read(from)).toBe(gives)
})

// The role is what follows the last dot of the key, and a width of 0 counts as unknown. Cameras
// given as a single object instead of a list yield none.
test('a camera without a role takes the last part of its key; one without a key is no camera', () => {
  const cameras = [{ key: 'observation.images.side', width: 0, fps: 30 }, { role: 'front' }]
  expect(datasetCameraProfiles({ summary: { cameras } })).toEqual([
    { key: 'observation.images.side', role: 'side', width: null, height: null, fps: 30, codec: '' },
  ])
  expect(datasetCameraProfiles({ summary: { cameras: cameras[0] } })).toEqual([])
})

// The diagnosis is read from the summary alone. Entries of good_episodes are converted, so "3"
// counts, but an episode_index of "3" drops its whole row, as does a target length of 0. The text
// "true" is no verdict, so repairable is null.
test('only a diagnosis in its place, and only what is whole in it, counts', () => {
  expect(datasetCanRepair({ repair_diagnosis: { repairable: true } })).toBe(false)
  const repair_diagnosis = {
    repairable: 'true',
    good_episodes: ['3', null, -1, 'x'],
    bad_episodes: [{ episode_index: '3' }, { episode_index: 0, frame_count: 4 }],
    frame_mismatches: [
      { episode_index: 1, target_length: 0 },
      { episodeIndex: 2, length: 12, targetLength: 10, videoSegments: { front: 10, side: 'x' } },
    ],
    signals: { dropped_frames: 2, slow_loop_warnings: -1 },
  }
  expect(datasetRepairDiagnosis({ summary: { repair_diagnosis } })).toMatchObject({
    repairable: null,
    goodEpisodes: [3, 0],
    badEpisodes: [{ episodeIndex: 0, frameCount: 4, expectedFrameCount: null }],
    frameMismatches: [{ episodeIndex: 2, length: 12, targetLength: 10, videoSegments: { front: 10 } }],
    signals: { dropped_frames: 2 },
    targetFrameCount: null,
  })
})

// The count is looked at before the merge. A count of 1, even as text, shows the task text
// although there are sources; a merged dataset without a count shows the fallback. An empty source
// list does not make a dataset merged.
test.each([
  { dataset: { task_count: 5 }, shows: 'Multi-task · 5 tasks' },
  { dataset: { recording_id: 'merged' }, shows: 'none' },
  { dataset: { source_dataset_ids: ['a'], task_count: '1' }, shows: 'pick' },
  { dataset: { source_dataset_ids: [] }, shows: 'pick' },
])('the task of $dataset shows as "$shows"', ({ dataset, shows }) => {
  setLanguage('en')
  expect(datasetTaskDisplay({ task_text: 'pick', ...dataset }, 'none', t)).toBe(shows)
})

describe('the preview', () => {
  // Each preview row is used up by the first episode with its index, so the second episode 0 stays
  // as it was. On a clash the preview's value wins: frames 1 becomes 90. Rows without an index
  // never match each other, and the preview's are left out of the join.
  test('completes the episodes of the detail and adds those that only it has', () => {
    const episodes = [{ episode_index: 0, flags: ['review'], frames: 1 }, { episode_index: 0 }, { flags: [] }]
    const preview = { episodes: [{ episode_index: 4 }, { episode_index: 0, frames: 90 }, { thumbnail: {} }] }
    const joined = [{ episode_index: 0, flags: ['review'], frames: 90 }, ...episodes.slice(1), { episode_index: 4 }]
    expect(datasetEpisodesWithPreview({ episodes }, preview)).toEqual(joined)
    expect(datasetEpisodesWithPreview({ episodes }, { unavailable: true })).toEqual(episodes)
    expect(datasetEpisodesWithPreview({ unavailable: true }, preview)).toEqual(preview.episodes)
  })

  test('an episode is found by its number only', () => {
    const preview = { episodes: [{ episode_index: '2' }, { episodeIndex: 2 }] }
    // toBe holds because the lookup returns the preview's own row, not a copy.
    expect(datasetPreviewEpisodeFor(preview, 2)).toBe(preview.episodes[1])
    expect(datasetPreviewEpisodeFor(null, 2)).toBeNull()
  })

  // Slashes at the end of the base are cut and exactly one is put between it and the path. An
  // absolute address passes unchanged, whatever the case of its scheme.
  test.each([
    { url: 'HTTPS://elsewhere/a.mp4', address: 'HTTPS://elsewhere/a.mp4' },
    { url: 'api/a.mp4', address: 'https://host:1/api/a.mp4' },
    { url: '/api/a.mp4', address: 'https://host:1/api/a.mp4' },
    { url: undefined, address: '' },
  ])('the file $url lies at "$address"', ({ url, address }) => {
    expect(datasetPreviewAssetSrc({ url }, 'https://host:1//')).toBe(address)
  })

  // A clip's end must lie after its start, so 5 to 5 leaves the end open. The role comes from the
  // video key, or from the path if there is no key, and falls back to the camera's usual one.
  test.each([
    { asset: {}, role: 'secondary', fromS: 0, toS: null },
    { asset: { video_from_timestamp_s: '2.5', videoToTimestampS: '7' }, role: 'secondary', fromS: 2.5, toS: 7 },
    { asset: { video_from_timestamp_s: 5, video_to_timestamp_s: 5 }, role: 'secondary', fromS: 5, toS: null },
    { asset: { video_key: 'images.Gripper' }, role: 'wrist', fromS: 0, toS: null },
    { asset: { path: 'videos/side.mp4' }, role: 'side', fromS: 0, toS: null },
  ])('the second camera $asset is $role from $fromS to $toS', ({ asset, ...clip }) => {
    const video = { url: '/b', ...asset }
    // The primary video's blank address yields no clip, so the secondary one stands alone.
    expect(datasetPreviewVideos({ primary_video: { url: ' ' }, secondary_video: video })).toEqual([
      { asset: video, ...clip },
    ])
  })

  // Values that are not numeric are dropped one by one, which shortens the series: "1", "x", 2
  // becomes 1, 2. One joint may appear twice, told apart by kind, with state before action.
  test('a series needs a name and numbers', () => {
    const state_series = [{ name: 'elbow', values: ['1', 'x', 2] }, { name: '', values: [1] }, { name: 'hand' }]
    const expected = [
      { name: 'elbow', values: [1, 2], kind: 'state' },
      { name: 'elbow', values: [3], kind: 'action' },
    ]
    expect(datasetPreviewSeries({ state_series, actionSeries: [{ name: 'elbow', values: [3] }] })).toEqual(expected)
  })
})
