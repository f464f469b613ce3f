const LOOK_MS = 500

/** What a camera sees now; null when it was taken away. */
export type ArmView = { movedMs: number; moves: boolean } | null

/** The arm between two looks at the world, since these cost more than a picture. */
export function followArm(look: () => ArmView): () => ArmView {
  let seen = look()
  let seenAt = performance.now()
  return () => {
    let age = performance.now() - seenAt
    if (age > LOOK_MS) {
      seen = look()
      seenAt += age
      age = 0
    }
    return seen && { ...seen, movedMs: seen.movedMs + (seen.moves ? age : 0) }
  }
}
