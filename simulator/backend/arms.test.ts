/*
 * Exercises recordings, runs, camera pictures and the connection check of a simulated bench with
 * arms and cameras. Most tests start a backend, set some work going, move the simulated clock with
 * pass and read the lists again. Plugs are pulled by patching the ports or cameras of the
 * simulated world. The live channel, the preview and the video call use real connections, so those
 * tests also wait in real time. A backend started on the folder of a stopped one carries on with
 * its saved world.
 */
import { get } from 'node:https'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { useH264 as h264, type MediaStreamTrack, RTCPeerConnection } from 'werift'
import { WebSocket } from 'ws'
import { startBackend } from './backend-under-test.fixture'

type Backend = Awaited<ReturnType<typeof startBackend>>

const plan = { task_text: 'Sort', dataset_name: 'Sorted', num_episodes: 2, episode_duration_s: 10, rest_duration_s: 5 }
const startRecording = ({ result }: Backend) => result('POST /api/recordings/start', plan)

test('a recording goes through its episodes and leaves a dataset', async () => {
  const backend = await startBackend()
  const { recording_id } = await startRecording(backend)
  const phases: string[] = []
  // The episodes and the rest take 10 + 5 + 10 = 25 s, so 30 s leave room for preparing and
  // saving.
  for (let time = 0; time < 30_000; time += 1000) {
    const [recording] = await backend.result('GET /api/recordings')
    const seen = `${recording.phase} ${recording.current_episode}`
    // Only changes are noted, so a phase that lasts for several polls appears once.
    if (phases.at(-1) !== seen) phases.push(seen)
    await backend.pass(1000)
  }
  // A rest comes only between episodes: after the last one the recording goes straight to saving.
  const planned = ['preparing 1', 'record 1', 'rest 1', 'record 2', 'saving 2', 'finalizing 2', 'completed 2']
  expect(phases).toEqual(planned)
  const [recording] = await backend.result('GET /api/recordings')
  const [dataset] = await backend.result('GET /api/datasets')
  expect(recording).toMatchObject({ recording_id, dataset_id: dataset.dataset_id })
  // Two episodes of 10 s at 30 frames a second make 600 frames.
  expect(dataset).toMatchObject({ dataset_name: 'Sorted', episode_count: 2, frame_count: 600 })
})

test('an episode recorded again replaces the first attempt, and a phase can end early', async () => {
  const backend = await startBackend()
  const { recording_id } = await startRecording(backend)
  const control = (name: string) => backend.result(`POST /api/recordings/${recording_id}/${name}`, {})
  await backend.pass(6500) // 5 s into episode 1
  expect(await control('rerecord-current-episode')).toMatchObject({ phase: 'rerecord', current_episode: 1 })
  await backend.pass(10_000) // Episode 1 has begun again 4 s ago.
  expect(await control('advance-current-phase')).toMatchObject({ phase: 'rest', current_episode: 1 })
  expect(await control('advance-current-phase')).toMatchObject({ phase: 'record', current_episode: 2 })
  await backend.pass(60_000)
  const [dataset] = await backend.result('GET /api/datasets')
  expect(dataset.episode_count).toBe(2)
  // Episode 1 was cut off after 4 s of its second attempt and episode 2 ran its full 10 s, which
  // makes 14 s. The 5 s of the first attempt must not count. A precision of 0 allows a difference
  // of less than half a second.
  expect(dataset.frame_count / 30).toBeCloseTo(14, 0)
})

test('after a stop the arm is held, and stays taken, until the operator lets it go', async () => {
  const backend = await startBackend()
  const { recording_id } = await startRecording(backend)
  // Preparing takes about 1.5 s and episode 1 another 10 s, so at 13 s one episode is finished and
  // the second is not.
  await backend.pass(13_000)
  const release = `POST /api/recordings/${recording_id}/confirm-release`
  // A release is refused while the recording still runs; it is accepted only once the arm is held.
  expect((await backend.ask(release, {})).status).toBe(409)
  expect(await backend.result(`POST /api/recordings/${recording_id}/stop`, {})).toMatchObject({ status: 'stopping' })
  await backend.pass(1000)
  expect(await backend.result('GET /api/recordings')).toMatchObject([{ status: 'damped_hold', released: false }])

  const run = { run_backend: 'local_inference', model_id: 'model_blocks_act' }
  // The run is refused although the recording has ended, because the held arm still belongs to it.
  expect((await backend.ask('POST /api/runs', run)).json.code).toBe(6029)
  backend.stop()
  // The same folder brings back the saved world. The hold must survive the restart, or the arm
  // would count as free without the operator's word.
  const restarted = await startBackend('established', backend.folder)
  expect((await restarted.ask('POST /api/recordings/start', plan)).json.code).toBe(5006)
  expect(await restarted.result(release, {})).toMatchObject({ status: 'stopped', released: true })
  expect(await restarted.result('POST /api/runs', run)).toMatchObject({ status: 'starting' })
  // The interrupted episode is thrown away, the finished one kept.
  expect((await restarted.result('GET /api/datasets'))[0]).toMatchObject({ dataset_name: 'Sorted', episode_count: 1 })
})

test('the live channel tells every change of a run and ends with it', async () => {
  const backend = await startBackend()
  const run = await backend.result('POST /api/runs', { run_backend: 'local_inference', model_id: 'model_blocks_act' })
  const socket = new WebSocket(`wss://127.0.0.1:${backend.port}/ws/runs/${run.run_id}`, { rejectUnauthorized: false })
  const seen: string[] = []
  socket.on('message', (data) => seen.push(JSON.parse(String(data)).run.status))
  // Registered before anything happens, so the closing cannot be missed when it is awaited at the
  // end.
  const closed = new Promise((resolve) => socket.on('close', resolve))
  // Messages arrive over a real socket, so this polls in real time. Waiting for each status before
  // the next step keeps the clock from running ahead of the channel.
  const until = (status: string) => vi.waitFor(() => expect(seen.at(-1)).toBe(status), 5000)
  await until('starting')
  await backend.pass(3000)
  await until('running')
  await backend.result(`POST /api/runs/${run.run_id}/stop`, {})
  await until('stopping')
  await backend.pass(1000)
  await until('damped_hold')
  await backend.result(`POST /api/runs/${run.run_id}/confirm-release`, {})
  await closed
  // The exact list also proves that no status is sent twice and that the last one arrives before
  // the channel closes.
  expect(seen).toEqual(['starting', 'running', 'stopping', 'damped_hold', 'stopped'])
})

test('the idle preview shows an arm at rest until a recording takes the cameras', async () => {
  const backend = await startBackend()
  const path = '/api/collection/camera-preview-source.mjpeg?role=secondary&_=0&fps=15'
  let bytes = Buffer.alloc(0)
  const ended = new Promise<void>((resolve, reject) => {
    // The reply goes on until a recording starts, so it is read chunk by chunk here instead of
    // being awaited as a whole.
    get({ host: '127.0.0.1', port: backend.port, path, rejectUnauthorized: false, agent: false }, (response) => {
      response.on('data', (chunk) => {
        bytes = Buffer.concat([bytes, chunk])
      })
      response.on('end', resolve)
    }).on('error', reject)
  })
  // Latin-1 turns each byte into one character, so the binary pictures survive as text. The last
  // piece is dropped because it may still be incomplete.
  const pictures = () => bytes.toString('latin1').split('\r\n--picture\r\n').slice(0, -1)
  await vi.waitFor(() => expect(pictures().length).toBeGreaterThan(3), { timeout: 10_000 })
  // The first piece is whatever came before the first separator, so the check begins with the
  // second. FF D9 are the bytes that end a JPEG.
  for (const picture of pictures().slice(1)) expect(picture).toMatch(/^Content-Type: image\/jpeg.*\xff\xd9$/s)
  // An arm at rest gives the same picture each time, so the set holds just one.
  expect(new Set(pictures().slice(1)).size).toBe(1)
  await startRecording(backend)
  // The backend itself must end the stream when the recording takes the cameras; otherwise this
  // would wait until the test times out.
  await ended
  expect((await backend.ask(`GET ${path}`)).json.code).toBe(8003)
})

test('a camera that was unplugged is missed wherever it was bound', async () => {
  const backend = await startBackend()
  const { cameras } = await backend.result('GET /simulator/world')
  // The second camera stays in the world but is not connected, so its role is still bound to
  // something that cannot be found.
  await backend.result('PATCH /simulator/world', { cameras: [cameras[0], { ...cameras[1], connected: false }] })
  const list = await backend.result('GET /api/setup/cameras?probe=true')
  expect(list.cameras).toHaveLength(1)
  // The opening bytes FF D8 FF of a JPEG read /9j/ in base64.
  expect(list.cameras[0].preview_image_data_url).toMatch(/^data:image\/jpeg;base64,\/9j/)
  expect(list.unavailable_configured_roles).toEqual(['secondary'])
  const verdict = await backend.result('GET /api/setup/cameras/stable-id-check')
  expect(verdict).toMatchObject({ all_found: false, roles: [{ status: 'ok' }, { status: 'missing' }] })
  const preview = await backend.ask('GET /api/collection/camera-preview-source.mjpeg?role=secondary')
  // A missing camera has another code than one that is taken by a recording, which gives 8003
  // above.
  expect(preview.json.code).toBe(2101)
})

/** Whether five pictures come, and the offer that was made for them. */
async function callCamera({ result }: Backend) {
  // H.264 is the only codec offered, and without ICE servers the call relies on addresses of this
  // machine.
  const page = new RTCPeerConnection({
    codecs: { video: [h264()] },
    iceServers: [],
    iceAdditionalHostAddresses: ['127.0.0.1'],
  })
  try {
    page.addTransceiver('video', { direction: 'recvonly' })
    // The marker bit is set on the last packet of a picture, so this counts whole pictures: one
    // split into three packets counts once. The fifth settles the promise.
    const pictures = new Promise<boolean>((resolve) => {
      let ended = 0
      page.onTrack.subscribe((track: MediaStreamTrack) => {
        track.onReceiveRtp.subscribe(({ header }) => header.marker && ++ended === 5 && resolve(true))
      })
    })
    await page.setLocalDescription(await page.createOffer())
    // Offer and answer are exchanged just once, with no later message for addresses, so the
    // description is read back after it was set.
    const { type, sdp } = page.localDescription!
    await page.setRemoteDescription(await result('POST /api/media/video/offer?camera=front', { type, sdp }))
    // Gives false after 4 s without five pictures, so that the caller can try again instead of
    // hanging.
    return { type, sdp, receives: await Promise.race([pictures, pause(4000, false)]) }
  } finally {
    await page.close()
  }
}

test('a page that calls a camera receives its video', async () => {
  const backend = await startBackend()
  let call = await callCamera(backend)
  // The library takes a greeting that it repeats after half a second, on a machine that is busy, for the end of the call.
  while (!call.receives) call = await callCamera(backend)
  // Renames the codec throughout the offer, in either case, so that no H.264 is left in it and the
  // backend has to refuse.
  const withoutH264 = { type: call.type, sdp: call.sdp.replace(/h264/gi, 'VP8') }
  expect((await backend.ask('POST /api/media/video/offer?camera=front', withoutH264)).status).toBe(422)
})

test('the check of the arms finds what is plugged in, and holds only for the ports it asked', async () => {
  const { ask, result } = await startBackend()
  const { ports, setups } = await result('GET /simulator/world')
  const connection = () => result('GET /api/setup/arm-connection')
  const check = () => result('POST /api/setup/arm-connection/check?project_id=project_blocks', {})
  expect(await connection()).toMatchObject({ status: 'connected', ready: true, issues: [] })

  await result('PATCH /simulator/world', { ports: ports.slice(0, 1) })
  // Only one port is left, yet the answer stays the same: reading tells the result of the last
  // check and does not look again.
  expect(await connection()).toMatchObject({ status: 'connected' })
  const missing = { status: 'disconnected', ready: false, issues: [{ code: 'leader_not_connected' }] }
  expect(await check()).toMatchObject(missing)
  expect(await connection()).toMatchObject(missing)

  // The last check was made for other ports, so after rebinding it says nothing about the new ones
  // and the status becomes unknown.
  const rebound = setups.map((setup: object) => ({ ...setup, leader_port: '/dev/ttyACM0', robot_port: '/dev/ttyUSB9' }))
  await result('PATCH /simulator/world', { setups: rebound })
  expect(await connection()).toMatchObject({ status: 'unknown', ready: false })
  expect((await ask('POST /api/setup/arm-connection/check?project_id=none')).status).toBe(404)
})

const MODEL = { run_backend: 'local_inference', model_id: 'model_blocks_act' }

test.each([
  { work: 'recording', start: 'POST /api/recordings/start', body: plan, list: 'GET /api/recordings', code: 5012 },
  { work: 'run', start: 'POST /api/runs', body: MODEL, list: 'GET /api/runs', code: 6007 },
])(
  'a $work ends with the arm that was unplugged, and does not start without it',
  async ({ start, body, list, code }) => {
    const { ask, pass, result } = await startBackend()
    await result(start, body)
    await pass(13_000)
    const { ports } = await result('GET /simulator/world')
    // Changes only the first port and sends the others along, since the patch carries the whole
    // list.
    const plug = (connected: boolean) =>
      result('PATCH /simulator/world', { ports: [{ ...ports[0], connected }, ...ports.slice(1)] })
    await plug(false)
    expect(await result(list)).toMatchObject([{ status: 'failed', released: false, error: { code } }])
    await pass(1000)
    // The code is that of the missing arm, the same as in the failure above, so it is not a
    // leftover hold that refuses the start.
    expect((await ask(start, { ...body, dataset_name: 'Again' })).json.code).toBe(code)
    await plug(true)
    // With the arm back, the same request succeeds without a release being confirmed first.
    expect(await result(start, { ...body, dataset_name: 'Again' })).toMatchObject({ error: null })
  },
)

test('a recording ends with the camera that was unplugged and keeps its finished episodes', async () => {
  const { pass, result } = await startBackend()
  // startRecording uses nothing but result, so the cast replaces a whole backend.
  await startRecording({ result } as Backend)
  await pass(13_000)
  const { cameras } = await result('GET /simulator/world')
  await result('PATCH /simulator/world', { cameras: [cameras[0], { ...cameras[1], connected: false }] })
  await result('GET /api/recordings')
  await pass(1000)
  const [recording] = await result('GET /api/recordings')
  expect(recording).toMatchObject({ status: 'failed', error: { name: 'recording.camera.unavailable' } })
  // At 13 s episode 1 was complete, after about 1.5 s of preparing and 10 s of recording, so it is
  // kept despite the failure.
  expect(await result(`GET /api/datasets/${recording.dataset_id}`)).toMatchObject({ episode_count: 1 })
})
