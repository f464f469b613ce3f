import { isRecord, type JsonObject } from './apiError'
import { delay } from './delay'

/**
 * Gives what a write has answered. One that failed may have been done all the same, as when only its answer was lost:
 * then what `look` finds stands in for the answer. Undefined means that nothing was done.
 */
export async function writeOrFind<Result>(
  write: () => Promise<Result>,
  look: (error: unknown) => Promise<Result | undefined>,
): Promise<Result> {
  try {
    return await write()
  } catch (error) {
    const found = await look(error).catch(() => undefined)
    if (found === undefined) throw error
    return found
  }
}

/** The same for a write after which something is so, or no longer: `isDone` tells whether it is. */
export const writeOrSee = (
  write: () => Promise<unknown>,
  isDone: (error: unknown) => Promise<boolean>,
): Promise<unknown> => writeOrFind(write, async (error) => ((await isDone(error)) ? null : undefined))

/** The same for a write that sets values: a record that holds them all was saved. */
export const saveOrFind = (changes: JsonObject, write: () => Promise<unknown>, read: () => Promise<unknown>) =>
  writeOrFind(write, async () => {
    const record = await read()
    return isRecord(record) && holds(record, changes) ? record : undefined
  })

const holds = (record: JsonObject, changes: JsonObject): boolean =>
  Object.entries(changes).every(([key, value]) => {
    const saved = record[key]
    return isRecord(value) && isRecord(saved) ? holds(saved, value) : (saved ?? '') === (value ?? '')
  })

const LOOK_INTERVAL_MS = 2000

/** Looks again and again for what may show only some time after it was done; undefined when it has not in time. */
export function findInTime<Found>(look: () => Promise<Found | undefined>, limitMs: number): Promise<Found | undefined> {
  let isOver = false
  async function search() {
    let found: Found | undefined
    for (;;) {
      found = await look().catch(() => undefined)
      if (found !== undefined || isOver) return found
      await delay(LOOK_INTERVAL_MS)
    }
  }
  const end = delay(limitMs).then(() => {
    isOver = true
    return undefined
  })
  return Promise.race([search(), end])
}
