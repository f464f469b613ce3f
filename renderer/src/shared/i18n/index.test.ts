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
  const key: string = 'errors.traceIdSuffix'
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

test.each(['constructor', 'toString', '__proto__', 'no.such.key'])('free text "%s" is no key', (text: string) => {
  expect(translateOptional(text)).toBeUndefined()
  expect(t(text, {})).toBe(text)
})

test('another language is read without switching to it', () => {
  setLanguage('fr')
  expect(translateForLanguage('en', 'common.close')).toBe('Close')
  expect(t('common.close')).toBe(translateForLanguage('fr', 'common.close'))
})

test.each([
  ['zh', true],
  ['ZH', false],
  [' zh', false],
  ['zh-CN', false],
  [null, false],
])('%o is a supported language: %s', (value, supported) => {
  expect(isSupportedLanguage(value)).toBe(supported)
})
