import { useState } from 'react'

export type Stops = ReturnType<typeof createStops>

function createStops() {
  let count = 0
  return {
    /** The operator has asked for a stop, of whatever work. */
    tell() {
      count++
    },
    /** Gives the question whether that has happened since. */
    watch() {
      const countBefore = count
      return () => count !== countBefore
    },
  }
}

/** What was begun before a stop may not go on after it. */
export function useStops(): Stops {
  const [stops] = useState(createStops)
  return stops
}
