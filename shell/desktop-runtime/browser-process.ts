import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, mkdirSync, readlinkSync, statfsSync, unlinkSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { hostname } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as delay } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { findBrowser } from '../../scripts/find-browser.mjs'
import { BROWSER_ENDED, createProtocolClient, type ProtocolSession } from './protocol-client'

/** A running browser with one window, and the conversation with the page in it. */
export interface Browser {
  readonly browser: ProtocolSession
  readonly page: ProtocolSession
  /** Identifies the page and, in the protocol's events, its main frame. */
  readonly pageId: string
  /** The file that the browser shows since its start. */
  readonly firstPage: string
  readonly exited: Promise<void>
  /** Ends the browser without asking its page, and waits until it is gone. */
  end(): Promise<void>
}

export interface BrowserStart {
  profile: string
  /** The file that is shown until the page is loaded. */
  firstPage: string
  width: number
  height: number
  /** Lets a test reach the page beside the shell. */
  debuggingPort?: boolean
}

/** The operator closed the window while it was opening. That is a choice, and no failure to tell of. */
export class WindowClosed extends Error {
  constructor() {
    super('The window was closed while it was opening.')
  }
}

/** As it was before the shell gave its programs a folder of their own for temporary files. */
const { TMPDIR } = process.env
/** The browser keeps a socket in there, whose whole path may have 107 letters. */
const LONGEST_TMPDIR = 60

const START_TIMEOUT_MS = 30_000
const END_GRACE_MS = 5_000
/** Until a browser is gone that nobody steers: one that has started itself anew, or the one of a killed shell. */
const RESTART_MS = 2_000
/** A browser whose shell was killed ends by itself after about two seconds. */
const PROFILE_WAIT_MS = 4_000

/** Never for an installed workbench: whoever reaches the port owns the page. */
export const debuggingWanted = (environment: NodeJS.ProcessEnv) => environment.WEBUI_BROWSER_DEBUGGING === '1'

export function hasDisplay(platform = process.platform, environment = process.env) {
  return platform !== 'linux' || Boolean(environment.DISPLAY || environment.WAYLAND_DISPLAY)
}

/** Switches of the web engine that depend on the machine. */
export function platformSwitches(platform = process.platform, environment = process.env) {
  // Windows may start a browser a second time, with other rights or settings, and the pipe would end with the first one.
  if (platform === 'win32') return ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch']
  if (platform !== 'linux') return []
  if (!hasDisplay(platform, environment)) return ['--ozone-platform=headless', '--disable-gpu']
  // Else the address of whatever link the pointer rests on covers a corner of the page.
  return ['--force-app-mode', '--disable-gpu']
}

function browserArguments({ profile, firstPage, width, height, debuggingPort }: BrowserStart) {
  return [
    `--user-data-dir=${profile}`,
    '--remote-debugging-pipe',
    ...(debuggingPort ? ['--remote-debugging-port=0'] : []),
    `--app=${pathToFileURL(firstPage)}`,
    `--window-size=${width},${height}`,
    '--class=vantorel-robotics',
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-sync',
    '--disable-extensions',
    '--disable-background-networking',
    '--disable-component-update',
    '--password-store=basic',
    '--hide-crash-restore-bubble',
    '--disable-features=BackForwardCache',
    // The shell itself tries a failed page again; the browser's own attempt would replace that one, and end unheard.
    '--disable-auto-reload',
    '--autoplay-policy=no-user-gesture-required',
    // A window that others cover shows the arm's state all the same, and keeps its time.
    '--disable-backgrounding-occluded-windows',
    '--disable-background-timer-throttling',
    ...platformSwitches(),
    // The sandbox refuses to run for root; the second switch hides the browser's bar that says so.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ]
}

function writeFirstPreferences(profile: string) {
  const file = join(profile, 'Default', 'Preferences')
  if (existsSync(file)) return
  mkdirSync(join(profile, 'Default'), { recursive: true })
  writeFileSync(
    file,
    JSON.stringify({
      // Else a bubble covers a corner of the page after each download.
      download_bubble: { partial_view_enabled: false },
      translate: { enabled: false },
      credentials_enable_service: false,
    }),
  )
}

/** Whether a living browser holds the profile. Windows keeps no such socket; there the start itself fails. */
function profileInUse(profile: string): Promise<boolean> {
  return new Promise((resolve) => {
    let address: string
    try {
      address = readlinkSync(join(profile, 'SingletonSocket'))
    } catch {
      resolve(false)
      return
    }
    const socket = connect(address, () => {
      socket.destroy()
      resolve(true)
    })
    socket.on('error', () => resolve(false))
  })
}

/**
 * A profile serves one browser at a time. The one of a shell that was killed is free again in a moment;
 * one that stays in use belongs to another open workbench, and this one takes the next folder beside it.
 */
async function freeProfile(profile: string) {
  const deadline = performance.now() + PROFILE_WAIT_MS
  while (await profileInUse(profile)) {
    if (performance.now() > deadline) {
      let number = 2
      while (await profileInUse(`${profile}-${number}`)) number += 1
      return `${profile}-${number}`
    }
    await delay(100)
  }
  return profile
}

const lockOf = (profile: string) => join(profile, 'SingletonLock')

/** The computer that a profile's lock names, when it is not called as this one is. */
function otherComputer(profile: string) {
  try {
    const computer = readlinkSync(lockOf(profile)).replace(/-\d+$/, '')
    return computer === hostname() ? null : computer
  } catch {
    return null // There is no lock.
  }
}

/** As Linux numbers them: NFS, SMB in its three versions, Ceph and Lustre. */
const NETWORK_SHARES = [0x6969, 0x517b, 0xff534d42, 0xfe534d42, 0x00c36400, 0x0bd00bd0]
const isOnNetworkShare = (folder: string) => NETWORK_SHARES.includes(statfsSync(folder).type)

/** Two computers with the same folders would overwrite each other's work. */
function refuseBesideAnotherComputer(profile: string) {
  const computer = otherComputer(profile)
  if (computer === null || !isOnNetworkShare(profile)) return
  throw new Error(
    `The workbench is open on the computer "${computer}", with the same folders. Close it there, then start it here again. ` +
      `If it is not open there, delete the file ${lockOf(profile)} first.`,
  )
}

/**
 * A browser leaves a lock that names its computer when the power fails, and no browser takes the profile of another
 * computer. On a disk of its own, this one has only got a new name since, as a container does at each start.
 */
function removeLockOfAnotherName(profile: string) {
  try {
    if (otherComputer(profile) !== null && !isOnNetworkShare(profile)) unlinkSync(lockOf(profile))
  } catch {
    // Another start was quicker, or the browser itself will say that it cannot use the profile.
  }
}

/** A browser that ends with its desktop leaves its lock, and other computers would read there that it is still open here. */
function removeLockOf({ pid }: ChildProcess, profile: string) {
  try {
    if (readlinkSync(lockOf(profile)) === `${hostname()}-${pid}`) unlinkSync(lockOf(profile))
  } catch {
    // It has removed the lock itself.
  }
}

function exitOf(child: ChildProcess) {
  return new Promise<void>((resolve) => {
    child.once('exit', () => resolve())
    child.once('error', () => resolve())
  })
}

/** Watches from the first moment on: a window that opens early can be closed before the shell has asked for it. */
function watchWindow(browser: ProtocolSession) {
  let pageId = ''
  let closed = false
  const shown = new Promise<string>((resolve) => {
    browser.on('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
      if (type !== 'page' || pageId) return
      pageId = targetId
      resolve(targetId)
    })
  })
  browser.on('Target.targetDestroyed', ({ targetId }) => {
    if (targetId === pageId) closed = true
  })
  const opened = browser.send('Target.setDiscoverTargets', { discover: true }).then(() => shown)
  opened.catch(() => {}) // Whoever opens the window hears of it.
  return { opened, isClosed: () => closed }
}

/** Starts the program, whose window may be wanted later. */
async function launch(start: BrowserStart) {
  const executable = findBrowser()
  if (!executable) {
    throw new Error(
      process.env.WEBUI_BROWSER
        ? `WEBUI_BROWSER names "${process.env.WEBUI_BROWSER}", which is not a program that can be run.`
        : 'No browser was found. Install Google Chrome, Microsoft Edge or Chromium.',
    )
  }
  refuseBesideAnotherComputer(start.profile)
  const profile = await freeProfile(start.profile)
  removeLockOfAnotherName(profile)
  writeFirstPreferences(profile)

  const child = spawn(executable, browserArguments({ ...start, profile }), {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // Ctrl+C in a terminal reaches the whole process group, and the browser must outlive it until the shell has decided.
    detached: process.platform !== 'win32',
    env: { ...process.env, TMPDIR: TMPDIR && TMPDIR.length <= LONGEST_TMPDIR ? TMPDIR : undefined },
  })
  // A quit does not wait for a window that is still opening, whose browser would outlive it for seconds.
  const endWithThis = () => child.kill()
  process.once('exit', endWithThis)
  const exited = exitOf(child).then(() => {
    process.off('exit', endWithThis)
    removeLockOf(child, profile)
  })
  let lastWords = ''
  child.stderr?.on('data', (text: Buffer) => {
    lastWords = (lastWords + text).slice(-2_000)
  })
  const client = createProtocolClient(child.stdio[3] as Writable, child.stdio[4] as Readable)
  return {
    executable,
    child,
    profile,
    exited,
    client,
    window: watchWindow(client.browser),
    lastWords: () => lastWords.trim().split('\n'),
    firstPage: start.firstPage,
  }
}

let early: { profile: string; launched: ReturnType<typeof launch> } | null = null

/** Starts the browser of the window that will open on this profile, so that it gets ready while the shell is loaded. */
export async function launchEarly(start: BrowserStart) {
  const launched = launch(start)
  early = { profile: start.profile, launched }
  await launched.catch(() => {}) // Whoever opens the window hears of it.
}

function takeEarly(profile: string) {
  if (early?.profile !== profile) return null
  const { launched } = early
  early = null
  return launched
}

export async function startBrowser(start: BrowserStart, { again = false } = {}): Promise<Browser> {
  const { executable, child, profile, exited, client, window, lastWords, firstPage } = await (takeEarly(
    start.profile,
  ) ?? launch(start))

  async function end() {
    client.browser.tell('Browser.close')
    const timer = setTimeout(() => child.kill('SIGKILL'), END_GRACE_MS)
    await exited
    clearTimeout(timer)
  }

  const timeout = new AbortController()
  try {
    const pageId = await Promise.race([
      window.opened,
      delay(START_TIMEOUT_MS, undefined, { signal: timeout.signal, ref: false }).then(() => {
        throw new Error('The browser did not open its window in time.')
      }),
    ])
    const { sessionId } = await client.browser.send('Target.attachToTarget', { targetId: pageId, flatten: true })
    return { browser: client.browser, page: client.session(sessionId), pageId, firstPage, exited, end }
  } catch (error) {
    const closed = window.isClosed()
    await end()
    if (closed) throw new WindowClosed()
    let reason = (error as Error).message
    // Another workbench that started at the same moment was quicker to take the profile.
    if (reason === BROWSER_ENDED && (await profileInUse(profile))) return await startBrowser(start, { again })
    if (reason === BROWSER_ENDED && !again) {
      // On Windows the first start after an update of the browser's own starts it anew, and the pipe ends with the first.
      await delay(RESTART_MS)
      return await startBrowser(start, { again: true })
    }
    if (reason === BROWSER_ENDED) {
      const words = lastWords()
      reason = words.find((line) => line.includes('FATAL')) || words.at(-1) || reason
    }
    if (reason === 'Not allowed') reason = 'a policy of this computer forbids other programs to control it.'
    throw new Error(`The browser ${executable} could not be used: ${reason}`)
  } finally {
    timeout.abort()
  }
}
