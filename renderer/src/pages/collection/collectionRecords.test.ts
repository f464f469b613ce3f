/*
 * Checks the tolerant readers that turn loosely shaped records into values for the page: lists
 * under several nestings, numbers under several names, the second camera and the form values in
 * the address. Each table pairs an input with the one result expected, so a new accepted shape is
 * a new row.
 */
import { expect, test } from 'vitest'
import { collectionListItems } from '../../shared/collection'
import {
  collectionHashQuery,
  collectionQueryPrefill,
  collectionSecondaryPreview,
  firstOptionalNumber,
} from './collectionRecords'

const RECORDS = [{ id: 'r1' }]

test.each([
  { recordings: RECORDS },
  { recordings: { items: RECORDS, recordings: [] } },
  { recordings: { recordings: RECORDS } },
  { recordings: { recordings: { items: RECORDS } } },
  { recordings: 'none', items: RECORDS },
])('the recordings in %o are found', (payload) => {
  expect(collectionListItems(payload, 'recordings')).toEqual(RECORDS)
})

// An array is skipped even though [5] would convert to 5, and an unreadable text passes the turn
// to the next name. An empty text does not: it gives 0 and hides b.
test.each([
  [{ a: '', b: 7 }, 0],
  [{ a: null, b: '7' }, 7],
  [{ a: [5], b: 7 }, 7],
  [{ a: 'soon', b: 7 }, 7],
  [{ a: 'soon' }, null],
])('the first number of a and b in %o is %s', (record, number) => {
  expect(firstOptionalNumber(record, 'a', 'b')).toBe(number)
})

// Index 0 is a real camera, a blank path is none. Outside front_side the role and index are not
// looked at, so the last row reads "secondary" despite its role.
test.each([
  [{ camera_setup_mode: 'FRONT_SIDE ', camera_wrist_role: 'Gripper', camera_wrist_index: 0 }, true, 'gripper'],
  [{ cameraSetupMode: 'front_side', cameraWristRole: 'side', cameraWristIndex: ' ' }, false, 'side'],
  [{ camera_setup_mode: 'front_only', camera_wrist_role: 'side', camera_wrist_index: 2 }, false, 'secondary'],
])('the second camera of %o can be shown: %s', (setup, enabled, name) => {
  expect(collectionSecondaryPreview(setup)).toEqual({ enabled, labelKey: `collection.preview.${name}` })
})

// The plus sign decodes to a space that is then trimmed, and "abc" is dropped because only digits
// pass.
test('the address hands over a task and whole numbers, and nothing behind a second question mark', () => {
  const query = collectionHashQuery('#/collection?task=+Pick%20cube&episodes=12&duration=abc?task=other')
  expect(collectionQueryPrefill(query)).toEqual({ task: 'Pick cube', episodes: '12', duration: '' })
})
