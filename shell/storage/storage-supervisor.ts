/*
 * Carries a storage transaction from a validated plan to a manifest in use, or back to the old
 * one. A separate worker process changes the files, and its progress is read from the transaction
 * record on disk, not from its output. The backend is stopped, started again beside the worker for
 * monitoring, then stopped once more for the switch to the new manifest. A maintenance lease spans
 * all of this, and a few flags shared by the inner functions decide after a failure what must be
 * restored, restarted or kept.
 */
import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { JsonRecord } from '../../contract/webui'
import { messageOf } from '../system/error-text'
import { atomicWriteJson } from '../system/replace-file'
import type { spawnForOutput } from '../system/spawn-for-output'
import { acquireMaintenanceLease, releaseMaintenanceLease } from './maintenance-lease'
import {
  commandPath,
  completeTransaction,
  loadValidatedCommand,
  loadValidatedPlan,
  loadVerifiedSwitch,
  readRecord,
  type StoragePlace,
  transactionFolder,
  transactionPath,
  type ValidatedPlan,
} from './storage-records'

/**
 * A look every 25 ms gives the worker at most about 200 looks before the wait of 5000 ms is over.
 */
const RECORD_LOOK_MS = 25
const RECORD_WAIT_MS = 5000
/** A transaction in one of these goes on later, so its claim on the storage stays. */
const UNFINISHED_PHASES = ['paused', 'failed', 'scanning', 'copying', 'verifying', 'rolling_back']

/**
 * There is no `pause` here: a run starts a new worker, and pausing needs one that is already at
 * work.
 */
type WorkerCommand = 'execute' | 'resume' | 'rollback'

/**
 * Reported at most once for a run: either ready and `running`, or not ready with the error. A
 * lease that cannot be had rejects the run without any report.
 */
export interface Monitoring {
  ready: boolean
  planId: string
  digest: string
  phase?: 'running'
  error?: string
}

/**
 * The endings that are no failure. Whatever else happens rejects the promise, even when the old
 * storage was restored successfully.
 */
export interface RunResult {
  ready: true
  planId: string
  digest: string
  phase: 'paused' | 'rolled_back' | 'completed'
}

interface Options extends StoragePlace {
  runtimePython: string
  /** The worker's folder. */
  backendRoot: string
  env: NodeJS.ProcessEnv
  processBirth: () => Promise<string>
  stopBackend: () => Promise<void>
  startBackend: () => Promise<{ ready: boolean; error: string | null }>
  runWorker: typeof spawnForOutput
  /** Ends the worker, as a quit does. */
  signal: AbortSignal
  /** Takes the roots of a manifest into the shell. */
  applyManifest: (manifest: JsonRecord) => void
  log: (message: string) => void
}

export function workerArgs(command: WorkerCommand, manifestPath: string, planId: string, digest: string): string[] {
  const plan = ['--plan-id', planId, '--digest', digest]
  return ['-m', 'backend.storage.worker', command, '--manifest', manifestPath, ...plan]
}

/** Runs storage transactions: the worker changes files that the backend has let go of, and the backend comes back. */
export function createStorageSupervisor(options: Options) {
  const { manifestPath, stateRoot, stopBackend, startBackend, applyManifest, log } = options

  // Returns without waiting for the process. `exit` turns a rejection into a value, so a worker
  // that fails while the backend is still starting causes no unhandled rejection.
  function startWorker(command: WorkerCommand, { planId, digest }: ValidatedPlan) {
    const stop = new AbortController()
    let ended = false
    const exit = options
      .runWorker(options.runtimePython, workerArgs(command, manifestPath, planId, digest), {
        cwd: options.backendRoot,
        env: { ...options.env, WEBUI_STORAGE_MANIFEST_PATH: manifestPath },
        signal: AbortSignal.any([options.signal, stop.signal]),
      })
      .then(
        () => null,
        (error: Error) => error,
      )
      .finally(() => {
        ended = true
      })
    return {
      /** Null, or why it failed. */
      exit,
      hasEnded: () => ended,
      // Resolves only when the worker is gone, so that what follows can rely on its records no
      // longer changing.
      async stop() {
        stop.abort()
        await exit
      },
    }
  }

  // Looks for the file before asking whether the worker has ended, so a worker that writes its
  // record and exits between two looks still counts. A record left by an earlier run ends the wait
  // at once.
  async function waitForRecord(planId: string, worker: ReturnType<typeof startWorker>) {
    const path = transactionPath(stateRoot, planId)
    const deadline = performance.now() + RECORD_WAIT_MS
    while (!existsSync(path)) {
      if (worker.hasEnded()) {
        throw (await worker.exit) ?? new Error('storage worker exited without durable transaction state')
      }
      if (performance.now() > deadline) throw new Error('storage worker did not publish durable transaction state')
      await pause(RECORD_LOOK_MS)
    }
    if (readRecord(path).transaction_id !== planId) throw new Error('storage transaction identity mismatch')
  }

  // An empty text matches none of the known phases, so a record that cannot be read does not keep
  // the lease.
  function phaseOf(planId: string): string {
    try {
      return String(readRecord(transactionPath(stateRoot, planId)).phase ?? '')
    } catch {
      return '' // The worker never got as far as writing it.
    }
  }

  const forgetCommand = (planId: string) => rmSync(commandPath(stateRoot, planId), { force: true })

  async function runTransaction(
    plan: ValidatedPlan,
    command: WorkerCommand,
    onMonitoringReady: (monitoring: Monitoring) => void,
  ): Promise<RunResult> {
    // `manifest` is the one from before the switch. It is held in memory for the whole run, for
    // the backup and for the way back.
    const { planId, digest, manifest } = plan
    // Taken outside the `try`: if it fails, the backend has not been touched and there is no lease
    // to release.
    const lease = await acquireMaintenanceLease({
      stateRoot,
      manifest,
      processBirth: options.processBirth,
      ownerId: planId,
    })
    const result = (phase: RunResult['phase']): RunResult => ({ ready: true, planId, digest, phase })
    let worker: ReturnType<typeof startWorker> | null = null
    // False from the beginning, so even a failure in the first stop leads to a start of the
    // backend.
    let backendRunning = false
    // Set once the new manifest is on disk, and never cleared: from then on `takeBack` is
    // responsible for the backend, not the `catch` at the end.
    let switched = false
    let retained = false
    let notified = false

    /** The old manifest with its roots again, and the worker's changes taken back. */
    async function takeBack(healthError: string): Promise<never> {
      await stopBackend()
      // Comes before the rollback, so the path handed to the worker holds the old manifest again.
      atomicWriteJson(manifestPath, manifest)
      applyManifest(manifest)
      const failure = await startWorker('rollback', plan).exit
      // The backend stays stopped here, since the outer `catch` starts none after a switch.
      if (failure) throw failure
      const recovered = await startBackend()
      backendRunning = recovered.ready
      // A successful recovery still rejects, with the reason why the switch failed.
      if (recovered.ready) throw new Error(healthError)
      const errors = [new Error(healthError), new Error(recovered.error || 'Backend recovery failed')]
      throw new AggregateError(errors, 'storage switch and recovery failed')
    }

    /** Null when the backend works on what the worker has left. */
    async function startAfterwards(candidate: JsonRecord | null): Promise<string | null> {
      try {
        if (candidate) {
          const backup = join(transactionFolder(stateRoot, planId), 'manifest-before-switch.json')
          // A backup that exists is kept, so a repeated attempt cannot replace the first one.
          if (!existsSync(backup)) atomicWriteJson(backup, manifest)
          atomicWriteJson(manifestPath, candidate)
          // Must stand between the write and `applyManifest`: when a root is refused there, the
          // new manifest is already on disk and has to be taken back.
          switched = true
          applyManifest(candidate)
        }
        const started = await startBackend()
        backendRunning = started.ready
        return started.ready ? null : started.error || 'Backend health check failed after storage switch'
      } catch (error) {
        // Before the switch an error goes straight up. After it, the text is returned, which makes
        // `run` call `takeBack`.
        if (!switched) throw error
        return messageOf(error)
      }
    }

    async function run(): Promise<RunResult> {
      await stopBackend()
      worker = startWorker(command, plan)
      const monitoring = await startBackend()
      if (!monitoring.ready) {
        // The worker is allowed to finish, and its own failure is the more telling one. The run
        // fails even if the worker succeeded.
        const failure = await worker.exit
        throw failure ?? new Error(monitoring.error || 'Backend health check failed during storage maintenance')
      }
      backendRunning = true
      // The caller hears of the run only once its record can be read.
      await waitForRecord(planId, worker)
      notified = true
      onMonitoringReady({ ready: true, planId, digest, phase: 'running' })
      const failure = await worker.exit
      if (failure) throw failure

      const phase = phaseOf(planId)
      // The backend beside the worker keeps running, while the lease and the command file stay for
      // a later resume or rollback.
      if (phase === 'paused') {
        retained = true
        log(`storage transaction paused plan=${planId}`)
        return result('paused')
      }
      if (phase === 'rolled_back') {
        forgetCommand(planId)
        log(`storage transaction rolled back plan=${planId}`)
        return result('rolled_back')
      }

      await stopBackend()
      // If the check of the proposal throws next, this makes the `catch` start the backend again
      // on the old manifest.
      backendRunning = false
      const { transaction, candidate, transactionFile } = loadVerifiedSwitch({ stateRoot }, plan)
      const healthError = await startAfterwards(candidate)
      if (healthError && switched) return takeBack(healthError)
      if (healthError) throw new Error(healthError)
      // Recorded only after the backend has started, so a failed start never leaves a completed
      // transaction.
      completeTransaction(transactionFile, transaction)
      forgetCommand(planId)
      log(`storage transaction completed plan=${planId}`)
      return result('completed')
    }

    try {
      // Without `await` a rejection would pass by the `catch`, and the lease would be released
      // while the run goes on.
      return await run()
    } catch (error) {
      // Nobody follows it any more, and its claim on the storage may end here.
      await (worker as ReturnType<typeof startWorker> | null)?.stop()
      if (!notified) onMonitoringReady({ ready: false, planId, digest, error: messageOf(error) })
      // Read after the worker has stopped, so the phase is final. `copying` keeps the lease,
      // `rolled_back` releases it.
      retained = UNFINISHED_PHASES.includes(phaseOf(planId))
      if (!backendRunning && !switched) {
        // A rejected start becomes a value, so that the original error is reported along with it.
        const restarted = await startBackend().catch((reason) => ({ ready: false, error: messageOf(reason) }))
        if (!restarted.ready) {
          const errors = [error, new Error(restarted.error || 'Backend restart failed')]
          throw new AggregateError(errors, 'storage worker failed and Backend restart failed')
        }
      }
      throw error
    } finally {
      if (!retained) releaseMaintenanceLease(lease, log)
    }
  }

  return {
    async execute(request: JsonRecord, onMonitoringReady: (monitoring: Monitoring) => void): Promise<RunResult> {
      return runTransaction(loadValidatedPlan(options, request), 'execute', onMonitoringReady)
    },

    /** Goes on with a transaction that was paused, or takes one back. */
    async command(request: JsonRecord, onMonitoringReady: (monitoring: Monitoring) => void): Promise<RunResult> {
      const { transactionId, action, transaction } = loadValidatedCommand(options, request)
      if (action === 'pause') throw new Error('pause command requires an active storage worker')
      // The digest comes from the transaction's record, so the plan must still be the one that the
      // transaction began with.
      const plan = loadValidatedPlan(options, { planId: transactionId, digest: transaction.plan_digest })
      return runTransaction(plan, action, onMonitoringReady)
    },
  }
}
