/*
 * Plays the browser for `createPageLoads`: an emitter fires the protocol events by hand, and every
 * command is answered with the loader "wanted".
 */
import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { createPageLoads } from './page-loads'
import type { ProtocolSession } from './protocol-client'

test('the end of the page before is not taken for that of the load', async () => {
  const browser = new EventEmitter()
  const send = vi.fn(async () => ({ loaderId: 'wanted' }))
  const page = { on: browser.on.bind(browser), send, tell() {} } as unknown as ProtocolSession
  const events = new EventEmitter()
  const finished = vi.fn()
  events.on('load-finished', finished)
  const { load } = createPageLoads({
    page,
    pageId: 'page',
    firstPage: '/first.html',
    events,
    guardedRequests: undefined,
    prepare: async () => {},
  })

  const loaded = load(new URL('file:///wanted.html'))
  // `load` awaits its preparations first; the old page's event must come after the navigation was
  // sent.
  await vi.waitFor(() => expect(send).toHaveBeenCalled())
  browser.emit('Page.loadEventFired')
  expect(finished).not.toHaveBeenCalled()

  const navigation = { frameId: 'page', loaderId: 'wanted', navigationType: 'differentDocument' }
  browser.emit('Page.frameStartedNavigating', navigation)
  // The navigation has started but is not yet shown, so this event still belongs to the page
  // before.
  browser.emit('Page.loadEventFired')
  browser.emit('Page.frameNavigated', { frame: { loaderId: 'wanted', url: 'file:///wanted.html' } })
  // Now the shown loader equals the current one, and the load ends.
  browser.emit('Page.loadEventFired')
  await loaded
  expect(finished).toHaveBeenCalledExactlyOnceWith('file:///wanted.html')
})
