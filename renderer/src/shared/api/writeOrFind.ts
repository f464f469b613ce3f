/**
 * Gives what a write has answered. One that failed may have been done all the same, as when only its answer was lost:
 * then what `look` finds stands in for the answer. Undefined means that nothing was done.
 */
export async function writeOrFind<Result>(
  write: () => Promise<Result>,
  look: () => Promise<Result | undefined>,
): Promise<Result> {
  try {
    return await write()
  } catch (error) {
    const found = await look().catch(() => undefined)
    if (found === undefined) throw error
    return found
  }
}
