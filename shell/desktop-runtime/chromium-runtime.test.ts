/*
 * Drives real browsers on a virtual X display and checks what the window, the page and the shell
 * tell one another. The set-up starts the display and a window manager, whose tools then close,
 * resize and type into windows found by their titles. In most tests openWindow gives each one a
 * browser with its own profile, and inPage asks the page for values while the window's events land
 * in arrays and mocks. Tests that open such windows run concurrently first; those that depend on
 * the keyboard focus, the list of all windows, the environment or a mocked module follow one at a
 * time.
 */
import { type ChildProcess, execFile, execFileSync, spawn } from 'node:child_process'
import fs, {
  chmodSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { createServer } from 'node:https'
import { syncBuiltinESMExports } from 'node:module'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { generate } from 'selfsigned'
import { build } from 'vite'
import { afterAll, beforeAll, expect, onTestFinished, type TestContext, test, vi } from 'vitest'
import type { WebuiValues } from '../../contract/webui'
import { findBrowser } from '../../scripts/find-browser.mjs'
import { isProcessAlive } from '../backend/port-ownership'
import { type Browser, launchEarly, startBrowser, WindowClosed } from './browser-process'
import { openChromiumWindow } from './chromium-window'
import joinPageAndShell from './join-page-and-shell.js?raw'
import { showMessageBox } from './message-box'
import type { LoadFailure, Preventable, WindowOptions } from './port'

// One wait of `soon` gives up after 15 seconds, so it can report its own mismatch before the 60
// seconds of the test run out.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 30_000 })

/** Also for temporary files, which a browser that crashes leaves behind: it is told their place when it is loaded. */
const folder = await vi.hoisted(async () => {
  // Hoisted code runs before the static imports, so it has to import what it needs itself. Set any
  // later, TMPDIR would miss browser-process, which copies the variable into a constant while it
  // loads.
  const [{ mkdtempSync }, { tmpdir }] = await Promise.all([import('node:fs'), import('node:os')])
  process.env.TMPDIR = mkdtempSync(`${tmpdir()}/vantorel-runtime-`)
  return process.env.TMPDIR
})
/**
 * Whatever is pushed here is killed after the last test.
 */
const programs: ChildProcess[] = []
/** Long enough for a machine that runs many tests at once. */
const soon = { timeout: 15_000 }

// Display, window manager and readiness come in this order, because each needs the one before.
beforeAll(async () => {
  if (!findBrowser()) throw new Error('These tests need an installed Chromium, Chrome or Edge: run "npm test" once.')
  // Whenever its last window closes, the display would begin anew, and its window manager end.
  const screen = spawn('Xvfb', ['-displayfd', '1', '-noreset', '-screen', '0', '1600x1100x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  // Noted before its display is known, so that it is also killed when the wait below fails.
  programs.push(screen)
  // The server picks a free display and writes its number to descriptor 1: "5" and a line break
  // become ":5".
  const display = await new Promise<string>((resolve, reject) => {
    screen.stdout.once('data', (number) => resolve(`:${String(number).trim()}`))
    screen.once('error', reject)
  })
  // Each start of a browser reads the environment anew, for its switches and for the copy that it
  // hands on, so the display must be set before the first test.
  vi.stubEnv('DISPLAY', display)
  vi.stubEnv('WAYLAND_DISPLAY', '')
  programs.push(spawn('openbox', { stdio: 'ignore' }))
  // The command fails until a window manager answers, and waitFor repeats it until then.
  await vi.waitFor(() => execFileSync('wmctrl', ['-m'], { stdio: 'pipe' }), soon)
})

// The programs go first, and the removal is repeated a few times, since a process that is just
// ending may still write into the folder.
afterAll(() => {
  for (const program of programs) program.kill()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

/**
 * Brings the window with this title to the front and sends the keys to it. The whole display has
 * one keyboard focus, so tests that press keys must not run beside others.
 */
async function pressIn(title: string, ...keys: string[]) {
  const window = ['search', '--sync', '--onlyvisible', '--name', title, 'windowactivate', '--sync']
  // It fails when any other window closes while it searches.
  await vi.waitFor(() => promisify(execFile)('xdotool', [...window, 'key', ...keys], { timeout: 10_000 }), soon)
}

/** Asks the window manager, whose list of windows fails when any other window closes meanwhile. */
const manageWindow = (...args: string[]) => vi.waitFor(() => execFileSync('wmctrl', args, { encoding: 'utf8' }), soon)

/**
 * Numbers the pages, so that each has a file of its own and a title by which the window tools can
 * find its window.
 */
let pages = 0
function writePage(body: string) {
  pages += 1
  // Characters that file addresses have to encode.
  const file = join(folder, `page #${pages}? 100% 中.html`)
  // The title in the markup must equal the one returned below, or the window tools would look for
  // a window that does not exist.
  writeFileSync(file, `<!doctype html><meta charset="utf-8"><title>Page ${pages}</title><body>${body}`)
  // Can go to load as it stands; the title comes along for manageWindow and pressIn.
  return { type: 'file' as const, value: file, title: `Page ${pages}` }
}

/**
 * Opens a window on a real browser, with harmless answers for everything the shell is asked;
 * `changes` replaces some of them. It takes the context of its test because concurrent tests
 * cannot share a global clean-up hook.
 */
async function openWindow({ onTestFinished }: TestContext, changes: Partial<WindowOptions> = {}) {
  const session = join(folder, `session-${pages}-${Math.random()}`)
  const first = writePage('')
  let started: Browser
  let targets = 0
  const opened: string[] = []
  // Requests and notices go into the same list, in the order in which they arrive.
  const received: [string, unknown][] = []
  const window = await openChromiumWindow({
    options: {
      width: 1300,
      height: 900,
      minWidth: 1120,
      minHeight: 760,
      background: '#f4f6f1',
      title: 'Vantorel Robotics',
      icon: join(folder, 'none.png'),
      // With no values given, the page falls back on defaults of its own, such as the address on
      // port 18100 that the first test expects.
      bridgeValues: () => ({}) as WebuiValues,
      onRequest: (member, payload) => {
        received.push([member, payload])
        return { member }
      },
      onNotice: (member, payload) => received.push([member, payload]),
      acceptCertificate: () => false,
      patienceMs: () => 15_000,
      openRequested: (url) => opened.push(url),
      ...changes,
    },
    // Runs again when a browser has ended and its close was refused. The profile stays the same,
    // while `started` moves on to the new browser, and inPage and the clean-up follow it.
    async startBrowser() {
      mkdirSync(session, { recursive: true })
      started = await startBrowser({ profile: session, firstPage: first.value, width: 1300, height: 900 })
      // Listening begins after the window's own page was announced, so the count holds further
      // pages alone and stays 0 when none opens.
      started.browser.on('Target.targetCreated', ({ targetInfo }) => {
        if (targetInfo.type === 'page') targets += 1
      })
      return started
    },
    quitRequests: () => 0,
    gone() {},
    hung: async () => {},
  })
  // Reads `started` when the test is over, and so ends the latest browser and not the first.
  onTestFinished(() => started.end())

  /** Runs in the page and gives its value. */
  async function inPage(expression: string): Promise<unknown> {
    // Promises are awaited in the page and the result comes back as a plain copy. The user gesture
    // makes the call count as a touch by the operator, which the browser demands before a page may
    // hold up its closing.
    const { result, exceptionDetails } = await started.page.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })
    // An error in the page arrives as an ordinary reply; without this line a broken expression
    // would look like the value undefined.
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description)
    return result.value
  }
  // `browser` is a function because the browser can be replaced during a test.
  return { window, inPage, first, opened, received, newWindows: () => targets, browser: () => started }
}

test.concurrent('the bridge is there before any script, frozen, and converts what it sends', async (context) => {
  // Concurrent tests use the expect of their own context, so that each assertion is counted for
  // the right test.
  const { expect } = context
  const { window, inPage, received } = await openWindow(context, {
    onRequest(member, payload) {
      // One member fails on purpose, to show further down that message and code both reach the
      // page.
      if (member === 'edgeAgentStart') throw Object.assign(new Error('no device'), { code: 7 })
      received.push([member, payload])
      return { member }
    },
  })
  // The inline script counts the members while the document is still being parsed, which fails
  // unless the bridge is already there. The empty frame serves the check that frames get no
  // bridge.
  await window.load(writePage('<script>early = Object.keys(webui).length</script><iframe></iframe>'))
  // The number of members of the bridge; it has to change with every member added or removed.
  expect(await inPage('early')).toBe(51)
  // Strict mode matters: elsewhere a write to a frozen object is ignored without an error, and
  // `refused` would give false.
  expect(
    await inPage(`(() => {
      "use strict"
      const refused = (change) => { try { change(); return false } catch { return true } }
      return [
        refused(() => { window.webui = {} }),
        refused(() => { delete window.webui }),
        refused(() => { webui.setQuitGuard = null }),
        refused(() => { webui.startupNotices.push(1) }),
        frames[0].webui === undefined,
      ]
    })()`),
  ).toEqual([true, true, true, true, true])
  // A path is put behind the base address, while a complete address comes back unchanged.
  expect(await inPage('[webui.backendBaseUrl, webui.apiUrl("/api/health"), webui.apiUrl("http://a.b/c")]')).toEqual([
    'https://127.0.0.1:18100',
    'https://127.0.0.1:18100/api/health',
    'http://a.b/c',
  ])

  // Each call stands beside the payload that the shell must receive. Wrong or absent arguments are
  // converted and not refused: 5 becomes '5', "yes" becomes true, and text in place of parameters
  // becomes {}. A user of null stays null, but an absent one becomes ''.
  const calls: [call: string, payload: unknown][] = [
    ['setQuitGuard()', { active: false, reason: null }],
    ['setQuitGuard({ active: true })', { active: true }],
    ['openExternalUrl()', ''],
    ['openExternalUrl(5)', '5'],
    ['setRecordingKeepAwake("yes")', true],
    ['getDataLocation("ignored")', undefined],
    ['startDataMigration()', {}],
    ['setAnalyticsUser(null)', { userId: null }],
    ['setAnalyticsUser()', { userId: '' }],
    ['setAnalyticsUser(42)', { userId: '42' }],
    ['trackAnalyticsEvent("opened", "text")', { name: 'opened', params: {} }],
    ['trackAnalyticsEvent("opened", { a: 1 })', { name: 'opened', params: { a: 1 } }],
    ['setAnalyticsFingerprint("f")', { fingerprint: 'f' }],
    ['captureRendererError()', {}],
  ]
  // One call at a time, so that the order of arrival equals the order of the table. The member's
  // name is the part before the bracket.
  for (const [call] of calls) await inPage(`webui.${call}`)
  expect(received).toEqual(calls.map(([call, payload]) => [call.split('(')[0], payload]))
  expect(await inPage('webui.edgeAgentStart().catch((error) => [error.message, error.code])')).toEqual(['no device', 7])

  // The first listener is taken off before anything is pushed and must stay silent. Stopping twice
  // does no harm, and even a listener that is no function gives back something callable. The
  // shutdown listener notes how many arguments it got, which is 0.
  await inPage(`(() => {
    heard = []
    const stop = webui.onQuitBlocked((blocked) => heard.push(["stopped", blocked]))
    webui.onQuitBlocked((blocked) => heard.push(blocked))
    webui.onShutdownStarted((...nothing) => heard.push(nothing.length))
    webui.onQuitBlocked("no function")()
    stop()
    stop()
  })()`)
  window.push('onQuitBlocked', { reason: 'recording', attempt: 1, forceNext: true })
  window.push('onShutdownStarted', undefined)
  await expect.poll(() => inPage('heard'), soon).toEqual([{ reason: 'recording', attempt: 1, forceNext: true }, 0])
})

// Three kinds of attempt are told apart: new windows go to the shell as addresses, navigations
// elsewhere are dropped, and a change of the hash alone is let through.
test.concurrent('pages stay in their window, and only documents that the shell loaded get the bridge', async (context) => {
  const { expect } = context
  const { window, inPage, opened, newWindows } = await openWindow(context)
  const page = writePage(`
    <a id="blank" target="_blank" href="https://example.com/blank">x</a>
    <a id="prevented" target="_blank" href="https://example.com/prevented" onclick="event.preventDefault()">x</a>
    <a id="stopped" target="_blank" href="https://example.com/stopped" onclick="event.stopPropagation()">x</a>
    <a id="plain" href="https://example.com/plain">x</a>`)
  await window.load(page)
  const address = await inPage('location.href')
  // The page gets null, as from a blocked window, though its address still reaches the shell.
  expect(await inPage('window.open("https://example.com/open")')).toBe(null)
  // Elements with an id are global variables in a page, hence `blank.click()`. A link whose click
  // the page prevented is left alone; one whose click merely stopped rising still counts. The
  // plain link asks for no new window and is not passed on.
  for (const link of ['blank', 'prevented', 'stopped', 'plain']) await inPage(`${link}.click()`)
  for (const place of ['https://example.com/', 'about:blank']) await inPage(`void (location.href = "${place}")`)
  await inPage('location.hash = "/settings"')
  await expect
    .poll(() => opened, soon)
    .toEqual(['open', 'blank', 'stopped'].map((name) => `https://example.com/${name}`))
  expect(await inPage('[location.href, typeof webui]')).toEqual([`${address}#/settings`, 'object'])
  expect(newWindows()).toBe(0)
})

test.concurrent('loads tell how they ended, and a reloaded page reads fresh values', async (context) => {
  const { expect } = context
  // The spaces are there to be trimmed; the page must read the address without them.
  let backendBaseUrl = ' https://127.0.0.1:1 '
  const { window, inPage } = await openWindow(context, { bridgeValues: () => ({ backendBaseUrl }) as WebuiValues })
  const failures: LoadFailure[] = []
  const finished: string[] = []
  window.on('load-failed', (failure) => failures.push(failure))
  window.on('load-finished', (url) => finished.push(url))

  const missing = window.load({ type: 'file', value: join(folder, 'missing.html') })
  await expect(missing).rejects.toMatchObject({ code: -6, description: 'ERR_FILE_NOT_FOUND' })
  await expect(window.load({ type: 'url', value: 'http://127.0.0.1:45871/' })).rejects.toMatchObject({ code: -102 })
  // A reload after a failure tries the failed address again, and not the error page that the
  // browser shows instead.
  await expect(window.reload()).rejects.toMatchObject({ code: -102, url: 'http://127.0.0.1:45871/' })
  // Every failed load is told twice, by its rejected promise and by the event.
  expect(failures.map(({ code }) => code)).toEqual([-6, -102, -102])

  const page = writePage('')
  // Deliberately not awaited: the second load begins while this one is under way, and this one
  // must then reject with -3.
  const replaced = window.load(page)
  await Promise.all([
    expect(replaced).rejects.toMatchObject({ code: -3, url: pathToFileURL(page.value).href }),
    window.load({ ...page, query: { error: 'a b&c' } }),
  ])
  expect(await inPage('new URLSearchParams(location.search).get("error")')).toBe('a b&c')
  // The query is encoded on the way, 'a b&c' as 'a+b%26c', and the page decodes it to the same
  // text.
  expect(finished.at(-1)).toContain('error=a+b%26c')

  expect(await inPage('webui.backendBaseUrl')).toBe('https://127.0.0.1:1')
  backendBaseUrl = 'https://127.0.0.1:2'
  await window.refreshBridgeValues()
  // `old` lives in the present document alone, so reading 'undefined' later proves that a new
  // document answers.
  await inPage('old = true, location.reload()')
  await expect
    .poll(() => inPage('[typeof old, webui.backendBaseUrl]'), soon)
    .toEqual(['undefined', 'https://127.0.0.1:2'])
})

test.concurrent('a self-signed certificate counts only where the shell accepts it', async (context) => {
  const { expect } = context
  const certificate = await generate([{ name: 'commonName', value: 'localhost' }])
  const server = createServer({ key: certificate.private, cert: certificate.cert }, (_, response) => {
    // Pages from files have no origin that a server could name. Without this header the fetch
    // would fail even with an accepted certificate, and both hosts would look refused.
    response.setHeader('Access-Control-Allow-Origin', '*').end('well')
  })
  context.onTestFinished(() => void server.close())
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  const { window, inPage } = await openWindow(context, { acceptCertificate: (url) => url.hostname === '127.0.0.1' })
  await window.load(writePage(''))
  const ask = (host: string) => inPage(`fetch("https://${host}:${port}/").then((r) => r.text(), () => "refused")`)
  expect(await ask('127.0.0.1')).toBe('well')
  expect(await ask('localhost')).toBe('refused')
})

// Goes through four closes that are refused, after a load, a reload, a crash of the page and a
// crash of the browser, and a fifth that is granted.
test.concurrent('a close is refused as often as the shell wants, whatever ends the page', async (context) => {
  const { expect } = context
  const { window, inPage, browser } = await openWindow(context)
  let refuse = true
  const asked = vi.fn()
  const gone = vi.fn()
  const crashed = vi.fn()
  window.on('close', (event) => {
    asked(event.lost)
    if (refuse) event.prevent()
  })
  window.on('closed', gone)
  window.on('renderer-gone', crashed)
  const page = writePage('')
  await window.load(page)
  // The expression 0 does nothing by itself; inPage sends it with a user gesture, and that is the
  // touch needed.
  async function pressClose() {
    await inPage('0') // A page that nobody has touched yet closes without asking.
    await manageWindow('-c', page.title)
  }

  await pressClose()
  await expect.poll(() => asked.mock.calls.length, soon).toBe(1)
  await window.reload()
  await pressClose()
  await expect.poll(() => asked.mock.calls.length, soon).toBe(2)

  expect(await inPage('typeof webui')).toBe('object')
  // Sent without waiting for a reply, as a page that crashes gives none.
  browser().page.tell('Page.crash')
  await expect.poll(() => crashed.mock.calls.length, soon).toBe(1)
  await window.reload()
  await pressClose()
  await expect.poll(() => asked.mock.calls.length, soon).toBe(3)
  expect(await inPage('typeof webui')).toBe('object')

  // Kept for comparison, because browser() gives another object once the window has a new browser.
  const killed = browser()
  await inPage('location.hash = "/run"')
  // Nobody presses close this time: the end of the browser itself raises the event, and its
  // refusal brings a new browser with the old page.
  killed.browser.tell('Browser.crash')
  await killed.exited
  await expect.poll(() => asked.mock.calls.length, soon).toBe(4)
  await expect.poll(() => browser() !== killed && inPage('typeof webui'), soon).toBe('object')
  // The operator finds the place where he was.
  await expect.poll(() => inPage('location.hash'), soon).toBe('#/run')

  // `lost` is true just for the fourth close, where the browser was already gone.
  expect(asked.mock.calls.flat()).toEqual([false, false, false, true])

  refuse = false
  await pressClose()
  await expect.poll(() => gone.mock.calls.length, soon).toBe(1)
  expect(window.destroyed).toBe(true)
})

test.concurrent('the shell decides about a reload of the operator, but not about its own', async (context) => {
  const { expect } = context
  const { window, inPage } = await openWindow(context)
  const reload = vi.fn((event: Preventable) => event.prevent())
  // Refuses the first close and lets later ones pass.
  const close = vi.fn().mockImplementationOnce((event: Preventable) => event.prevent())
  window.on('reload', reload)
  window.on('close', close)
  // A random number marks the document: the same number means the same document, another one a
  // real reload.
  const page = writePage('<script>loaded = Math.random()</script>')
  await window.load(page)
  const first = await inPage('loaded')
  // Asked twice, since a refused reload must leave the page able to ask again.
  for (const times of [1, 2]) {
    await inPage('location.reload()')
    await expect.poll(() => reload.mock.calls.length, soon).toBe(times)
  }
  expect(await inPage('loaded')).toBe(first)
  await manageWindow('-c', page.title)
  await expect.poll(() => close.mock.calls.length, soon).toBe(1)
  // The shell's own reload goes through without the event, even just after a refused close, so the
  // count stays at 2.
  await window.reload()
  expect(await inPage('loaded')).not.toBe(first)
  expect(reload).toHaveBeenCalledTimes(2)
})

test.concurrent('the page that the browser was started with is taken over as it stands', async (context) => {
  const { expect } = context
  const { window, inPage, first } = await openWindow(context)
  // The marker set next would be lost if the browser were still on its way to the first page.
  await expect.poll(() => inPage('document.title'), soon).toBe(first.title)
  await inPage('sameDocument = true')
  const closed = vi.fn()
  const finished = vi.fn()
  window.on('close', (event) => {
    closed()
    if (closed.mock.calls.length === 1) event.prevent()
  })
  window.on('load-finished', finished)
  // The first load of the page already shown does not navigate: the marker survives, the bridge is
  // added and the end of the load is told once. The second load further down is a real one, and
  // the marker is gone.
  await window.load(first)
  expect(await inPage('[sameDocument, typeof webui]')).toEqual([true, 'object'])
  expect(finished).toHaveBeenCalledExactlyOnceWith(pathToFileURL(first.value).href)
  await manageWindow('-c', first.title)
  await expect.poll(() => closed.mock.calls.length, soon).toBe(1)

  await window.load(first)
  expect(await inPage('typeof sameDocument')).toBe('undefined')
})

// `for` hands over the test context as second argument, which openWindow needs; `each` would not.
test.concurrent.for(['a script of its own', 'its process'])(
  'a page stuck in %s is brought back',
  async (where, context) => {
    const { expect } = context
    const { window, inPage, browser } = await openWindow(context)
    await window.load(writePage('<script>loaded = Date.now()</script>'))
    const before = await inPage('loaded')
    if (where === 'its process') {
      const { processInfo } = await browser().browser.send('SystemInfo.getProcessInfo')
      const renderers = processInfo.filter(({ type }) => type === 'renderer')
      // All renderers are stopped, as the list does not say which of them holds the page.
      for (const { id } of renderers) process.kill(id, 'SIGSTOP')
      // Its browser has ended by then, but a stopped process cannot notice that.
      context.onTestFinished(() => {
        for (const { id } of renderers) if (isProcessAlive(id)) process.kill(id, 'SIGKILL')
      })
    } else {
      // The timer lets the evaluation answer before the endless loop begins; a loop run directly
      // would keep inPage waiting.
      await inPage('void setTimeout(() => { for (;;); })')
    }
    window.startAfresh()
    // A stuck page does not answer at all. After half a second the race gives the old value
    // instead, which counts as "not yet", and the poll asks again.
    await expect.poll(() => Promise.race([inPage('loaded'), delay(500, before)]), soon).not.toBe(before)
  },
)

test.concurrent('the window keeps its least size', async (context) => {
  const { expect } = context
  const { window, inPage } = await openWindow(context)
  const page = writePage('')
  await window.load(page)
  // Asks for 600 by 400 at position 10,10; the least size in the options, 1120 by 760, must win.
  await manageWindow('-r', page.title, '-e', '0,10,10,600,400')
  await expect.poll(() => inPage('[outerWidth, outerHeight]'), soon).toEqual([1120, 760])
})

test.concurrent('the tools of the browser stay closed on a Mac, where Option changes the letters', async (context) => {
  const { expect } = context
  const { window, inPage } = await openWindow(context)
  await window.load(writePage(''))
  // Runs the script a second time with settings that claim a Mac, because the tests themselves run
  // on an X display.
  await inPage(`(() => { const settings = { macos: true, channel: 'mac' }; ${joinPageAndShell} })()`)
  // dispatchEvent gives false when a listener prevented the event, so the negation means "taken".
  // Without `cancelable` preventing would have no effect.
  const isTaken = (key: object) =>
    inPage(`!dispatchEvent(new KeyboardEvent('keydown', { cancelable: true, ...${JSON.stringify(key)} }))`)
  expect(await isTaken({ key: 'ˆ', code: 'KeyI', metaKey: true, altKey: true })).toBe(true)
  expect(await isTaken({ key: 'ˆ', code: 'KeyI', altKey: true })).toBe(false)
  expect(await isTaken({ key: 'c', code: 'KeyC', metaKey: true })).toBe(false)
})

test('a window that was closed before the shell was there is told from a browser that fails', async () => {
  const page = writePage('')
  const start = { profile: join(folder, 'closed-early'), firstPage: page.value, width: 1300, height: 900 }
  // Keeps the launch under its profile, and startBrowser with the same profile takes it over
  // instead of launching again.
  await launchEarly(start)
  await vi.waitFor(() => expect(manageWindow('-l')).resolves.toContain(page.title), soon)
  await manageWindow('-c', page.title)
  await vi.waitFor(() => expect(manageWindow('-l')).resolves.not.toContain(page.title), soon)
  // The window was noted as opened and then as destroyed, so attaching to it fails and the noted
  // close turns that failure into WindowClosed.
  await expect(startBrowser(start)).rejects.toThrow(WindowClosed)
})

test('a browser that ends at its first start, as after its own update, is started once more', async () => {
  const program = join(folder, 'updated-browser')
  const tried = join(folder, 'tried')
  // The first run finds no marker file, creates it and ends; later runs become the real browser.
  // findBrowser is called before the variable below is set, and so names the real one.
  writeFileSync(program, `#!/bin/sh\ntest -e '${tried}' || exec touch '${tried}'\nexec '${findBrowser()}' "$@"\n`)
  chmodSync(program, 0o755)
  vi.stubEnv('WEBUI_BROWSER', program)
  onTestFinished(() => void vi.stubEnv('WEBUI_BROWSER', undefined))
  const start = { profile: join(folder, 'updated'), firstPage: writePage('').value, width: 1300, height: 900 }
  const { end } = await startBrowser(start)
  await end()
  // Now every run ends at once. The file keeps its right to be executed, and after the second
  // attempt the last line of the error output becomes the reason.
  writeFileSync(program, '#!/bin/sh\necho no luck >&2')
  await expect(startBrowser(start)).rejects.toThrow('no luck')
})

test('a profile that was left locked under a former name of the computer opens', async () => {
  const profile = join(folder, 'renamed')
  mkdirSync(profile)
  // The lock is a link whose target is text, computer name and process number, and need not exist.
  // The name differs from this computer's and the folder is on no network share, so the lock is
  // removed before the browser starts.
  symlinkSync('former-name-4711', join(profile, 'SingletonLock'))
  const { end } = await startBrowser({ profile, firstPage: writePage('').value, width: 1300, height: 900 })
  await end()
})

test('a browser that ends with its desktop leaves no lock, and takes none of another one away', async () => {
  const lockOf = (profile: string) => join(profile, 'SingletonLock')
  const start = (name: string) =>
    startBrowser({ profile: join(folder, name), firstPage: writePage('').value, width: 1300, height: 900 })
  // Takes the digits at the end of the lock, 4711 from 'station-a-4711'.
  const pidIn = (profile: string) => Number(readlinkSync(lockOf(profile)).match(/\d+$/)![0])
  const [own, taken] = [join(folder, 'own'), join(folder, 'taken')]

  const first = await start('own')
  // SIGKILL leaves the browser no time to remove its lock; `exited` resolves after the shell has
  // done so.
  process.kill(pidIn(own), 'SIGKILL')
  await first.exited
  expect(() => readlinkSync(lockOf(own))).toThrow('ENOENT')

  const second = await start('taken')
  // Read before the lock is replaced, since afterwards it names the process of another computer.
  const pid = pidIn(taken)
  rmSync(lockOf(taken))
  symlinkSync('station-a-4711', lockOf(taken))
  process.kill(pid, 'SIGKILL')
  await second.exited
  expect(readlinkSync(lockOf(taken))).toBe('station-a-4711')
})

test('a profile on a shared disk that another computer has locked stays locked, and says where it is open', async () => {
  const profile = join(folder, 'shared')
  const lock = join(profile, 'SingletonLock')
  mkdirSync(profile)
  symlinkSync('station-a-4711', lock)
  // The type is one of those listed as network shares. The spy changes the module object alone;
  // the call after it carries the change over to the named import that browser-process uses.
  vi.spyOn(fs, 'statfsSync').mockReturnValue({ type: 0x6969 } as fs.StatsFs)
  syncBuiltinESMExports()
  onTestFinished(() => {
    vi.restoreAllMocks()
    // Without this second call the named import would keep the mock in the tests that follow.
    syncBuiltinESMExports()
  })
  // The refusal comes before any program is started, so there is no browser to end here.
  const start = startBrowser({ profile, firstPage: writePage('').value, width: 1300, height: 900 })
  await expect(start).rejects.toThrow(/on the computer "station-a", .* delete the file .*SingletonLock/)
  expect(readlinkSync(lock)).toBe('station-a-4711')
})

test('no key opens a window or a tool of the browser', async (context) => {
  const { window } = await openWindow(context)
  const page = writePage('<input autofocus>')
  await window.load(page)
  const keys = ['ctrl+n', 'ctrl+shift+i', 'ctrl+shift+c', 'F12', 'ctrl+shift+Delete', 'shift+Escape']
  await pressIn(page.title, ...keys)
  // Windows of the browser take a moment, so a last key with a visible effect comes behind the others.
  const reloaded = new Promise<void>((resolve) => window.on('load-finished', () => resolve()))
  // The listener is in place before the key is pressed, so the reload cannot slip by unheard.
  await pressIn(page.title, 'ctrl+r')
  await reloaded
  // Lists every window on the display, so the windows of earlier tests must be gone by now.
  expect((await manageWindow('-l')).trim().split('\n')).toEqual([expect.stringContaining(page.title)])
})

test('a message box answers the keyboard and shows texts as they are', async () => {
  const box = {
    type: 'question' as const,
    title: 'Question box',
    // As markup it would answer by itself.
    message: `<img src="x" onerror="document.querySelector('button').click()">`,
    buttons: ['Yes', 'Choose Again'],
    defaultId: 1,
    cancelId: 0,
  }
  // Return must choose button 1, the default, and Escape button 0. If the message were read as
  // markup, its failing image would click the first button, and Return would seem to give 0.
  const answers = []
  for (const key of ['Return', 'Escape']) {
    const answer = showMessageBox(box, 'en-US')
    await pressIn(box.title, key)
    answers.push(await answer)
  }
  expect(answers).toEqual([1, 0])
})

test('a whole application: one instance, no browser left behind, an orderly end, a relaunch', async () => {
  const home = join(folder, 'application')
  mkdirSync(home)
  // Makes Node read the built file as an ES module. The build must not empty the folder, or this
  // file would be lost.
  writeFileSync(join(home, 'package.json'), '{ "type": "module", "version": "2.0.1" }')
  await build({
    configFile: false,
    publicDir: false,
    logLevel: 'error',
    build: {
      ssr: join(import.meta.dirname, 'application.fixture.ts'),
      outDir: home,
      emptyOutDir: false,
      target: 'node20',
    },
  })
  // The flag creates a missing file, so polling can begin before the first event is written.
  const events = () => readFileSync(join(home, 'events.txt'), { encoding: 'utf8', flag: 'a+' }).trim().split('\n')
  const start = (word: string) => {
    const child = spawn(process.execPath, [join(home, 'application.fixture.js'), home, word], {
      stdio: 'inherit',
      env: { ...process.env, DISPLAY: '' },
    })
    // Listens from the start, as the exit of a short-lived second instance could otherwise be
    // missed.
    return { child, exited: new Promise((resolve) => child.once('exit', resolve)) }
  }
  /** Processes whose command line names this application's folder. */
  const running = () =>
    readdirSync('/proc').filter((pid) => {
      try {
        return /^\d+$/.test(pid) && readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(home)
      } catch {
        return false // It has just ended.
      }
    })

  // When an assertion fails halfway, programs started by the application could outlive it; they
  // are found by their command line.
  onTestFinished(() => {
    for (const pid of running()) process.kill(Number(pid), 'SIGKILL')
  })

  const first = start('first')
  await expect.poll(events, soon).toContain(`ready first ${first.child.pid}`)
  // The second instance ends by itself with code 3, and the first one hears its word.
  expect(await start('second').exited).toBe(3)
  expect(events()).toContain('second launch second')

  // The next start finds the profile still held by a browser that is about to end.
  first.child.kill('SIGKILL')
  const next = start('relaunch')
  await expect.poll(events, soon).toContain(`ready relaunch ${next.child.pid}`)
  next.child.kill('SIGTERM')
  expect(await next.exited).toBe(0)
  // Entries 0 to 2 are the first start, the second launch and the relaunch; the five after them
  // are the orderly end.
  expect(events().slice(3, 8)).toEqual(['before-quit', 'before-quit', 'closed', 'will-quit', 'quit 0'])

  await expect.poll(() => events().at(-1), soon).toMatch(/^ready relaunched/)
  // The relaunched program is no child of this test, so its process number is taken from the third
  // word of its own line.
  process.kill(Number(events().at(-1)!.split(' ')[2]), 'SIGTERM')
  await expect.poll(running, soon).toEqual([])
})
