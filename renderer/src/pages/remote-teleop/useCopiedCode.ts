import { useEffect, useState } from 'react'

const FEEDBACK_MS = 1500

/** Copies a text, and tells for a moment that it is copied. */
export function useCopiedCode(): [copied: boolean, copy: (text: string) => Promise<void>] {
  const [copies, setCopies] = useState(0)

  useEffect(() => {
    if (copies === 0) return
    const timer = setTimeout(() => setCopies(0), FEEDBACK_MS)
    return () => clearTimeout(timer)
  }, [copies])

  async function copy(text: string) {
    try {
      await navigator.clipboard.writeText(text)
      setCopies((last) => last + 1)
    } catch {
      // The code stays in sight, to be copied by hand.
    }
  }

  return [copies > 0, copy]
}
