import type { EventEmitter } from 'node:events'
import { setTimeout as delay } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import type { Browser } from './browser-process'
import type { LoadFailure, PageTarget, WindowOptions } from './port'

const CODES: Record<string, number> = {
  ERR_ABORTED: -3,
  ERR_FILE_NOT_FOUND: -6,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INTERNET_DISCONNECTED: -106,
  ERR_CERT_AUTHORITY_INVALID: -202,
}
const OTHER_FAILURE = -2
const STAY_MS = 1_000
const LOADED_ADDRESS = `new Promise((resolve) => {
  const tell = () => resolve(location.href)
  if (document.readyState === 'complete') tell()
  else addEventListener('load', () => setTimeout(tell)) // Behind the load event of the protocol.
})`

export function addressOf(target: PageTarget) {
  const address = target.type === 'url' ? new URL(target.value) : pathToFileURL(target.value)
  if (target.type === 'file') address.search = new URLSearchParams(target.query).toString()
  // As the browser writes the drives of Windows.
  if (address.protocol === 'file:') {
    address.pathname = address.pathname.replace(/^\/[a-z]:/, (drive) => drive.toUpperCase())
  }
  return address
}

/** Says why a page did not load, and carries the facts. */
export const loadError = (failure: LoadFailure) =>
  Object.assign(new Error(`${failure.description} (${failure.code}) loading '${failure.url}'`), failure)

interface Dependencies extends Pick<Browser, 'page' | 'pageId' | 'firstPage'> {
  /** Hears 'load-started', 'load-finished' and 'load-failed'. */
  events: EventEmitter
  guardedRequests: WindowOptions['guardedRequests']
  /** Called before a new address is loaded. */
  prepare(document: string, place: { isShown: boolean }): Promise<void>
}

/** Loads documents into the window, tells how that went, and keeps every document out that the shell did not choose. */
export function createPageLoads({ page, pageId, firstPage, events, guardedRequests, prepare }: Dependencies) {
  const firstAddress = addressOf({ type: 'file', value: firstPage }).href
  let chosen = ''
  /** The loads as the browser names them: the one under way, and that of the shown document. */
  let current = ''
  let shown = ''
  let url = ''
  let place = ''
  let unreachable = ''
  let takingOver = false
  let waiting: { address: string; finish(failure?: LoadFailure): void } | null = null
  let asksToLeave = false
  let stays: Promise<unknown> = Promise.resolve()

  function settle(failure?: LoadFailure) {
    const load = waiting
    waiting = null
    if (failure) events.emit('load-failed', { ...failure, mainFrame: true })
    load?.finish(failure)
  }

  function fail(reason: string, address: string) {
    const description = /ERR_\w+/.exec(reason)?.[0] ?? 'ERR_FAILED'
    settle({ code: CODES[description] ?? OTHER_FAILURE, description, url: address })
  }

  /** Waits for the load event of what `begin` starts; a load that is replaced before counts as aborted. */
  function waitForLoad(address: string, begin: () => Promise<unknown>) {
    abandon()
    current = ''
    return new Promise<void>((resolve, reject) => {
      const load = { address, finish: (failure?: LoadFailure) => (failure ? reject(loadError(failure)) : resolve()) }
      waiting = load
      stays.then(begin).catch((error) => {
        if (waiting === load) fail(String(error), address)
      })
    })
  }

  /** The load under way will not end: another one replaces it, its page crashed, or its browser ended. */
  function abandon() {
    if (waiting) fail('ERR_ABORTED', waiting.address)
  }

  page.on('Page.frameStartedNavigating', ({ frameId, loaderId, navigationType }) => {
    if (frameId !== pageId || navigationType.includes('ameDocument')) return
    asksToLeave = true
    current = loaderId
    // The browser brings its first page itself.
    if (chosen) events.emit('load-started')
  })
  page.on('Page.frameRequestedNavigation', ({ frameId, disposition }) => {
    if (frameId === pageId && disposition === 'currentTab') asksToLeave = true
  })
  page.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === pageId) asksToLeave = false
  })
  page.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId) return
    asksToLeave = false
    url = frame.url
    place = frame.urlFragment ?? ''
    shown = frame.loaderId
    unreachable = frame.unreachableUrl ?? ''
  })
  page.on('Page.navigatedWithinDocument', ({ frameId, url: address }) => {
    if (frameId === pageId) place = new URL(address).hash
  })
  page.on('Page.loadEventFired', () => {
    if (!chosen || takingOver || !current || shown !== current) return
    events.emit('load-finished', url)
    if (!unreachable) settle()
    else void readFailure(unreachable)
    // Else Alt+Left would lead back to an earlier page.
    page.tell('Page.resetNavigationHistory')
  })
  async function readFailure(address: string) {
    const { result } = await page.send('Runtime.evaluate', { expression: 'document.body.innerText' })
    if (unreachable === address) fail(result.value, address)
  }
  page.on('Fetch.requestPaused', ({ requestId, request, frameId, resourceType }) => {
    if (resourceType !== 'Document') {
      if (guardedRequests?.allowed()) page.tell('Fetch.continueRequest', { requestId })
      else page.tell('Fetch.failRequest', { requestId, errorReason: 'ConnectionRefused' })
    } else if (frameId !== pageId || request.url === (chosen || firstAddress))
      page.tell('Fetch.continueRequest', { requestId })
    else page.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
  })
  const guarded = guardedRequests ? [{ urlPattern: `${guardedRequests.address}/*` }] : []
  page.tell('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }, ...guarded] })

  /** Where the browser was started with this very page, it is taken over as it stands. False when it did not load. */
  async function takeOver(address: string) {
    events.emit('load-started')
    takingOver = true
    const asked = page.send('Runtime.evaluate', { expression: LOADED_ADDRESS, awaitPromise: true })
    const { result } = await asked.finally(() => {
      takingOver = false
    })
    if (result.value !== address) return false
    url = address
    events.emit('load-finished', url)
    settle()
    return true
  }

  return {
    async load(address: URL) {
      const document = address.href.split('#')[0]!
      const isShown = !chosen && address.href === firstAddress
      await prepare(document, { isShown })
      chosen = document
      await waitForLoad(address.href, async () => {
        if (isShown && (await takeOver(address.href))) return
        const { errorText, loaderId } = await page.send('Page.navigate', { url: address.href })
        // Any other failure brings an error page, and counts when that one is there.
        if (errorText?.includes('ERR_ABORTED')) throw new Error(errorText)
        // Only the part behind "#" has changed: the browser keeps the old document, but the shell wants a fresh one.
        if (!loaderId) await page.send('Page.reload')
      })
    },
    reload: () => waitForLoad(unreachable || url, () => page.send('Page.reload')),
    abandon,
    /** The page was told to stay. Until it has understood, the browser would take that for an answer to the next load too. */
    waitForStay() {
      const understood = page.send('Runtime.evaluate', { expression: '0' }).catch(() => {})
      stays = Promise.race([understood, delay(STAY_MS, undefined, { ref: false })])
    },
    /** Why the page is asked to leave: a load of the shell's, one of the page's own or the operator's, or a close. */
    takeReasonToLeave(): 'load' | 'reload' | 'close' {
      const leaving = asksToLeave
      asksToLeave = false
      if (!leaving) return 'close'
      return waiting ? 'load' : 'reload'
    },
    /** The part behind "#" of the shown document's address: where in the page the operator is. */
    place: () => place,
  }
}
