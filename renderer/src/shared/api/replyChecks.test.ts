/*
 * Checks that operations judge a reply by its content and not by its status alone. The first test
 * feeds successful replies through a `fetch` stub, which wraps the shared `answer` in the
 * backend's envelope; an answer that does not bear out the request must reject. The second
 * replaces single replies with refusals, to see which of them a deletion takes as done.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { api } from '.'

/**
 * Read by the stub only when a request is made, so a test has to set it before its call.
 */
let answer: unknown

beforeAll(() => {
  vi.stubGlobal('window', { location: { protocol: 'file:' } })
  // Builds a new `Response` for each call, since a body can be read only once. Any address gets
  // the same answer.
  vi.stubGlobal('fetch', async () => Response.json({ code: 200, msg: 'success', result: answer, detail: null }))
})
afterAll(() => {
  vi.unstubAllGlobals()
})

/**
 * Serves as the change and, in one row, as the answer too: echoing the language is not enough
 * without `language_configured`.
 */
const language = { language: 'en' }
/**
 * A valid answer, from which the rows below change one field at a time to make it fail.
 */
const runtime = { machine_state: 'idle', busy: false }

/** Each answer either confirms the request, or fails with this code and context. */
test.each<[string, () => Promise<unknown>, answer: unknown, failure?: object]>([
  ['the same value', () => api.updatePreferences({ run_hardware_id: 'local' }), { run_hardware_id: 'local' }],
  ['the value under its alias', () => api.updatePreferences({ run_hardware_id: 'local' }), { runHardwareId: 'local' }],
  ['an alias that was sent', () => api.updatePreferences({ runHardwareId: 'local' }), { run_hardware_id: 'local' }],
  [
    'null beside a good alias',
    () => api.updatePreferences({ run_hardware_id: 'local' }),
    { run_hardware_id: null, runHardwareId: 'local' },
    { code: 1046, context: { field: 'run_hardware_id', reason: 'preference_not_confirmed' } },
  ],
  [
    'a text for a boolean',
    () => api.updatePreferences({ auto_download_cloud_assets: true }),
    { auto_download_cloud_assets: 'true' },
    { code: 1046, context: { field: 'auto_download_cloud_assets' } },
  ],
  ['no record', () => api.updatePreferences(language), null, { code: 1046, context: { field: 'language' } }],
  ['a configured language', () => api.updatePreferences(language), { language: 'en', language_configured: true }],
  [
    'a language that is not configured',
    () => api.updatePreferences(language),
    language,
    { code: 1046, context: { field: 'language_configured' } },
  ],
  ['a reset language', () => api.resetLanguagePreference(), { languageConfigured: false }],
  [
    'a kept language',
    () => api.resetLanguagePreference(),
    {},
    { code: 1046, context: { reason: 'reset_not_confirmed' } },
  ],

  ['a runtime', () => api.getActionRuntime(), { ...runtime, machine_state: ' Playing_Back ', active_job: { id: 1 } }],
  ['an unknown machine state', () => api.getActionRuntime(), { ...runtime, machine_state: 'resting' }, { code: 1046 }],
  ['busy as a text', () => api.getActionRuntime(), { ...runtime, busy: 'false' }, { code: 1046 }],
  ['a list as the active job', () => api.getActionRuntime(), { ...runtime, active_job: [] }, { code: 1046 }],

  ['a released arm', () => api.confirmReleaseMotionVerification('7'), { released: true }],
  [
    'an arm that is not released',
    () => api.confirmReleaseMotionVerification('a/7'),
    { released: 'true', status: 'damped_hold' },
    {
      code: 4203,
      retryable: false,
      path: '/api/setup/verify-motion/a%2F7/confirm-release',
      context: { verification_id: 'a/7', status: 'damped_hold', phase: '', required_action: 'confirm_release' },
    },
  ],
])('%s', async (_, call, given, failure) => {
  answer = given
  // A failure keeps status 200 and carries the unwrapped answer as its detail; only the fields
  // named in the row are compared. Otherwise the answer has to come back unchanged.
  if (failure) await expect(call()).rejects.toMatchObject({ status: 200, detail: given, ...failure })
  else expect(await call()).toEqual(given)
})

// A 404 counts as deleted only when its detail names the missing dataset. The plain text `Not
// Found` has the same status but says nothing about the dataset, so it stays a failure.
test.each([
  { reply: 'it is gone already', status: 404, detail: { name: 'dataset.not_found' }, deleted: true },
  { reply: 'nobody knows the path', status: 404, detail: 'Not Found', deleted: false },
  { reply: 'it is in use', status: 409, detail: { name: 'dataset.in_use' }, deleted: false },
])('a deletion of which the backend says that $reply: $deleted', async ({ status, detail, deleted }) => {
  const reply = Response.json({ code: 7000, msg: 'refused', result: null, detail }, { status })
  // Applies to the next request only; later ones would reach the stub above again.
  vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(reply)
  // Reduces the outcome to whether the promise was fulfilled, so the kind of error is not
  // examined.
  const outcome = await api.deleteDataset('d').then(
    () => true,
    () => false,
  )
  expect(outcome).toBe(deleted)
})
