/*
 * Checks the texts and figures of the start-up mask. Raw reports pass through the normalizer
 * first, so these cases also depend on how it fills in fields that a report lacks.
 */
import { beforeAll, expect, test } from 'vitest'
import { normalizeBackendStartupStatus } from '../shared/desktop/desktop'
import { setLanguage, t } from '../shared/i18n'
import { buildBackendStartupMaskViewModel, formatElapsed } from './backendStartupMaskViewModel'

// The expectations are English texts.
beforeAll(() => setLanguage('en'))

test.each([
  {
    raw: { phase: 'runtime-imports', component: 'ai-runtime', currentItem: 3, totalItems: 17, progress: 40 },
    shows: { currentStage: 'Loading AI runtime', progress: 40, progressCopy: '3 / 17' },
  },
  {
    raw: { phase: 'start-backend', progress: 90 },
    shows: { progress: null, progressCopy: 'Preparing' },
  },
  {
    raw: { phase: 'extract-runtime', progress: 42.5 },
    shows: { currentStage: 'Extracting the local Runtime', progress: 42.5, progressCopy: 'Startup progress 43%' },
  },
  { raw: { phase: 'polishing-gears' }, shows: { currentStage: 'polishing-gears', progressLabel: 'polishing-gears' } },
  { raw: {}, shows: { currentStage: 'Waiting for the local service to report startup progress' } },
])('the start-up mask for $raw', ({ raw, shows }) => {
  // Compares only the fields a case lists. With 42.5 the bar keeps the fraction while the text
  // rounds to 43%; with `start-backend` the reported 90 is dropped.
  expect(buildBackendStartupMaskViewModel(normalizeBackendStartupStatus(raw), 0, t)).toMatchObject(shows)
})

// 65 reported seconds beat 3 shown ones; 70.9 shown seconds are cut to 70 and beat the 65.
test('the longer of both clocks counts', () => {
  const status = normalizeBackendStartupStatus({ elapsedSeconds: 65 })
  expect(buildBackendStartupMaskViewModel(status, 3, t).elapsedCopy).toBe('Elapsed 01:05')
  expect(buildBackendStartupMaskViewModel(status, 70.9, t).elapsedCopy).toBe('Elapsed 01:10')
  expect(formatElapsed(3725)).toBe('1:02:05')
  expect(formatElapsed(-1)).toBe('00:00')
})
