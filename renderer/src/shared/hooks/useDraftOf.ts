import { type Dispatch, type SetStateAction, useState } from 'react'
import { isRecord } from '../api'

/**
 * What the operator types in place of told values. Each stays until the same one is told anew; while nothing can be
 * told, all do.
 */
export function useDraftOf<Value>(told: Value, isTold = true): [Value, Dispatch<SetStateAction<Value>>] {
  const [known, setKnown] = useState(told)
  const [draft, setDraft] = useState(told)
  if (!isTold || JSON.stringify(told) === JSON.stringify(known)) return [draft, setDraft]
  const next = withNews(draft, known, told)
  setKnown(told)
  setDraft(next)
  return [next, setDraft]
}

function withNews<Value>(draft: Value, known: Value, told: Value): Value {
  if (!isRecord(draft) || !isRecord(known) || !isRecord(told)) return told === known ? draft : told
  const names = Object.keys(told)
  return Object.fromEntries(names.map((name) => [name, withNews(draft[name], known[name], told[name])])) as Value
}
