/*
 * Checks `findFreePlace` with a box of 300 by 100 in a room of 1000 by 600, where the upper right
 * corner is wanted.
 */
import { expect, test } from 'vitest'
import { findFreePlace } from './freePlace'

const room = { left: 0, top: 0, right: 1000, bottom: 600 }
const area = (left: number, top: number, right: number, bottom: number, weight = 1) => ({
  ...{ left, top, right, bottom },
  weight,
})
const wanted = { left: 700, top: 0 }

// Places are tried every 16, and last at the edge: a button 40 high moves the box to 48, while 500
// is the lowest top.
test.each([
  { case: 'nothing is taken', taken: [], place: [700, 0] },
  { case: 'a button stands in the corner', taken: [area(900, 0, 1000, 40)], place: [700, 48] },
  { case: 'only the lower left is free', taken: [area(0, 0, 1000, 490), area(310, 490, 1000, 600)], place: [0, 496] },
  {
    case: 'there are only texts beside the buttons',
    taken: [area(0, 0, 1000, 300), area(0, 300, 1000, 600, 0.1)],
    place: [700, 304],
  },
  { case: 'all is taken but a little less at the bottom', taken: [area(0, 0, 1000, 560)], place: [700, 500] },
])('a place beside the controls when $case', ({ taken, place }) => {
  const { left, top } = findFreePlace({ width: 300, height: 100 }, wanted, room, taken)
  expect([left, top]).toEqual(place)
})
