import { EventEmitter } from 'node:events'
import { format } from 'node:util'
import type { Protocol } from 'devtools-protocol'
import { allowedByListeners, type LivingWindow } from './application-life'
import { type Browser, WindowClosed } from './browser-process'
import { watchForHangs } from './hang-watch'
import { createPageBridge } from './page-bridge'
import { addressOf, createPageLoads } from './page-loads'
import type { PageTarget, ShellWindow, WindowOptions } from './port'

type Bounds = Protocol.Browser.Bounds

function ignoreGoneWindow() {
  // It closed while it was being moved.
}

interface Dependencies {
  options: WindowOptions
  startBrowser(): Promise<Browser>
  /** How often the application was asked to quit so far. */
  quitRequests(): number
  /** Called once, before the listeners of 'closed'. */
  gone(window: ChromiumWindow): void
  /** The page has stopped answering; see `watchForHangs`. */
  hung(window: ChromiumWindow, recovered: AbortSignal): Promise<unknown>
}

export type ChromiumWindow = ShellWindow &
  LivingWindow & {
    keepDisplayAwake(wanted: boolean): void
    /** The page's language as it was when the page answered last; empty before that. */
    language(): string
    /** Opens the window anew, at the same place. Also helps where the page, or the whole browser, hangs. */
    startAfresh(): void
  }

/** The window of one browser. Should that browser end although the shell refuses, another one takes its place. */
export async function openChromiumWindow(dependencies: Dependencies): Promise<ChromiumWindow> {
  const { options, startBrowser, quitRequests, gone, hung } = dependencies
  const events = new EventEmitter()
  let destroyed = false
  let closing = false
  let startsAfresh = false
  let awake = false
  let language = ''
  let lastTarget: PageTarget | null = null
  let content: Awaited<ReturnType<typeof attach>>

  async function attach(started: Browser) {
    const { browser, page, pageId, firstPage } = started
    let answering = false
    let windowClosed = false
    let dialogOpen = false

    const bridge = createPageBridge({
      page,
      pageId,
      options,
      documentStarted() {
        answering = true
        // Without a gesture the browser would close this page without asking.
        bridge.evaluate('0', { asOperator: true })
        if (awake) keepDisplayAwake(true)
      },
      resized({ width, height, room }) {
        const least = { width: Math.min(options.minWidth, room[0]), height: Math.min(options.minHeight, room[1]) }
        if (width >= least.width && height >= least.height) return
        const size = { width: Math.max(width, least.width), height: Math.max(height, least.height) }
        changeBounds(({ windowState }) => (windowState === 'normal' ? size : null)).catch(ignoreGoneWindow)
      },
      fullScreen() {
        changeBounds(({ windowState }) => ({
          windowState: windowState === 'fullscreen' ? 'normal' : 'fullscreen',
        })).catch(ignoreGoneWindow)
      },
    })
    const { guardedRequests } = options
    const loads = createPageLoads({ page, pageId, firstPage, events, guardedRequests, prepare: bridge.offerTo })

    function keepDisplayAwake(wanted: boolean) {
      // A minimised page would lose its hold.
      page.tell('Emulation.setFocusEmulationEnabled', { enabled: wanted })
      bridge.evaluate(`keepDisplayAwake(${wanted})`, { asOperator: true })
    }

    async function changeBounds(change: (bounds: Bounds) => Bounds | null) {
      const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId: pageId })
      const changed = change(bounds)
      if (changed) await browser.send('Browser.setWindowBounds', { windowId, bounds: changed })
    }

    // A page never hears what becomes of a file that it hands over, as when the disk is full.
    const downloads = new Map<string, string>()
    browser.on('Browser.downloadWillBegin', ({ guid, suggestedFilename }) => downloads.set(guid, suggestedFilename))
    browser.on('Browser.downloadProgress', ({ guid, state }) => {
      if (state === 'inProgress') return
      const name = downloads.get(guid)
      if (state === 'canceled' && name !== undefined) bridge.push('onFileNotSaved', { name })
      downloads.delete(guid)
    })
    browser.on('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
      if (type === 'page' && targetId !== pageId) browser.tell('Target.closeTarget', { targetId })
    })
    browser.on('Target.targetDestroyed', ({ targetId }) => {
      // On macOS the browser would go on without a window.
      if (targetId !== pageId) return
      windowClosed = true
      void started.end()
    })
    browser.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
      if (targetId !== pageId) return
      answering = false
      loads.abandon()
      events.emit('renderer-gone', status === 'normal' ? 'clean-exit' : status, errorCode)
    })

    page.on('Page.javascriptDialogOpening', ({ type, hasBrowserHandler }) => {
      dialogOpen = true
      if (type === 'beforeunload') {
        const reason = loads.takeReasonToLeave()
        const accept = reason === 'load' || (reason === 'reload' ? allowedByListeners(events, 'reload') : allowClose())
        page.tell('Page.handleJavaScriptDialog', { accept })
        if (!accept) loads.waitForStay()
      } else if (!hasBrowserHandler) {
        page.tell('Page.handleJavaScriptDialog', { accept: false })
      }
    })
    page.on('Page.javascriptDialogClosed', () => {
      dialogOpen = false
    })
    page.on('Security.certificateError', ({ eventId, requestURL }) => {
      const accepted = options.acceptCertificate(new URL(requestURL))
      page.tell('Security.handleCertificateError', { eventId, action: accepted ? 'continue' : 'cancel' })
    })
    page.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
      const source = stackTrace?.callFrames[0]
      const values = args.map((argument) => argument.value ?? argument.description ?? argument.type)
      events.emit('console', type, format(...values), source?.url ?? '', source?.lineNumber ?? 0)
      // Else the browser keeps every logged object for as long as the page lives.
      page.tell('Runtime.releaseObjectGroup', { objectGroup: 'console' })
    })
    page.on('Runtime.exceptionThrown', ({ exceptionDetails: { exception, text, url, lineNumber } }) => {
      events.emit('console', 'error', exception?.description ?? text, url ?? '', lineNumber)
    })

    const watch = watchForHangs({
      async ask() {
        const { result } = await page.send('Runtime.evaluate', { expression: 'document.documentElement.lang' })
        language = result.value
      },
      mayBeSilent: () => !answering || dialogOpen,
      patienceMs: options.patienceMs,
      hung: (recovered) => hung(window, recovered),
    })

    void started.exited.then(() => {
      watch.stop()
      loads.abandon()
      browserEnded({ lost: !windowClosed })
    })

    // Where a policy forbids a part of this, no window may stay behind.
    await Promise.all([
      page.send('Page.enable'),
      page.send('Runtime.enable'),
      page.send('Security.enable'),
      page.send('Security.setOverrideCertificateErrors', { override: true }),
      browser.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true }),
    ]).catch(async (error) => {
      const reason = windowClosed ? new WindowClosed() : error
      await started.end()
      throw reason
    })

    async function load(address: URL) {
      try {
        await loads.load(address)
      } catch (error) {
        // The shell first hears that the operator has closed the window, and then that its page did not load.
        if (windowClosed) await started.exited
        throw error
      }
    }

    return { ...started, bridge, loads, load, changeBounds, keepDisplayAwake }
  }

  function allowClose({ lost } = { lost: false }) {
    closing = closing || allowedByListeners(events, 'close', { lost })
    return closing
  }

  function leave() {
    destroyed = true
    gone(window)
    events.emit('closed')
  }

  /** A crashed page closes without asking, and a browser can be killed: what the shell refuses then is undone. */
  async function browserEnded(ended: { lost: boolean }) {
    const quitsBefore = quitRequests()
    if (!startsAfresh && (allowClose(ended) || quitRequests() !== quitsBefore)) {
      leave()
      return
    }
    startsAfresh = false
    const place = content.loads.place()
    try {
      content = await attach(await startBrowser())
    } catch {
      leave()
      return
    }
    if (closing) {
      await content.end() // The shell has let it go meanwhile.
      return
    }
    // Its failure is announced by 'load-failed'.
    if (!lastTarget) return
    const address = addressOf(lastTarget)
    if (place) address.hash = place
    await content.load(address).catch(() => {})
  }

  const window: ChromiumWindow = {
    get destroyed() {
      return destroyed
    },
    async load(target) {
      lastTarget = target
      await content.load(addressOf(target))
    },
    reload: () => content.loads.reload(),
    async callPage(name, record) {
      const expression = `window.${name}?.(${JSON.stringify(record ?? {})})`
      // A page that is replaced meanwhile needs no call.
      await content.page.send('Runtime.evaluate', { expression, awaitPromise: true }).catch(() => {})
    },
    push(subscription, value) {
      content.bridge.push(subscription, value)
    },
    refreshBridgeValues: () => content.bridge.refreshValues(),
    focus() {
      content.page.tell('Page.bringToFront')
      content
        .changeBounds(({ windowState }) => (windowState === 'minimized' ? { windowState: 'normal' } : null))
        .catch(ignoreGoneWindow)
    },
    close() {
      void window.tryClose()
    },
    async tryClose() {
      if (destroyed) return true
      if (!allowClose()) return false
      await content.end()
      return true
    },
    on: ((event: string, listener: (...details: unknown[]) => void) => {
      events.on(event, listener)
    }) as ShellWindow['on'],
    keepDisplayAwake(wanted) {
      awake = wanted
      content.keepDisplayAwake(wanted)
    },
    language: () => language,
    startAfresh() {
      startsAfresh = true
      void content.end()
    },
  }

  content = await attach(await startBrowser())
  return window
}
