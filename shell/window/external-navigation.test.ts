/*
 * Checks which addresses a page may hand to the operator's browser, using an opener that only
 * records what it receives. Both the returned answer and the recorded address are compared, so a
 * refusal must also leave the browser untouched.
 */
import { expect, test } from 'vitest'
import { SUPPORT_MAIL_LINK } from '../../contract/shared-facts'
import { createExternalNavigation } from './external-navigation'

// Hosts are compared whole after parsing: HF.co becomes hf.co, but a name before an @ is only user
// information, and notcloud is another host. The mail link must match exactly, so its upper-case
// form is refused.
test.each([
  { url: ' https://cloud.vantorel.example/download ', opened: 'https://cloud.vantorel.example/download' },
  { url: 'https://HF.co:443/x', opened: 'https://HF.co:443/x' },
  { url: SUPPORT_MAIL_LINK, opened: SUPPORT_MAIL_LINK },
  { url: SUPPORT_MAIL_LINK.toUpperCase(), opened: null },
  { url: 'http://cloud.vantorel.example/', opened: null },
  { url: 'https://evil.example/cloud.vantorel.example', opened: null },
  { url: 'https://notcloud.vantorel.example/', opened: null },
  { url: 'https://cloud.vantorel.example@evil.example/', opened: null },
  { url: 'file:///etc/passwd', opened: null },
  { url: undefined, opened: null },
])('$url opens $opened', async ({ url, opened }) => {
  const addresses: string[] = []
  const navigation = createExternalNavigation({
    openExternal: async (address) => void addresses.push(address),
    log: () => {},
  })
  expect(await navigation.open(url)).toBe(opened !== null)
  expect(addresses).toEqual(opened === null ? [] : [opened])
})

test('a development run may also open the pages of its own account portal', async () => {
  const openExternal = async () => {}
  const navigation = createExternalNavigation({ openExternal, log: () => {}, accountPortal: 'https://127.0.0.1:18100' })
  expect(await navigation.open('https://127.0.0.1:18100/device?code=BCDF-GHJK')).toBe(true)
  // The portal is matched by origin, so another port is another place even on the same host.
  expect(await navigation.open('https://127.0.0.1:18101/device')).toBe(false)
  expect(await navigation.open('http://127.0.0.1:18100/device')).toBe(false)
})
