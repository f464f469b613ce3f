/*
 * Turns the setup record and the state of a run into what the run page shows of its cameras: two
 * preview tiles, badges for the bound cameras with a one-line summary, and badges for the state of
 * a stream. It keeps no state; the caller passes in the records and the translator. The tiles use
 * the collection stream while there is no run id and the run's own preview once there is one.
 * Missing values end as a default, a placeholder or a dropped badge.
 */
import { api, describeTaskError } from '../../shared/api'
import type { CameraPreviewItem } from '../../shared/camera/CameraPreview'
import type { Translator } from '../../shared/i18n'
import { firstPresent, type JsonObject } from '../../shared/records/record'
import { runFiniteNumber } from '../../shared/run'
import {
  cameraRoleLabel,
  runSetupCameraFrontIndex,
  runSetupCameraWristIndex,
  runSetupCameraWristRole,
} from '../../shared/runModelCompatibility'
import { text } from './runRecords'

interface RunPreviewBadge {
  key: string
  label: string
  value: string
}

/** Null when the setup does not tell. */
export function runSetupPreviewsEnabled(setup: JsonObject): boolean | null {
  // Only a real boolean counts: the string "true" gives null, just like a missing field.
  const enabled = firstPresent(setup, 'previews_enabled', 'previewsEnabled')
  return typeof enabled === 'boolean' ? enabled : null
}

/**
 * Both conditions have to hold, so a wrist index that is still set under front_only does not open
 * a second picture.
 */
function hasSecondaryCamera(setup: JsonObject): boolean {
  const mode = text(setup, 'camera_setup_mode', 'cameraSetupMode').toLowerCase()
  return mode === 'front_side' && runSetupCameraWristIndex(setup) !== ''
}

export const secondaryCameraLabel = (setup: JsonObject, t: Translator) =>
  cameraRoleLabel(runSetupCameraWristRole(setup) || 'side', t)

interface PreviewSituation {
  setup: JsonObject
  /** The run that has the cameras; empty when there is none. */
  runId: string
  /** The cameras are on their way to the run. */
  starting: boolean
  /** Raised to open the pictures anew. */
  revision: number
}

/** The two cameras, from whoever has them now. */
export function runPreviewCameras(
  { setup, runId, starting, revision }: PreviewSituation,
  t: Translator,
): CameraPreviewItem[] {
  // Null counts as off here, so no picture is opened before the setup says so.
  const enabled = runSetupPreviewsEnabled(setup) === true
  const role = secondaryCameraLabel(setup, t)
  // The handoff wins over the run id, since both can be there at once. One of the three texts is
  // always passed on, but startup is active only while starting.
  const startup = starting
    ? { title: t('preview.startup.runTitle'), description: t('preview.startup.handoffBody') }
    : runId
      ? { title: t('preview.startup.waitingTitle'), description: t('preview.startup.waitingBody') }
      : { title: t('preview.startup.connectingTitle'), description: t('preview.startup.connectingBody') }

  // Builds one tile: slot picks the setup fields and the stream, and shown says whether the setup
  // allows the picture.
  function tile(
    slot: 'front' | 'secondary',
    shown: boolean,
    texts: { label: string; alt: string; placeholder: string },
  ) {
    const [name, alias] = slot === 'front' ? ['camera_front', 'cameraFront'] : ['camera_wrist', 'cameraWrist']
    // Takes the field with a capital: Width is looked up as camera_front_width and
    // cameraFrontWidth.
    const size = (field: string) =>
      runFiniteNumber(firstPresent(setup, `${name}_${field.toLowerCase()}`, `${alias}${field}`))
    // Kept apart from the mode, because without a configured fps the stream is asked for 30 while
    // actualFps stays undefined.
    const fps = size('Fps')
    const mode = { width: size('Width') ?? 640, height: size('Height') ?? 480, fps: fps ?? 30 }
    // The two calls name the second camera differently: side for a run, secondary for the
    // collection stream.
    const src = runId
      ? api.getRunPreviewUrl(slot === 'front' ? 'front' : 'side', revision, mode)
      : api.getCollectionCameraPreviewStreamUrl(slot, revision, mode)
    // While starting, src stays filled and only enabled turns false. The resetKey changes with the
    // run and with the revision: at revision 1, idle-1 becomes r-1 once run r has the cameras.
    return {
      key: slot,
      role: slot,
      src: shown ? src : '',
      resetKey: `${runId || 'idle'}-${revision}`,
      width: mode.width,
      height: mode.height,
      actualFps: fps ?? undefined,
      transport: runId ? 'webrtc' : 'mjpeg',
      enabled: shown && !starting,
      startup: { active: starting, ...startup },
      ...texts,
    } as const
  }

  // The second tile is returned even without a second camera. Its placeholder then tells a setup
  // that lacks the camera from an empty record, which has no keys at all.
  return [
    tile('front', enabled, {
      label: t('run.preview.frontSlot'),
      alt: t('run.preview.frontAlt'),
      placeholder: t(runId ? 'run.preview.disabled' : 'run.placeholder'),
    }),
    tile('secondary', enabled && hasSecondaryCamera(setup), {
      label: t('run.preview.secondarySlot', { role }),
      alt: t('run.preview.secondaryAlt', { role }),
      placeholder: hasSecondaryCamera(setup)
        ? t(runId ? 'run.preview.owned' : 'run.preview.secondaryIdle', { role })
        : t(Object.keys(setup).length > 0 ? 'collection.readiness.setupMissing' : 'common.unavailable'),
    }),
  ]
}

/** Which camera is bound to which place. */
export function runPreviewCameraBadges(setup: JsonObject, t: Translator): RunPreviewBadge[] {
  // No fallback to side here, unlike in secondaryCameraLabel: a second camera without a role gets
  // the key unknown.
  const role = runSetupCameraWristRole(setup)
  return [
    { key: 'front', label: t('run.preview.front'), value: runSetupCameraFrontIndex(setup) },
    { key: role || 'unknown', label: cameraRoleLabel(role, t), value: runSetupCameraWristIndex(setup) },
  ].filter(({ value }) => value !== '')
}

export function runStartCameraSummary(badges: readonly RunPreviewBadge[], t: Translator): string {
  // Joining an empty list gives an empty string, which lets the fallback sentence through.
  return badges.map(({ label, value }) => `${label} · ${value}`).join(' / ') || t('run.startConfirm.noCameras')
}

/** How a camera's pictures come along; nothing for a camera that has no state. */
export function runMediaStatusBadges(status: JsonObject, secondaryLabel: string, t: Translator): RunPreviewBadge[] {
  const state = text(status, 'state')
  if (!state) return []
  const role = text(status, 'camera').toLowerCase() || 'unknown'
  const camera = role === 'front' ? t('run.preview.front') : secondaryLabel
  // The -1 stands for an unknown number. It fails the test above 0 for the sizes as well as the
  // test from 0 for the sequence, so the badge gets no value.
  const [width, height, sequence] = ['width', 'height', 'sequence'].map((field) => runFiniteNumber(status[field]) ?? -1)
  const badges = [
    ['state', t('run.preview.mediaStatus', { camera }), state],
    ['transport', t('run.preview.transport'), text(status, 'transport')],
    ['resolution', t('run.preview.resolution'), width! > 0 && height! > 0 ? `${width}x${height}` : ''],
    ['sequence', t('run.preview.sequence'), sequence! >= 0 ? String(sequence) : ''],
    ['error', t('run.preview.error'), describeTaskError(status)],
  ] as const
  // The values are texts by now, so a sequence of "0" passes this filter where the number 0 would
  // not.
  return badges.filter(([, , value]) => value).map(([name, label, value]) => ({ key: `${role}-${name}`, label, value }))
}
