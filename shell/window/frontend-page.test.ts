/*
 * Tests the choice of the page that the window shows, and the wait for a development server. The
 * choice is a matter of precedence, so the cases combine several sources and expect the strongest
 * to win. The wait runs against a real local HTTP server with scripted answers.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import type { ProductRelease } from '../installation/product-store'
import { createFrontendPage, waitForFrontendServer } from './frontend-page'

const release = { frontendEntry: '/store/frontend/index.html' } as ProductRelease
/**
 * URLSearchParams encodes the text as the code does, so "a & b" stays one value instead of being
 * split at the ampersand.
 */
const recovery = (error: string) => ({
  type: 'url',
  value: `file:///shell/pages/recovery.html?${new URLSearchParams({ error })}`,
})

// A start-up error beats even an explicit entry, which in turn beats a release. The server address
// comes last and counts only with http or https; its trailing slashes are dropped before
// /index.html is added, unless it already names an .html page.
test.each([
  { what: 'the built page', expected: { type: 'file', value: '/app/index.html' } },
  {
    what: 'an override',
    entry: ' /own/page.html ',
    packaged: true,
    expected: { type: 'file', value: '/own/page.html' },
  },
  { what: 'a release', packaged: true, expected: { type: 'file', value: '/store/frontend/index.html' } },
  { what: 'a broken store', packaged: true, broken: 'a & b', expected: recovery('a & b') },
  { what: 'a failed start-up', entry: '/own/page.html', failed: 'no disk', expected: recovery('no disk') },
  { what: 'a server', base: 'http://[::1]:5173//', expected: { type: 'url', value: 'http://[::1]:5173/index.html' } },
  { what: 'a page', base: 'https://dev/Page.HTML?x=1', expected: { type: 'url', value: 'https://dev/Page.HTML?x=1' } },
  { what: 'a file address', base: 'file:///other', expected: { type: 'file', value: '/app/index.html' } },
])('$what decides what the window shows', ({ packaged = false, entry, base, failed = '', broken, expected }) => {
  const page = createFrontendPage({
    packaged,
    env: { WEBUI_FRONTEND_ENTRY_URL: entry, WEBUI_FRONTEND_BASE_URL: base },
    pagesFolder: '/shell/pages',
    builtPage: '/app/index.html',
    productRelease() {
      if (broken) throw new Error(broken)
      return packaged ? release : null
    },
    startupRecoveryError: () => failed,
    log: () => {},
  })
  expect(page.getFrontendTarget()).toEqual(expected)
})

test('the wait for a development server ends with its first usable answer, or says what was wrong', async () => {
  // The 500 is retried after a pause, while the 404 already ends the wait: a status below 500
  // shows that a server is answering. Once the list is empty, the server answers 503.
  const answers = [500, 404]
  const server = createServer((_request, response) => void response.writeHead(answers.shift() ?? 503).end())
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/index.html`
  await waitForFrontendServer(address, 5000)
  expect(answers).toEqual([])
  // A deadline that has already passed still allows one attempt, and its status 503 ends up in the
  // message.
  await expect(waitForFrontendServer(address, -1)).rejects.toThrow(
    `timed out waiting for frontend ${address}: frontend returned status 503`,
  )
  server.close()
})
