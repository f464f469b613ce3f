/*
 * Checks how backend answers about the arm's work are read: the runtime state, the end of a job,
 * the readiness of the follower arm and the time limit typed for a playback. The tables pin down
 * which field wins when several disagree. The observation test applies its steps in order, each on
 * the result of the one before.
 */
import { expect, test } from 'vitest'
import { actionJobIsTerminal, readActionJob } from '../../shared/arms/actionJob'
import { actionRuntimeObservationTransition, NOT_OBSERVED, readActionRuntime } from '../../shared/arms/actionRuntime'
import { actionFollowerReadinessKind } from './armReadiness'
import { parsePlaybackDurationLimitS } from './playbackDuration'

// A named motion such as `playing_back` is active even when `busy` is false, while `preparing`
// follows that flag. `idle` together with `busy` reads as `busy`, so a contradiction never looks
// like rest.
test.each([
  [
    { machine_state: 'idle', busy: false },
    { machineState: 'idle', active: false },
  ],
  [
    { machine_state: 'preparing', busy: false },
    { machineState: 'preparing', active: false },
  ],
  [
    { machine_state: 'preparing', busy: true },
    { machineState: 'preparing', active: true },
  ],
  [
    { machineState: ' Playing_Back ', busy: false },
    { machineState: 'playing_back', active: true },
  ],
  [
    { machine_state: 'homing', active_job: { id: 7 } },
    { machineState: 'homing', active: true },
  ],
  [
    { machine_state: 'idle', busy: true },
    { machineState: 'busy', active: true },
  ],
  [
    { machine_state: 'busy', active_job: { status: 'Damped-Hold' } },
    { dampedHold: true, active: true },
  ],
  [
    { machine_state: 'idle', released: true, busy: false },
    { dampedHold: false, active: false },
  ],
])('the runtime %j reads as %j', (record, runtime) => {
  // Compares the listed fields alone; others in the result may differ.
  expect(readActionRuntime(record)).toMatchObject(runtime)
})

// A status that is given decides before the phase: `running` with the phase `failed` has not
// ended. The phase counts when the status is null or absent.
test.each([
  [{ status: 'stopped', phase: 'awaiting_finalize' }, false],
  [{ phase: 'failed' }, true],
  [{ status: null, phase: 'Completed' }, true],
  [{ status: 'cancelled' }, false],
  [{ status: 'running', phase: 'failed' }, false],
  [{}, false],
])('the job %j has ended: %s', (job, ended) => {
  expect(actionJobIsTerminal(readActionJob(job))).toBe(ended)
})

test('an answer that was overtaken changes nothing, and a failed read ends no doubt', () => {
  const idle = readActionRuntime({ machine_state: 'idle', busy: false })
  const apply = actionRuntimeObservationTransition
  // Generation 3 marks the state as awaiting the truth, while the idle snapshot from generation 1
  // is kept.
  const started = apply(apply(NOT_OBSERVED, { generation: 1, snapshot: idle }), { generation: 3, awaitingTruth: true })
  // Generation 2 is older than 3, so the very same object has to come back, not an equal copy.
  expect(apply(started, { generation: 2, snapshot: idle })).toBe(started)
  // The error is noted beside the old snapshot, and the state still awaits the truth.
  const failed = apply(started, { generation: 4, error: 'gone' })
  expect(failed).toMatchObject({ snapshot: idle, awaitingTruth: true, error: 'gone' })
  // An equal generation is not outdated. Its snapshot settles the doubt and clears the error.
  expect(apply(failed, { generation: 4, snapshot: idle })).toMatchObject({ awaitingTruth: false, error: '' })
})

// The follower's own status outranks the overall one in both directions. In the last row a warning
// makes the arm `unavailable` despite its `connected` status.
test.each([
  [{ status: 'connected', actual: { follower_status: 'error' } }, 'disconnected'],
  [{ status: 'disconnected', actual: { follower_status: 'READY' } }, 'connected'],
  [{ status: 'Connected' }, 'connected'],
  [{ status: 'checking' }, 'unknown'],
  [{}, 'unknown'],
  [{ status: 'connected', warnings: [{ message: 'The port list is old' }] }, 'unavailable'],
])('the arm of %j is %s', (connection, kind) => {
  expect(actionFollowerReadinessKind(connection)).toBe(kind)
})

// Blank text counts as missing, although JavaScript would convert it to 0. The limit of 7200 is
// itself allowed, and half a second comes out as 1.
test.each([
  ['', 'activity.playback.durationRequired'],
  ['  ', 'activity.playback.durationRequired'],
  ['0', 'activity.playback.durationInvalid'],
  ['-5', 'activity.playback.durationInvalid'],
  ['abc', 'activity.playback.durationInvalid'],
  ['7200.5', 'activity.playback.durationMax'],
  ['7200', 7200],
  ['0.5', 1],
  [' 45 ', 45],
])('a playback of "%s" seconds: %s', (text, result) => {
  const { errorKey, seconds } = parsePlaybackDurationLimitS(text)
  // On success `errorKey` has to be null or undefined; an empty string would be compared in place
  // of the seconds.
  expect(errorKey ?? seconds).toBe(result)
})
