/*
 * Joins the route lists of the single areas into the one table of what the backend can be asked. A
 * route is a method, a path pattern and a handler, and the handlers stay with their areas. Paths
 * listed in NOT_SIMULATED get a common handler that throws, so such a request ends in a clear 501
 * and not as an unknown path. The list of simulated routes is exported on its own too, which keeps
 * both kinds apart for whoever needs that.
 */
import type { Method, Route } from '../http/operation'
import { BackendError } from '../world/backend-error'
import { accountRoutes } from './account'
import { actionRoutes } from './actions'
import { armConnectionRoutes } from './arm-connection'
import { billingRoutes } from './billing'
import { calibrationRoutes } from './calibration'
import { cameraRoutes } from './cameras'
import { cloudRoutes } from './cloud'
import { computeRoutes } from './compute'
import { datasetIntegrityRoutes } from './dataset-integrity'
import { datasetPreviewRoutes } from './dataset-preview'
import { datasetReplayRoutes } from './dataset-replay'
import { datasetRoutes } from './datasets'
import { desktopUpdateRoutes } from './desktop-update'
import { devicePortRoutes } from './device-ports'
import { deviceSetupRoutes } from './device-setup'
import { gr00tRoutes } from './gr00t'
import { gravityCompensationRoutes } from './gravity-compensation'
import { hubRoutes } from './hub'
import { modelSharingRoutes } from './model-sharing'
import { modelRoutes } from './models'
import { motionVerificationRoutes } from './motion-verification'
import { NOT_SIMULATED } from './not-simulated'
import { preferenceRoutes } from './preferences'
import { projectRoutes } from './projects'
import { recordingRoutes } from './recordings'
import { remoteTeleopRoutes } from './remote-teleop'
import { resourceIndexRoutes } from './resource-index'
import { runRoutes } from './runs'
import { sessionZeroRoutes } from './session-zero'
import { storageRoutes } from './storage'
import { systemRoutes } from './system'
import { terminalRoutes } from './terminal'
import { trainingRoutes } from './training'

/**
 * A new area has to be spread in here; importing its list alone does not make its routes reachable
 * through this table.
 */
export const simulatedRoutes: Route[] = [
  ...systemRoutes,
  ...preferenceRoutes,
  ...cloudRoutes,
  ...accountRoutes,
  ...billingRoutes,
  ...desktopUpdateRoutes,
  ...projectRoutes,
  ...resourceIndexRoutes,
  ...storageRoutes,
  ...deviceSetupRoutes,
  ...devicePortRoutes,
  ...calibrationRoutes,
  ...sessionZeroRoutes,
  ...motionVerificationRoutes,
  ...gravityCompensationRoutes,
  ...armConnectionRoutes,
  ...cameraRoutes,
  ...recordingRoutes,
  ...datasetRoutes,
  ...datasetPreviewRoutes,
  ...datasetReplayRoutes,
  ...datasetIntegrityRoutes,
  ...hubRoutes,
  ...modelRoutes,
  ...modelSharingRoutes,
  ...computeRoutes,
  ...trainingRoutes,
  ...gr00tRoutes,
  ...actionRoutes,
  ...runRoutes,
  ...terminalRoutes,
  ...remoteTeleopRoutes,
]

/**
 * Takes no call and returns nothing, so it fits as the handler of any route.
 */
function notSimulated(): never {
  throw new BackendError('system.request.not_simulated', 'The simulated backend does not offer this yet.', {
    status: 501,
  })
}

/** Everything that the backend can be asked. */
export const routes: Route[] = [
  ...simulatedRoutes,
  ...NOT_SIMULATED.map((line) => {
    // Each line must hold the method and the path with a single blank between: "GET /api/example"
    // gives "GET" and "/api/example". The cast checks nothing, so a misspelt method would get
    // through to the table.
    const [method, path] = line.split(' ') as [Method, string]
    // The constant assertion keeps this a tuple of three; a plain array of mixed values would not
    // fit the Route type.
    return [method, path, notSimulated] as const
  }),
]
