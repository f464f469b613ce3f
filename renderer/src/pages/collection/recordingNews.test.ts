/*
 * Checks how the live records settle contradictions between lists that were asked for, words that
 * are handed in directly and recordings that were just begun or forgotten. The API is replaced by
 * promises that a test resolves itself, so it decides what happens while a request is on its way.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { api } from '../../shared/api'
import { createRecordingNews } from './recordingNews'

afterEach(() => {
  vi.restoreAllMocks()
})

const recording = (phase: string, more = {}) => ({ recording_id: 'r1', status: 'running', phase, ...more })

/** News whose looks are answered when the test says so. */
function openNews() {
  // Requests wait here in the order in which they were made, and `look` answers the oldest.
  const answers: ((listed: unknown) => void)[] = []
  vi.spyOn(api, 'getRecordings').mockImplementation(() => new Promise((resolve) => answers.push(resolve)))
  const news = createRecordingNews()
  return {
    news,
    phase: () => news.state().active?.phase ?? null,
    async look(listed: unknown, meanwhile = () => {}) {
      const looking = news.look()
      // Runs after the request has gone out and before its answer, which is the gap that the first
      // test needs.
      meanwhile()
      answers.shift()!(listed)
      await looking
    },
  }
}

test('a list that was asked for before the last word is out of date, one asked for after it counts', async () => {
  const { news, look, phase } = openNews()
  await look([recording('record')])
  // The list still says `record`, but `rest` was kept after it was asked for, so `rest` stands.
  await look([recording('record')], () => news.keep(recording('rest')))
  expect(phase()).toBe('rest')
  await look([recording('saving')])
  expect(phase()).toBe('saving')
})

test('a recording that was just started stays while the list lacks it, and goes when the backend denies it', async () => {
  const { news, look, phase } = openNews()
  await look([])
  news.begin(recording('preparing'))
  await look([])
  expect(phase()).toBe('preparing')
  // Once a list has contained the recording, its absence from the next one counts as its end.
  await look({ recordings: { items: [recording('record')] } })
  await look([])
  expect(phase()).toBeNull()

  news.begin(recording('preparing'))
  news.forget('r1')
  expect(phase()).toBeNull()
})

test.each([
  ['a list that may be incomplete', { recordings: [], warnings: [{ message: 'The index is damaged.' }] }],
  ['an answer without a list', null],
])('%s says nothing about the arms', async (_, answer) => {
  const { news, look } = openNews()
  await look([recording('record')])
  await look(answer)
  expect(news.state()).toMatchObject({ active: { phase: 'record' }, failure: { code: 1046 } })
})

test('a word that was long on its way does not set the countdown back', async () => {
  const { news, look } = openNews()
  await look([recording('record', { server_now_ms: performance.now() + 5000 })])
  const clockAhead = news.clockAhead()
  expect(clockAhead).toBeCloseTo(5000, -2)
  // This word puts the clock only about 3000 ms ahead, less than the 5000 already known, so the
  // larger lead stays.
  await look([recording('record', { server_now_ms: performance.now() + 3000 })])
  expect(news.clockAhead()).toBe(clockAhead)
})
