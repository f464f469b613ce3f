/*
 * Takes datasets through repair, episode removal, merging, preview, replay, hub transfer and
 * integrity checks over the HTTP API. A test has a backend of its own and leans on what the
 * default scenario holds, such as its episode counts and damaged episodes. Work that lasts is
 * started by a request, moved on with `pass` and then read again. Operations that make a copy are
 * also checked for leaving their source as it was.
 */
import { expect, test } from 'vitest'
import { startBackend } from '../backend-under-test.fixture'

/**
 * Has both kinds of damage that the diagnosis tells apart: bad episodes and frame mismatches.
 */
const DAMAGED = '/api/datasets/dataset_colours'
const GOOD = '/api/datasets/dataset_blocks_2'

test('a damaged dataset is repaired into a copy, and stays as it was', async () => {
  const { ask, result } = await startBackend()
  const before = await result(`GET ${DAMAGED}`)
  const diagnosis = await result(`GET ${DAMAGED}/repair-diagnosis`)
  expect(diagnosis).toMatchObject({
    repairable: true,
    bad_episodes: [{ episode_index: 3 }, { episode_index: 9 }],
    frame_mismatches: [{ episode_index: 5 }, { episode_index: 11 }],
  })

  // The name differs from an existing one in its capitals only and is still refused as taken.
  expect((await ask(`POST ${DAMAGED}/repair`, { dataset_name: 'RED BLOCK, evening light' })).json.code).toBe(7118)
  const copy = await result(`POST ${DAMAGED}/repair`, { dataset_name: 'Mended' })
  // Just the two bad episodes are dropped. Those with a frame mismatch stay in the copy, which
  // then has nothing left to repair.
  expect(copy.episode_count).toBe(before.episode_count - 2)
  const verdict = await result(`GET /api/datasets/${copy.dataset_id}/repair-diagnosis`)
  expect(verdict).toMatchObject({ status: 'repaired', repairable: false })
  expect(await result(`GET ${DAMAGED}`)).toEqual(before)
})

test('episodes leave into a copy, which keeps at least one', async () => {
  const { ask, result } = await startBackend()
  const before = await result(`GET ${GOOD}`)
  // Typed as unknown so that the test can also send indices that are no numbers.
  const copyWithout = (episode_indices: unknown[]) =>
    ask(`POST ${GOOD}/delete-episodes`, { dataset_name: 'Cleaned', episode_indices })
  // In turn: no episode, one past the end (25 episodes end at index 24), a text instead of a
  // number, and all of them, which would leave an empty dataset.
  for (const refused of [[], [25], ['1'], before.episodes.map((_: unknown, index: number) => index)]) {
    expect((await copyWithout(refused)).status).toBe(422)
  }
  const { dataset_id } = (await copyWithout([0, 6])).json.result
  const copy = await result(`GET /api/datasets/${dataset_id}`)
  const kept = before.episodes.filter((_: unknown, index: number) => ![0, 6].includes(index))
  // Frame counts in order serve as the fingerprint of the episodes, enough to show which ones were
  // kept and that their order held.
  const lengths = (episodes: { frame_count: number }[]) => episodes.map(({ frame_count }) => frame_count)
  expect(lengths(copy.episodes)).toEqual(lengths(kept))
  expect(await result(`GET ${GOOD}`)).toEqual(before)
})

test('only datasets of one project and one arm merge', async () => {
  const { ask, result } = await startBackend()
  const { datasets } = await result('GET /simulator/world')
  const merge = (...source_dataset_ids: string[]) =>
    ask('POST /api/datasets/merge', { source_dataset_ids, dataset_name: 'All' })
  // The same dataset twice is no merge.
  expect((await merge('dataset_colours', 'dataset_colours')).json.code).toBe(7132)
  const [first, second, third] = datasets
  // Gives the second dataset another arm and the third another project, so that the two refusals
  // can be told apart by their codes.
  await result('PATCH /simulator/world', {
    datasets: [first, { ...second, robot_type: 'other' }, { ...third, project_id: 'project_wave' }],
  })
  expect((await merge(first.dataset_id, second.dataset_id)).json.code).toBe(7132)
  expect((await merge(first.dataset_id, third.dataset_id)).json.code).toBe(7133)
  // Puts the datasets back as they were read, or the merge that should succeed would be refused
  // like those before it.
  await result('PATCH /simulator/world', { datasets })
  const merged = (await merge(third.dataset_id, first.dataset_id)).json.result
  expect(merged).toMatchObject({ episode_count: 39, task_count: 3 })
})

test('a preview names pictures and parts of films that exist', async () => {
  const { ask, result } = await startBackend()
  const { episodes } = await result(`GET ${DAMAGED}/preview`)
  const { thumbnail, secondary_video, state_series } = episodes[5]
  // A JPEG begins with the bytes FF D8.
  expect((await ask(`GET ${thumbnail.url}`)).bytes.subarray(0, 2)).toEqual(Buffer.from([0xff, 0xd8]))
  expect(state_series[0].values).toHaveLength((await result(`GET ${DAMAGED}`)).episodes[5].frame_count)

  const film = await ask(`GET ${secondary_video.url}`)
  expect(film.headers['content-type']).toBe('video/mp4')
  // Both ends of an HTTP range are included, so 100-199 means 100 bytes, while `subarray` leaves
  // out its end, hence 200.
  const part = await ask(`GET ${secondary_video.url}`, undefined, { range: 'bytes=100-199' })
  expect(part.status).toBe(206)
  expect(part.bytes).toEqual(film.bytes.subarray(100, 200))
  // `indexOf` finds the box's type. Behind it come 4 bytes of type, 4 of version and flags and
  // twice 4 of creation and change times, 16 in all; then the time scale and, 4 bytes on, the
  // duration in its units.
  const header = film.bytes.indexOf('mvhd') + 16
  const seconds = film.bytes.readUInt32BE(header + 4) / film.bytes.readUInt32BE(header)
  // The last episode must end where the film ends, or its part would point past the film.
  expect(seconds).toBeCloseTo(episodes.at(-1).secondary_video.video_to_timestamp_s, 3)
})

test('a replay moves through its frames; stopped, the arm is held until it is released', async () => {
  const { ask, pass, result } = await startBackend()
  const start = () => ask(`POST ${GOOD}/replay/0`, {})
  const replay = (await start()).json.result
  const now = () => result(`GET /api/datasets/replay/${replay.replay_id}`)
  expect(replay).toMatchObject({ status: 'running', completed_frames: 0, episode_index: 0 })
  // While the replay runs, neither a second one may start nor the dataset be deleted from under
  // it.
  expect((await start()).json.code).toBe(7126)
  expect((await ask(`DELETE ${GOOD}`)).status).toBe(409)
  await pass(3500)
  // A lower bound, so the test does not hang on an exact frame.
  expect((await now()).completed_frames).toBeGreaterThanOrEqual(60)

  await result('POST /api/datasets/replay/stop-active', {})
  await pass(1000)
  // Stopping does not free the arm. The replay stays the active one, in `damped_hold`, until the
  // release is confirmed, even after time has passed.
  expect(await result('GET /api/datasets/replay/active')).toMatchObject({ status: 'damped_hold', released: false })
  const release = await result(`POST /api/datasets/replay/${replay.replay_id}/confirm-release`, {})
  expect(release).toMatchObject({ status: 'stopped', released: true })
  expect(await result('GET /api/datasets/replay/active')).toBeNull()
  expect((await ask('POST /api/datasets/replay/stop-active', {})).json.code).toBe(7003)

  // Starting again works only because the arm was released above; this time the replay runs out
  // undisturbed.
  const { replay_id } = (await start()).json.result
  await pass(60_000)
  const ended = await result(`GET /api/datasets/replay/${replay_id}`)
  expect(ended).toMatchObject({ status: 'completed', completed_frames: ended.total_frames })
})

test('a dataset goes to the hub and comes back under another name', async () => {
  const { ask, folder, logged, pass, result } = await startBackend()
  const upload = (body = {}) => ask(`POST ${GOOD}/huggingface/upload`, { repo_name: 'red-block', ...body })
  // Without a session at the hub there is no upload, and a token of the wrong form opens none.
  expect((await upload()).status).toBe(400)
  expect((await ask('PUT /api/huggingface/session', { token: 'password' })).status).toBe(400)
  await result('PUT /api/huggingface/session', { token: 'hf_secretSecret' })
  expect(logged.join() + JSON.stringify(await result('GET /simulator/world')) + folder).not.toMatch('secretSecret')

  const { job_id, repo_id } = (await upload()).json.result
  // Sent while the first upload is still going; the refusal, checked below, names the job that is
  // in the way.
  const second = (await upload()).json
  // An upload that goes on must have something to upload.
  expect((await ask(`DELETE ${GOOD}`)).status).toBe(409)
  // The project holds the dataset being uploaded, so it cannot be deleted either.
  expect((await ask('DELETE /api/projects/project_blocks')).status).toBe(409)
  expect([second.code, second.detail.context.job_id]).toEqual([7130, job_id])
  await pass(10_000)
  expect((await result('GET /api/datasets'))[0].hf_upload).toMatchObject({ job_id, status: 'ready' })
  // Now that the first job is done, the obstacle is the repository that it made, no longer the
  // job.
  expect((await upload()).json.detail.name).toBe('dataset.hf.repo_exists')

  const download = (dataset_name: string) => ask('POST /api/datasets/huggingface/download', { repo_id, dataset_name })
  // Again a known name with other capitals: downloads obey the same rule for names as repairs.
  expect((await download('Red block, EVENING light')).json.code).toBe(7118)
  const job = (await download('Back again')).json.result
  const state = () => result(`GET /api/datasets/huggingface/download-jobs/${job.job_id}`)
  expect(await state()).toMatchObject({ status: 'downloading' })
  await pass(10_000)
  expect(await state()).toMatchObject({ status: 'ready', dataset: { dataset_name: 'Back again', episode_count: 25 } })
})

test('a check of a dataset reports its damage', async () => {
  const { pass, result } = await startBackend()
  // No check has been made yet, which is a null result and not an error.
  expect(await result(`GET ${DAMAGED}/integrity-check`)).toBeNull()
  const { job_id } = await result(`POST ${DAMAGED}/integrity-check`, {})
  await pass(6000)
  const done = await result(`GET /api/datasets/integrity-checks/${job_id}`)
  expect(done).toMatchObject({ status: 'ready', report: { overall_status: 'fail', overall: { fail: 1, warn: 2 } } })
})

test('datasets, models, trainings and their names belong to the open project', async () => {
  const { ask, result } = await startBackend()
  const { dataset_name } = await result(`GET ${GOOD}`)
  const open = (project: string) => result(`POST /api/projects/${project}/open`, {})
  // The order of the three kinds is that of the counts expected below: datasets, models,
  // trainings.
  const lists = () => Promise.all(['datasets', 'models', 'local/train-jobs'].map((kind) => result(`GET /api/${kind}`)))
  const first = await lists()
  expect(first.map(({ length }) => length)).toEqual([3, 1, 1])
  const recording = { dataset_name, task_text: 'Wave', num_episodes: 1, episode_duration_s: 1 }
  // The name is taken in the open project. The same body is accepted further down, after the
  // switch to another project, so names have to be unique within a project only.
  expect((await ask('POST /api/recordings/start', recording)).json.code).toBe(5021)

  await open('project_wave')
  expect(await lists()).toEqual([[], [], []])
  expect(await result('GET /api/actions')).toHaveLength(2)
  await result('POST /api/recordings/start', recording)

  await open('project_blocks')
  // Coming back finds the lists unchanged; the recording begun in the other project does not show
  // here.
  expect(await lists()).toEqual(first)
})
