/*
 * Guards the rules by which a run counts as holding the arm, as over, or as live. Status words
 * alone do not settle it: flags and a process id can keep a stopped run active. The later tests
 * follow a message of the live channel from its check, through its merge into the list, to the
 * point where a newer list retires it.
 */
import { expect, test } from 'vitest'
import type { JsonObject } from './records/record'
import {
  isActiveRun,
  mergeLiveRun,
  runErrorFromWebSocketPayload,
  runFiniteNumber,
  runFromWebSocketPayload,
  runId,
  runLiveSnapshotForRuns,
  runStateIsTerminal,
  runStopPending,
} from './run'

// "cancelled" is in none of the status lists, so it is neither active nor over. A `phase` is not
// read at all. The process id "0" counts as a number and holds the arm, while an empty one does
// not, and the text 'true' is no flag.
test.each<{ run: JsonObject; active: boolean; terminal: boolean }>([
  { run: { status: ' Running ' }, active: true, terminal: false },
  { run: { status: 'queued' }, active: true, terminal: false },
  { run: { status: 'damped_hold' }, active: true, terminal: false },
  { run: { status: 'completed' }, active: false, terminal: true },
  { run: { status: 'cancelled' }, active: false, terminal: false },
  { run: { status: 'failed', phase: 'damped_hold' }, active: false, terminal: true },
  // The status is over, the arm is not free.
  { run: { status: 'failed', lifecycle_control_required: true }, active: true, terminal: false },
  { run: { status: 'stopped', hardwareOwnershipActive: true }, active: true, terminal: false },
  { run: { status: 'stopped', inference_stop_pending: true }, active: true, terminal: false },
  { run: { status: 'stopped', robot_client_pid: '0' }, active: true, terminal: false },
  { run: { status: 'stopped', robot_client_pid: null, robotClientPid: 12 }, active: true, terminal: false },
  { run: { status: 'stopped', robot_client_pid: '', stop_pending: 'true' }, active: false, terminal: true },
])('$run has the arm: $active, is over: $terminal', ({ run, active, terminal }) => {
  expect([isActiveRun(run), runStateIsTerminal(run)]).toEqual([active, terminal])
  expect(isActiveRun(null) || runStopPending(undefined)).toBe(false)
})

// An object under `run_id` is present and decides alone, so the usable `id` beside it is not
// tried.
test('an identity or a number is taken from texts and numbers only', () => {
  expect([{ run_id: 42 }, { runId: ' r ' }, { run_id: {}, id: 'r' }, { run_id: true }].map(runId)).toEqual([
    '42',
    'r',
    '',
    '',
  ])
  // Empty text must give null, since `Number('')` would be 0 and pass for a process id.
  expect(['0', '', {}, null, 'x'].map(runFiniteNumber)).toEqual([0, null, null, null, null])
})

/**
 * The smallest record that passes as whole. Task text and client status may be empty, but the
 * stage and both times may not.
 */
const frame = {
  run_id: 'run_1',
  status: 'running',
  task_text: '',
  robot_client_status: '',
  run_stage: 'model_uploading',
  created_at: '2026-01-01T12:00:00Z',
  updated_at: '2026-01-01T12:00:00Z',
}

test('only a whole record counts as live', () => {
  const read = (changes: object, type = 'run_state') =>
    runFromWebSocketPayload({ type, run: { ...frame, ...changes } }) !== null
  expect(read({})).toBe(true)
  // Each change breaks one field. The filter keeps those that still pass, so a failure shows which
  // one slipped through.
  const broken = [{ run_id: {} }, { status: 'mystery' }, { task_text: null }, { run_stage: ' ' }, { updated_at: 5 }]
  expect(broken.filter((changes) => read(changes))).toEqual([])
  expect(read({}, 'error')).toBe(false)
})

// The code comes from the message itself, so 1000 stays and the 999 in the detail is dropped along
// with the debug text.
test('an error is told without its technical text', () => {
  const detail = {
    name: 'system.unknown',
    user_message: ' Sorry ',
    debug_message: 'at 0x1',
    retryable: true,
    code: 999,
  }
  const message = { type: 'error', run_id: 'run_1', code: 1000, detail }
  expect(runErrorFromWebSocketPayload(message)).toEqual({
    run_id: 'run_1',
    code: 1000,
    name: 'system.unknown',
    user_message: 'Sorry',
    retryable: true,
  })
  // Each of these alone voids the message: the wrong type, a code that is text, the code 200, no
  // run, or a detail without a name.
  const broken = [{ type: 'run_state' }, { code: '1000' }, { code: 200 }, { run_id: '' }, { detail: {} }]
  for (const changes of broken) expect(runErrorFromWebSocketPayload({ ...message, ...changes })).toBeNull()
})

// A run that is not listed goes first. Where there is nothing to merge, the very same array comes
// back, which `toBe` checks.
test('the live record stands in the place of the listed one', () => {
  const listed = [
    { run_id: 'run_1', status: 'starting' },
    { run_id: 'run_2', status: 'stopped' },
  ]
  expect(mergeLiveRun(listed, frame)).toEqual([frame, listed[1]])
  expect(mergeLiveRun(listed, { runId: 'run_3' })).toEqual([{ runId: 'run_3' }, ...listed])
  expect(mergeLiveRun(listed, frame, false)).toBe(listed)
  expect(mergeLiveRun(listed, { run_id: {} })).toBe(listed)
})

const at = (seconds: number) => `2026-01-01T12:00:${String(seconds).padStart(2, '0')}Z`

// The end is retired by a listed run that is active and changed later, even a different one: run_2
// at second 11 beats an end at 10. If either time is missing, the active run wins. A queued run
// does not have the arm yet and retires nothing.
test.each([
  { ended: undefined, listed: { run_id: 'run_1', status: 'starting', updated_at: at(1) }, counts: false },
  { ended: at(10), listed: { run_id: 'run_1', status: 'running', updated_at: at(5) }, counts: true },
  { ended: at(10), listed: { run_id: 'run_1', status: 'running' }, counts: false },
  { ended: at(10), listed: { run_id: 'run_2', status: 'starting', updated_at: at(11) }, counts: false },
  { ended: undefined, listed: { run_id: 'run_1', status: 'queued' }, counts: true },
])('an end at $ended still counts beside $listed: $counts', ({ ended, listed, counts }) => {
  const live = { run_id: 'run_1', status: 'stopped', updated_at: ended }
  expect(runLiveSnapshotForRuns([listed], live, true, true)).toBe(counts ? live : null)
  // Unless the list is said to be newer, the live record stays whatever the list holds.
  expect(runLiveSnapshotForRuns([listed], live)).toBe(live)
})
