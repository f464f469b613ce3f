import { ApiError, isRecord, type JsonObject } from './apiError'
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

const UNCLEAR = /(unconfirmed|unknown|timeout|unavailable|response_invalid|request_failed|downstream\.failed)$/

/** Whether the backend knows no more itself, because a service behind it was silent, or unclear. */
export const isUnclear = ({ errorName }: ApiError) => UNCLEAR.test(errorName)

/**
 * Whether a write that failed may have been done all the same. An answer that cannot be read, or one of a gateway on the
 * way, refuses nothing, and "exists already" may be the answer to the write itself, sent a second time.
 */
export function leavesDoubt(error: unknown): boolean {
  if (!(error instanceof ApiError) || error.status === null) return true
  const isRefusal = error.status >= 400 && error.status < 500 && ![408, 409].includes(error.status)
  return !isRefusal || isUnclear(error)
}

const LOOK_INTERVAL_MS = 2000

/** Looks again and again for what may show only some time after it was done; undefined when it has not by the end. */
export function findUntil<Found>(
  end: Promise<unknown>,
  look: () => Promise<Found | undefined>,
): Promise<Found | undefined> {
  let isOver = false
  const over = end.then(() => {
    isOver = true
    return undefined
  })
  async function search(): Promise<Found | undefined> {
    await delay(LOOK_INTERVAL_MS)
    if (isOver) return undefined
    return (await look().catch(() => undefined)) ?? search()
  }
  return Promise.race([over, search()])
}
