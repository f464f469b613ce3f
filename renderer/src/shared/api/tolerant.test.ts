/*
 * Pins down how a screen survives partial data: failed loaders fall back to defaults, payloads
 * report their own gaps, and both end up in one list of warnings with dotted keys. That list is
 * what `hasResourceWarning` then searches.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { collectResourceWarnings, hasResourceWarning, loadOptionalResources } from './tolerant'

beforeEach(() => {
  // The loader logs each failure and each reported warning, which would clutter the test output.
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => {
  vi.restoreAllMocks()
})

test('a read that fails gives its default and a warning, and takes nothing else down', async () => {
  const resources = await loadOptionalResources(
    {
      models: () => {
        // Thrown before any promise exists. It is still caught, because the loader is called
        // inside the `try` of an async callback.
        throw new Error('no models')
      },
      setup: async () => ({ port: 'can0', warnings: [{ key: 'cameras', message: 'one is missing' }] }),
      runs: () => Promise.reject(new Error('no runs')),
    },
    { models: [], setup: null, runs: { items: [] } },
  )
  expect(resources).toEqual({
    models: [],
    setup: expect.objectContaining({ port: 'can0' }),
    runs: { items: [] },
    warnings: [
      { key: 'models', message: 'no models' },
      { key: 'setup.cameras', message: 'one is missing' },
      { key: 'runs', message: 'no runs' },
    ],
  })
})

test('reads the warnings of a payload from both of its places, each once', () => {
  const same = { key: 'ports', message: 'busy' }
  const payload = {
    warnings: [
      same,
      { key: 'setup', user_message: ' partly read ', message: 'not this' },
      { key: 'other.part', userMessage: 'kept' },
      { key: ' ', message: 'whole' },
      { message: '  ' },
      { user_message: 5, message: 'hidden by a wrong type' },
      'no record',
    ],
    setup: { warnings: [same, { message: 'inner' }] },
  }
  // `same` stands in both lists but comes out once, as key and message match. A blank key leaves
  // the resource name alone, and a dotted key is kept as it is. The wrongly typed `user_message`
  // is present, so `message` is not consulted and the entry drops out.
  expect(collectResourceWarnings('setup', payload)).toEqual([
    { key: 'setup.ports', message: 'busy' },
    { key: 'setup', message: 'partly read' },
    { key: 'other.part', message: 'kept' },
    { key: 'setup', message: 'whole' },
    { key: 'setup', message: 'inner' },
  ])
  expect(collectResourceWarnings('setup', { warnings: 'none' })).toEqual([])
})

// Whole dotted segments are compared, so `cloudModels` does not answer for `models`.
test.each([
  ['setup.cameras', 'setup', true],
  ['setup.cameras', 'cameras', true],
  [' runs ', 'runs', true],
  ['cloudModels', 'models', false],
])('a warning for "%s" answers for %s: %s', (key, resource, answers) => {
  expect(hasResourceWarning([{ key, message: 'degraded' }], resource)).toBe(answers)
  expect(hasResourceWarning(undefined, resource)).toBe(false)
})
