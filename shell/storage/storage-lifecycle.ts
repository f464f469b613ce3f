import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { JsonRecord } from '../../contract/webui'
import type { ManagedSidecarContext } from '../backend/backend-process'
import type { StorageLayout } from '../installation/storage-layout'
import { messageOf } from '../system/error-text'
import { asRecord } from '../system/json-record'
import { atomicWriteJson } from '../system/replace-file'
import { spawnForOutput } from '../system/spawn-for-output'
import { currentShellProcessBirth, releaseLeasesOfEndedShells } from './maintenance-lease'
import { commandPath, loadValidatedCommand, safeId } from './storage-records'
import { createStorageSupervisor, type Monitoring, type RunResult } from './storage-supervisor'

type Answer = JsonRecord & { ok: boolean }

interface Dependencies {
  layout: () => StorageLayout
  /** Null until this shell has started a backend, with whose runtime the worker runs. */
  context: () => ManagedSidecarContext | null
  /** Rejects while the backend must not be taken away. */
  assertAllowed: () => Promise<void>
  stopBackend: () => Promise<void>
  startBackend: () => Promise<{ ready: boolean; error: string | null }>
  /** Hears when a run is over, however it ended. */
  runEnded: () => void
  applyManifest: (manifest: JsonRecord) => void
  log: (message: string) => void
}

/** A worker that was asked to pause finishes its step first. */
const PAUSE_WAIT_MS = 5000

/** Carries out what the operator has confirmed about the stored data, one run at a time. */
export function createStorageLifecycle(dependencies: Dependencies) {
  const { layout, log } = dependencies
  let storageExecutionPromise: Promise<Answer> | null = null
  let storageCommandPromise: Promise<Answer> | null = null
  let workingOn: { planId: string; stateRoot: string; end: AbortController } | null = null

  /** The page may know the error's name, with a text in the operator's language. */
  function refuse(error: unknown): Answer {
    const { errorName } = error as { errorName?: string }
    return { ok: false, error: messageOf(error), ...(errorName && { error_name: errorName }) }
  }

  /** The first answer comes when the backend is back and the worker's progress can be followed, or earlier if it fails. */
  function start(
    planId: string,
    kind: 'execution' | 'command',
    run: (
      supervisor: ReturnType<typeof createStorageSupervisor>,
      report: (monitoring: Monitoring) => void,
    ) => Promise<RunResult>,
  ): { first: Promise<Answer>; final: Promise<Answer> | null } {
    const context = dependencies.context()
    if (!context) return { first: Promise.resolve(refuse('managed_backend_context_unavailable')), final: null }
    const { manifestPath, stateRoot } = layout()
    const end = new AbortController()
    const supervisor = createStorageSupervisor({
      manifestPath,
      stateRoot,
      runtimePython: context.runtime.runtimePython,
      backendRoot: context.payloadRoot,
      env: context.env,
      processBirth: currentShellProcessBirth,
      stopBackend: dependencies.stopBackend,
      startBackend: dependencies.startBackend,
      runWorker: (command, args, options) =>
        spawnForOutput(command, args, {
          ...options,
          logPath: join(layout().logsRoot, 'storage-worker.log'),
          // The next start may go on with the transaction, and two workers would get into each other's way.
          endsWithShell: true,
        }),
      signal: end.signal,
      applyManifest: dependencies.applyManifest,
      log,
    })
    let report = (_monitoring: Monitoring) => {}
    const monitored = new Promise<Answer>((resolve) => {
      report = (monitoring) => resolve({ ok: monitoring.ready, ...monitoring })
    })
    const final = dependencies
      .assertAllowed()
      .then(() => {
        workingOn = { planId, stateRoot, end }
        return run(supervisor, report)
      })
      .then((result): Answer => ({ ok: true, ...result }))
      .catch((error) => {
        log(`storage ${kind} failed: ${error.message}`)
        return refuse(error)
      })
      .finally(() => {
        workingOn = null
        dependencies.runEnded()
      })
    return { first: Promise.race([monitored, final]), final }
  }

  return {
    isWorking: () => workingOn !== null,

    /** Before the first start of a backend, which heeds them. */
    clearStaleClaims: () => releaseLeasesOfEndedShells(layout().stateRoot, log),

    async executeStoragePlan(payload: unknown): Promise<Answer> {
      if (storageExecutionPromise) return storageExecutionPromise
      if (storageCommandPromise) return refuse('storage_command_running')
      const request = asRecord(payload)
      let planId: string
      try {
        planId = safeId(request.planId, 'planId')
      } catch (error) {
        return refuse(error)
      }
      const { first, final } = start(planId, 'execution', (supervisor, report) => supervisor.execute(request, report))
      storageExecutionPromise = final
      void final?.then(() => {
        storageExecutionPromise = null
      })
      return first
    },

    async executeStorageCommand(payload: unknown): Promise<Answer> {
      const request = asRecord(payload)
      let command: ReturnType<typeof loadValidatedCommand>
      try {
        command = loadValidatedCommand(layout(), request)
      } catch (error) {
        log(`storage command validation failed: ${(error as Error).message}`)
        return refuse(error)
      }
      const { transactionId, action, transaction } = command
      if (storageExecutionPromise || storageCommandPromise) {
        // The worker reads the command that the backend has written down.
        return action === 'resume'
          ? refuse('storage_resume_requires_paused_transaction')
          : { ok: true, transactionId, action, phase: 'command-persisted' }
      }
      if (action === 'pause' && dependencies.context() && transaction.phase === 'paused') {
        return { ok: true, ready: true, transactionId, action, phase: 'paused' }
      }
      const { first, final } = start(transactionId, 'command', (supervisor, report) =>
        supervisor.command(request, report),
      )
      storageCommandPromise = final
      void final?.then(() => {
        storageCommandPromise = null
      })
      return first
    },

    /** A quit pauses the transaction, so that the next start can go on with it. */
    async stop(): Promise<void> {
      if (!workingOn) return
      const { planId, stateRoot, end } = workingOn
      try {
        atomicWriteJson(commandPath(stateRoot, planId), { transaction_id: planId, action: 'pause' })
      } catch (error) {
        log(`storage transaction could not be paused: ${(error as Error).message}`)
      }
      await Promise.race([storageExecutionPromise ?? storageCommandPromise, pause(PAUSE_WAIT_MS)])
      end.abort()
    },
  }
}
