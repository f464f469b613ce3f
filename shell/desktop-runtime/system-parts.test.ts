/*
 * Checks the small modules through which the desktop shell meets its operating system. Platform
 * and environment go in as arguments, so the branches for Windows and Mac are checked on another
 * system too, and commands are compared as data without being started. The lock and the downloads
 * folder need real files, which lie in temporary folders. Time is faked for the hang watch alone.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { readBridgeValues } from './bridge-members'
import { platformSwitches } from './browser-process'
import { watchForHangs } from './hang-watch'
import { addressOf } from './page-loads'
import { lockAddress, takeSingleInstance } from './single-instance'
import { errorDialog, folderDialog, openCommand, revealCommands, saveFileDialog } from './system-commands'
import { systemFolder, systemLocale } from './system-facts'

afterEach(() => {
  vi.useRealTimers()
})

/**
 * Either kind of quote or the command substitution could alter a script that the text was pasted
 * into. It has no slash, so basename keeps it whole.
 */
const HOSTILE = `a'; $(touch x) "b`

test.each([
  ['folder', folderDialog('win32', HOSTILE, 'C:\\')],
  ['folder', folderDialog('darwin', HOSTILE, '/')],
  ['save', saveFileDialog('win32', `/home/${HOSTILE}.zip`, { name: 'ZIP', extension: 'zip' })],
  ['save', saveFileDialog('darwin', `/home/${HOSTILE}.zip`, { name: 'ZIP', extension: 'zip' })],
  ['error', errorDialog('win32', 'Title', HOSTILE)],
  ['error', errorDialog('darwin', 'Title', HOSTILE)],
])('the %s dialog gets foreign texts beside its script, never inside', (_, [command]) => {
  // A script is whatever follows -Command or -e: one for PowerShell, three for osascript. The
  // first argument has nothing before it.
  const scripts = command!.args.filter((_, index, all) => ['-Command', '-e'].includes(all[index - 1] ?? ''))
  expect(scripts.length).toBeGreaterThan(0)
  expect(scripts.join()).not.toContain('touch')
  expect([...command!.args, ...Object.values(command!.environment ?? {})].join()).toContain(HOSTILE)
})

test('addresses and files are handed to the system as one argument', () => {
  expect(openCommand('linux', 'https://a.b/?c&d')).toEqual({ file: 'xdg-open', args: ['https://a.b/?c&d'] })
  expect(openCommand('darwin', 'https://a.b/')).toEqual({ file: 'open', args: ['https://a.b/'] })
  expect(openCommand('win32', 'https://a.b/').args).toEqual(['url.dll,FileProtocolHandler', 'https://a.b/'])
  expect(revealCommands('win32', 'C:\\my logs\\a.log')[0]).toEqual({
    file: 'explorer.exe',
    args: ['/select,"C:\\my logs\\a.log"'],
    verbatim: true,
  })
  expect(openCommand('win32', 'C:\\logs,old')).toEqual({
    file: 'explorer.exe',
    args: ['"C:\\logs,old"'],
    verbatim: true,
  })
  // The last argument is empty, so the address is the one before it. A bare apostrophe would end
  // the quoted text early, hence %27.
  expect(revealCommands('linux', `/logs/it's.log`)[0]!.args.at(-2)).toBe(`['file:///logs/it%27s.log']`)
})

test('without a display the window runs headless', () => {
  expect(platformSwitches('linux', { DISPLAY: '', WAYLAND_DISPLAY: '' })).toEqual([
    '--ozone-platform=headless',
    '--disable-gpu',
  ])
  expect(platformSwitches('linux', { WAYLAND_DISPLAY: 'wayland-0' })).toEqual(['--force-app-mode', '--disable-gpu'])
  expect(platformSwitches('darwin', {})).toEqual([])
})

test.each([
  { type: 'file' as const, value: '/c:/workbench/a page.html' },
  { type: 'url' as const, value: 'file:///c:/workbench/a%20page.html' },
])('the drive in $value is written as the browser writes it', (target) => {
  expect(addressOf(target).href).toBe('file:///C:/workbench/a%20page.html')
})

// LC_ALL beats LC_MESSAGES, which beats LANG, but an empty setting is passed over. So LC_ALL as C
// gives en-US despite the Chinese LANG.
test.each([
  [{ LANG: 'zh_CN.UTF-8' }, 'zh-CN'],
  [{ LC_ALL: 'C', LANG: 'zh_CN.UTF-8' }, 'en-US'],
  [{ LC_ALL: '', LC_MESSAGES: 'ja_JP.UTF-8', LANG: 'en_US.UTF-8' }, 'ja-JP'],
  [{}, 'en-US'],
])('the locale of %j is %s', (environment, locale) => {
  expect(systemLocale(environment, 'linux')).toBe(locale)
})

test('a Mac tells its language by itself', () => {
  expect(systemLocale({}, 'darwin', () => 'zh-Hans_CN@currency=EUR\n')).toBe('zh-Hans-CN')
  const unknown = () => {
    throw new Error('no such key')
  }
  expect(systemLocale({}, 'darwin', unknown)).toBe(Intl.DateTimeFormat().resolvedOptions().locale)
})

test('a page gets usable values whatever the configuration is', () => {
  const fallback = { WEBUI_BACKEND_BASE_URL: 'https://127.0.0.1:7' }
  const failing = () => {
    throw new Error('no configuration')
  }
  expect(readBridgeValues(failing, {}, 'linux')).toEqual({
    appMode: 'desktop',
    backendBaseUrl: 'https://127.0.0.1:18100',
    frontendBaseUrl: null,
    platform: 'linux',
    startupNotices: [],
    distributionNamespace: '',
    guardedFor: '',
    sentry: { enabled: false },
  })
  // Blank text and values of the wrong type count as missing; only the address has a substitute in
  // the environment here.
  const blank = { backendBaseUrl: '  ', startupNotices: 'none', distributionNamespace: 5 }
  expect(readBridgeValues(() => blank, fallback, 'linux')).toMatchObject({
    backendBaseUrl: 'https://127.0.0.1:7',
    startupNotices: [],
    distributionNamespace: '',
  })
})

test.runIf(process.platform === 'linux').each([
  { what: 'a short path', name: 'data' },
  { what: 'a path that is too long for a socket', name: 'data'.repeat(40) },
])('of many starts one holds the lock, for this user only, with $what and a killed holder', async ({ name }) => {
  const folder = mkdtempSync(join(tmpdir(), 'vantorel-lock-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const userData = join(folder, name)
  mkdirSync(userData)
  const address = lockAddress('linux', userData, {})
  // Stands for the socket file of a killed holder: listening finds the address in use, connecting
  // fails, and the unchanged stamp lets a start remove it.
  writeFileSync(address, '')
  const heard = vi.fn()
  const starts = await Promise.all(Array.from({ length: 20 }, () => takeSingleInstance(address, heard)))
  expect(starts.filter((isFirst) => isFirst)).toHaveLength(1)
  // The one holder hears from the 19 others. It calls the listener in the same step in which it
  // answers, so the calls are in once the starts have settled.
  expect(heard).toHaveBeenCalledTimes(19)
  expect(heard).toHaveBeenCalledWith(process.argv)
  const [lock] = readdirSync(userData)
  expect(statSync(join(userData, lock!)).mode & 0o077).toBe(0)
  // The runtime folder belongs to this user and is preferred; the name stays the same because it
  // is a hash of the user data path.
  expect(lockAddress('linux', userData, { XDG_RUNTIME_DIR: folder })).toBe(join(folder, lock!))
  // For one call this process seems to be another user, so the runtime folder is passed over as
  // foreign.
  vi.spyOn(process, 'getuid').mockReturnValueOnce(4711)
  expect(lockAddress('linux', userData, { XDG_RUNTIME_DIR: folder })).not.toBe(join(folder, lock!))
})

test('a Mac with a long home folder has a lock whose address is not too long', () => {
  // The path has 80 characters; a slash and the 29 of the lock's name make 110, over the limit of
  // 103. The pattern below allows 13 + 90, just 103.
  const userData = `/Users/${'o'.repeat(27)}/Library/Application Support/Vantorel Robotics`
  const temporary = '/var/folders/zz/zyxvpxvq6csfxvn_n0000000000000/T/'
  expect(lockAddress('darwin', userData, { TMPDIR: temporary })).toMatch(/^\/var\/folders\/.{60,90}$/)
})

test('the downloads folder is the one that the desktop names', () => {
  const home = mkdtempSync(join(tmpdir(), 'vantorel-home-'))
  const environment = { XDG_CONFIG_HOME: home }
  expect(systemFolder('downloads', 'linux', environment, '/home/o')).toBe('/home/o/Downloads')
  // The line ahead of it shows that the entry is found anywhere in the list; $HOME becomes the
  // home passed in.
  writeFileSync(join(home, 'user-dirs.dirs'), '# comment\nXDG_DOWNLOAD_DIR="$HOME/下载"\n')
  expect(systemFolder('downloads', 'linux', environment, '/home/o')).toBe('/home/o/下载')
  rmSync(home, { recursive: true })
})

test('whoever has a silent page is told in time, is asked again after waiting, and left alone by its next answer', async () => {
  vi.useFakeTimers()
  let answer = () => {}
  let decide = () => {}
  let mayBeSilent = true
  let patienceMs = 15_000
  // Each call stays pending until decide is run, like an operator who has not chosen yet.
  const hung = vi.fn((_recovered: AbortSignal) => new Promise<void>((resolve) => (decide = resolve)))
  const watch = watchForHangs({
    ask: () => new Promise<void>((resolve) => (answer = resolve)),
    mayBeSilent: () => mayBeSilent,
    patienceMs: () => patienceMs,
    hung,
  })
  await vi.advanceTimersByTimeAsync(60_000)
  mayBeSilent = false
  await vi.advanceTimersByTimeAsync(15_000)
  expect(hung).not.toHaveBeenCalled()
  // Patience runs out within this minute, yet the pending decision keeps it to one call.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(hung).toHaveBeenCalledTimes(1)
  // Patience is read through a function, so the shorter time counts without a new watch.
  patienceMs = 4_000
  decide()
  await vi.advanceTimersByTimeAsync(4_000)
  expect(hung).toHaveBeenCalledTimes(2)
  expect(hung.mock.calls[1]![0].aborted).toBe(false)
  answer()
  // No time passes; this only lets the promise callbacks run, through which the answer aborts the
  // signal.
  await vi.advanceTimersByTimeAsync(0)
  expect(hung.mock.calls[1]![0].aborted).toBe(true)
  watch.stop()
})
