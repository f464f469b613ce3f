/*
 * Holds each dictionary against the English one: same keys, same placeholders, and no equal text
 * unless it is listed. A few English texts are also checked word for word.
 */
import { describe, expect, test } from 'vitest'
import { translateForLanguage } from '.'
import { DICTS } from './dictionaries'
import { SUPPORTED_LANGUAGES } from './languages'
import { SAME_AS_ENGLISH as sameInFrench } from './locales/fr/sameAsEnglish'
import { SAME_AS_ENGLISH as sameInJapanese } from './locales/ja/sameAsEnglish'
import { SAME_AS_ENGLISH as sameInChinese } from './locales/zh/sameAsEnglish'

/**
 * Sorted, because word order differs between languages: "{total}: {count}" and "{count} of
 * {total}" both give "{count},{total}". Repeats count too.
 */
const placeholders = (text = '') => (text.match(/\{\w+\}/g) ?? []).sort().join()

describe.each(SUPPORTED_LANGUAGES)('the dictionary "%s"', (language) => {
  const texts = DICTS[language]
  const keys = Object.keys(texts)

  test('has the keys of every language, each with the same placeholders', () => {
    // Comparing lists of offending keys with an empty one makes a failure name them.
    expect(keys.filter((key) => !Object.hasOwn(DICTS.en, key))).toEqual([])
    expect(Object.keys(DICTS.en).filter((key) => !Object.hasOwn(texts, key))).toEqual([])
    expect(keys.filter((key) => placeholders(texts[key]) !== placeholders(DICTS.en[key]))).toEqual([])
  })
})

// The last row shows that a key without a text comes back unchanged.
test.each([
  ['errors.code.1205', 'The invoice information could not be found.'],
  ['errors.name.account.invoice.not_found', 'The invoice was not found. Refresh and try again.'],
  [
    'errors.code.4023',
    'A follower-arm servo did not respond. Check follower power, USB/CAN connection, and motor cabling.',
  ],
  ['errors.code.1013', 'errors.code.1013'],
])('%s reads "%s" in English', (key, text) => {
  expect(translateForLanguage('en', key)).toBe(text)
})

test.each([
  { language: 'zh', same: sameInChinese },
  { language: 'ja', same: sameInJapanese },
  { language: 'fr', same: sameInFrench },
] as const)('no English text stands in "$language" by accident', ({ language, same }) => {
  const english = Object.keys(DICTS.en).filter((key) => DICTS[language][key] === DICTS.en[key])
  // Fails both ways: for an equal text that is not listed, and for a listed one that has since
  // come to differ.
  expect(english.sort()).toEqual([...same].sort())
})
