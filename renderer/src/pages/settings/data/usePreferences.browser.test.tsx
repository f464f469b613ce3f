/*
 * Runs the preferences hook against a fake backend whose answers can be held back, to fix the
 * order in which reads and writes meet. A choice shows at once, its write waits for the one
 * before, and a failure brings back the last saved value. Reads carry the time they began, which
 * decides whether they may replace what is shown.
 */
import { StrictMode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useAsyncAction } from '../../../shared/hooks/useAsyncAction'
import { getLanguage, setLanguage } from '../../../shared/i18n'
import { connectBackend, later, refusal } from '../../backend.fixture'
import { usePreferences } from './usePreferences'
import type { ToldPreferences } from './useSettingsParts'

beforeEach(() => setLanguage('en'))
const readNow = (preferences: object) => ({ preferences, readFrom: performance.now() })
const SAVED = { language: 'en', auto_download_cloud_assets: true, run_hardware_id: 'local' }

function open(data: ToldPreferences) {
  return renderHook((props) => usePreferences(props?.data ?? data, useAsyncAction()), {
    initialProps: { data },
    wrapper: StrictMode,
  })
}

test('a value that was just saved is not set back by a read that began before', async () => {
  const write = later()
  const { changes } = connectBackend({ 'PATCH /api/preferences': () => write.answer })
  const { result, act, rerender } = await open(readNow(SAVED))
  // Stamped before the change, so it stays older than the end of that write, however late it is
  // handed over.
  const overtaken = readNow(SAVED)
  let saved: Promise<boolean> | undefined
  await act(async () => {
    saved = result.current.change('autoDownload', false)
  })
  expect(result.current.autoDownload).toBe(false)
  // The copy is a new object, without which the hook's effect would not run again. Here the
  // running write holds it off; after the save, its early `readFrom` does.
  await rerender({ data: { ...overtaken } })
  expect(result.current.autoDownload).toBe(false)
  await act(async () => {
    write.give({ auto_download_cloud_assets: false })
    expect(await saved).toBe(true)
  })
  await rerender({ data: { ...overtaken } })
  expect(result.current.autoDownload).toBe(false)
  // This read began after the write ended, so its values count, even where they undo the choice.
  await rerender({ data: readNow({ ...SAVED, run_hardware_id: 'cloud:auto' }) })
  expect(result.current).toMatchObject({ autoDownload: true, runHardware: 'cloud:auto' })
  expect(changes).toEqual([['PATCH /api/preferences', { auto_download_cloud_assets: false }]])
})

test.each([
  { how: 'is refused', answer: refusal(1046) },
  { how: 'is not confirmed', answer: { language: 'fr' } },
])('a language that $how goes back, also on the page', async ({ answer }) => {
  const { trackAnalyticsEvent } = connectBackend({ 'PATCH /api/preferences': answer })
  const { result, act } = await open(readNow(SAVED))
  await act(() => result.current.changeLanguage('fr'))
  expect([result.current.language, getLanguage()]).toEqual(['en', 'en'])
  expect(trackAnalyticsEvent).not.toHaveBeenCalled()
})

test('a language that the top bar has changed shows, and a refused one goes back to it', async () => {
  connectBackend({ 'PATCH /api/preferences': refusal(1046) })
  const { result, act } = await open(readNow(SAVED))
  await act(() => setLanguage('fr'))
  await act(() => result.current.changeLanguage('ja'))
  expect([result.current.language, getLanguage()]).toEqual(['fr', 'fr'])
})

test('of two quick choices the last one counts, and a failure goes back to what is saved', async () => {
  const first = later()
  const { answers, changes } = connectBackend({ 'PATCH /api/preferences': () => first.answer })
  const { result, act } = await open(readNow(SAVED))
  let choices: Promise<boolean[]> | undefined
  await act(async () => {
    choices = Promise.all([
      result.current.change('runHardware', 'cloud:auto'),
      result.current.change('autoDownload', false),
      result.current.change('runHardware', ''),
    ])
  })
  // Only the first request has left; the other two wait in the queue and will meet the echoing
  // answer set next.
  await vi.waitFor(() => expect(changes).toHaveLength(1))
  answers['PATCH /api/preferences'] = (body: unknown) => body
  await act(async () => {
    first.give(refusal(1046)())
    // The refused first choice does not set `runHardware` back, because the third call has already
    // become the newest for that name.
    expect(await choices).toEqual([false, true, true])
  })
  expect(result.current).toMatchObject({ runHardware: '', autoDownload: false })
  answers['PATCH /api/preferences'] = refusal(1046)
  await act(() => result.current.change('autoDownload', true))
  // Back to false, which the second call saved, and not to the true that was read at the start.
  expect(result.current.autoDownload).toBe(false)
})
