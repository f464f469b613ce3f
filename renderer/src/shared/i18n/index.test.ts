/*
 * Checks how a key and its values become text: what the types reject, how placeholders are filled,
 * what happens to unknown keys, and how words follow a number. The language is shared by the whole
 * module, so it is set back to Chinese after each test.
 */
import { afterEach, describe, expect, test } from 'vitest'
import { isSupportedLanguage, setLanguage, t, translateForLanguage, translateOptional } from '.'

afterEach(() => setLanguage('zh'))

test('wrong keys and missing placeholders do not compile', () => {
  const word: 'ready' | 'done' = 'ready'
  t(`status.${word}`)
  t('errors.traceIdSuffix', { id: 'a1' })
  // @ts-expect-error: no such key
  t('status.redy')
  // @ts-expect-error: the placeholder is missing
  t('errors.traceIdSuffix')
  // @ts-expect-error: another placeholder
  t('errors.traceIdSuffix', { trace: 'a1' })
})

describe('placeholders', () => {
  // The wide type `string` permits calls without values, which the literal key would not.
  const key: string = 'errors.traceIdSuffix'
  // Null leaves the placeholder standing, while 0 is a value. Filled-in text is taken literally:
  // its "{id}" is not filled again, and "$&" does not act as a replacement pattern.
  test.each([
    { values: undefined, text: '[traceID: {id}]' },
    { values: {}, text: '[traceID: {id}]' },
    { values: { id: null }, text: '[traceID: {id}]' },
    { values: { id: 0 }, text: '[traceID: 0]' },
    { values: { id: '{id} $&' }, text: '[traceID: {id} $&]' },
  ])('$values gives $text', ({ values, text }) => {
    expect(t(key, values)).toBe(text)
  })
})

// Every plain object inherits names such as "constructor", so a bare property lookup would find
// something for them.
test.each(['constructor', 'toString', '__proto__', 'no.such.key'])('free text "%s" is no key', (text: string) => {
  expect(translateOptional(text)).toBeUndefined()
  expect(t(text, {})).toBe(text)
})

test('another language is read without switching to it', () => {
  setLanguage('fr')
  expect(translateForLanguage('en', 'common.close')).toBe('Close')
  expect(t('common.close')).toBe(translateForLanguage('fr', 'common.close'))
})

// Only the exact code counts, with no trimming, change of case or cutting off of a region.
test.each([
  ['zh', true],
  ['ZH', false],
  [' zh', false],
  ['zh-CN', false],
  [null, false],
])('%o is a supported language: %s', (value, supported) => {
  expect(isSupportedLanguage(value)).toBe(supported)
})

// The number 1 and the string "1" both take the singular. "1.0" does not and is shown as written,
// and 21 stays plural although it ends in 1.
test.each([
  { language: 'en', values: { tasks: 1, episodes: 1 }, text: '1 task · 1 episode' },
  { language: 'en', values: { tasks: '1', episodes: 21 }, text: '1 task · 21 episodes' },
  { language: 'en', values: { tasks: 0, episodes: '1.0' }, text: '0 tasks · 1.0 episodes' },
  { language: 'fr', values: { tasks: 1, episodes: 1 }, text: 'Tâches\u00a0: 1 · épisodes\u00a0: 1' },
] as const)('$values reads "$text"', ({ language, values, text }) => {
  expect(translateForLanguage(language, 'data.card.stats', values)).toBe(text)
})

// `\s` also matches a no-break space between number and word.
test.each([
  { count: 1, text: /^1\sminute$/ },
  { count: 21, text: /^21\sminutes$/ },
])('French counts $count', ({ count, text }) => {
  expect(translateForLanguage('fr', 'settings.billing.usageDuration.minutes', { count })).toMatch(text)
})

// 12 takes "th" although it ends in 2, while 22 takes "nd".
test.each([
  ['1st', 1],
  ['12th', 12],
  ['22nd', 22],
  ['93rd', 93],
  ['100th', 100],
])('English counts up to the %s', (ordinal, value) => {
  expect(translateForLanguage('en', 'data.qualityFilter.percentile', { value })).toBe(`${ordinal} percentile`)
})

// Only the number filled in for `steps` changes its word; the "1 tasks" inside the dataset's name
// stays as it is.
test('a name that is filled in keeps its own words after a 1', () => {
  const values = { dataset: 'Tray 1 tasks', steps: 1 }
  expect(translateForLanguage('en', 'model.history.titleWithSteps', values)).toBe('Tray 1 tasks (1 step)')
})
