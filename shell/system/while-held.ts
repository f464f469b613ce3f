/** What a virus scanner or an indexer causes on Windows by holding a fresh file for a moment. */
const HELD = ['EPERM', 'EBUSY', 'EACCES']

interface Patience {
  attempts?: number
  /** Before the second attempt; each further wait is longer by as much. */
  delayMs?: number
  codes?: string[]
  refused?: (attempt: number, code: string) => void
}

/** Waits in place between its attempts: whoever reads or writes a record must not go on without it. */
export function retryWhileHeld<Result>(
  work: () => Result,
  { attempts = 5, delayMs = 150, codes = HELD, refused }: Patience = {},
): Result {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return work()
    } catch (error) {
      const { code = '' } = error as NodeJS.ErrnoException
      if (!codes.includes(code) || attempt >= attempts) throw error
      refused?.(attempt, code)
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, delayMs * attempt)
    }
  }
}
