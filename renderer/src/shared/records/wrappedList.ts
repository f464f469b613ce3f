/*
 * Finds a list by trying a fixed series of places, from the bare value to ever deeper wrappers,
 * and takes the first array, even an empty one.
 */
import { asRecord, firstPresent, type JsonObject } from './record'

/**
 * Second names under which a list may also stand; a key without an entry here is simply looked up
 * twice.
 */
const OTHER_NAMES: Readonly<Record<string, string>> = {
  computeHardware: 'hardware',
  localJobs: 'jobs',
  cloudJobs: 'jobs',
}

/** The list under the key, however deep the backend wraps it; undefined when there is none. */
export function wrappedList(payload: object | null, key: string): unknown[] | undefined {
  const lists = (payload ?? {}) as JsonObject
  const names = [key, OTHER_NAMES[key] ?? key]
  const value = firstPresent(lists, ...names)
  const [record, other] = [value, lists[names[1]!]].map(asRecord) as [JsonObject, JsonObject]
  const inner = firstPresent(record, ...names) ?? firstPresent(other, ...names)
  const places = [value, record.items, ...names.map((name) => record[name]), other.items, asRecord(inner).items]
  // The outer `items` comes last, so it counts when no place under the names holds an array.
  return [...places, lists.items].find(Array.isArray)
}

export const wrappedRecords = (payload: object | null, key: string): JsonObject[] =>
  (wrappedList(payload, key) ?? []).map(asRecord)
