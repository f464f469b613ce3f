/*
 * Turns the raw setup record into the three steps shown on the readiness card: binding,
 * calibration and cameras. Each is judged by itself, so a later one can be done before an earlier
 * one.
 */
import { formatRobotTypeLabel } from '../../shared/device/profiles'
import type { Translator } from '../../shared/i18n'
import { firstPresent, type JsonObject, str } from '../../shared/records/record'
import type { WorkspaceStep } from './WorkspaceSteps'

/** How far the one arm and the cameras are that a remote operator needs. */
export function remoteReadinessSteps(setup: JsonObject, t: Translator): WorkspaceStep[] {
  const port = str(firstPresent(setup, 'robot_port', 'robotPort'), '')
  const model = formatRobotTypeLabel(firstPresent(setup, 'robot_model', 'robotModel'), port)
  // Strictly `true`; a text such as "true" doesn't count.
  const calibrated = setup.calibration_ready === true
  // Compared as text because 0 is a valid index: `0` becomes `'0'` and is kept, while a missing or
  // blank one is dropped.
  const cameras = [setup.camera_front_index, setup.camera_wrist_index].filter((index) => str(index, '')).length
  const steps = [
    {
      key: 'binding',
      label: t('remote.overview.binding'),
      state: port ? model : t('remote.overview.waitBinding'),
      done: port !== '',
    },
    {
      key: 'calibration',
      label: t('remote.overview.calibration'),
      state: t(calibrated ? 'status.done' : 'remote.overview.waitCalibration'),
      done: calibrated,
    },
    {
      key: 'cameras',
      label: t('remote.overview.cameras'),
      state: cameras > 0 ? t('remote.overview.camerasOn', { count: cameras }) : t('remote.overview.waitCameras'),
      done: cameras > 0,
    },
  ]
  // The first undone step, found again below by identity. When all are done it is undefined and no
  // step is current.
  const current = steps.find(({ done }) => !done)
  return steps.map((step) => ({ ...step, current: step === current }))
}
