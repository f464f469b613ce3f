import { expect, test } from 'vitest'
import { saveOrFind } from './writeOrFind'

const lost = () => Promise.reject(new Error('lost'))
const changes = { name: 'Tray', description: '', limits: { cache: 5 } }

test.each([
  { seen: { name: 'Tray', limits: { cache: 5, logs: 1 }, id: 7 }, saved: true },
  { seen: { name: 'Tray', description: 'old', limits: { cache: 5 } }, saved: false },
  { seen: { name: 'Tray', limits: { cache: 4 } }, saved: false },
  { seen: null, saved: false },
])('a save without an answer counts as done only if everything was saved: $saved', async ({ seen, saved }) => {
  const outcome = saveOrFind(changes, lost, async () => seen)
  await (saved ? expect(outcome).resolves.toBe(seen) : expect(outcome).rejects.toThrow('lost'))
})
