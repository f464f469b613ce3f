/*
 * Checks how the live state of recordings settles conflicting news: polled lists, single records
 * kept from elsewhere, and a start or removal. The tests hold each list request open and answer it
 * by hand, which makes the order of events exact without timers. Most assertions read the active
 * recording's phase; the last follows the estimate of the backend's clock.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { api } from '../../shared/api'
import { createLiveRecordings } from './liveRecordings'

afterEach(() => {
  vi.restoreAllMocks()
})

const recording = (phase: string, more = {}) => ({ recording_id: 'r1', status: 'running', phase, ...more })

/** News whose looks are answered when the test says so. */
function openNews() {
  // Holds the resolvers of open requests, oldest first.
  const answers: ((listed: unknown) => void)[] = []
  vi.spyOn(api, 'getRecordings').mockImplementation(() => new Promise((resolve) => answers.push(resolve)))
  const liveRecordings = createLiveRecordings()
  return {
    liveRecordings,
    phase: () => liveRecordings.state().active?.phase ?? null,
    // The callback runs after the request has gone out and before its answer, which is where
    // overtaking news has to arrive. The look must call the API at once, as the resolver is taken
    // without waiting.
    async look(listed: unknown, meanwhile = () => {}) {
      const looking = liveRecordings.look()
      meanwhile()
      answers.shift()!(listed)
      await looking
    },
  }
}

// The second list still says record, but "rest" was kept while it was on its way and wins.
test('a list that was asked for before the last word is out of date, one asked for after it counts', async () => {
  const { liveRecordings, look, phase } = openNews()
  await look([recording('record')])
  await look([recording('record')], () => liveRecordings.keep(recording('rest')))
  expect(phase()).toBe('rest')
  await look([recording('saving')])
  expect(phase()).toBe('saving')
})

// An empty list does not remove a begun recording that no list has shown yet. Once a list has held
// it, the next empty one ends it.
test('a recording that was just started stays while the list lacks it, and goes when the backend denies it', async () => {
  const { liveRecordings, look, phase } = openNews()
  await look([])
  liveRecordings.begin(recording('preparing'))
  await look([])
  expect(phase()).toBe('preparing')
  await look({ recordings: { items: [recording('record')] } })
  await look([])
  expect(phase()).toBeNull()

  liveRecordings.begin(recording('preparing'))
  liveRecordings.forget('r1')
  expect(phase()).toBeNull()
})

// Neither answer may clear the active recording; the state keeps it and reports a failure beside
// it.
test.each([
  ['a list that may be incomplete', { recordings: [], warnings: [{ message: 'The index is damaged.' }] }],
  ['an answer without a list', null],
])('%s says nothing about the arms', async (_, answer) => {
  const { liveRecordings, look } = openNews()
  await look([recording('record')])
  await look(answer)
  expect(liveRecordings.state()).toMatchObject({ active: { phase: 'record' }, failure: { code: 1046 } })
})

// The second record suggests a lead of about 3000 ms instead of 5000, as a delayed one would, and
// the larger estimate stays. The precision of -2 allows a deviation of under 50 ms for the time
// the test itself takes.
test('a word that was long on its way does not set the countdown back', async () => {
  const { liveRecordings, look } = openNews()
  await look([recording('record', { server_now_ms: performance.now() + 5000 })])
  const clockAhead = liveRecordings.clockAhead()
  expect(clockAhead).toBeCloseTo(5000, -2)
  await look([recording('record', { server_now_ms: performance.now() + 3000 })])
  expect(liveRecordings.clockAhead()).toBe(clockAhead)
})
