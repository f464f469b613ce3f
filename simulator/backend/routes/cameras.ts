/*
 * Offers the virtual cameras to the page: which ones there are, whether they may be used, and
 * their pictures as an MJPEG stream or a video call. `cameraFor` turns a role into a connected
 * camera or throws the error that fits. Streams and calls outlast the request that began them, so
 * they do not keep its `world` and `now` but ask `look` for the present state. From that `armView`
 * tells how far the arms have moved.
 */
import type { ServerResponse } from 'node:http'
import { armMovedMs } from '../arms/arm-motion'
import { BENCH_PLATFORM } from '../arms/bench'
import { boundCameras } from '../arms/setup'
import type { ArmView } from '../cameras/arm-view'
import { PICTURE_SIZE, PICTURES_A_SECOND, picturesOf, streamPictures } from '../cameras/picture-stream'
import { answerCall } from '../cameras/video-call'
import type { Call, Route } from '../http/operation'
import { requiredText } from '../http/request-body'
import { BackendError, invalidRequest } from '../world/backend-error'
import { armsTask } from '../world/tasks'
import type { Camera, World } from '../world/world'

export const cameraRoutes: Route[] = [
  ['GET', '/api/setup/cameras', getCameras],
  ['GET', '/api/setup/camera-access', getCameraAccess],
  ['GET', '/api/setup/cameras/stable-id-check', checkStableIds],
  ['POST', '/api/setup/cameras/match-fps', matchFps],
  // Virtual cameras are shared by all who look: nothing is held, so nothing has to be let go.
  ['POST', '/api/setup/camera-preview/release', () => ({})],
  ['GET', '/api/collection/camera-preview-source.mjpeg', (call) => previewStream(call, null)],
  ['GET', '/api/recordings/live-preview.mjpeg', (call) => previewStream(call, 'recording')],
  ['GET', '/api/runs/live-preview.mjpeg', (call) => previewStream(call, 'run')],
  ['GET', '/api/media/video/status', getVideoStatus],
  ['POST', '/api/media/video/offer', answerVideoOffer],
]

/**
 * The rates offered for each camera. `matchFps` picks from the same list, so its answer is always
 * one of the offered modes.
 */
const RATES = [15, PICTURES_A_SECOND]

function getCameraAccess({ world }: Call) {
  const isDenied = world.deviceAccess === 'denied'
  // When access is denied, the pending paths are those of the connected cameras, the ones that
  // wait for permission.
  return {
    camera_access_status: isDenied ? 'permission_required' : 'granted',
    pending_paths: isDenied
      ? world.cameras.filter(({ connected }) => connected).map(({ index_or_path }) => index_or_path)
      : [],
  }
}

async function getCameras(call: Call) {
  const { world } = call
  const { camera_access_status } = getCameraAccess(call)
  // Without access no camera counts as connected, so the list is empty and each role with a
  // binding is reported as unavailable.
  const connected = camera_access_status === 'granted' ? world.cameras.filter((camera) => camera.connected) : []
  const unavailable = boundCameras(world).filter(({ camera }) => !camera || !connected.includes(camera))
  return {
    unavailable_configured_roles: unavailable.map(({ role }) => role),
    diagnostics: { platform: BENCH_PLATFORM },
    camera_access_status,
    cameras: await Promise.all(
      connected.map(async ({ index_or_path, stable_id, name, view }) => {
        // The first picture of the view serves as the still preview and is sent inside the record
        // as a data URL.
        const [picture] = await picturesOf(view)
        // The full rate is the camera's present mode; `modes` repeats the same size and format for
        // each rate on offer.
        const mode = { ...PICTURE_SIZE, fps: PICTURES_A_SECOND, pixel_format: 'MJPG' }
        return {
          index_or_path,
          stable_id,
          name,
          display_name: name,
          ...mode,
          modes: RATES.map((fps) => ({ ...mode, fps })),
          preview_image_data_url: `data:image/jpeg;base64,${picture!.toString('base64')}`,
        }
      }),
    ),
  }
}

function checkStableIds({ world }: Call) {
  const roles = boundCameras(world).map(({ role, stableId, source, camera }) => {
    // A binding without a stable id cannot be compared, so it is passed on with its stored source.
    // It does not count as missing and leaves `all_found` true.
    if (!stableId) return { role, status: 'legacy', reason: 'no_stable_id', current_source: source }
    return camera?.connected
      ? { role, status: 'ok', reason: '', current_source: camera.index_or_path }
      : { role, status: 'missing', reason: 'not_connected', current_source: null }
  })
  return { all_found: roles.every(({ status }) => status !== 'missing'), roles }
}

function matchFps({ world, body }: Call) {
  const wanted = Number(body.target_fps)
  // Written as a negation so that text that is not a number, which becomes NaN, is refused along
  // with zero and negative values.
  if (!(wanted > 0)) throw invalidRequest('"target_fps" must be a number above 0.')
  const camera = world.cameras.find(({ index_or_path }) => index_or_path === String(body.camera_index_or_path))
  if (!camera?.connected) throw new BackendError('device.camera.open_failed', 'This camera is not connected.')
  // Takes the nearest rate. The comparison is strict, so a wish exactly halfway stays with 15, the
  // first in the list.
  return { fps: RATES.reduce((best, rate) => (Math.abs(rate - wanted) < Math.abs(best - wanted) ? rate : best)) }
}

/** The page calls the second camera by either of two names. */
function cameraFor(world: World, name: string | null): Camera {
  // Denied access is reported first, before it is known whether the role is set up at all.
  if (world.deviceAccess === 'denied') {
    throw new BackendError('device.camera.permission_denied', 'The system does not allow the use of cameras.')
  }
  const role = name === 'side' ? 'secondary' : name
  const binding = boundCameras(world).find((candidate) => candidate.role === role)
  if (!binding) throw new BackendError('device.camera.not_configured', 'This camera is not set up.')
  if (!binding.camera?.connected) throw new BackendError('device.camera.open_failed', 'This camera is not connected.')
  return binding.camera
}

/** Pictures for whoever has the cameras now: a recording, a run, or (null) nobody. */
function previewStream({ world, query, now, look }: Call, owner: 'recording' | 'run' | null) {
  // With null as owner, the preview is free just while no task has the arms. A recording or run
  // has to be the very task that has them.
  const isFree = (current: World, time: number) => (armsTask(current, time)?.kind ?? null) === owner
  // Checked here so that the page gets a proper error; once the stream has begun, the same test
  // yields null instead.
  if (!isFree(world, now)) {
    throw new BackendError('media.preview.suspended', 'The camera is being used elsewhere at the moment.')
  }
  const { stable_id, view } = cameraFor(world, query.get('role') ?? query.get('camera'))
  // A missing, zero or unreadable rate means the full one. Others are rounded and kept between 1
  // and the full rate: 0.4 rounds to 0 and is raised to 1.
  const rate = Math.min(PICTURES_A_SECOND, Math.max(1, Math.round(Number(query.get('fps')) || PICTURES_A_SECOND)))
  // Handing back a function lets the stream write to the response over time. All checks that can
  // throw must come before it. The promise is deliberately not awaited.
  return (response: ServerResponse) => {
    void streamPictures(response, view, rate, () =>
      look((current, time) => (isFree(current, time) ? armView(current, time, stable_id) : null)),
    )
  }
}

function armView(world: World, now: number, stableId: string): ArmView {
  const isConnected = world.cameras.some((camera) => camera.stable_id === stableId && camera.connected)
  const movedMs = armMovedMs(world, now)
  // The arms move if their moved time has grown within the last millisecond: 500 now against 499
  // before means moving, 500 against 500 means standing still. A camera that has been unplugged
  // gives null.
  return isConnected ? { movedMs, moves: movedMs > armMovedMs(world, now - 1) } : null
}

function getVideoStatus({ world, query, now }: Call) {
  const camera = cameraFor(world, query.get('camera'))
  // The picture number comes from the clock, so no counter is kept and all who ask at one moment
  // get the same number. The remainder keeps it below a million, after which it starts again at 0.
  const sequence = Math.floor((now * PICTURES_A_SECOND) / 1000) % 1_000_000
  return { state: 'streaming', camera: camera.view, transport: 'simulated', ...PICTURE_SIZE, sequence }
}

function answerVideoOffer({ world, query, body, look }: Call) {
  // Does not ask who has the arms, unlike `previewStream`: a call may start and go on whatever
  // task is running.
  const { stable_id, view } = cameraFor(world, query.get('camera'))
  const sdp = requiredText(body, 'sdp')
  if (body.type !== 'offer') throw invalidRequest('Only an offer can be answered.')
  // SDP requires each line, the last one included, to end with CRLF, so one is added to the text
  // of the offer.
  return answerCall(view, { type: 'offer', sdp: `${sdp}\r\n` }, () =>
    look((current, time) => armView(current, time, stable_id)),
  )
}
