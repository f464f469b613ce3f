/*
 * Checks the way of a recorded action from the backend's answer to a row on the screen. Answers
 * are first unwrapped and read into one shape, on which the checks of robot types, names and dates
 * and the finished list build. The display language is shared state, so tests that compare
 * translated or dated text set it first.
 */
import { afterEach, expect, test } from 'vitest'
import { readActionJob } from '../../shared/arms/actionJob'
import { setLanguage, t } from '../../shared/i18n'
import {
  actionDateTimeText,
  actionListItems,
  actionListRobotLabel,
  actionRobotTypesCompatible,
  isActionNameTaken,
  readAction,
} from './actionRecord'
import { buildActivityListViewModel } from './activityListViewModel'

// Undoes the language a test has set, so that the next one does not inherit it.
afterEach(() => setLanguage('zh'))

const rows = [{ action_id: 'a', name: 'Wave' }]

// The reader puts the answer under an `actions` key before unwrapping it, so a bare array and the
// nested forms take the same path.
test.each([[rows], [{ items: rows }], [{ actions: rows }], [{ actions: { items: rows } }]])(
  'the actions are found in %j',
  (answer) => {
    expect(actionListItems(answer)).toMatchObject([{ id: 'a', name: 'Wave' }])
  },
)

test('an answer without actions is an empty list, and a strange entry an action without id', () => {
  expect([null, 'text', {}, { items: 'none' }].map(actionListItems)).toEqual([[], [], [], []])
  // Such entries are kept rather than dropped, so the list has as many actions as the answer has
  // entries.
  expect(actionListItems([3, null])).toMatchObject([{ id: '' }, { id: '' }])
})

test('a blank first id means none, while the first robot type that says something counts', () => {
  const action = {
    action_id: ' ',
    id: 'x',
    recorded_robot_model: '',
    robotType: 'SO101',
    frame_count: 0,
    duration_s: 'x',
  }
  // The blank `action_id` hides the usable `id`, whereas an empty robot model is passed over for
  // the next field. A frame count of 0 is a real number and must not turn into null, unlike the
  // unreadable duration.
  expect(readAction(action)).toMatchObject({ id: '', robotType: 'SO101', frameCount: 0, durationS: null })
})

// `so_follower` fits both numbered SO arms, but these do not fit each other. Other types, the
// virtual arm among them, must be equal after trimming and lowering the case. An empty type on
// either side fits.
test.each([
  { recorded: 'so_follower', current: 'so101_follower', fits: true },
  { recorded: 'SO100_follower', current: ' so_follower', fits: true },
  { recorded: 'so100_follower', current: 'so101_follower', fits: false },
  { recorded: 'so100_follower', current: 'vantorel_virtual_so100_follower', fits: false },
  { recorded: 'so_follower', current: 'halvek_k330_rs_follower', fits: false },
  { recorded: '', current: 'halvek_k330_rs_follower', fits: true },
  { recorded: 'so101_follower', current: '', fits: true },
])('an action from "$recorded" on "$current": $fits', ({ recorded, current, fits }) => {
  expect(actionRobotTypesCompatible(recorded, current)).toBe(fits)
})

// Case and punctuation are stripped before the lookup: "SO-101 follower" becomes "so101follower",
// which is in the list of SO arms. Types outside that list go to the general label formatter.
test.each([
  ['SO-101 follower', 'SOARM'],
  ['vantorel_virtual_so100_follower', 'SOARM'],
  ['halvek_k330_rs_follower', 'K330 RS'],
  ['Workshop arm', 'Workshop arm'],
  ['', ''],
])('the arm "%s" is called "%s"', (type, label) => {
  expect(actionListRobotLabel(type)).toBe(label)
})

test('a name is taken whatever its letters and blanks, but not by the action that has it', () => {
  const actions = actionListItems([...rows, { name: 'No id' }])
  expect(isActionNameTaken(actions, ' WAVE ')).toBe(true)
  // The action's own id is excepted, so saving it under its present name is no clash.
  expect(isActionNameTaken(actions, 'wave', 'a')).toBe(false)
  // An empty exception excludes nothing. If it were compared with the ids, it would skip the
  // action that has none.
  expect(isActionNameTaken(actions, 'no ID', '')).toBe(true)
})

test('the time of an action is told in the language of the screen, and a text that is none as it is', () => {
  setLanguage('en')
  // A date and time without an offset is parsed as local time.
  expect(actionDateTimeText('2026-03-04T17:06:00')).toBe('Mar 4, 05:06 PM')
  setLanguage('zh')
  expect(actionDateTimeText('2026-03-04T17:06:00')).toBe('3月4日 17:06')
  // Text that parses to no valid date comes back unchanged.
  expect(actionDateTimeText('—')).toBe('—')
})

test('the list is newest first and leaves out what is being recorded', () => {
  setLanguage('en')
  const list = (machineState: string, job: object) =>
    buildActivityListViewModel({
      actions: actionListItems([
        { action_id: 'old', created_at: '2026-01-01', robot_type: 'so101_follower', frame_count: 30, duration_s: 2.96 },
        { action_id: 'b', created_at: '2026-02-01', name: 'Two', frame_count: 0 },
        { action_id: 'c', created_at: '2026-02-01', robot_type: 'K330 RS' },
        { name: 'Undated' },
      ]),
      robotType: 'so101_follower',
      selectedId: 'old',
      machineState,
      job: readActionJob(job),
      t,
    })
  const resting = list('idle', {})
  // "c" and "b" share a date, so the greater id comes first. "c" has no name and shows its id, and
  // the undated action counts as time 0 and goes last.
  expect(resting.map(({ name }) => name)).toEqual(['c', 'Two', 'old', 'Undated'])
  expect(resting[0]).toMatchObject({
    runnable: false,
    runnableLabel: 'Incompatible',
    frames: '—',
    robotType: 'K330 RS',
  })
  // 2.96 seconds round to "3.0s", and equal robot types make the action runnable.
  expect(resting[2]).toMatchObject({ selected: true, duration: '3.0s', runnable: true, playingActive: false })
  // Without an id there is nothing to select or act on.
  expect(resting[3]).toMatchObject({ targetId: '', selected: false })
  // Left out because of the state `recording`, although this action already has 30 frames.
  expect(list('recording', { action_id: 'old' }).map(({ name }) => name)).not.toContain('old')
  // Here the frame count of 0 removes the action, since the machine no longer records.
  expect(list('homing', { action_id: 'b' }).map(({ name }) => name)).not.toContain('Two')
  // A playback keeps its row, which must stay in the list to be marked as playing.
  expect(list('playing_back', { action_id: 'old' })[2]).toMatchObject({ targetId: 'old', playingActive: true })
})
