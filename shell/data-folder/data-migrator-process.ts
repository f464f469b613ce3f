/*
 * Runs a Python module as a child process to measure or copy a data folder, and turns what it
 * prints into a result. The command and folders go in as arguments. Each line on its standard
 * output that parses as JSON replaces the previous event, and the last one, read together with the
 * exit code, becomes the outcome. Both public methods share one runner and one translation of
 * errors. A runtime that is not there and a program that cannot start are given the same event
 * shape as a failure that the program reports itself, so callers handle them alike.
 */
import { createWriteStream } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { DATA_MIGRATION_ERROR_CODES, type DataMigrationErrorCode, type JsonRecord } from '../../contract/webui'
import type { ManagedSidecarContext } from '../backend/backend-process'
import { asRecord } from '../system/json-record'
import { startProgram } from '../system/run-command'
import { MIGRATOR_MODULE } from './interrupted-migration'

/** In the migrator's own words, except for a code that nobody knows. */
export interface MigratorError {
  code: DataMigrationErrorCode
  message: string
  path: string | null
}

interface Hooks {
  /**
   * Called synchronously right after the start, before any output is handled. If it throws, the
   * child is killed and the run rejects with that error.
   */
  onSpawn?: (pid: number) => void
  onEvent?: (event: JsonRecord) => void
}

/**
 * `ok` needs both an exit code of 0 and a last event other than 'failed'.
 */
interface Outcome {
  ok: boolean
  /** Null when it never started. */
  exitCode: number | null
  /** The last JSON value that it printed, or why it could not run. */
  last: JsonRecord
}

/**
 * Shaped like an event from the program, so that errorOf can read failures of either origin.
 */
const failedEvent = (code: string, message: string): JsonRecord => ({
  event: 'failed',
  error: { code, message, path: null },
})

interface Dependencies {
  /** Null until this shell has started a backend, with whose runtime the migrator runs. */
  context: () => ManagedSidecarContext | null
  logsRoot: () => string
  log: (message: string) => void
}

/** Runs the backend's own program for sizing and copying a data folder. */
export function createDataMigratorProcess({ context, logsRoot, log }: Dependencies) {
  function runDataMigratorProcess(
    args: [command: string, ...string[]],
    { onSpawn, onEvent }: Hooks = {},
  ): Promise<Outcome> {
    const [name] = args
    const backend = context()
    if (!backend) {
      log(`data migrator runtime is unavailable command=${name}`)
      const last = failedEvent('runtime_unavailable', 'managed backend runtime is unavailable')
      return Promise.resolve({ ok: false, exitCode: null, last })
    }
    const logFile = createWriteStream(join(logsRoot(), 'data-migration.log'), { flags: 'a', mode: 0o600 })
    // Neither a copy nor its outcome may depend on a log.
    logFile.on('error', () => {})
    const started = performance.now()
    // Stays empty if the program prints no JSON, and errorOf then has just the exit code to
    // report.
    let last: JsonRecord = {}
    return new Promise((resolve, reject) => {
      const child = startProgram(backend.runtime.runtimePython, ['-m', MIGRATOR_MODULE, ...args], {
        cwd: backend.payloadRoot,
        env: backend.env,
      })
      log(`data migrator started command=${name} pid=${child.pid ?? '<none>'}`)
      let unwanted: unknown = null
      try {
        if (child.pid) onSpawn?.(child.pid)
      } catch (error) {
        // Unnoted it would go on copying into a folder that is about to be removed.
        unwanted = error
        child.kill('SIGKILL')
      }
      child.stderr.on('data', (chunk: Buffer) => logFile.write(chunk))
      // Output arrives in chunks that may end in the middle of a line, and readline joins them, so
      // JSON is parsed from whole lines.
      createInterface({ input: child.stdout }).on('line', (text) => {
        const line = text.trim()
        if (!line) return
        try {
          last = asRecord(JSON.parse(line))
        } catch {
          logFile.write(`[stdout] ${line}\n`)
          return
        }
        // Outside the try, so that an error thrown by the hook is not mistaken for a line that is
        // no JSON.
        onEvent?.(last)
      })
      child.on('error', (error) => {
        log(`data migrator could not be started command=${name}: ${error.message}`)
        // Nothing is settled here: the close handler below picks this event up as the last one.
        last = failedEvent('spawn_failed', error.message)
      })
      // Unlike 'exit', 'close' waits until the output streams have ended, so the final event has
      // been read. A rejection waits for it too, and the caller therefore hears of it when the
      // killed child is gone.
      child.on('close', (code) => {
        logFile.end()
        if (unwanted) {
          reject(unwanted)
          return
        }
        // Without a pid nothing ran, so whatever code arrives is not the program's own.
        const exitCode = child.pid ? code : null
        const ok = exitCode === 0 && last.event !== 'failed'
        const failure = ok ? '' : ` error=${asRecord(last.error).code ?? '<none>'}`
        const ms = Math.round(performance.now() - started)
        log(`data migrator exited command=${name} code=${exitCode} ok=${ok} ms=${ms}${failure}`)
        resolve({ ok, exitCode, last })
      })
    })
  }

  // A known code is passed on, and an unknown one becomes `otherwise` but keeps its message and
  // path. Without a code, an exit with 3 gives the message "exit 3".
  function errorOf({ last, exitCode }: Outcome, otherwise: DataMigrationErrorCode): MigratorError {
    const { code, message, path } = asRecord(last.error)
    return code
      ? {
          code: DATA_MIGRATION_ERROR_CODES.find((known) => known === code) ?? otherwise,
          message: String(message ?? ''),
          path: path ? String(path) : null,
        }
      : { code: otherwise, message: `exit ${exitCode}`, path: null }
  }

  return {
    async measureSource(source: string): Promise<{ bytes: number; error: MigratorError | null }> {
      const outcome = await runDataMigratorProcess(['measure', '--source', source])
      const { last } = outcome
      // Judged by the event and not by `ok`: a 'measured' event may carry an error beside its
      // bytes, and then both are returned. A byte count that is missing or no number becomes 0.
      if (last.event !== 'measured') return { bytes: 0, error: errorOf(outcome, 'measure_failed') }
      return { bytes: Number(last.bytes) || 0, error: last.error ? errorOf(outcome, 'measure_failed') : null }
    },

    async runMigrator(
      { source, staging, target }: { source: string; staging: string; target: string },
      hooks: Hooks,
    ): Promise<{ ok: true } | { ok: false; error: MigratorError }> {
      const folders = ['--source', source, '--staging', staging, '--final', target]
      const outcome = await runDataMigratorProcess(['copy', ...folders, '--parent-pid', String(process.pid)], hooks)
      return outcome.ok ? { ok: true } : { ok: false, error: errorOf(outcome, 'copy_failed') }
    },
  }
}

export type DataMigratorProcess = ReturnType<typeof createDataMigratorProcess>
