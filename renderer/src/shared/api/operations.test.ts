/*
 * Calls the operations of `api` and compares what they send with a table of expected requests. The
 * stubs for `fetch` and `XMLHttpRequest` record method, path, body and content type in the shared
 * array `sent`, then answer with status 500. The table test takes the first entry as the request
 * itself and the rest as reads that follow a refused change. Further tests cover left-out options,
 * identifiers made of dots, and addresses that are only built. Since `sent` is emptied after each
 * test, a test must await its calls.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { api } from '.'

/**
 * The table below is mapped over this type, so an operation added to `api` fails the type check
 * until it has an entry there or is excluded here. An entry that `api` lacks fails as well.
 */
type Operation = Exclude<keyof typeof api, BuiltAddress | Transfer | 'getVersion' | 'fetchAppVersion'>
type BuiltAddress = Extract<keyof typeof api, `${string}Url`>
/**
 * These have no fixed route to compare. `importModelArchive` hands its address and blob to
 * `requestBinaryJsonWithProgress`, and is itself checked in the table.
 */
type Transfer = 'requestBinaryJson' | 'requestBinaryJsonWithProgress' | 'downloadText'

/**
 * What arrives at the backend: `{id}` stands for the escaped identifier, and what follows the path for the body,
 * "{}" or the record that was handed in. Operations with other arguments name them, and the body that they make.
 */
type Request<Name extends Operation> = string | [request: string, args: Parameters<(typeof api)[Name]>, body?: unknown]

/**
 * Holds characters that would change an address if they went in raw: the slash would add a
 * segment, the question mark begin a query, the hash cut off the rest and the percent sign start
 * an escape.
 */
const ID = 'a/b?c#d%e f&g+ü'
/**
 * Written out, so the expectation does not depend on the escaping under test. A space is `%20`
 * here even in a query such as `product_key={id}`, whereas `model=A+100` has a plus. The `ü` takes
 * two escapes, one for each of its UTF-8 bytes.
 */
const ESCAPED_ID = 'a%2Fb%3Fc%23d%25e%20f%26g%2B%C3%BC'
/**
 * JSON keeps a null but drops a key whose value is undefined, so `nothing` has to reach the
 * backend and `left_out` must not. `readRequest` pairs this input with the body that remains.
 */
const RECORD = { name: 'Grüße', nothing: null, left_out: undefined }
/**
 * Serves as both the argument and the expected body of `postMediaVideoOffer`: the camera goes into
 * the query, and the offer is sent unchanged.
 */
const OFFER = { type: 'offer', sdp: 'v=0' } as const
/**
 * The stubs never unpack it, so two bytes are enough. The table test recognises this very object
 * by identity and then expects `application/zip` instead of JSON.
 */
const ARCHIVE = new Blob(['PK'])

/**
 * A plain string is enough when an operation takes nothing, an identifier, a record, or an
 * identifier and then a record; `readRequest` derives the arguments. An ending of `{}` means that
 * an empty JSON object is sent, as by `openProject`; no ending means no body and no content type,
 * as for `cancelModelShareJob`. In the tuple form a missing third element also means no body, as
 * in `commandStorageTransaction`.
 */
const requests: { [Name in Operation]: Request<Name> } = {
  getAccount: 'GET /api/account',
  getWelcomeBenefit: 'GET /api/account/welcome-benefit',
  claimWelcomeBenefit: ['POST /api/account/welcome-benefit/claim', ['CNY'], { currency: 'CNY' }],
  updateAccountProfile: 'PATCH /api/account/profile record',
  changePassword: ['POST /api/account/password', ['old', 'new'], { old_password: 'old', new_password: 'new' }],
  setDefaultPaymentMethod: 'POST /api/account/payment-methods/{id}/default {}',
  deletePaymentMethod: 'DELETE /api/account/payment-methods/{id}',
  getCreditPackages: 'GET /api/account/credits/packages',
  topupCredits: 'POST /api/account/credits/topup record',
  getBillingWallet: 'GET /api/account/billing/wallet',
  getBillingOrders: 'GET /api/account/billing/orders',
  getBillingOrder: 'GET /api/account/billing/orders/{id}',
  syncBillingOrder: 'POST /api/account/billing/orders/{id}/sync {}',
  cancelBillingOrder: 'POST /api/account/billing/orders/{id}/cancel {}',
  retryBillingCheckout: 'POST /api/account/billing/orders/{id}/retry-checkout {}',
  createBillingOrderInvoice: 'POST /api/account/billing/orders/{id}/invoice {}',
  createBillingOrderReceipt: 'POST /api/account/billing/orders/{id}/receipt {}',
  getBillingConsumptionRecords: 'GET /api/account/billing/consumption-records',
  getBillingUsage: 'GET /api/account/billing/usage',
  getBillingProducts: ['GET /api/account/billing/products?locale=en', [{ locale: ' en ' }]],
  getBillingGrants: 'GET /api/account/billing/grants',
  getBillingInvoices: 'GET /api/account/billing/invoices',
  getBillingSubscriptions: 'GET /api/account/billing/subscriptions',
  cancelBillingSubscription: 'POST /api/account/billing/subscriptions/{id}/cancel record',
  getBillingUpgradeQuote: ['GET /api/account/billing/upgrade-quote?product_key={id}', [ID]],
  createBillingUpgrade: 'POST /api/account/billing/upgrades record',
  getBillingBenefits: 'GET /api/account/billing/benefits',
  previewBillingRedemption: ['GET /api/account/billing/benefits/redemptions/preview?code={id}', [ID]],
  redeemBillingBenefit: 'POST /api/account/billing/benefits/redemptions record',
  updateBillingUsageSettings: 'PUT /api/account/billing/usage-settings record',
  downloadInvoice: 'GET /api/account/invoices/{id}/download',
  updateInvoiceProfile: 'PATCH /api/account/invoice-profile record',
  getPreferences: 'GET /api/preferences',
  updatePreferences: 'PATCH /api/preferences record',
  resetLanguagePreference: 'DELETE /api/preferences/language',
  getCloudMe: ['GET /api/cloud/auth/me?validate_remote=true', [{ validateRemote: true }]],
  startCloudDeviceAuthorization: 'POST /api/cloud/auth/device/start {}',
  getCloudDeviceAuthorizationStatus: 'GET /api/cloud/auth/device/{id}',
  logoutCloud: 'POST /api/cloud/auth/logout {}',
  getDesktopUpdateStatus: 'GET /api/desktop/update/status',
  checkDesktopUpdate: 'POST /api/desktop/update/check {}',
  downloadDesktopUpdate: 'POST /api/desktop/update/download {}',
  getFennPorts: 'GET /api/fenn/ports',
  getFennStatus: 'GET /api/fenn/status',
  connectFennTerminal: ['POST /api/fenn/connect', ['/dev/ttyUSB0'], { port: '/dev/ttyUSB0' }],
  disconnectFennTerminal: 'POST /api/fenn/disconnect {}',
  setFennMode: ['POST /api/fenn/mode', ['jog'], { mode: 'jog' }],
  getSetup: 'GET /api/setup',
  saveSetupProfile: 'PUT /api/setup/profile record',
  savePorts: 'PUT /api/setup/ports record',
  saveCamera: 'PUT /api/setup/camera record',
  saveRunSettings: 'PUT /api/setup/run-settings record',
  completeSetup: 'POST /api/setup/complete record',
  resetSetup: 'DELETE /api/setup',
  getRsFollowerMotion: 'GET /api/setup/rs-follower-motion',
  updateRsFollowerMotion: 'PUT /api/setup/rs-follower-motion record',
  authorizeDevices: ['POST /api/setup/authorize-serial', ['pass'], { sudo_password: 'pass' }],
  downloadSetupDiagnostics: 'GET /api/setup/diagnostics/export',
  getSerialPorts: 'GET /api/setup/serial-ports',
  getCanRuntime: 'GET /api/setup/can-runtime',
  getCanInterfaces: 'GET /api/setup/can-interfaces?force=true',
  ensureCanInterface: ['POST /api/setup/can-interfaces/ensure', ['can0'], { channel: 'can0' }],
  pingServo: ['POST /api/setup/servo-check', ['leader', 3], { role: 'leader', motor_id: 3 }],
  persistServoCheck: ['POST /api/setup/servo-check', ['follower', []], { role: 'follower', servos: [] }],
  getCameras: 'GET /api/setup/cameras?probe=true',
  getCameraAccess: 'GET /api/setup/camera-access',
  checkCameraStableIds: ['GET /api/setup/cameras/stable-id-check?thorough=true', [{ thorough: true }]],
  matchCameraFps: 'POST /api/setup/cameras/match-fps record',
  startCalibration: 'POST /api/calibration/start record',
  getActiveCalibration: 'GET /api/calibration/active',
  getLatestCalibration: 'GET /api/calibration/latest',
  getCalibration: 'GET /api/calibration/{id}',
  nextCalibration: 'POST /api/calibration/{id}/next {}',
  stopCalibration: 'POST /api/calibration/{id}/stop {}',
  stopActiveCalibration: 'POST /api/calibration/stop-active {}',
  invalidateCalibrationSetup: 'POST /api/setup/calibration/invalidate {}',
  startSessionZero: ['POST /api/setup/session-zero/start', ['verify_motion'], { scope: 'verify_motion' }],
  getActiveSessionZero: 'GET /api/setup/session-zero/active',
  getSessionZero: 'GET /api/setup/session-zero/{id}',
  confirmSessionZero: 'POST /api/setup/session-zero/{id}/confirm {}',
  stopSessionZero: 'POST /api/setup/session-zero/{id}/stop {}',
  startMotionVerification: ['POST /api/setup/verify-motion/start', [30], { fps: 30 }],
  getMotionVerificationStatus: 'GET /api/setup/verify-motion/active',
  getLatestMotionVerification: 'GET /api/setup/verify-motion/latest',
  getMotionVerification: 'GET /api/setup/verify-motion/{id}',
  stopMotionVerification: 'POST /api/setup/verify-motion/{id}/stop {}',
  stopActiveMotionVerification: 'POST /api/setup/verify-motion/stop-active {}',
  confirmMotionVerification: 'POST /api/setup/verify-motion/{id}/confirm {}',
  acknowledgeMotionVerificationFailure: 'POST /api/setup/verify-motion/{id}/acknowledge-failure {}',
  confirmReleaseMotionVerification: 'POST /api/setup/verify-motion/{id}/confirm-release {}',
  getGravityCompensationProbe: 'GET /api/setup/gravity-compensation/probe',
  downloadGravityCompensationDiagnosticLogs: 'GET /api/setup/gravity-compensation/diagnostics/logs',
  getActiveGravityCompensation: 'GET /api/setup/gravity-compensation/active',
  startGravityCompensation: 'POST /api/setup/gravity-compensation/start {}',
  getGravityCompensation: 'GET /api/setup/gravity-compensation/{id}',
  stopGravityCompensation: 'POST /api/setup/gravity-compensation/{id}/stop {}',
  stopActiveGravityCompensation: 'POST /api/setup/gravity-compensation/stop-active {}',
  getArmConnection: 'GET /api/setup/arm-connection',
  recheckArmConnection: ['POST /api/setup/arm-connection/check?project_id={id}', [ID], {}],
  getMediaVideoStatus: ['GET /api/media/video/status?camera=side', ['side']],
  postMediaVideoOffer: ['POST /api/media/video/offer?camera=secondary', [OFFER, 'secondary'], OFFER],
  releaseSetupCameraPreview: 'POST /api/setup/camera-preview/release {}',
  listControlVideoRtpSessions: 'GET /api/control/video/rtp/sessions',
  stopActiveControlVideoRtp: 'POST /api/control/video/rtp/stop-active {}',
  getRemoteTeleopSessions: 'GET /api/remote-teleop/sessions',
  getArmControlStatus: 'GET /api/control/arm/status',
  getCurrentControl: 'GET /api/remote-teleop/current-control',
  getActions: 'GET /api/actions',
  getActionRuntime: 'GET /api/actions/runtime',
  confirmReleaseActionRuntime: 'POST /api/actions/runtime/confirm-release {}',
  stopActiveAction: 'POST /api/actions/stop-active {}',
  startActionRecording: ['POST /api/actions/recordings/start', ['Wave'], { name: 'Wave' }],
  getActionRecording: 'GET /api/actions/recordings/{id}',
  stopActionRecording: 'POST /api/actions/recordings/{id}/stop {}',
  stopActiveActionRecording: 'POST /api/actions/recordings/stop-active {}',
  startActionPlayback: 'POST /api/actions/{id}/playback/start record',
  getActionPlayback: 'GET /api/actions/playbacks/{id}',
  stopActionPlayback: 'POST /api/actions/playbacks/{id}/stop {}',
  stopActiveActionPlayback: 'POST /api/actions/playbacks/stop-active {}',
  updateAction: 'PATCH /api/actions/{id} record',
  deleteAction: 'DELETE /api/actions/{id}',
  getActionTrajectory: ['GET /api/actions/{id}/trajectory?live=true', [ID, { live: true }]],
  exportActionArchive: 'GET /api/actions/{id}/export',
  importActionArchive: ['POST /api/actions/import', [ARCHIVE], ARCHIVE],
  getProjects: 'GET /api/projects',
  getActiveProject: 'GET /api/projects/active',
  getProjectWorkspace: 'GET /api/projects/workspace',
  getGlobalWorkflowStatus: 'GET /api/projects/workflow-status',
  createProject: 'POST /api/projects record',
  openProject: 'POST /api/projects/{id}/open {}',
  updateProject: 'PATCH /api/projects/{id} record',
  deleteProject: 'DELETE /api/projects/{id}',
  getDatasets: 'GET /api/datasets',
  getDataset: 'GET /api/datasets/{id}',
  getDatasetPreview: 'GET /api/datasets/{id}/preview',
  getDatasetQualityAnalysis: 'GET /api/datasets/{id}/quality-analysis',
  getDatasetRepairDiagnosis: 'GET /api/datasets/{id}/repair-diagnosis',
  updateDataset: 'PATCH /api/datasets/{id} record',
  deleteDataset: 'DELETE /api/datasets/{id}',
  deleteDatasetEpisodes: 'POST /api/datasets/{id}/delete-episodes record',
  createFilteredDatasetCopy: 'POST /api/datasets/{id}/filtered-copy record',
  repairDataset: 'POST /api/datasets/{id}/repair record',
  setDatasetEpisodeReview: ['POST /api/datasets/{id}/episodes/12/review', [ID, 12, { review: true }], { review: true }],
  mergeDatasets: 'POST /api/datasets/merge record',
  startDatasetIntegrityCheck: 'POST /api/datasets/{id}/integrity-check {}',
  getDatasetIntegrityCheckJob: 'GET /api/datasets/integrity-checks/{id}',
  getLatestDatasetIntegrityCheck: 'GET /api/datasets/{id}/integrity-check',
  replayDatasetEpisode: ['POST /api/datasets/{id}/replay/12', [ID, 12], {}],
  getActiveDatasetReplay: 'GET /api/datasets/replay/active',
  getDatasetReplay: 'GET /api/datasets/replay/{id}',
  stopDatasetReplay: 'POST /api/datasets/replay/stop-active {}',
  confirmDatasetReplayRelease: 'POST /api/datasets/replay/{id}/confirm-release {}',
  getRecordings: 'GET /api/recordings',
  startRecording: 'POST /api/recordings/start record',
  stopRecording: 'POST /api/recordings/{id}/stop {}',
  advanceRecordingPhase: 'POST /api/recordings/{id}/advance-current-phase {}',
  rerecordEpisode: 'POST /api/recordings/{id}/rerecord-current-episode {}',
  confirmReleaseRecording: 'POST /api/recordings/{id}/confirm-release {}',
  getHuggingFaceSession: 'GET /api/huggingface/session',
  connectHuggingFaceSession: ['PUT /api/huggingface/session', ['hf_1'], { token: 'hf_1' }],
  selectHuggingFaceNamespace: ['PATCH /api/huggingface/session', ['team'], { namespace: 'team' }],
  clearHuggingFaceToken: 'DELETE /api/huggingface/session',
  inspectHuggingFaceDataset: 'POST /api/datasets/huggingface/inspect record',
  uploadDatasetToHuggingFace: 'POST /api/datasets/{id}/huggingface/upload record',
  getHuggingFaceUploadJob: 'GET /api/datasets/huggingface/upload-jobs/{id}',
  cancelHuggingFaceUploadJob: 'POST /api/datasets/huggingface/upload-jobs/{id}/cancel {}',
  downloadDatasetFromHuggingFace: 'POST /api/datasets/huggingface/download record',
  getHuggingFaceDownloadJob: 'GET /api/datasets/huggingface/download-jobs/{id}',
  cancelHuggingFaceDownloadJob: 'POST /api/datasets/huggingface/download-jobs/{id}/cancel {}',
  getModels: 'GET /api/models',
  getModel: 'GET /api/models/{id}',
  updateModel: 'PATCH /api/models/{id} record',
  deleteModel: 'DELETE /api/models/{id}',
  shareModel: 'POST /api/models/{id}/share record',
  getModelShareJob: 'GET /api/models/share-jobs/{id}',
  cancelModelShareJob: 'POST /api/models/share-jobs/{id}/cancel',
  getActiveModelArchiveBuild: 'GET /api/models/export-build/active',
  startModelArchiveBuild: 'POST /api/models/{id}/export-build',
  getModelArchiveBuildProgress: 'GET /api/models/{id}/export-progress',
  cancelModelArchiveBuild: 'POST /api/models/{id}/export-build/cancel',
  exportModel: 'GET /api/models/{id}/export',
  importModelArchive: ['POST /api/models/import-file?name=My+Model%26', [ARCHIVE, { name: 'My Model&' }], ARCHIVE],
  getCloudInferenceDeployment: 'GET /api/inference/{id}',
  getCloudInferenceDeploymentLogs: 'GET /api/inference/{id}/logs',
  checkGr00tReadiness: 'POST /api/gr00t/hf-check {}',
  prepareGr00t: 'POST /api/gr00t/prepare {}',
  getGr00tPrepareStatus: 'GET /api/gr00t/prepare',
  getLocalTrainJobs: 'GET /api/local/train-jobs',
  getLocalTrainJob: 'GET /api/local/train-jobs/{id}',
  getLocalTrainJobLogs: 'GET /api/local/train-jobs/{id}/logs',
  startLocalTrainJob: 'POST /api/local/train-jobs record',
  stopLocalTrainJob: 'POST /api/local/train-jobs/{id}/stop {}',
  deleteLocalTrainJob: 'DELETE /api/local/train-jobs/{id}',
  getCloudTrainJobs: 'GET /api/cloud/train-jobs',
  getCloudTrainJob: 'GET /api/cloud/train-jobs/{id}',
  getCloudTrainJobLogs: 'GET /api/cloud/train-jobs/{id}/logs',
  startCloudTrainJob: 'POST /api/cloud/train-jobs record',
  stopCloudTrainJob: 'POST /api/cloud/train-jobs/{id}/stop {}',
  deleteCloudTrainJob: 'DELETE /api/cloud/train-jobs/{id}',
  pullCloudTrainJob: 'POST /api/cloud/train-jobs/{id}/pull-to-local {}',
  getCloudTrainingModels: 'GET /api/cloud/training-models',
  getCloudTrainingBillingPrecheck: [
    'GET /api/cloud/training-billing-precheck?model=A+100&train_steps=2000&policy_type=act',
    ['A 100', 2000, ' act '],
  ],
  getRuns: 'GET /api/runs',
  getLocalDeviceOptions: 'GET /api/runs/local-device-options',
  startRun: 'POST /api/runs record',
  startLocalRun: 'POST /api/runs/local record',
  stopRun: 'POST /api/runs/{id}/stop {}',
  stopLeftoverRun: 'POST /api/runs/{id}/stop {}',
  updateRunTask: ['PATCH /api/runs/{id}/task', [ID, 'Fold'], { task_text: 'Fold' }],
  reconnectRun: 'POST /api/runs/{id}/reconnect {}',
  confirmReleaseRun: 'POST /api/runs/{id}/confirm-release {}',
  downloadRunLogs: 'GET /api/runs/{id}/logs',
  getComputeHardware: 'GET /api/account/compute-hardware',
  getCloudTrainingGpuOptions: ['GET /api/cloud/training-gpu-options?moduleId=lerobot&policy=act', ['lerobot', 'act']],
  getStorageOverview: 'GET /api/storage/overview',
  getStoragePolicy: 'GET /api/storage/policy',
  updateStoragePolicy: 'PUT /api/storage/policy record',
  createStorageScan: 'POST /api/storage/scans',
  createStorageCleanupPlan: [
    'POST /api/storage/cleanup-plans',
    ['deep'],
    { level: 'deep', direct_delete_confirmed: false },
  ],
  createStorageMigrationPlan: 'POST /api/storage/migration-plans record',
  confirmStoragePlan: ['POST /api/storage/plans/{id}/execute', [ID, 'abc'], { confirmed: true, digest: 'abc' }],
  getCurrentStorageTransaction: 'GET /api/storage/transactions/current',
  commandStorageTransaction: ['POST /api/storage/transactions/{id}/rollback', [ID, 'rollback']],
  createStorageExport: ['POST /api/storage/exports', ['support_bundle'], { kind: 'support_bundle', options: {} }],
  rebuildResourceIndex: 'POST /api/storage/resource-index/rebuild {}',
  downloadResourceIndexRebuildLog: 'GET /api/storage/resource-index/rebuild-log',
}

/**
 * Holds the requests from both stubs in the order in which they went out, which the table test
 * relies on.
 */
const sent: { request: string; body: unknown; contentType: string | null }[] = []

beforeAll(() => {
  // The stubs strip this base address off again. There is no `captureRendererError` here, so
  // `report` in `reachBackend.ts` would return without reporting anything.
  vi.stubGlobal('window', { location: {}, webui: { backendBaseUrl: 'https://backend' } })
  vi.stubGlobal('fetch', async (url: string, { method = 'GET', headers, body }: RequestInit) => {
    // JSON text is parsed back, so key order and spacing do not affect the comparison; a blob
    // stays as it is. `Headers` ignores the case of names and gives null when there is no content
    // type.
    sent.push({
      request: `${method} ${url.replace('https://backend', '')}`,
      body: typeof body === 'string' ? JSON.parse(body) : body,
      contentType: new Headers(headers).get('Content-Type'),
    })
    // A 500 is still a reply, so `reachBackend` makes no second attempt and the request is
    // recorded once. It also counts as a refusal, which sets off the reads listed in `LOOKS`. Each
    // call needs a new `Response`, because a body can be read only once.
    return new Response('{}', { status: 500 })
  })
  vi.stubGlobal(
    'XMLHttpRequest',
    class {
      upload = {}
      /**
       * Does nothing until the caller puts its own handler here; `send` calls whichever is set by
       * then.
       */
      onload = () => {}
      status = 500
      responseText = '{}'
      /**
       * Filled in steps by `open` and `setRequestHeader`, and recorded only at `send`. The casts
       * widen the types, which would otherwise allow nothing but undefined and null.
       */
      request = { request: '', body: undefined as unknown, contentType: null as string | null }
      open(method: string, url: string) {
        this.request.request = `${method} ${url.replace('https://backend', '')}`
      }
      setRequestHeader(name: string, value: string) {
        // Other headers are dropped. Unlike `Headers` above, this comparison depends on case, so
        // the name has to be spelled exactly like this to be recorded.
        if (name === 'Content-Type') this.request.contentType = value
      }
      send(body: unknown) {
        sent.push({ ...this.request, body })
        // Runs the handler before `send` returns, so a caller has to set `onload` first; one set
        // later would never run.
        this.onload()
      }
    },
  )
})
afterEach(() => {
  // Empties the array in place, because the stubs push into this same one. Leftover entries would
  // be taken for the next test's request, which is read from the front.
  sent.length = 0
})
afterAll(() => {
  vi.unstubAllGlobals()
})

/** Where a refused change is looked for. */
const LOOKS: Record<string, string> = {
  updatePreferences: '/api/preferences',
  resetLanguagePreference: '/api/preferences',
  updateAccountProfile: '/api/account',
  saveRunSettings: '/api/setup',
  updateRsFollowerMotion: '/api/setup/rs-follower-motion',
  selectHuggingFaceNamespace: '/api/huggingface/session',
  clearHuggingFaceToken: '/api/huggingface/session',
  updateStoragePolicy: '/api/storage/policy',
  connectFennTerminal: '/api/fenn/status',
  disconnectFennTerminal: '/api/fenn/status',
  setFennMode: '/api/fenn/status',
}

// Makes one test per table entry, titled with the operation's name. For `getModel`, the text `GET
// /api/models/{id}` leads to a call with `ID`, and the recorded path has to end in `ESCAPED_ID`.
test.each(Object.entries(requests))('%s', async (name, expected) => {
  const [text, args, body] = typeof expected === 'string' ? readRequest(expected) : expected
  // `Object.entries` gives the names as plain strings and the operations differ in their
  // parameters, so the call goes through one loose signature. The table's type has already checked
  // the arguments of the tuple form.
  const call = api[name as Operation] as (...args: unknown[]) => Promise<unknown>
  await call(...args).catch(() => {}) // The backend refuses everything; only what it got counts here.
  // The change itself goes out first, and a read of the saved state can only follow its refusal.
  // The call was awaited above, so a read made before it settled is recorded by now.
  const [request, ...looks] = sent
  // The content type follows from the expected body: none without a body, zip for the archive,
  // JSON for the rest. `toEqual` treats a missing key and an undefined one alike, so an absent
  // body matches either way.
  expect(request).toEqual({
    request: text.replaceAll('{id}', ESCAPED_ID),
    body,
    contentType: body === undefined ? null : body === ARCHIVE ? 'application/zip' : 'application/json',
  })
  // What was refused may have been saved all the same.
  expect(looks.map((look) => look.request)).toEqual(LOOKS[name] ? [`GET ${LOOKS[name]}`] : [])
})

// Covers arguments that are left out, blank or zero. `getCloudTrainingBillingPrecheck('A100', 0, '
// ')` sends only `model=A100`, whereas the table's call with 2000 and ` act ` adds both, the
// policy trimmed. `getCloudTrainingGpuOptions()` still names the module `lerobot`, its default.
test.each<[string, () => Promise<unknown>, unknown?]>([
  ['GET /api/cloud/auth/me?', () => api.getCloudMe()],
  ['GET /api/account/billing/products', () => api.getBillingProducts({ locale: ' ' })],
  ['GET /api/setup/cameras/stable-id-check', () => api.checkCameraStableIds()],
  ['POST /api/setup/verify-motion/start', () => api.startMotionVerification(0), {}],
  ['POST /api/setup/arm-connection/check', () => api.recheckArmConnection(), {}],
  ['GET /api/actions/1/trajectory', () => api.getActionTrajectory('1')],
  ['GET /api/cloud/training-gpu-options?moduleId=lerobot', () => api.getCloudTrainingGpuOptions()],
  ['GET /api/cloud/training-billing-precheck?model=A100', () => api.getCloudTrainingBillingPrecheck('A100', 0, ' ')],
])('without its options: %s', async (request, call, body) => {
  // The stub refuses these calls too; without the catch, the rejection would end the test before
  // the comparison.
  await call().catch(() => {})
  // Arrays have to match in length as well, so this also asserts that just one request went out.
  expect(sent).toMatchObject([{ request, body }])
})

// Escaping leaves dots alone, and a URL parser resolves them as segments: `/api/projects/..` would
// become `/api/`, and the deletion would go to another address.
test.each(['.', '..'])('an identifier "%s" never leads to another route', (id) => {
  // The error is thrown synchronously, while the path is put together, and not as a rejected
  // promise. That is why the call is wrapped in a function and not awaited.
  expect(() => api.deleteProject(id)).toThrow('cannot stand in a backend path')
  expect(sent).toEqual([])
})

// These operations return their address directly, so strings are compared and `sent` plays no
// part. The `https` base turns into `wss` for sockets, and the identifier `a/b` is escaped as
// `a%2Fb`.
test('stream and socket addresses', () => {
  const mode = { width: 640, height: 480, fps: 30 }
  // The number before the mode ends up in `_`, so 3 gives `_=3`; `getRecordingPreviewUrl` gets
  // none and still carries `_=0`. The mode adds width, height and fps, which are absent where no
  // mode is handed over.
  expect([
    api.getCollectionCameraPreviewStreamUrl('secondary', 0, mode),
    api.getRecordingPreviewUrl('front'),
    api.getRunPreviewUrl('side', 3, mode),
    api.getRecordingWebSocketUrl('a/b'),
    api.getRunWebSocketUrl('run_1'),
  ]).toEqual([
    'https://backend/api/collection/camera-preview-source.mjpeg?role=secondary&_=0&width=640&height=480&fps=30',
    'https://backend/api/recordings/live-preview.mjpeg?camera=front&_=0',
    'https://backend/api/runs/live-preview.mjpeg?camera=side&_=3&width=640&height=480&fps=30',
    'wss://backend/ws/recordings/a%2Fb',
    'wss://backend/ws/runs/run_1',
  ])
})

/**
 * Turns the short form into text, arguments and expected body. `PATCH /api/projects/{id} record`
 * gives the arguments `ID` and `RECORD`, and a body without `left_out`.
 */
function readRequest(expected: string): [string, unknown[], unknown?] {
  // A space separates the parts, so the path itself must not contain one.
  const [method, path, body] = expected.split(' ')
  // A path with `{id}` yields a single argument, placed first. An operation that takes anything
  // else besides a record needs the tuple form.
  const ids = path!.includes('{id}') ? [ID] : []
  if (body === 'record') return [`${method} ${path}`, [...ids, RECORD], { name: 'Grüße', nothing: null }]
  // The third part is not parsed: any word other than `record` stands for an empty object, and
  // none leaves undefined, meaning that no body is expected.
  return [`${method} ${path}`, ids, body && {}]
}
