import { type Dispatch, type SetStateAction, useEffect, useState } from 'react'

const typed = new Map<string, { address: string; value: unknown }>()

export const forgetTyped = () => typed.clear()

/**
 * As `useState`, for what the operator types and chooses: it outlives a screen that begins anew because its backend has
 * returned, and goes when the operator leaves. The name tells one form from another.
 */
export function useTyped<Value>(name: string, first: () => Value): [Value, Dispatch<SetStateAction<Value>>] {
  const [address] = useState(() => window.location.hash)
  const [value, setValue] = useState(() => {
    const kept = typed.get(name)
    return kept?.address === address ? (kept.value as Value) : first()
  })
  useEffect(() => {
    typed.set(name, { address, value })
  }, [name, address, value])
  useEffect(
    () => () => {
      if (window.location.hash !== address) typed.delete(name)
    },
    [name, address],
  )
  return [value, setValue]
}
