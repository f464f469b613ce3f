/*
 * Checks the wording of record times against a fixed `now`. The inputs are built from local dates
 * and then written as ISO text, so the expected clock times hold in any time zone.
 */
import { expect, test } from 'vitest'
import { recordTimeText } from './recordTime'

/**
 * Months count from 0, so this is 20 May 2026. The row from 2025 shares day and month but still
 * does not read as today.
 */
const now = new Date(2026, 4, 20, 18, 0)

test.each([
  { value: new Date(2026, 4, 20, 14, 5).toISOString(), language: 'en', text: 'Today 02:05 PM' },
  { value: new Date(2026, 4, 20, 14, 5).toISOString(), language: 'zh', text: 'Today 14:05' },
  { value: new Date(2025, 4, 20, 14, 5).toISOString(), language: 'ja', text: 'May 20, 02:05 PM' },
  { value: 'yesterday', language: 'en', text: 'yesterday' },
  { value: ' ', language: 'en', text: 'never' },
  { value: {}, language: 'en', text: 'never' },
] as const)('$value reads "$text" in $language', ({ value, language, text }) => {
  const shown = recordTimeText(value, (time) => `Today ${time}`, { fallback: 'never', language, now })
  // Node and browsers differ in the blank before AM and PM.
  expect(shown.replace(/\s/g, ' ')).toBe(text)
})
