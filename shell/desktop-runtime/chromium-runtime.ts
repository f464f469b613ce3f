import { spawn } from 'node:child_process'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { createApplicationLife } from './application-life'
import { debuggingWanted, hasDisplay, startBrowser, WindowClosed } from './browser-process'
import { type ChromiumWindow, openChromiumWindow } from './chromium-window'
import { hangBox } from './hang-box'
import { showMessageBox } from './message-box'
import type { DesktopRuntime, MessageBoxOptions, WindowOptions } from './port'
import { lockAddress, takeSingleInstance } from './single-instance'
import {
  askWithDialog,
  errorDialog,
  folderDialog,
  launch,
  launchFirst,
  openCommand,
  revealCommands,
  saveFileDialog,
} from './system-commands'
import { systemFolder, systemLocale } from './system-facts'

const CLOCK_MS = 5_000
/** A clock that jumped this far has slept; a false alarm only refreshes what is known. */
const SLEEP_MS = 15_000

export interface ChromiumRuntimeOptions {
  /** Holds package.json. In an installed package it is the folder `app` of the resources folder. */
  applicationFolder: string
}

/**
 * The desktop runtime on an installed Chromium, Chrome or Edge.
 * Create it before anything changes the process environment: a relaunch starts with the environment found here.
 */
export function createChromiumRuntime({ applicationFolder }: ChromiumRuntimeOptions): DesktopRuntime {
  const startEnvironment = { ...process.env }
  const { platform } = process
  const parentFolder = dirname(applicationFolder)
  // With the first installer for the Mac: a bundle's folder is called Contents/Resources.
  const packaged = basename(applicationFolder) === 'app' && basename(parentFolder) === 'resources'
  const locale = systemLocale(startEnvironment)
  const chinese = /^zh\b/i.test(locale)

  const windows: ChromiumWindow[] = []
  const life = createApplicationLife(
    () => windows,
    (exitCode) => process.exit(exitCode),
  )
  let folders = {
    userData: join(tmpdir(), 'vantorel-robotics'),
    session: join(tmpdir(), 'vantorel-robotics', 'session'),
  }
  let relaunchArguments: readonly string[] | null = null
  let lastHold = 0
  const holds = new Set<number>()

  const quitForCertain = () => life.quit({ certain: true })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, quitForCertain)

  process.on('exit', () => {
    if (!relaunchArguments) return
    spawn(process.execPath, [...process.execArgv, process.argv[1]!, ...relaunchArguments], {
      detached: true,
      stdio: 'ignore',
      env: startEnvironment,
    }).unref()
  })

  let lastTick = Date.now()
  setInterval(() => {
    const now = Date.now()
    if (now - lastTick > SLEEP_MS) life.events.emit('resume')
    lastTick = now
  }, CLOCK_MS)

  async function messageBox(
    options: MessageBoxOptions,
    { language = locale, settled }: { language?: string; settled?: AbortSignal } = {},
  ) {
    if (hasDisplay()) return showMessageBox(options, language, settled)
    console.error([options.title, options.message, options.detail].filter(Boolean).join('\n'))
    return options.cancelId
  }

  async function offerReload(window: ChromiumWindow, recovered: AbortSignal) {
    const language = window.language() || locale
    const choice = await messageBox(hangBox(language), { language, settled: recovered })
    if (recovered.aborted) return
    if (choice === 0) window.startAfresh()
    if (choice === 1) quitForCertain()
  }

  /** Shown until the shell loads its first page. */
  function writeFirstPage({ title, background, icon }: WindowOptions) {
    const escaped = (text: string) => text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`)
    const file = join(folders.session, 'first-page.html')
    mkdirSync(folders.session, { recursive: true })
    writeFileSync(
      file,
      `<!doctype html><meta charset="utf-8"><title>${escaped(title)}</title>` +
        `<link rel="icon" href="${escaped(pathToFileURL(icon).href)}"><body style="background:${escaped(background)}">`,
    )
    return file
  }

  return {
    packaged,
    resourcesPath: packaged ? parentFolder : null,
    locale,
    appVersion: JSON.parse(readFileSync(join(applicationFolder, 'package.json'), 'utf8')).version ?? '',
    path: (name) => systemFolder(name, platform, startEnvironment, homedir()),
    setFolders(chosen) {
      folders = chosen
    },
    requestSingleInstance: async (onSecondLaunch) =>
      takeSingleInstance(lockAddress(platform, folders.userData, startEnvironment), onSecondLaunch),

    async openWindow(options) {
      const firstPage = writeFirstPage(options)
      const window = await openChromiumWindow({
        options,
        startBrowser: () =>
          startBrowser({
            profile: folders.session,
            firstPage,
            width: options.width,
            height: options.height,
            debuggingPort: !packaged && debuggingWanted(startEnvironment),
          }),
        quitRequests: life.quitRequests,
        gone(closed) {
          const index = windows.indexOf(closed)
          if (index === -1) return // Its browser ended before the window was ready.
          windows.splice(index, 1)
          // After the window's own listeners have heard that it closed.
          queueMicrotask(life.windowClosed)
        },
        hung: offerReload,
      }).catch((error) => {
        if (error instanceof WindowClosed) life.windowClosed()
        throw error
      })
      windows.push(window)
      if (holds.size > 0) window.keepDisplayAwake(true)
      return window
    },
    windows: () => windows,

    quit: life.quit,
    relaunch(args = process.argv.slice(2)) {
      relaunchArguments = args
    },
    on: life.on,

    messageBox: (options) => messageBox(options),
    async errorBox(title, text) {
      console.error(`${title}: ${text}`)
      if (!hasDisplay()) return
      const buttons = [chinese ? '确定' : 'OK']
      const box = { type: 'error', title, message: text, buttons, defaultId: 0, cancelId: 0 } as const
      await showMessageBox(box, locale)
        .catch(() => askWithDialog(errorDialog(platform, title, text)))
        .catch(() => {}) // The text stands on standard error.
    },
    chooseFolder: async ({ title = '' }) =>
      hasDisplay() ? askWithDialog(folderDialog(platform, title, homedir())) : null,
    chooseSaveFile: async ({ defaultPath, filter }) =>
      hasDisplay() ? askWithDialog(saveFileDialog(platform, defaultPath, filter)) : null,

    async openExternal(url) {
      const failure = await launch(openCommand(platform, url), startEnvironment)
      if (failure) throw new Error(failure)
    },
    openPath: (path) => launch(openCommand(platform, path), startEnvironment),
    revealFile(path) {
      void launchFirst(revealCommands(platform, path), startEnvironment)
    },
    keepDisplayAwake() {
      lastHold += 1
      const id = lastHold
      holds.add(id)
      for (const window of windows) window.keepDisplayAwake(true)
      return {
        id,
        stop() {
          holds.delete(id)
          if (holds.size === 0) for (const window of windows) window.keepDisplayAwake(false)
        },
      }
    },
  }
}
