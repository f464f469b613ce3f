/** Anything can be thrown. */
export const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

/** For the log: with the way that led to it. */
export const traceOf = (error: unknown) => (error instanceof Error && error.stack) || String(error)
