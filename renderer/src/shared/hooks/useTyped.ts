import { type Dispatch, type SetStateAction, useEffect, useState } from 'react'

const typed = new Map<string, unknown>()

/** For the operator's leaving of a screen. */
export const forgetTyped = () => typed.clear()

/**
 * As `useState`, for what the operator types and chooses: it outlives a screen that begins anew because its backend has
 * returned, and goes when the operator leaves. The name tells one form from another, and whose it is.
 */
export function useTyped<Value>(name: string, first: () => Value): [Value, Dispatch<SetStateAction<Value>>] {
  const [value, setValue] = useState(() => (typed.has(name) ? (typed.get(name) as Value) : first()))
  useEffect(() => {
    typed.set(name, value)
  }, [name, value])
  return [value, setValue]
}
