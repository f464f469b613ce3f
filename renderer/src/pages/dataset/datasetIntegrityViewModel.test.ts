/*
 * Checks how the integrity check's status drives its button, and how a report's sections are
 * divided into those with problems and those without. The statuses vary in case, and one is
 * unknown. The sections contradict themselves on purpose, with a passing status beside a failing
 * issue.
 */
import { expect, test } from 'vitest'
import {
  buildDatasetIntegrityModalViewModel,
  datasetIntegrityButtonState,
  isTerminalIntegrityStatus,
} from './datasetIntegrityViewModel'

test.each([
  { status: 'PENDING', state: 'active', over: false },
  { status: 'cancelling', state: 'active', over: false },
  { status: 'ready', state: 'report', over: true },
  { status: 'Failed', state: 'report', over: true },
  { status: 'cancelled', state: 'idle', over: true },
  // Unknown to this version: a new check can be asked for, and this one is still followed.
  { status: 'queued', state: 'idle', over: false },
])('a check that is $status makes the button $state', ({ status, state, over }) => {
  // The same raw status goes to both functions, since the button and the end of following are
  // decided apart.
  expect(datasetIntegrityButtonState({ status }).state).toBe(state)
  expect(isTerminalIntegrityStatus(status)).toBe(over)
})

test('a section with a problem never counts as passed', () => {
  const sections = [
    { id: 'a', status: 'pass', issues: [{ severity: 'fail', message: 'broken' }] },
    { id: 'b', issues: [{ severity: 'info', message: 'read' }, 'noise'] },
    { id: 'c', status: 'pass', issues: [{ severity: 'error', message: 'odd' }] },
    { id: 'd', status: 'warn' },
  ]
  const { problemSections, cleanSections, counts } = buildDatasetIntegrityModalViewModel({
    status: 'ready',
    report: { sections, overall: { pass: 3 } },
  })
  // 'c' has a severity outside the known ones, which is read as a warning. 'd' is listed for its
  // status alone and has no problem to show.
  expect(problemSections.map(({ id, problems }) => [id, problems[0]?.severity])).toEqual([
    ['a', 'fail'],
    ['c', 'warn'],
    ['d', undefined],
  ])
  // 'b' has no status and so becomes 'skipped'. Its plain text issue is dropped, as it is no
  // record.
  expect(cleanSections).toMatchObject([{ id: 'b', status: 'skipped', infos: ['read'] }])
  // The counts are those the report states, not a tally of the sections, and the absent ones
  // become 0.
  expect(counts).toEqual({ pass: 3, warn: 0, fail: 0, skipped: 0 })
})
