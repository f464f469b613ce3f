export interface Area {
  left: number
  top: number
  right: number
  bottom: number
}

/** What lies there already, and how much it matters that it can be seen and pressed. */
export interface Taken extends Area {
  weight: number
}

const STEP = 16

/** Where something of this size covers the least; of equal places, the nearest to the wanted one. */
export function findFreePlace(
  size: { width: number; height: number },
  wanted: Pick<Area, 'left' | 'top'>,
  room: Area,
  taken: readonly Taken[],
) {
  const lastLeft = Math.max(room.left, room.right - size.width)
  const lastTop = Math.max(room.top, room.bottom - size.height)
  let best = { left: wanted.left, top: wanted.top, covered: Number.POSITIVE_INFINITY, distance: 0 }
  for (const top of steps(room.top, lastTop)) {
    for (const left of steps(room.left, lastLeft)) {
      const covered = coveredBy({ left, top, right: left + size.width, bottom: top + size.height }, taken)
      const distance = Math.abs(left - wanted.left) + Math.abs(top - wanted.top)
      if (covered < best.covered || (covered === best.covered && distance < best.distance)) {
        best = { left, top, covered, distance }
      }
    }
  }
  return best
}

export const coveredBy = (area: Area, taken: readonly Taken[]) =>
  taken.reduce((sum, other) => sum + sharedArea(area, other) * other.weight, 0)

/** The last place counts in any case: it is the one beside the edge. */
function steps(first: number, last: number): number[] {
  const count = Math.max(0, Math.ceil((last - first) / STEP))
  return [...Array.from({ length: count }, (_, index) => first + index * STEP), last]
}

export function sharedArea(one: Area, other: Area): number {
  const width = Math.min(one.right, other.right) - Math.max(one.left, other.left)
  const height = Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top)
  return width > 0 && height > 0 ? width * height : 0
}
