/*
 * Reads the modes of scanned cameras, picks one near the present settings, builds the request for
 * matching the frame rate and checks whether saved settings came back unchanged. Modes are
 * rounded, freed of duplicates and sorted for choosing, while the request passes on the scanned
 * list as it is. A camera is found by comparing the selected source with its various names as
 * text.
 */
import { isRecord } from '../api'
import { asRecord, firstPresent, type JsonObject, num } from '../records/record'
import { cameraBindingPayload } from './cameraBinding'
import { stringValue } from './normalization'
import type { DeviceSetupDraft } from './setup'

/** One way in which a camera can take pictures. */
export interface DeviceCameraMode {
  /**
   * Built from size, rounded rate and format, such as 640x480@30:MJPG. Modes with equal ids count
   * as the same one.
   */
  id: string
  width: number
  height: number
  fps: number
  /** As the backend names it; may be empty. */
  pixelFormat: string
}

type Stream = Pick<DeviceCameraMode, 'width' | 'height' | 'fps'>

/** All modes of the selected camera, the smallest first. */
export function cameraModesForSelection(cameras: readonly unknown[], source: string): DeviceCameraMode[] {
  const camera = findCamera(cameras, source)
  if (!camera) return []
  // A camera without listed modes is read as a single mode of its own. This is decided before the
  // modes are checked, so a list of unusable ones gives an empty result.
  const listed = Array.isArray(camera.modes) && camera.modes.length > 0 ? camera.modes : [camera]
  const modes = listed.map(readMode).filter((mode) => mode !== null)
  // The first mode with a given id stays. The filter makes a new array, so sorting in place does
  // not disturb the scanned list.
  return modes
    .filter((mode, index) => index === modes.findIndex(({ id }) => id === mode.id))
    .sort((one, other) => one.height - other.height || one.width - other.width || one.fps - other.fps)
}

/** The mode that is nearest to how the camera is set now. */
export function cameraRecommendedMode(cameras: readonly unknown[], source: string): DeviceCameraMode | null {
  const modes = cameraModesForSelection(cameras, source)
  // If the present settings are incomplete or zero, the smallest mode becomes the target and so
  // recommends itself.
  const target = readMode(findCamera(cameras, source)) ?? modes[0]
  if (!target) return null
  // One pixel of width weighs as much as 100 of height or 10,000 frames per second: seen from
  // 1280x720@30, 1280x720@60 is 30 away and 1920x1080@30 is 6,436,000.
  const distance = ({ width, height, fps }: DeviceCameraMode) =>
    Math.abs(width - target.width) * 10_000 + Math.abs(height - target.height) * 100 + Math.abs(fps - target.fps)
  return nearest(modes, distance)
}

export function selectedCameraMode(modes: readonly DeviceCameraMode[], stream: Stream): DeviceCameraMode | null {
  return (
    modes.find(({ width, height, fps }) => width === stream.width && height === stream.height && fps === stream.fps) ??
    null
  )
}

/** What the backend is asked for the frame rate that the camera really reaches. */
export function cameraFpsMatchRequest(
  cameras: readonly unknown[],
  source: string,
  targetFps: number,
  stream?: Pick<Stream, 'width' | 'height'>,
) {
  const camera = findCamera(cameras, source)
  if (!camera) return null
  return {
    camera_index_or_path: cameraBindingPayload(source, ''),
    width: stream?.width ?? num(camera.width, 640),
    height: stream?.height ?? num(camera.height, 480),
    target_fps: targetFps,
    modes: Array.isArray(camera.modes) ? camera.modes : [],
  }
}

/** Whether the backend kept the saved modes exactly. A field that it left out confirms nothing. */
export function cameraStreamSettingsConfirmed(setup: unknown, draft: DeviceSetupDraft): boolean {
  const record = asRecord(setup)
  const isEchoed = (field: keyof DeviceSetupDraft) => {
    // Turns camera_front_width into cameraFrontWidth.
    const alias = field.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase())
    // A snake_case field that is present decides even when it is null; the alias counts only in
    // its absence.
    const value = Object.hasOwn(record, field) ? record[field] : record[alias]
    // Emptiness is ruled out first, since Number('') and Number(null) are 0 and would confirm a
    // saved 0.
    return stringValue(value) !== '' && Number(value) === draft[field]
  }
  // Either sign of a second camera is enough to require the wrist fields as well.
  const hasSecondary = draft.camera_setup_mode !== 'front_only' || draft.camera_wrist_index.trim() !== ''
  return (
    (['camera_front_width', 'camera_front_height', 'camera_front_fps'] as const).every(isEchoed) &&
    (!hasSecondary || (['camera_wrist_width', 'camera_wrist_height', 'camera_wrist_fps'] as const).every(isEchoed))
  )
}

/** The first of the items that are equally near. */
export function nearest<Item>(items: readonly Item[], distance: (item: Item) => number): Item | null {
  // toSorted is stable, which keeps the earlier of two equal items in front, and it leaves the
  // given list unchanged.
  return items.toSorted((one, other) => distance(one) - distance(other))[0] ?? null
}

function findCamera(cameras: readonly unknown[], source: string): JsonObject | null {
  const selected = source.trim()
  const names = ['index_or_path', 'indexOrPath', 'device_path', 'devicePath', 'path', 'id']
  if (!selected) return null
  // Comparing as text lets the index 0 match the source '0'. If several cameras match, the first
  // in the list is taken.
  return cameras.filter(isRecord).find((camera) => names.some((name) => stringValue(camera[name]) === selected)) ?? null
}

function readMode(value: unknown): DeviceCameraMode | null {
  const record = asRecord(value)
  const width = positiveInteger(record.width)
  const height = positiveInteger(record.height)
  // A rate of 0 is present and therefore makes the mode unusable instead of giving way to max_fps.
  const fps = positiveInteger(firstPresent(record, 'fps', 'max_fps', 'maxFps', 'min_fps', 'minFps'))
  if (!width || !height || !fps) return null
  const pixelFormat = stringValue(firstPresent(record, 'pixel_format', 'pixelFormat', 'format'))
  return { id: `${width}x${height}@${fps}:${pixelFormat}`, width, height, fps, pixelFormat }
}

function positiveInteger(value: unknown): number | null {
  const number = num(value)
  // Rounding alone would turn 0.4 into 0, so a positive value is held at 1 or more.
  return number > 0 ? Math.max(1, Math.round(number)) : null
}
