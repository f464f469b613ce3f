/*
 * Checks readCloudIdentity against a table of raw session answers, from complete ones to null.
 */
import { expect, test } from 'vitest'
import { readCloudIdentity } from './cloudIdentity'

// The first row trims the address and turns the id 7 into '7'; the fourth has a name but neither
// address nor id, so it counts as nobody.
test.each([
  { session: { authenticated: true, user: { email: ' a@b.example ', id: 7 } }, account: 'a@b.example', userId: '7' },
  { session: { authenticated: true, user: { id: 'u1', account: '' } }, account: 'u1', userId: 'u1' },
  { session: { authenticated: true, account: 'Ann', user: { id: null, userId: 'u1' } }, account: 'Ann', userId: 'u1' },
  { session: { authenticated: true, account: 'Ann', user: { account: 'Ann' } }, account: '', userId: '' },
  { session: { authenticated: 'true', user: { id: 'u1' } }, account: '', userId: '' },
  { session: null, account: '', userId: '' },
])('$session is "$account"', ({ session, account, userId }) => {
  expect(readCloudIdentity(session)).toEqual({ account, userId })
})
