import { expect, test } from 'vitest'
import { createRecordingKeepAwake } from './recording-keep-awake'

test('one hold, however often it is asked for, ended by one request or by the quit', () => {
  const events: string[] = []
  let id = 0
  const keepAwake = createRecordingKeepAwake({
    keepDisplayAwake() {
      const own = ++id
      events.push(`on ${own}`)
      return { id: own, stop: () => events.push(`off ${own}`) }
    },
    log: () => {},
  })
  expect(keepAwake.setRecordingKeepAwake(false)).toEqual({ active: false, id: null })
  expect(keepAwake.setRecordingKeepAwake(true)).toEqual({ active: true, id: 1 })
  expect(keepAwake.setRecordingKeepAwake(true)).toEqual({ active: true, id: 1 })
  expect(keepAwake.setRecordingKeepAwake(false)).toEqual({ active: false, id: null })
  keepAwake.setRecordingKeepAwake(true)
  keepAwake.releaseRecordingKeepAwake()
  keepAwake.releaseRecordingKeepAwake()
  expect(events).toEqual(['on 1', 'off 1', 'on 2', 'off 2'])
})
