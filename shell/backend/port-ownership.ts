import { readFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { setTimeout as delay } from 'node:timers/promises'
import { looksLikeManagedBackend } from '../../scripts/processes.mjs'
import { type EndSignal, signalProcess } from '../system/end-process'
import { tryAppendLog } from '../system/log-retention'
import { describeProcess, findPortHolder, ownerOf } from '../system/port-holder'

/** Rejects with the code EADDRINUSE when the port is taken. */
export function probePort(host: string, port: number): Promise<number> {
  return new Promise((resolve, reject) => {
    const server = createServer().unref()
    server.once('error', reject)
    server.listen({ host, port, exclusive: true }, () => {
      const address = server.address()
      server.close(() => resolve(typeof address === 'object' && address ? address.port : port))
    })
  })
}

/** Another user's process counts as dead: it is not ours to stop. */
export function isProcessAlive(pid: number): boolean {
  if (!Number.isInteger(pid) || pid <= 0) return false
  try {
    process.kill(pid, 0)
  } catch {
    return false
  }
  return !awaitsCollection(pid)
}

/**
 * A process that has ended can still be signalled until its parent collects it, which in a container may never happen. It
 * looks ended as soon as its first thread is; but its port is free only when that one is the last.
 */
function awaitsCollection(pid: number) {
  try {
    const [, state, threads] =
      /^\d+ \(.*\) (\S)(?: \S+){16} (\d+)/s.exec(readFileSync(`/proc/${pid}/stat`, 'utf8')) ?? []
    return state === 'Z' && Number(threads) <= 1
  } catch {
    return false // Only Linux keeps this file.
  }
}

export type PortOwnership = ReturnType<typeof createPortOwnership>

/** Finds out who holds the backend's port, and stops the holder only when it is a backend of this product. */
export function createPortOwnership({
  shutdownGraceMs,
}: {
  /** Between the terminate signal and the kill signal. */
  shutdownGraceMs: number
}) {
  async function isGoneWithin(pid: number, timeoutMs: number, intervalMs: number) {
    const deadline = performance.now() + timeoutMs
    while (performance.now() < deadline) {
      await delay(intervalMs)
      if (!isProcessAlive(pid)) return true
    }
    return false
  }

  /** Lets the operator find a program that stays as it is. */
  async function refuseToTerminate(pid: number, logPath: string) {
    const { command } = (await describeProcess(pid)) ?? {}
    tryAppendLog(logPath, `refusing to terminate non-managed process pid=${pid} command=${command || '<unknown>'}`)
  }

  /** True when the process is gone afterwards. */
  async function terminateManagedSidecar(pid: number, logPath: string): Promise<boolean> {
    const log = (message: string) => tryAppendLog(logPath, message)
    const send = async (signal: EndSignal) => {
      try {
        await signalProcess(pid, signal)
        return true
      } catch (error) {
        log(`failed to ${signal} pid=${pid}: ${(error as Error).message}`)
        return false
      }
    }

    if (!isProcessAlive(pid)) return true
    const command = (await describeProcess(pid))?.command ?? ''
    if (!looksLikeManagedBackend(command)) {
      await refuseToTerminate(pid, logPath)
      return false
    }
    log(`terminating stale managed sidecar pid=${pid} command=${command}`)
    if (!(await send('SIGTERM'))) return false
    if (await isGoneWithin(pid, shutdownGraceMs, 250)) {
      log(`stale managed sidecar pid=${pid} exited after SIGTERM`)
      return true
    }
    log(`stale managed sidecar pid=${pid} did not exit after SIGTERM; sending SIGKILL`)
    if (!(await send('SIGKILL'))) return false
    if (await isGoneWithin(pid, 1000, 100)) {
      log(`stale managed sidecar pid=${pid} exited after SIGKILL`)
      return true
    }
    log(`stale managed sidecar pid=${pid} still appears alive after SIGKILL`)
    return false
  }

  return {
    /** `own` is the backend that this shell has started, if there is one. */
    backendPortHolder: (port: number, own?: number) =>
      findPortHolder(port, { own, isOurProgram: looksLikeManagedBackend }),
    backendOwner: (pid: number) => ownerOf(pid, { isOurProgram: looksLikeManagedBackend }),
    refuseToTerminate,
    terminateManagedSidecar,
  }
}
