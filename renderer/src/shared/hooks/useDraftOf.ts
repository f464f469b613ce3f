import { type Dispatch, type SetStateAction, useState } from 'react'

/** What the operator types in place of a told value. It stays when the same is told again, and gives way to news. */
export function useDraftOf<Value>(told: Value): [Value, Dispatch<SetStateAction<Value>>] {
  const text = JSON.stringify(told)
  const [knownText, setKnownText] = useState(text)
  const [draft, setDraft] = useState(told)
  if (text === knownText) return [draft, setDraft]
  setKnownText(text)
  setDraft(told)
  return [told, setDraft]
}
