/*
 * Turns loosely shaped backend records into text for the run page: a one-line diagnosis with its
 * log, the health of the connection, and the log and details of a deployment. Fields are looked up
 * under snake-case and often camel-case names, and missing ones become empty strings that are
 * filtered out before joining. Each builder works from its argument alone and keeps no state
 * between calls.
 */
import { describeTaskError } from '../../shared/api'
import type { Translator } from '../../shared/i18n'
import { asRecord, firstPresent, type JsonObject } from '../../shared/records/record'
import { runId, runInferenceMode } from '../../shared/run'
import { runBackendValue, str, text } from './runRecords'

interface RunConnectionHealth {
  tone: 'good' | 'warn' | 'bad'
  statusLabel: string
  latencyText: string
  watchdogText: string
}

interface RunDiagnosticsViewModel {
  runId: string
  meta: string
  logPath: string
  logText: string
  /** Empty unless the run has a place in the cloud that can be looked into. */
  deploymentId: string
}

/** The backend's own words, for whoever looks into a fault. */
export function buildRunDiagnosticsViewModel(run: JsonObject): RunDiagnosticsViewModel {
  // A code inside the error object wins over a flat one: with error { code: 6013 } the line ends
  // in 6013 even if error_code says something else. The flat field counts only when the nested
  // code is null or undefined.
  const errorCode = firstPresent(asRecord(firstPresent(run, 'error', 'error_detail', 'errorDetail')), 'code')
  const code = errorCode ?? firstPresent(run, 'error_code', 'errorCode')
  return {
    runId: runId(run),
    meta: diagnosticLines([
      ['run_id', runId(run)],
      ['policy', text(run, 'policy_type', 'policyType')],
      ['run_stage', text(run, 'run_stage', 'runStage')],
      ['deployment', text(run, 'inference_deployment_status', 'inferenceDeploymentStatus')],
      ['policy_server', run.run_backend === 'local_inference' ? 'local' : 'remote'],
      ['client_mode', text(run, 'robot_client_mode', 'robotClientMode')],
      [
        'gravity_feedforward',
        firstPresent(run, 'gravity_feedforward_enabled', 'gravityFeedforwardEnabled') === false ? 'off' : 'on',
      ],
      ['gravity_scale', text(run, 'gravity_feedforward_scale', 'gravityFeedforwardScale')],
      ['control_fps', text(run, 'control_fps', 'controlFps')],
      ['policy_device', text(run, 'policy_device', 'policyDevice')],
      ['error_code', code ? str(code, '') : ''],
    ]).join(' · '),
    logPath: text(run, 'log_path', 'logPath'),
    logText: logText(run),
    deploymentId: inspectableDeploymentId(run),
  }
}

/**
 * Pairs with an empty value vanish, label included, so callers can list every field without
 * checking it first. The order of the pairs is the order of the output.
 */
function diagnosticLines(pairs: readonly (readonly [label: string, value: string])[]): string[] {
  return pairs.filter(([, value]) => value).map(([label, value]) => `${label}: ${value}`)
}

/** The error that the operator saw comes first, unless the logs name it anyway. */
function logText(run: JsonObject): string {
  const error = describeTaskError(run).trim()
  // The set removes a log that arrives identically under both fields and keeps insertion order, so
  // the client log stays ahead of the preparation log.
  const logs = new Set(
    [
      text(run, 'robot_client_log_excerpt', 'robotClientLogExcerpt'),
      text(run, 'preparation_log', 'preparationLog'),
    ].filter(Boolean),
  )
  // An empty error is contained in every string, so it counts as named once there is a log.
  // Without logs it is put first as an empty string, and the filter below removes it.
  const isNamed = [...logs].some((log) => log.includes(error))
  return [...(isNamed ? [] : [error]), ...logs].filter(Boolean).join('\n\n')
}

/**
 * The id survives only if nothing marks the run as local: not its prefix, not a flag, not its
 * backend. A run that names no backend keeps its id, so "d" alone gives "d", while "local_run_1"
 * gives an empty string.
 */
function inspectableDeploymentId(run: JsonObject): string {
  const id = text(run, 'inference_deployment_id', 'inferenceDeploymentId')
  const isLocal = /^local_(record|run)_/.test(id) || run.local_record === true || run.localRecord === true
  const backend = runBackendValue(run)
  return isLocal || (backend && runInferenceMode(backend) !== 'cloud') ? '' : id
}

/**
 * Each status maps to a tone and a translation key. The const assertion keeps the pairs as literal
 * tuples, so destructuring yields exact types for the tone and for the key given to the
 * translator.
 */
const HEALTH = {
  ok: ['good', 'run.connection.stable'],
  unstable: ['warn', 'run.connection.unstable'],
  stalled: ['bad', 'run.connection.stalled'],
} as const

/** How well the arm hears its policy; the backend alone judges. Null when it says nothing. */
export function buildRunConnectionHealth(run: JsonObject, t: Translator): RunConnectionHealth | null {
  const health = asRecord(run.connection_health)
  if (Object.keys(health).length === 0) return null
  // Any status other than the two exact words, a missing one included, is shown as stable. This
  // also guarantees that the lookup in HEALTH finds an entry.
  const status = health.status === 'stalled' || health.status === 'unstable' ? health.status : 'ok'
  const { last_latency_ms: ms, watchdog_fails: fails } = health
  const [tone, label] = HEALTH[status]
  return {
    tone,
    statusLabel: t(label),
    latencyText: typeof ms === 'number' ? t('run.connection.latency', { ms }) : t('run.connection.latencyUnknown'),
    watchdogText: t('run.connection.watchdog', { count: typeof fails === 'number' ? fails : 0 }),
  }
}

/** One text, or the messages of a list. */
export function deploymentLogText(answer: unknown): string {
  const record = asRecord(answer)
  // "logs" can be the text itself or an object that holds a list. In the second case no text is
  // found here and the entries are read below.
  const whole = text(record, 'text', 'logs')
  if (whole) return whole
  // A list directly on the answer is preferred to one nested under "logs". Anything that is not an
  // array is treated as an empty list, so the result is then an empty string.
  const entries = firstPresent({ own: record.items, inner: asRecord(record.logs).items }, 'own', 'inner')
  return (Array.isArray(entries) ? entries : [])
    .map((entry) => text(asRecord(entry), 'content', 'message', 'text'))
    .filter(Boolean)
    .join('\n')
}

export function deploymentDetailText(answer: unknown): string {
  const deployment = asRecord(answer)
  // The first name of each row doubles as the label, so the output reads the same whichever
  // spelling the backend used.
  const fields = [
    ['source_job_id', 'sourceJobId'],
    ['source_model_id', 'sourceModelId'],
    ['inference_target', 'inferenceTarget'],
    ['policy_type', 'policyType'],
    ['policy_device', 'policyDevice'],
    ['actions_per_chunk', 'actionsPerChunk'],
    ['chunk_size_threshold', 'chunkSizeThreshold'],
    ['status'],
    ['server_address', 'serverAddress'],
    ['created_at', 'createdAt'],
    ['updated_at', 'updatedAt'],
  ] as const
  // Several names can carry the deployment's id; whichever supplies it, the line is labelled "id".
  const ids = ['inference_deployment_id', 'inferenceDeploymentId', 'deployment_id', 'deploymentId', 'id']
  return diagnosticLines([
    ['id', text(deployment, ...ids)],
    ...fields.map((names) => [names[0], text(deployment, ...names)] as const),
    ['error', describeTaskError(deployment)],
  ]).join('\n')
}
