/*
 * Checks page counts per robot type: the three k330 leader pages come on top unless followerOnly
 * is set (6 + 3 = 9, 7 + 3 = 10), and unlisted types give none.
 */
import { expect, test } from 'vitest'
import { installGuidePages } from './installGuide'

test.each([
  ['so101_follower', false, 3],
  ['halvek_k330_dm_follower', false, 9],
  ['halvek_k330_rs_follower', false, 10],
  ['halvek_k330_rs_follower', true, 7],
  ['vantorel_virtual_k330_rs_follower', false, 0],
  ['', false, 0],
])('the guide of "%s", follower only: %s, has %d pages', (robotType, followerOnly, pages) => {
  expect(installGuidePages(robotType, followerOnly)).toHaveLength(pages)
})
