import type { WebuiNotices, WebuiPushes, WebuiRequests, WebuiSubscriptions, WebuiValues } from '../../contract/webui'

/** What the shell may use of the platform. One real implementation drives an installed browser, a fake serves unit tests. */
export interface DesktopRuntime {
  readonly packaged: boolean
  readonly resourcesPath: string | null
  /** The system's locale, such as "zh-CN". */
  readonly locale: string
  readonly appVersion: string
  path(name: 'appData' | 'downloads' | 'home'): string
  /** Only before openWindow(). The session folder becomes the browser's profile. */
  setFolders(folders: { userData: string; session: string; logs: string }): void

  /** False when another process holds the lock; that one has been told and runs onSecondLaunch. Rejects without any lock. */
  requestSingleInstance(onSecondLaunch: (argv: string[]) => void): Promise<boolean>

  openWindow(options: WindowOptions): Promise<ShellWindow>
  windows(): readonly ShellWindow[]

  /** Runs the before-quit listeners, closes the windows and ends the process. */
  quit(): void
  /** Only marks: takes effect when the process has ended. Null takes it back. */
  relaunch(args?: readonly string[] | null): void
  on(event: 'before-quit', listener: (event: QuitRequest) => void): void
  on(event: 'will-quit' | 'window-all-closed' | 'resume', listener: () => void): void
  on(event: 'quit', listener: (exitCode: number) => void): void

  /** The index of the pressed button. */
  messageBox(options: MessageBoxOptions): Promise<number>
  /** Also works when the browser does not start. */
  errorBox(title: string, text: string): Promise<void>
  chooseFolder(options: { title?: string; parent?: ShellWindow }): Promise<string | null>
  chooseSaveFile(options: { defaultPath: string; filter: { name: string; extension: string } }): Promise<string | null>

  /** The caller has checked the address. */
  openExternal(url: string): Promise<void>
  /** The empty text, or what went wrong. */
  openPath(path: string): Promise<string>
  revealFile(path: string): void
  keepDisplayAwake(): { id: number; stop(): void }
}

export interface Preventable {
  prevent(): void
}

export interface QuitRequest extends Preventable {
  /** A signal of the system or an answered question, so nobody has pressed a key by mistake. */
  readonly certain: boolean
}

export interface CloseRequest extends Preventable {
  /** Its browser ended, and nobody had asked for it. When this is refused, the window opens again. */
  readonly lost: boolean
}

export interface MessageBoxOptions {
  type: 'warning' | 'error' | 'question'
  title: string
  message: string
  detail?: string
  buttons: string[]
  defaultId: number
  cancelId: number
}

export interface WindowOptions {
  width: number
  height: number
  minWidth: number
  minHeight: number
  background: string
  title: string
  /** Path of an image file. */
  icon: string
  /** Read again before each load, so that a reloaded page gets fresh values. */
  bridgeValues(): WebuiValues
  onRequest(member: keyof WebuiRequests, payload: unknown): unknown
  onNotice(member: keyof WebuiNotices, payload: unknown): void
  acceptCertificate(url: URL): boolean
  /** The page reaches what lies below this address only while that is allowed: a stranger may answer there. */
  guardedRequests?: { address: string; allowed(): boolean }
  /** How long the page may keep silent before the operator is told that the window does not respond. */
  patienceMs(): number
  /** The page wanted a new window; none opens. */
  openRequested(url: string): void
}

export interface ShellWindow {
  readonly destroyed: boolean
  /** Resolves after the load event; rejects with an error that is a LoadFailure, announced by 'load-failed' before that. */
  load(target: PageTarget): Promise<void>
  reload(): Promise<void>
  /** Calls a function that the page put on its window; used for the start-up page. */
  callPage(name: 'setShellStartupStatus', record: unknown): Promise<void>
  push<Name extends keyof WebuiSubscriptions>(subscription: Name, value: WebuiPushes[Name]): void
  /** The page reads new bridge values at its own next reload. */
  refreshBridgeValues(): Promise<void>
  /** Restores, shows and focuses. */
  focus(): void
  close(): void
  on(event: 'close', listener: (event: CloseRequest) => void): void
  /** The operator reloads the page, which stays when this is refused. The shell's own loads are not asked about. */
  on(event: 'reload', listener: (event: Preventable) => void): void
  on(event: 'closed' | 'load-started', listener: () => void): void
  on(event: 'load-finished', listener: (url: string) => void): void
  on(event: 'load-failed', listener: (failure: LoadFailure & { mainFrame: boolean }) => void): void
  on(event: 'renderer-gone', listener: (reason: string, exitCode: number) => void): void
  on(event: 'console', listener: (level: string, message: string, source: string, line: number) => void): void
}

/** `query` is only for files. */
export type PageTarget =
  { type: 'url'; value: string } | { type: 'file'; value: string; query?: Record<string, string> }

/** Codes as web engines number them: -102 refused, -106 no network, -3 aborted, -6 file not found. */
export interface LoadFailure {
  code: number
  description: string
  url: string
}
