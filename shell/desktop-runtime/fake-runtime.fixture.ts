import { EventEmitter } from 'node:events'
import { allowedByListeners, createApplicationLife } from './application-life'
import { loadError } from './page-loads'
import type { DesktopRuntime, LoadFailure, MessageBoxOptions, PageTarget, ShellWindow, WindowOptions } from './port'

/** A window without a page: it records what the shell does with it, and `fire` plays what happens to it. */
export class FakeWindow implements ShellWindow {
  readonly loads: PageTarget[] = []
  readonly pushes: { subscription: string; value: unknown }[] = []
  readonly pageCalls: { name: string; record: unknown }[] = []
  reloads = 0
  focused = 0
  valueRefreshes = 0
  destroyed = false
  /** Loads fail this way until it is taken back. */
  loadFailure: LoadFailure | null = null
  private readonly events = new EventEmitter()

  constructor(
    readonly options: WindowOptions,
    private readonly closed: (window: FakeWindow) => void,
  ) {}

  async load(target: PageTarget) {
    this.loads.push(target)
    await this.finishLoad(target.value)
  }

  async reload() {
    this.reloads += 1
    await this.finishLoad(this.loads.at(-1)?.value ?? '')
  }

  private async finishLoad(url: string) {
    this.fire('load-started')
    await null
    if (this.loadFailure) {
      this.fire('load-failed', { ...this.loadFailure, mainFrame: true })
      throw loadError(this.loadFailure)
    }
    this.fire('load-finished', url)
  }

  async callPage(name: string, record: unknown) {
    this.pageCalls.push({ name, record })
  }

  push(subscription: string, value?: unknown) {
    if (!this.destroyed) this.pushes.push({ subscription, value })
  }

  async refreshBridgeValues() {
    this.valueRefreshes += 1
  }

  focus() {
    this.focused += 1
  }

  close() {
    void this.tryClose()
  }

  async tryClose() {
    if (this.destroyed) return true
    if (!allowedByListeners(this.events, 'close', { lost: false })) return false
    this.destroyed = true
    this.closed(this)
    this.events.emit('closed')
    return true
  }

  on: ShellWindow['on'] = (event: string, listener: (...details: never[]) => void) => {
    this.events.on(event, listener as (...details: unknown[]) => void)
  }

  fire(
    event: 'load-started' | 'load-finished' | 'load-failed' | 'renderer-gone' | 'console' | 'reload',
    ...details: unknown[]
  ) {
    this.events.emit(event, ...details)
  }
}

/** The desktop runtime for unit tests: nothing opens, and what an operator would choose is set beforehand. */
export function createFakeRuntime(
  facts: Partial<Pick<DesktopRuntime, 'packaged' | 'resourcesPath' | 'locale' | 'appVersion'>> & {
    folders?: Partial<Record<'appData' | 'downloads' | 'home', string>>
  } = {},
) {
  const record = {
    /** What the operator chooses next, in this order; without an entry a box is dismissed. */
    answers: { messageBox: [] as number[], folder: [] as (string | null)[], saveFile: [] as (string | null)[] },
    folders: null as { userData: string; session: string; logs: string } | null,
    messageBoxes: [] as MessageBoxOptions[],
    errorBoxes: [] as { title: string; text: string }[],
    openedAddresses: [] as string[],
    openedPaths: [] as string[],
    revealedFiles: [] as string[],
    /** The identifiers of the holds that keep the display awake. */
    awake: new Set<number>(),
    relaunch: null as { args: readonly string[] | undefined } | null,
    exitCode: null as number | null,
    secondLaunch: null as ((argv: string[]) => void) | null,
    /** Set it to play a second start of the application. */
    otherInstanceRuns: false,
  }
  const windows: FakeWindow[] = []
  let lastHold = 0
  const life = createApplicationLife(
    () => windows,
    (exitCode) => {
      record.exitCode = exitCode
    },
  )

  const runtime: DesktopRuntime = {
    packaged: facts.packaged ?? false,
    resourcesPath: facts.resourcesPath ?? null,
    locale: facts.locale ?? 'en-US',
    appVersion: facts.appVersion ?? '1.0.0',
    path: (name) => facts.folders?.[name] ?? `/fake/${name}`,
    setFolders(folders) {
      record.folders = folders
    },
    async requestSingleInstance(onSecondLaunch) {
      record.secondLaunch = onSecondLaunch
      return !record.otherInstanceRuns
    },
    async openWindow(options) {
      const window = new FakeWindow(options, (closed) => {
        windows.splice(windows.indexOf(closed), 1)
        // After the window's own listeners have heard that it closed.
        queueMicrotask(life.windowClosed)
      })
      windows.push(window)
      return window
    },
    windows: () => windows,
    quit: life.quit,
    relaunch(args) {
      record.relaunch = args === null ? null : { args }
    },
    on: life.on,
    async messageBox(options) {
      record.messageBoxes.push(options)
      return record.answers.messageBox.shift() ?? options.cancelId
    },
    async errorBox(title, text) {
      record.errorBoxes.push({ title, text })
    },
    chooseFolder: async () => record.answers.folder.shift() ?? null,
    chooseSaveFile: async () => record.answers.saveFile.shift() ?? null,
    async openExternal(url) {
      record.openedAddresses.push(url)
    },
    async openPath(path) {
      record.openedPaths.push(path)
      return ''
    },
    revealFile(path) {
      record.revealedFiles.push(path)
    },
    keepDisplayAwake() {
      lastHold += 1
      const id = lastHold
      record.awake.add(id)
      return { id, stop: () => record.awake.delete(id) }
    },
  }

  return {
    ...runtime,
    record,
    windows: () => windows as readonly FakeWindow[],
    /** Plays an event of the platform; `quit()` plays the others. */
    fire: (event: 'resume') => life.events.emit(event),
  }
}
