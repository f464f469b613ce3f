/*
 * These tests feed small run records and log answers to the three exported builders and compare
 * the finished text. English is set once for the module, because the health labels come out of the
 * real translator. The records hold just the fields a case turns on, so the expectations also pin
 * what happens to absent ones.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import { buildRunConnectionHealth, buildRunDiagnosticsViewModel, deploymentLogText } from './runDiagnosticsViewModel'

setLanguage('en')

test('the diagnosis has the words of the backend, the error last', () => {
  const run = { run_id: 'r', policy_type: 'act', run_backend: 'local_inference', error: { code: 6013 } }
  // Empty values drop out of the line, but two entries have a word for absence: with no gravity
  // field the feedforward reads "on", since only an explicit false turns it off.
  expect(buildRunDiagnosticsViewModel(run).meta).toBe(
    'run_id: r · policy: act · policy_server: local · gravity_feedforward: on · error_code: 6013',
  )
})

test('the error stands first in the log, unless the log names it', () => {
  const log = (logs: object) => buildRunDiagnosticsViewModel({ run_id: 'r', error_message: 'No arm', ...logs }).logText
  // Both logs are "a" and collapse into one; a blank line parts it from the error.
  expect(log({ robot_client_log_excerpt: 'a', preparation_log: 'a' })).toBe('No arm\n\na')
  expect(log({ robot_client_log_excerpt: 'Sorry: No arm' })).toBe('Sorry: No arm')
})

test.each([
  { run: { inference_deployment_id: 'd' }, id: 'd' },
  { run: { inference_deployment_id: 'd', run_backend: 'CLOUD' }, id: 'd' },
  { run: { inference_deployment_id: 'd', run_backend: 'local_inference' }, id: '' },
  { run: { inference_deployment_id: 'local_run_1' }, id: '' },
  { run: { inference_deployment_id: 'd', local_record: true }, id: '' },
])('$run can be looked into in the cloud as "$id"', ({ run, id }) => {
  expect(buildRunDiagnosticsViewModel(run).deploymentId).toBe(id)
})

test('only the backend judges the connection', () => {
  const health = (connection_health?: object) => buildRunConnectionHealth({ connection_health }, t)
  expect(health({})).toBeNull()
  // Status is matched exactly, so the capitalised "Stalled" falls back to stable, and a latency of
  // 9000 ms does not change the tone.
  expect(health({ status: 'Stalled', last_latency_ms: 9000 })).toMatchObject({ tone: 'good', statusLabel: 'Stable' })
  expect(health({ status: 'unstable', last_latency_ms: 87.5, watchdog_fails: 3 })).toEqual({
    tone: 'warn',
    statusLabel: 'Unstable',
    latencyText: 'Downlink latency 87.5 ms',
    watchdogText: 'Watchdog rejections (recent log): 3',
  })
})

test('the log of a deployment is one text or a list', () => {
  expect(deploymentLogText({ text: 'x', items: [{ text: 'y' }] })).toBe('x')
  // The empty entry yields no text and is filtered out, so it leaves no blank line.
  expect(deploymentLogText({ logs: { items: [{ message: 'a' }, { content: 'b' }, {}] } })).toBe('a\nb')
  expect(deploymentLogText(null)).toBe('')
})
