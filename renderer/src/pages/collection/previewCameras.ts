/*
 * Builds the two preview items, front first and then secondary, from the setup record and the
 * state of the recording. A non-empty `recordingId` moves both from the idle MJPEG stream to the
 * WebRTC preview, while `starting` disables them and puts a text about the handover in their
 * place. Size and rate come from the setup, with 640, 480 and 30 where it gives none.
 */
import { api, type WebRtcCameraRole } from '../../shared/api'
import type { CameraPreviewItem } from '../../shared/camera/CameraPreview'
import type { Translator } from '../../shared/i18n'
import { firstPresent, type JsonObject } from '../../shared/records/record'
import {
  collectionCameraSourcePresent,
  collectionPreviewsEnabled,
  collectionSecondaryPreview,
  firstOptionalNumber,
} from './collectionRecords'

interface PreviewSituation {
  setup: JsonObject
  /** The recording that has the cameras; empty when there is none. */
  recordingId: string
  /** The cameras are on their way to the recorder. */
  starting: boolean
}

/** The two cameras, from whoever has them now. */
export function collectionPreviewCameras(
  { setup, recordingId, starting }: PreviewSituation,
  t: Translator,
): CameraPreviewItem[] {
  const previewsEnabled = collectionPreviewsEnabled(setup)
  const { enabled: hasSecondary, labelKey } = collectionSecondaryPreview(setup)
  const hasFront = collectionCameraSourcePresent(firstPresent(setup, 'camera_front_index', 'cameraFrontIndex'))

  function tile(role: WebRtcCameraRole, label: string, isSetUp: boolean): CameraPreviewItem {
    // Both spellings of a setup field are built from these: `size('fps', 'Fps')` for the front
    // looks for `camera_front_fps` and `cameraFrontFps`.
    const [name, alias] = role === 'front' ? ['camera_front', 'cameraFront'] : ['camera_wrist', 'cameraWrist']
    const size = (field: string, Field: string) => firstOptionalNumber(setup, `${name}_${field}`, `${alias}${Field}`)
    // Kept apart from `mode`: the stream is asked for 30 when the setup has no rate, but
    // `actualFps` then stays undefined and claims nothing.
    const fps = size('fps', 'Fps')
    const mode = { width: size('width', 'Width') ?? 640, height: size('height', 'Height') ?? 480, fps: fps ?? 30 }
    const src = recordingId
      ? api.getRecordingPreviewUrl(role === 'front' ? 'front' : 'side')
      : api.getCollectionCameraPreviewStreamUrl(role, 0, mode)
    // Without a stream the tile stays in the list with an empty `src`, so the result has two items
    // in every case.
    const isStreamed = previewsEnabled && (role === 'front' || hasSecondary)
    return {
      key: role,
      role,
      src: isStreamed ? src : '',
      alt: label,
      resetKey: recordingId || `collection-idle-${role}`,
      width: mode.width,
      height: mode.height,
      actualFps: fps ?? undefined,
      transport: recordingId ? 'webrtc' : 'mjpeg',
      enabled: isStreamed && !starting,
      label,
      placeholder: isSetUp ? label : t('collection.readiness.setupMissing'),
      startup: { active: starting, ...startupTexts() },
    }
  }

  // `starting` is asked first because it outranks `recordingId`: during the handover the text is
  // the same with or without an id.
  function startupTexts() {
    if (starting) return { title: t('preview.startup.collectionTitle'), description: t('preview.startup.handoffBody') }
    return recordingId
      ? { title: t('preview.startup.waitingTitle'), description: t('preview.startup.waitingBody') }
      : { title: t('preview.startup.connectingTitle'), description: t('preview.startup.connectingBody') }
  }

  return [tile('front', t('collection.preview.front'), hasFront), tile('secondary', t(labelKey), hasSecondary)]
}
