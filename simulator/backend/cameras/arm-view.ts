const LOOK_MS = 500

/** What a camera sees now; null when it was taken away. */
export type ArmView = { movedMs: number; moves: boolean } | null

/** The arm between two looks at the world, since these cost more than a picture. */
export function followArm(look: () => ArmView): () => ArmView {
  let seen = look()
  let seenAt = performance.now()
  let shownMs = 0
  return () => {
    let age = performance.now() - seenAt
    if (age > LOOK_MS) {
      seen = look()
      seenAt += age
      age = 0
    }
    if (!seen) return null
    const movedMs = seen.movedMs + (seen.moves ? age : 0)
    // An arm that came to rest since the last look was shown too far on. It never jumps back.
    const isAhead = movedMs < shownMs && shownMs - movedMs <= 2 * LOOK_MS
    if (!isAhead) shownMs = movedMs
    return { ...seen, movedMs: shownMs }
  }
}
