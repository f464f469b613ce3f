/*
 * Turns a device setup record into flat analytics parameters and sends one success event for a
 * project once its ports and cameras are ready. The builders nest: the camera values are spread
 * into the device values, and those into the event. A module-level set of project keys, filled
 * just before sending, makes later calls for the same project return early until the page is
 * loaded again.
 */
import { type AnalyticsParams, trackAnalyticsEvent } from './desktop/analytics'
import { cameraLayoutFromSetup, deviceSetupReadiness } from './device/deviceGuide'
import {
  isSoftwareDeviceSetup,
  type SetupRecord,
  setupRobotHardwareId,
  setupRobotModel,
  setupRobotType,
} from './device/setup'
import { type ProjectPurpose, projectPurpose } from './project/project'
import { firstPresent, str } from './records/record'

/** Projects whose finished setup was reported since the page was loaded. */
const reported = new Set<string>()
/**
 * Calls with an empty project id share one key, so together they report at most once.
 */
const reportKey = (projectId: string) => projectId || 'active-project'

export function cameraSetupAnalyticsParams(setup: SetupRecord): AnalyticsParams {
  const record = setup ?? {}
  // Takes the first of the given spellings that is present and keeps it only as a finite number
  // above zero: 640 stays, while 0, NaN and the text "640" become undefined.
  const size = (...names: string[]) => {
    const value = firstPresent(record, ...names)
    return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : undefined
  }
  const mode = str(firstPresent(record, 'camera_setup_mode', 'cameraSetupMode'), '').toLowerCase()
  // Without a wrist camera index, `false` is spread below, which adds nothing: the wrist keys are
  // then absent, not undefined.
  const hasSecondary = str(firstPresent(record, 'camera_wrist_index', 'cameraWristIndex'), '') !== ''
  return {
    camera_setup_mode: mode === 'front_side' || mode === 'front side' ? 'front_side' : undefined,
    camera_layout: cameraLayoutFromSetup(record) ?? undefined,
    camera_front_width: size('camera_front_width', 'cameraFrontWidth'),
    camera_front_height: size('camera_front_height', 'cameraFrontHeight'),
    camera_front_fps: size('camera_front_fps', 'cameraFrontFps'),
    ...(hasSecondary && {
      camera_wrist_width: size('camera_wrist_width', 'cameraWristWidth'),
      camera_wrist_height: size('camera_wrist_height', 'cameraWristHeight'),
      camera_wrist_fps: size('camera_wrist_fps', 'cameraWristFps'),
    }),
  }
}

export function deviceSetupAnalyticsParams(setup: SetupRecord): AnalyticsParams {
  const text = (...names: string[]) => str(firstPresent(setup ?? {}, ...names), '') || undefined
  return {
    robot_id: setupRobotHardwareId(setup) || undefined,
    robot_type: setupRobotType(setup) || undefined,
    robot_model: setupRobotModel(setup, '') || undefined,
    firmware_version: text('firmware_version', 'firmwareVersion'),
    connection_type: text('connection_type', 'connectionType'),
    camera_status: deviceSetupReadiness(setup).camera ? 'ready' : 'not_ready',
    ...cameraSetupAnalyticsParams(setup),
  }
}

export function deviceSetupFunnelReported(projectId: string): boolean {
  return reported.has(reportKey(projectId))
}

/** Reports, once for each project, that its ports and cameras are set up. Any setup may be offered at any time. */
export function trackDeviceSetupFunnelSuccess(
  projectId: string,
  setup: SetupRecord,
  { projectType }: { projectType?: ProjectPurpose | string } = {},
): void {
  const purpose = projectPurpose({ project_type: projectType })
  const { ports, camera } = deviceSetupReadiness(setup)
  // Action playback needs no camera: with ports ready and no camera it is complete, while any
  // other purpose is not.
  const isComplete = ports && (camera || purpose === 'action_playback')
  // An early return leaves the set untouched, so a setup that is incomplete now can still be
  // reported later.
  if (isSoftwareDeviceSetup(setup) || !isComplete || deviceSetupFunnelReported(projectId)) return
  // The key is stored before the event goes out, so an error thrown while sending does not lead to
  // a second report.
  reported.add(reportKey(projectId))
  trackAnalyticsEvent('device_setup_success', {
    project_id: projectId || undefined,
    project_type: purpose,
    ...deviceSetupAnalyticsParams(setup),
    success: true,
  })
}
