/*
 * Sets up the arms, cameras and ports, and drives the jobs that calibrate, zero, verify or release
 * the arms. A job is started by one call, followed by reading its status under its id or as the
 * active one, and ended by a stop. The constant passed last tells how a request is treated: job
 * starts go `PATIENTLY`, their status reads `AT_ONCE` and their stops `BEFORE_ALL`. Changes to the
 * stored setup pass through `ofOpenProject`, and two of them also through `saveOrFind`, which gets
 * a read of what is stored.
 */
import { ApiError, isRecord, type JsonObject, stringValue } from './apiError'
import { AT_ONCE, BEFORE_ALL, get, PATIENTLY, path, post, put, queryString, remove, SOON } from './requests'
import { ofOpenProject } from './setupChanges'
import { downloadUrl } from './transfers'
import { saveOrFind } from './writeOrFind'

type ArmRole = 'leader' | 'follower'

export const getSetup = () => get('/api/setup', SOON)
export const saveSetupProfile = (profile: JsonObject) => ofOpenProject(put('/api/setup/profile', profile, SOON))
export const savePorts = (ports: { robot_port: string; leader_port: string }) =>
  ofOpenProject(put('/api/setup/ports', ports, SOON))
export const saveCamera = (binding: JsonObject) => ofOpenProject(put('/api/setup/camera', binding, SOON))
/**
 * The settings serve twice, as the request body and as the outcome that `saveOrFind` gets beside
 * the read of the setup. Their keys must therefore be the ones that the setup uses.
 */
export const saveRunSettings = (settings: JsonObject) =>
  saveOrFind(settings, () => ofOpenProject(put('/api/setup/run-settings', settings, SOON)), getSetup)
export const completeSetup = (options: JsonObject = {}) => ofOpenProject(post('/api/setup/complete', options, SOON))
export const resetSetup = () => ofOpenProject(remove('/api/setup', SOON))
export const getRsFollowerMotion = () => get('/api/setup/rs-follower-motion', SOON)
/**
 * The stored motion comes back under other names than it is sent with, so the read translates it
 * into the shape of the request before `saveOrFind` gets it.
 */
export const updateRsFollowerMotion = (motion: JsonObject) =>
  saveOrFind(
    motion,
    () => ofOpenProject(put('/api/setup/rs-follower-motion', motion, SOON)),
    async () => {
      // This read runs as a callback, so it asks for the stored values when `saveOrFind` calls it
      // and not when the update begins.
      const stored = await getRsFollowerMotion()
      // An answer that is no record has no entries to translate; null stands for nothing found.
      if (!isRecord(stored)) return null
      // Takes the first `stored_` out of each key and leaves other keys as they are:
      // `stored_configured` becomes `configured`. If two keys end up equal, the later entry wins.
      const values = Object.entries(stored).map(([key, value]) => [key.replace('stored_', ''), value])
      // Without a value, a cap that was set means none at all, and one that was not set means the usual one.
      const cap = stored.stored_configured === true ? (stored.stored_max_relative_target_deg ?? 0) : null
      // The cap must come after the spread, because the spread already holds the raw value under
      // the same key. With `stored_configured` true, a stored 12 stays 12 and a stored null
      // becomes 0; with it false, the cap is null whatever is stored.
      return { ...Object.fromEntries(values), max_relative_target_deg: cap }
    },
  )
export const authorizeDevices = (sudoPassword: string) =>
  post('/api/setup/authorize-serial', { sudo_password: sudoPassword })
export const downloadSetupDiagnostics = () => downloadUrl('/api/setup/diagnostics/export')

export const getSerialPorts = () => get('/api/setup/serial-ports', PATIENTLY)
export const getCanRuntime = () => get('/api/setup/can-runtime', SOON)
/**
 * Forced unless the caller says otherwise: a call without arguments asks with `?force=true`, while
 * `{ force: false }` leaves the query out altogether.
 */
export const getCanInterfaces = ({ force = true } = {}) =>
  get(`/api/setup/can-interfaces${force ? '?force=true' : ''}`, PATIENTLY)
export const ensureCanInterface = (channel: string) => post('/api/setup/can-interfaces/ensure', { channel })
/**
 * Shares its route with `persistServoCheck`; the body tells them apart. This one names a single
 * motor and is not tied to the open project.
 */
export const pingServo = (role: ArmRole, motorId: number) =>
  post('/api/setup/servo-check', { role, motor_id: motorId }, SOON)
/**
 * Sends the results already gathered for one arm as a list, where `pingServo` sends a `motor_id`.
 * It changes the setup and so passes through `ofOpenProject`.
 */
export const persistServoCheck = (role: ArmRole, servos: { id: number; name: string; responded: boolean }[]) =>
  ofOpenProject(post('/api/setup/servo-check', { role, servos }, SOON))

export const getCameras = () => get('/api/setup/cameras?probe=true', PATIENTLY)
export const getCameraAccess = () => get('/api/setup/camera-access', SOON)
/**
 * The opposite default of `getCanInterfaces`: the thorough check has to be asked for.
 */
export const checkCameraStableIds = ({ thorough = false } = {}) =>
  get(`/api/setup/cameras/stable-id-check${thorough ? '?thorough=true' : ''}`, PATIENTLY)
export const matchCameraFps = (request: JsonObject) => post('/api/setup/cameras/match-fps', request)

export const startCalibration = (options: JsonObject = {}) => post('/api/calibration/start', options, PATIENTLY)
export const getActiveCalibration = () => get('/api/calibration/active', AT_ONCE)
export const getLatestCalibration = () => get('/api/calibration/latest', AT_ONCE)
export const getCalibration = (jobId: string) => get(path`/api/calibration/${jobId}`, AT_ONCE)
export const nextCalibration = (jobId: string) => post(path`/api/calibration/${jobId}/next`, {}, SOON)
/**
 * Needs the id of the job. `stopActiveCalibration` does the same work for a caller that has none,
 * for example after a reload of the page.
 */
export const stopCalibration = (jobId: string) => post(path`/api/calibration/${jobId}/stop`, {}, BEFORE_ALL)
export const stopActiveCalibration = () => post('/api/calibration/stop-active', {}, BEFORE_ALL)
export const invalidateCalibrationSetup = () => ofOpenProject(post('/api/setup/calibration/invalidate', {}, SOON))

export const startSessionZero = (scope: 'run' | 'verify_motion' = 'run') =>
  post('/api/setup/session-zero/start', { scope }, PATIENTLY)
export const getActiveSessionZero = () => get('/api/setup/session-zero/active', AT_ONCE)
export const getSessionZero = (sessionZeroId: string) => get(path`/api/setup/session-zero/${sessionZeroId}`, AT_ONCE)
export const confirmSessionZero = (sessionZeroId: string) =>
  post(path`/api/setup/session-zero/${sessionZeroId}/confirm`, {}, SOON)
export const stopSessionZero = (sessionZeroId: string) =>
  post(path`/api/setup/session-zero/${sessionZeroId}/stop`, {}, BEFORE_ALL)

/**
 * Without a rate the body is empty and the choice is left to the backend. A rate of 0 counts as
 * none: 30 sends `{ fps: 30 }`, 0 sends `{}`.
 */
export const startMotionVerification = (fps?: number) =>
  post('/api/setup/verify-motion/start', fps ? { fps } : {}, PATIENTLY)
/** The verification that runs now. */
export const getMotionVerificationStatus = () => get('/api/setup/verify-motion/active', AT_ONCE)
export const getLatestMotionVerification = () => get('/api/setup/verify-motion/latest', AT_ONCE)
export const getMotionVerification = (verificationId: string) =>
  get(path`/api/setup/verify-motion/${verificationId}`, AT_ONCE)
export const stopMotionVerification = (verificationId: string) =>
  post(path`/api/setup/verify-motion/${verificationId}/stop`, {}, BEFORE_ALL)
export const stopActiveMotionVerification = () => post('/api/setup/verify-motion/stop-active', {}, BEFORE_ALL)
export const confirmMotionVerification = (verificationId: string) =>
  post(path`/api/setup/verify-motion/${verificationId}/confirm`, {}, SOON)
export const acknowledgeMotionVerificationFailure = (verificationId: string) =>
  post(path`/api/setup/verify-motion/${verificationId}/acknowledge-failure`, {}, SOON)

/** Fails unless the backend says that it let go of the arm: until then nobody may leave the screen. */
export async function confirmReleaseMotionVerification(verificationId: string): Promise<JsonObject> {
  // Kept in a variable because the error below has to name the same path as the request.
  const releasePath = path`/api/setup/verify-motion/${verificationId}/confirm-release`
  const answer = await post(releasePath, {}, PATIENTLY)
  // An answer that is no record becomes an empty one, so it fails the test below and ends in the
  // same error as a refusal.
  const record = isRecord(answer) ? answer : {}
  // Compares with `true` itself, so a missing field, 1 or the text "true" does not count as a
  // release.
  if (record.released === true) return record
  // The request succeeded and just its content is wanting, hence the status 200. The error is
  // built by hand with a code, name and context, so that callers can handle it like an error sent
  // by the backend.
  throw new ApiError(
    releasePath,
    'Backend did not confirm that motion verification released hardware ownership.',
    200,
    answer,
    {
      code: 4203,
      errorName: 'setup.motion_verification.conflict',
      domain: 'setup',
      retryable: false,
      context: {
        active_workflow: 'verify_motion',
        verification_id: String(record.verification_id ?? record.verificationId ?? verificationId),
        status: stringValue(record.status),
        phase: stringValue(record.phase),
        required_action: 'confirm_release',
      },
    },
  )
}

export const getGravityCompensationProbe = () => get('/api/setup/gravity-compensation/probe', PATIENTLY)
export const downloadGravityCompensationDiagnosticLogs = () =>
  downloadUrl('/api/setup/gravity-compensation/diagnostics/logs')
/** Where there is no such work, and where there is none now, no arm is held by it. */
export const getActiveGravityCompensation = () =>
  get('/api/setup/gravity-compensation/active', AT_ONCE).catch((error: unknown) => {
    // These two codes alone become null. An error without a code counts as 0, matches neither and
    // is thrown on, as is a lost connection, because null would tell the caller that no arm is
    // held.
    if (error instanceof ApiError && [4301, 4302].includes(error.code ?? 0)) return null
    throw error
  })
export const startGravityCompensation = () => post('/api/setup/gravity-compensation/start', {}, PATIENTLY)
export const getGravityCompensation = (sessionId: string) =>
  get(path`/api/setup/gravity-compensation/${sessionId}`, AT_ONCE)
export const stopGravityCompensation = (sessionId: string) =>
  post(path`/api/setup/gravity-compensation/${sessionId}/stop`, {}, BEFORE_ALL)
export const stopActiveGravityCompensation = () => post('/api/setup/gravity-compensation/stop-active', {}, BEFORE_ALL)

export const getArmConnection = (projectId?: string) =>
  get(`/api/setup/arm-connection${queryString({ project_id: projectId })}`, SOON)
export const recheckArmConnection = (projectId?: string) =>
  post(`/api/setup/arm-connection/check${queryString({ project_id: projectId })}`)
