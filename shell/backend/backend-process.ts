import type { ChildProcess } from 'node:child_process'
import { rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { JsonRecord, ProductError } from '../../contract/webui'
import type { StorageLayout } from '../installation/storage-layout'
import type { PreparedRuntime } from '../python/prepared-runtime'
import { resolveWritableProcessCwd } from '../python/runtime-env'
import { type EndSignal, signalProcess } from '../system/end-process'
import { endWithShell } from '../system/end-with-shell'
import { asRecord, readJson } from '../system/json-record'
import { createLineTail } from '../system/line-tail'
import { createRotatingLogStream } from '../system/log-retention'
import type { PortHolder } from '../system/port-holder'
import { atomicWriteJson } from '../system/replace-file'
import { startProgram } from '../system/run-command'
import { formatCommand } from '../system/spawn-for-output'
import { waitForServer } from './backend-health'
import { createBackendRuntimeProgressParser, type RuntimeProgressReport } from './backend-runtime-progress'
import { classifyBackendStartupError } from './backend-startup-error'
import type { BackendStartResult, BackendStatus } from './backend-startup-status'
import type { PortOwnership } from './port-ownership'

/** With what a backend is started; other programs of its payload run the same way. */
export interface ManagedSidecarContext {
  payloadRoot: string
  runtime: PreparedRuntime
  backendLogPath: string
  env: NodeJS.ProcessEnv
}

/** Names the running backend for a later shell, which may find it on the port. */
export interface SidecarRecord {
  pid: number
  port: number
  host: string
  backendEntryModule: string
  runtimePython: string
  startedAt: string
}

export type CaptureSidecarEvent = (
  reason: string,
  detail: string,
  extra: JsonRecord,
  productError?: ProductError | null,
) => void

/** Somebody else listens where the backend should. Nothing has been sent there. */
export class PortTaken extends Error {
  constructor(
    address: string,
    readonly holder: PortHolder,
  ) {
    const program = holder.whose === 'another-workbench' ? 'another open Vantorel Robotics window' : 'another program'
    super(`Desktop backend port ${address} is in use by ${program}.`)
  }
}

/** One backend, from its spawn to its end. */
interface Backend {
  process: ChildProcess
  /** Set once the shell itself stops it, so that its end is no failure. */
  expectedExit: boolean
  /** It was seen listening on its port, which is its own from then on until its end. */
  holdsPort: boolean
  /** Resolves when it is gone and its last words are read. */
  ended: Promise<void>
  stopping: Promise<void> | null
}

export interface SpawnedBackend {
  /** Rejects with PortTaken when another program was faster. */
  health: Promise<BackendStartResult>
  ended: Promise<void>
}

interface Dependencies {
  settings: { host: string; port: number; runtimeImportTimeoutMs: number; shutdownGraceMs: number }
  layout: () => StorageLayout
  status: BackendStatus
  isQuitting: () => boolean
  ports: Pick<PortOwnership, 'backendPortHolder'>
  captureSidecarSentryEvent: CaptureSidecarEvent
  log: (message: string) => void
}

const TAIL_LINES = 160
const MAX_EXCERPT_LENGTH = 1200
/** What has reached the shell but not the disk. Beyond it output is left out of the log, never held back. */
const MAX_UNWRITTEN_LOG_BYTES = 16 * 1024 * 1024
/** After its end, a backend's own children may keep its output open. */
const LAST_OUTPUT_WAIT_MS = 250
/** A killed process needs a moment to leave, longer when it hangs in a driver. */
const KILL_WAIT_MS = 2000

const hasEnded = ({ exitCode, signalCode }: ChildProcess) => exitCode !== null || signalCode !== null

function withRecentOutput(message: string, output: string) {
  if (!output) return message
  const excerpt = output.slice(-MAX_EXCERPT_LENGTH)
  // A first line cut in the middle could show a secret without the word that gives it away.
  const whole = excerpt.length === output.length ? excerpt : excerpt.slice(excerpt.indexOf('\n') + 1)
  return `${message}\nRecent output:\n${whole}`
}

/** The one backend process of this shell: starts it, watches it, and ends it for good. */
export function createBackendProcess(dependencies: Dependencies) {
  const { settings, status, log, captureSidecarSentryEvent } = dependencies
  let current: Backend | null = null

  const recordPath = () => join(dependencies.layout().stateRoot, 'backend-sidecar.json')

  function readSidecarRecord(): Partial<SidecarRecord> | null {
    try {
      return asRecord(readJson(recordPath()))
    } catch {
      return null // Without a record the holder of the port is found in another way.
    }
  }

  function writeSidecarRecord(record: SidecarRecord) {
    try {
      atomicWriteJson(recordPath(), record)
      log(`sidecar metadata written to ${recordPath()}`)
    } catch (error) {
      log(`sidecar metadata could not be written: ${(error as Error).message}`)
    }
  }

  function removeSidecarRecord() {
    try {
      rmSync(recordPath(), { force: true })
    } catch (error) {
      log(`sidecar metadata could not be removed: ${(error as Error).message}`)
    }
  }

  function openBackendLog(path: string) {
    const stream = createRotatingLogStream(path)
    let complete = true
    stream.on('error', (error) => log(`backend log stream failed path=${path}: ${error.message}`))
    return {
      write(chunk: Buffer | string) {
        if (stream.writableEnded || stream.destroyed) return
        if (stream.writableLength < MAX_UNWRITTEN_LOG_BYTES) {
          stream.write(chunk)
        } else if (complete) {
          complete = false
          log(`backend writes faster than its log can take; parts of its output are missing path=${path}`)
        }
      },
      end: () => stream.end(),
    }
  }

  async function send({ process: child }: Backend, signal: EndSignal) {
    try {
      if (child.pid && !hasEnded(child)) await signalProcess(child.pid, signal)
    } catch (error) {
      log(`graceful shutdown: ${signal} failed pid=${child.pid}: ${(error as Error).message}`)
    }
  }

  async function endsWithin(backend: Backend, timeoutMs: number) {
    await Promise.race([backend.ended, pause(timeoutMs, undefined, { ref: false })])
    return hasEnded(backend.process)
  }

  /** Ends with a process that is gone, whoever asked first and however often. */
  function stopProcess(backend: Backend, announcement: string): Promise<void> {
    async function stop() {
      const { pid } = backend.process
      backend.expectedExit = true
      log(announcement)
      await send(backend, 'SIGTERM')
      if (!(await endsWithin(backend, settings.shutdownGraceMs))) {
        log(`graceful shutdown: backend pid=${pid} did not exit; sending SIGKILL`)
        await send(backend, 'SIGKILL')
        if (!(await endsWithin(backend, KILL_WAIT_MS))) return
      }
      log(`graceful shutdown: backend pid=${pid} exited`)
    }
    backend.stopping ??= stop()
    return backend.stopping
  }

  async function stop(): Promise<void> {
    if (!current) return
    const { process } = current
    if (hasEnded(process)) await current.ended
    else await stopProcess(current, `graceful shutdown: sending SIGTERM to backend pid=${process.pid}`)
  }

  /**
   * Starts a backend and waits for its health, until the signal ends the wait.
   * The caller has made sure that no other one runs.
   */
  function start(
    { payloadRoot, runtime, backendLogPath, env }: ManagedSidecarContext,
    { baseUrl, healthTimeoutMs, signal }: { baseUrl: string; healthTimeoutMs: number; signal: AbortSignal },
  ): SpawnedBackend {
    const { runtimePython, manifest } = runtime
    const { backend_entry_module: backendEntryModule, backend_entry_args: entryArgs = ['serve'] } = manifest
    const args = ['-m', backendEntryModule, ...entryArgs]
    const commandLine = formatCommand(runtimePython, args)
    const backendLog = openBackendLog(backendLogPath)
    backendLog.write(`[${new Date().toISOString()}] spawn: ${commandLine}\n`)
    log(`backend spawn starting: ${commandLine}`)
    const cwd = resolveWritableProcessCwd([
      env.WEBUI_BACKEND_STORAGE_ROOT,
      dependencies.layout().dataRoot,
      dirname(backendLogPath),
      payloadRoot,
    ])
    log(`backend spawn cwd=${cwd}`)

    const child = startProgram(runtimePython, args, {
      cwd,
      env,
      // Ctrl+C in a terminal reaches its whole process group, but the arms need their backend until the shell stops it.
      detached: process.platform !== 'win32',
    })
    endWithShell(child)
    const outputClosed = new Promise<void>((resolve) => child.once('close', () => resolve()))
    const backend: Backend = {
      process: child,
      expectedExit: false,
      holdsPort: false,
      ended: watchEnd(),
      stopping: null,
    }
    current = backend
    if (child.pid) {
      writeSidecarRecord({
        pid: child.pid,
        port: settings.port,
        host: settings.host,
        backendEntryModule,
        runtimePython,
        startedAt: new Date().toISOString(),
      })
      log(`backend spawn started pid=${child.pid} baseUrl=${baseUrl}`)
    }

    const tail = createLineTail(TAIL_LINES)
    let waitingForHealth = true
    let largestItem = 0
    let importDeadline = 0

    function publishProgress({ current: item, total, progress, component, module, phase }: RuntimeProgressReport) {
      // A late line must not put a page that has its answer back behind the start-up mask.
      if (!waitingForHealth || current !== backend || hasEnded(child)) return
      if (item > largestItem) {
        largestItem = item
        importDeadline = performance.now() + settings.runtimeImportTimeoutMs
      }
      status.updateBackendStartupStatus({
        ready: false,
        starting: true,
        phase,
        progress,
        message: 'Loading local runtime components...',
        component,
        module,
        currentItem: item,
        totalItems: total,
        error: null,
        logPath: backendLogPath,
        managed: true,
      })
    }

    const progressParsers = [child.stdout, child.stderr].map((output) => {
      const parser = createBackendRuntimeProgressParser({ onProgress: publishProgress })
      output.on('data', (chunk: Buffer) => {
        parser.push(chunk)
        tail.push(chunk)
        backendLog.write(chunk)
      })
      return parser
    })

    child.on('error', (error) => {
      log(`backend process spawn error: ${error.message}`)
      captureSidecarSentryEvent('spawn-error', error.message, {
        backendLogPath,
        payloadRoot,
        runtimePython,
        backendEntryModule,
        stack: error.stack,
      })
    })

    async function watchEnd() {
      const exited = new Promise<void>((resolve) => child.once('exit', () => resolve()))
      // A program that could not be started only closes.
      await Promise.race([exited, outputClosed])
      await Promise.race([outputClosed, pause(LAST_OUTPUT_WAIT_MS)])
      afterEnd()
    }

    function afterEnd() {
      const { exitCode: code, signalCode: endSignal } = child
      const wasCurrent = current === backend
      if (wasCurrent) current = null
      if (!child.pid) {
        backendLog.end()
        return // Never started: reported as such, and the wait for its health gives the result.
      }
      for (const parser of progressParsers) parser.flush()
      const quitting = dependencies.isQuitting()
      const output = tail.text()
      log(`backend process exited code=${code} signal=${endSignal} appIsQuitting=${quitting}`)
      log(`backend recent output before exit:${output ? `\n${output}` : ` <empty>; full log path=${backendLogPath}`}`)
      backendLog.end()
      if (!wasCurrent) return
      removeSidecarRecord()
      if (quitting || backend.expectedExit) return

      const end = `Backend exited with code ${code ?? 'unknown'}${endSignal ? ` (${endSignal})` : ''}.`
      const detail = classifyBackendStartupError({
        reason: 'backend-process-exited',
        debugMessage: withRecentOutput(end, output),
        context: { base_url: baseUrl, exit_code: code, signal: endSignal, log_path: backendLogPath },
      })
      status.updateBackendStartupStatus({
        ready: false,
        starting: false,
        phase: 'backend-exited',
        progress: null,
        message: '',
        error: detail.user_message,
        detail,
        logPath: backendLogPath,
        managed: true,
      })
      captureSidecarSentryEvent(
        'process-exit',
        detail.debug_message,
        {
          code,
          signal: endSignal,
          backendLogPath,
          recentOutput: output,
          payloadRoot,
          runtimePython,
          backendEntryModule,
        },
        detail,
      )
    }

    /** Another program may have been faster while this one was loading. */
    async function isListening() {
      if (backend.holdsPort) return !hasEnded(child)
      const holder = await dependencies.ports.backendPortHolder(settings.port, child.pid)
      if (holder.whose === 'nobody') return false
      if (holder.whose !== 'own') throw new PortTaken(`${settings.host}:${settings.port}`, holder)
      backend.holdsPort = true
      return true
    }

    async function waitForHealth(): Promise<BackendStartResult> {
      log(`waiting for backend health at ${baseUrl} timeoutMs=${healthTimeoutMs}`)
      try {
        await waitForServer(baseUrl, healthTimeoutMs, {
          deadline: () => importDeadline,
          isListening,
          abandoned: () => hasEnded(child) || !child.pid,
          signal,
        })
        if (hasEnded(child)) throw new Error(`the backend has exited right after its first answer at ${baseUrl}`)
      } catch (error) {
        signal.throwIfAborted()
        if (error instanceof PortTaken) {
          // It ends by itself over the port, which is no news of its own.
          backend.expectedExit = true
          log(error.message)
          if (!hasEnded(child)) void stopProcess(backend, `terminating backend pid=${child.pid} without its port`)
          throw error
        }
        return healthFailure(error as Error)
      } finally {
        waitingForHealth = false
      }
      log(`backend health check succeeded at ${baseUrl}`)
      return { ready: true, error: null, detail: null, logPath: backendLogPath, managed: true }
    }

    function healthFailure(error: Error): BackendStartResult {
      const { runtimeImportTimeoutMs } = settings
      const message = `${error.message} (startup timeout ${healthTimeoutMs}ms; runtime import timeout ${runtimeImportTimeoutMs}ms)`
      const output = tail.text()
      log(`backend health check failed: ${error.message}`)
      log(`backend recent output at health-check failure:\n${output || '<empty>'}`)
      captureSidecarSentryEvent('health-check-failed', message, {
        backendLogPath,
        recentOutput: output,
        baseUrl,
        timeoutMs: healthTimeoutMs,
        runtimeImportTimeoutMs,
        pid: child.pid,
        runtimePython,
        backendEntryModule,
        stack: error.stack,
      })
      // Not waited for: the operator learns of the failure now. The next start waits.
      if (!hasEnded(child)) {
        void stopProcess(backend, `terminating backend pid=${child.pid} after failed health check`)
      }
      const detail = classifyBackendStartupError({
        reason: 'backend-unreachable',
        debugMessage: withRecentOutput(message, output),
        context: { base_url: baseUrl, log_path: backendLogPath, pid: child.pid },
      })
      return { ready: false, error: detail.user_message, detail, logPath: backendLogPath, managed: true }
    }

    return { health: waitForHealth(), ended: backend.ended }
  }

  return {
    start,
    stop,
    /** Whoever asks there now asks the backend of this shell. */
    holdsPort: () => current?.holdsPort === true && !hasEnded(current.process),
    readSidecarRecord,
    removeSidecarRecord,
  }
}
