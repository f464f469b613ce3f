/*
 * Checks the pure helpers behind the data location settings, from raw answers of the shell to
 * button states, percentages and texts. Inputs go through the parsers first wherever a helper
 * takes a parsed value, so parsing and display are tested together. The language is set once for
 * the whole file, since the expected texts are English.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import {
  type DataMigrationProgress,
  dataLocationBytesText,
  dataLocationChangeButton,
  dataMigrationErrorMessage,
  dataMigrationFailureText,
  dataMigrationPercent,
  dataRootNearPathLimit,
  migrationLinkFailureLikelyDeep,
  parseDataLocationSnapshot,
  parseDataMigrationPreflight,
  parseDataMigrationProgress,
  parseDataMigrationResult,
} from './dataLocationViewModel'

setLanguage('en')

test.each([
  { answer: { platform: 'win32', canChange: true }, button: 'enabled' },
  { answer: { platform: 'win32', canChange: true, migrating: true }, button: 'disabled' },
  { answer: { platform: 'win32', canChange: true, blockedReason: 'env_override' }, button: 'disabled' },
  { answer: { platform: 'win32', canChange: true, blockedReason: 'unsupported_platform' }, button: 'hidden' },
  { answer: { platform: 'linux', canChange: true }, button: 'hidden' },
])('$answer: $button', ({ answer, button }) => {
  // The padded root must still count as a folder: were it read as empty, the snapshot would be
  // null and each row would end up hidden.
  const { visible, disabled } = dataLocationChangeButton(parseDataLocationSnapshot({ dataRoot: ' D:\\ ', ...answer }))
  expect(visible ? (disabled ? 'disabled' : 'enabled') : 'hidden').toBe(button)
})

test('the bar never goes back, and is full only at the end', () => {
  // The third item leaves out bytes_total, so the 200 of the item before must be kept. 200 of 200
  // is then held at 99, and so is the switching phase, which brings no counters at all.
  const news = [
    { phase: 'scanning' },
    { phase: 'copying', bytes_done: 50, bytes_total: 200 },
    { phase: 'copying', bytes_done: 200 },
    { phase: 'switching' },
    { phase: 'done' },
  ]
  // Each parsed record is handed to the next call, as a caller has to do for the counters to carry
  // over.
  let progress: DataMigrationProgress | null = null
  const percents = news.map((item) => {
    progress = parseDataMigrationProgress(item, progress)
    return dataMigrationPercent(progress)
  })
  expect(percents).toEqual([null, 25, 99, 99, 100])
})

test.each([
  {
    code: 'active_tasks',
    detail: { tasks: [{ kind: 'recording' }, { kind: 'recording' }, { kind: 'x' }] },
    text: 'Data collection, Other tasks',
  },
  {
    code: 'insufficient_space',
    detail: { requiredBytes: 1536, freeBytes: null },
    text: '1.5 KB needed, 0 B available',
  },
  { code: 'copy_failed', detail: { target: 'D:\\a' }, text: 'Failed to copy a file: D:\\a.' },
  { code: 'foo', detail: {}, text: 'Something went wrong' },
])('$code reads "$text"', ({ code, detail, text }) => {
  expect(dataMigrationErrorMessage(code, detail, t)).toContain(text)
})

test('a failed move says where the data is and whether it can be used', () => {
  // By default the reported root equals the original one, so a test passes a second argument just
  // to say that the data has moved.
  const text = (detail: object, currentRoot = 'C:\\data') =>
    dataMigrationFailureText(parseDataMigrationResult({ code: 'start_failed', detail, currentRoot }), 'C:\\data', t)
  expect(text({})).toMatch(/can be used as usual/)
  expect(text({ backendReady: false })).toMatch(/restart the app.*original folder/)
  expect(text({}, 'D:\\data')).toMatch(/is now in D:\\data/)
  expect(text({ backendReady: false }, 'D:\\data')).toMatch(/restart the app.*is now in D:\\data/)
  expect(parseDataMigrationResult(null)).toMatchObject({ ok: false, code: 'unexpected' })
  expect(parseDataMigrationPreflight({ ok: true, target: ' ' })).toMatchObject({ ok: false, code: 'unexpected' })
})

test('paths near the limit of Windows', () => {
  // 190 characters is the first length that counts as near the limit.
  expect([189, 190].map((length) => dataRootNearPathLimit('x'.repeat(length)))).toEqual([false, true])
  // The last folder is cut off before measuring, so length is that of the parent alone.
  const deep = (length: number, code = 'link_unsupported') =>
    migrationLinkFailureLikelyDeep(code, { target: `${'x'.repeat(length)}\\Vantorel Robotics` })
  expect([deep(189), deep(190), deep(190, 'disk_full')]).toEqual([false, true, false])
  expect([1023, 1024 ** 3, 150 * 1024 ** 2, -1].map(dataLocationBytesText)).toEqual([
    '1023 B',
    '1.0 GB',
    '150 MB',
    '0 B',
  ])
})
