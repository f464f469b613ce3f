import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { request } from 'node:https'
import { networkInterfaces, tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright'
import { freePort } from '../shell/system/free-port.fixture'

const root = join(import.meta.dirname, '..')

/** Without a network beside its own loopback a browser makes no video calls. */
export const hasNetwork = () =>
  Object.values(networkInterfaces()).some((addresses) => addresses?.some(({ internal }) => !internal))

/** Looks again until there is an answer other than null or false. */
export async function eventually<Answer>(what: string, look: () => Answer | Promise<Answer>, withinMs = 30_000) {
  const deadline = Date.now() + withinMs
  for (;;) {
    const answer = await look()
    if (answer !== null && answer !== false) return answer as Exclude<Answer, null | false>
    if (Date.now() > deadline) throw new Error(`${what}: not within ${withinMs} ms`)
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
}

function read(file: string) {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return null // Not there yet, or a process that has just ended.
  }
}

/** Waits until the page that stays is loaded and the shell calls the backend ready. */
export async function untilReady(page: Page) {
  let status: { ready: boolean } | null = null
  try {
    await eventually('a ready backend', async () => {
      if (!page.url().includes('/renderer/')) return false
      // The page may be replaced while it is asked.
      status = await page.evaluate<{ ready: boolean }>('window.webui.getBackendStartupStatus()').catch(() => null)
      return status?.ready ?? false
    })
  } catch (error) {
    throw new Error(`No backend became ready: ${JSON.stringify(status)}`, { cause: error })
  }
}

/** The shell refuses a reload beside arms at work. Taken back, the guard lets it through. */
export async function reloadBesideArms(page: Page) {
  await page.evaluate('window.webui.setQuitGuard({ active: false })')
  await page.reload()
}

/** Episodes whose replay no machine is too slow to stop. */
export async function lengthenEpisodes({ backend }: Pick<Awaited<ReturnType<typeof createApplication>>, 'backend'>) {
  const { datasets } = JSON.parse((await backend('GET', '/simulator/world')).body).result
  for (const { episodes } of datasets) {
    for (const episode of episodes) episode.frame_count = episode.picture_count = 18_000
  }
  await backend('PATCH', '/simulator/world', { datasets })
}

export interface ApplicationOptions {
  /** The world that the simulated backend begins with. */
  scenario?: string
  environment?: Record<string, string>
  /** Started in place of the built shell, in the project's folder. */
  command?: [string, ...string[]]
}

/**
 * The built workbench in folders of its own and on a free port. `await using` ends whatever is left of it, so that a
 * failed test leaves no process behind.
 */
export async function createApplication({
  scenario = 'established',
  environment = {},
  command: [program, ...args] = [process.execPath, join(root, 'dist/shell/main.js')],
}: ApplicationOptions = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'vr-'))
  const port = await freePort()
  let shell: ChildProcess | null = null
  let output = ''

  /** Every process that runs for this workbench, by id and command line. */
  function processes() {
    return readdirSync('/proc')
      .filter((name) => /^\d+$/.test(name))
      .map((pid) => ({ pid: Number(pid), command: (read(`/proc/${pid}/cmdline`) ?? '').replaceAll('\0', ' ').trim() }))
      .filter(
        ({ pid, command }) => command && (read(`/proc/${pid}/environ`)?.includes(folder) || command.includes(folder)),
      )
  }

  const backends = () => processes().filter(({ command }) => command.includes('backend.desktop_entry'))

  function start(more: Record<string, string> = {}) {
    const { DISPLAY: _, WAYLAND_DISPLAY: __, ...inherited } = process.env
    const session = join(folder, 'd', 'Vantorel Robotics', 'session', 'DevToolsActivePort')
    rmSync(session, { force: true })
    shell = spawn(program, args, {
      cwd: root,
      env: {
        ...inherited,
        // A browser that is killed leaves its files there.
        TMPDIR: folder,
        XDG_CONFIG_HOME: join(folder, 'c'),
        XDG_DATA_HOME: join(folder, 'd'),
        WEBUI_DESKTOP_RUNTIME_PYTHON: join(root, 'simulator/runtime/bin/python'),
        WEBUI_DESKTOP_BACKEND_REPO_ROOT: join(root, 'simulator'),
        WEBUI_DESKTOP_BACKEND_PORT: String(port),
        WEBUI_BROWSER_DEBUGGING: '1',
        WEBUI_EDGE_AGENT_DISABLE: '1',
        SIMULATOR_CONTROL: '1',
        SIMULATOR_SCENARIO: scenario,
        ...environment,
        ...more,
      },
    })
    const current = shell
    for (const stream of [shell.stdout, shell.stderr]) stream?.on('data', (text) => (output += text))

    /** The page in the window, driven beside the shell. */
    async function window(): Promise<Page> {
      const page = await eventually('the window', async () => {
        if (current.exitCode !== null) throw new Error(`The shell ended with code ${current.exitCode}: ${output}`)
        const port = read(session)?.split('\n')[0]
        if (!port) return null
        // A browser that is ending leaves its port behind, or writes it only now, until the next one has written its own.
        const options = { artifactsDir: join(folder, 'artifacts'), timeout: 5000 }
        const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, options).catch(() => null)
        const shown = browser?.contexts()[0]?.pages()[0]
        if (!shown) void browser?.close().catch(() => {})
        return shown ?? null
      })
      page.on('dialog', () => {}) // The shell itself answers the question that a close raises.
      return page
    }

    const exited = new Promise<number | null>((resolve) => current.once('exit', resolve))
    return { pid: current.pid!, window, exited, kill: (signal: NodeJS.Signals) => current.kill(signal) }
  }

  /** Asks the simulated backend itself, past the workbench. */
  function backend(method: string, path: string, body?: unknown) {
    return new Promise<{ status: number; body: string }>((resolve, reject) => {
      const sent = request(
        {
          host: '127.0.0.1',
          port,
          path,
          method,
          rejectUnauthorized: false,
          agent: false, // A kept connection may be closed just when it is used again.
          headers: { 'content-type': 'application/json' },
        },
        (response) => {
          let text = ''
          response.on('data', (part) => (text += part))
          response.on('end', () => resolve({ status: response.statusCode ?? 0, body: text }))
        },
      )
      sent.on('error', reject)
      sent.end(body === undefined ? undefined : JSON.stringify(body))
    })
  }

  const mainLog = () => read(join(folder, 'd', 'Vantorel Robotics', 'logs', 'electron-main.log')) ?? ''

  /** Waits for what the shell writes down. An installed one unpacks its release first. */
  async function logged(text: string) {
    try {
      await eventually(text, () => mainLog().includes(text), 60_000)
    } catch (error) {
      throw new Error(`${(error as Error).message}\n${mainLog()}\n${output}`, { cause: error })
    }
  }

  return {
    folder,
    port,
    start,
    backend,
    backends,
    processes,
    mainLog,
    logged,
    async [Symbol.asyncDispose]() {
      await eventually('the end of all processes', () => {
        const left = processes()
        for (const { pid } of left) {
          try {
            process.kill(pid, 'SIGKILL')
          } catch {
            // Ended by itself in the meantime.
          }
        }
        return left.length === 0
      })
      rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 })
    },
  }
}
