/*
 * Groups camera modes by resolution for a quality choice and finds the mode that belongs to a
 * chosen resolution. The id made from width and height ties the two together, so both must build
 * it the same way.
 */
import { type DeviceCameraMode, nearest, selectedCameraMode } from '../../../shared/device/camera'

export function cameraQualityId({ width, height }: Pick<DeviceCameraMode, 'width' | 'height'>): string {
  return `${width}x${height}`
}

/** One choice for each resolution, the smallest first. */
export function cameraQualityChoices(modes: readonly DeviceCameraMode[]) {
  // Modes that differ in rate alone share a key and collapse to one entry: 1280x720 at 30 and at
  // 15 give a single choice.
  const resolutions = [...new Map(modes.map((mode) => [cameraQualityId(mode), mode])).values()].sort(
    (one, other) => one.height - other.height || one.width - other.width,
  )
  return resolutions.map((mode) => {
    const id = cameraQualityId(mode)
    // With 960x720 and 1280x720 both there, "720p" alone would be ambiguous.
    const isOnlyOne = resolutions.filter(({ height }) => height === mode.height).length === 1
    const size = `${mode.width} × ${mode.height}`
    return { id, key: id, label: isOnlyOne ? `${mode.height}p` : `${mode.height}p (${size})` }
  })
}

export function cameraModeForQuality(
  modes: readonly DeviceCameraMode[],
  qualityId: string,
  targetFps: number,
): DeviceCameraMode | null {
  return nearest(
    modes.filter((mode) => cameraQualityId(mode) === qualityId),
    ({ fps }) => Math.abs(fps - targetFps),
  )
}

/** Whether the scan found this mode; a mode of the operator's own is not in the list. */
export function cameraModeIsProbed(modes: readonly DeviceCameraMode[], mode: DeviceCameraMode | null): boolean {
  return mode !== null && selectedCameraMode(modes, mode) !== null
}
