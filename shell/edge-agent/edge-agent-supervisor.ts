import type { ChildProcess } from 'node:child_process'
import { existsSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as pause } from 'node:timers/promises'
import { DEFAULT_EDGE_BASE_URL } from '../../contract/shared-facts'
import { isTrustedLocalBackendHost } from '../backend/backend-http'
import { isProcessAlive } from '../backend/port-ownership'
import { type EndSignal, signalProcess } from '../system/end-process'
import { endWithShell } from '../system/end-with-shell'
import { findPortHolder, type PortHolder } from '../system/port-holder'
import { redact } from '../system/redact'
import { startProgram } from '../system/run-command'
import type { EdgeAgentConfiguration } from './edge-agent-configuration'

export interface EdgeAgentTimings {
  readyTimeoutMs: number
  stopGraceMs: number
  watchdogIntervalMs: number
  watchdogHealthTimeoutMs: number
  watchdogStatusTimeoutMs: number
}

const TIMINGS: EdgeAgentTimings = {
  readyTimeoutMs: 15_000,
  stopGraceMs: 3_000,
  watchdogIntervalMs: 30_000,
  watchdogHealthTimeoutMs: 2_000,
  watchdogStatusTimeoutMs: 8_000,
}
const EDGE_WATCHDOG_HUNG_STRIKES = 2
/** How long a killed process may take to leave the process table. */
const KILL_WAIT_MS = 2_000

type Holder = PortHolder['whose']

/** Everybody else on the agent's port gets nothing from here, not even a question after its health. */
export const isAgentOfOurs = (holder: Holder) => holder === 'own' || holder === 'left-over'

class PortTaken extends Error {
  constructor(readonly holder: 'another-workbench' | 'another-program') {
    super(`edge-agent: its port is in use by ${holder}, which is left alone`)
  }
}

export interface EnsureResult {
  started: boolean
  reason:
    | 'disabled'
    | 'quitting'
    | 'already-running'
    | 'owned-ready'
    | 'owned-not-ready'
    | 'bundle-missing'
    | 'bundle-incomplete'
    | 'spawned'
    | 'spawned-not-ready'
    | PortTaken['holder']
  pid?: number
}

interface Dependencies {
  packaged: boolean
  resourcesPath: string | null
  /** In a development run the agent lies in its folder `edge-agent`. */
  applicationFolder: string
  userDataRoot: () => string
  configuration: EdgeAgentConfiguration
  env: NodeJS.ProcessEnv
  platform: string
  isQuitting: () => boolean
  log: (message: string) => void
  /** Tests shorten the waits and move the agent off its fixed port. */
  timings?: Partial<EdgeAgentTimings>
  healthBaseUrl?: string
}

const hasEnded = (child: ChildProcess) => child.exitCode !== null || child.signalCode !== null || !child.pid

async function answersWell(url: string, timeoutMs: number) {
  try {
    return (await fetch(url, { signal: AbortSignal.timeout(timeoutMs) })).ok
  } catch {
    return false // Refused, hung or timed out: not well.
  }
}

/** Keeps the program for remote sessions available, and stops it at quit when the shell started it. */
export function createEdgeAgentSupervisor(dependencies: Dependencies) {
  const { configuration, env, log } = dependencies
  const timings = { ...TIMINGS, ...dependencies.timings }
  const fixedBaseUrl = dependencies.healthBaseUrl ?? DEFAULT_EDGE_BASE_URL
  const healthUrl = `${fixedBaseUrl}/api/health`
  const programs = dependencies.platform === 'win32' ? ['edge_agent.exe', 'edge_agent'] : ['edge_agent']
  const programIn = (bundle: string) => programs.map((name) => join(bundle, name)).find(existsSync)
  const disabled = () => (env.WEBUI_EDGE_AGENT_DISABLE ?? '').trim() === '1'

  let child: ChildProcess | null = null
  let ensuring: Promise<EnsureResult> | null = null
  let stopping: Promise<void> | null = null
  /** The agent that was last seen on the port. While it lives, nobody else can have that. */
  let known: number | null = null

  const agentAt = (address: string) =>
    findPortHolder(Number(new URL(address).port) || 80, {
      own: child?.pid,
      isOurProgram: (command) => command.includes('edge_agent'),
    })

  const knowsAgent = () => known !== null && isProcessAlive(known)

  async function whoListens(): Promise<Holder> {
    if (knowsAgent()) return known === child?.pid ? 'own' : 'left-over'
    const { whose, pid } = await agentAt(fixedBaseUrl)
    known = isAgentOfOurs(whose) ? pid : null
    return whose
  }

  async function isHealthy(timeoutMs: number) {
    const holder = await whoListens()
    if (holder === 'nobody') return false
    if (!isAgentOfOurs(holder)) throw new PortTaken(holder)
    try {
      const response = await fetch(healthUrl, { signal: AbortSignal.timeout(timeoutMs) })
      if (!response.ok) return false
      const body = (await response.json().catch(() => null)) as { status?: unknown } | null
      return !body?.status || String(body.status).toLowerCase() === 'ok'
    } catch {
      return false // Nobody answers on the port.
    }
  }

  async function becomesReady() {
    const deadline = performance.now() + timings.readyTimeoutMs
    while (!(await isHealthy(500))) {
      if (performance.now() > deadline) return false
      await pause(200)
    }
    return true
  }

  function edgeAgentBundleRoot(): string | null {
    const override = (env.WEBUI_EDGE_AGENT_ROOT ?? '').trim()
    if (override) return existsSync(resolve(override)) ? resolve(override) : null
    const bases = [
      dependencies.packaged ? dependencies.resourcesPath : null,
      dependencies.applicationFolder,
      dependencies.userDataRoot(),
    ]
    const bundles = bases.flatMap((base) => (base ? [join(base, 'edge-agent')] : []))
    return bundles.find((bundle) => programIn(bundle)) ?? null
  }

  function start(programPath: string, profile: string, configFolder: string) {
    log(`edge-agent: spawning ${programPath} profile=${profile}`)
    const started = startProgram(programPath, [], {
      cwd: dirname(programPath),
      env: { ...env, CONFIG_DIR: configFolder, ACTIVE_PROFILE: profile },
      detached: process.platform !== 'win32', // Out of reach of a Ctrl+C, like the backend.
    })
    endWithShell(started)
    for (const name of ['stdout', 'stderr'] as const) {
      // Whole lines: a secret behind a cut would lack the word that gives it away.
      createInterface({ input: started[name] }).on('line', (line) => {
        if (line.trim()) log(`edge-agent ${name}: ${redact(line.trim())}`)
      })
    }
    const forget = () => {
      if (child === started) child = null
    }
    started.on('exit', (code, signal) => {
      log(`edge-agent: exit code=${code} signal=${signal ?? '<none>'}`)
      forget()
    })
    started.on('error', (error) => {
      log(`edge-agent: spawn error: ${error.message}`)
      if (hasEnded(started)) forget()
    })
    child = started
    return started
  }

  async function ensureNow(): Promise<EnsureResult> {
    const profile = configuration.resolveEdgeAgentProfile()
    const configFolder = configuration.edgeAgentConfigDir()
    if (disabled()) {
      log('edge-agent: skipped because WEBUI_EDGE_AGENT_DISABLE=1')
      return { started: false, reason: 'disabled' }
    }
    if (await isHealthy(800)) {
      log(`edge-agent: already healthy at ${healthUrl}`)
      return { started: false, reason: 'already-running' }
    }
    if (child) return { started: true, reason: (await becomesReady()) ? 'owned-ready' : 'owned-not-ready' }

    const bundle = edgeAgentBundleRoot()
    const program = bundle && programIn(bundle)
    if (!program) {
      log('edge-agent: bundle missing (no binary); leave unmanaged')
      return { started: false, reason: 'bundle-missing' }
    }
    if (!existsSync(join(configFolder, `${profile}.yaml`))) {
      log(`edge-agent: incomplete bundle at ${bundle} (no ${profile}.yaml in ${configFolder})`)
      return { started: false, reason: 'bundle-incomplete' }
    }
    // A quit that came during the probe has stopped what there was; nothing may start behind it.
    if (dependencies.isQuitting()) return { started: false, reason: 'quitting' }
    const { pid } = start(program, profile, configFolder)
    if (await becomesReady()) {
      log(`edge-agent: ready pid=${pid}`)
      return { started: true, reason: 'spawned', pid }
    }
    log(`edge-agent: health not ready within ${timings.readyTimeoutMs}ms`)
    return { started: true, reason: 'spawned-not-ready', pid }
  }

  async function refuse(error: unknown): Promise<EnsureResult> {
    if (!(error instanceof PortTaken)) throw error
    log(error.message)
    await stop() // Without its port it serves nobody.
    return { started: false, reason: error.holder }
  }

  function ensure() {
    ensuring ??= ensureNow()
      .catch(refuse)
      .finally(() => {
        ensuring = null
      })
    return ensuring
  }

  async function signal(target: ChildProcess, name: EndSignal) {
    try {
      if (target.pid && !hasEnded(target)) await signalProcess(target.pid, name)
    } catch (error) {
      log(`edge-agent: ${name} failed pid=${target.pid}: ${(error as Error).message}`)
    }
  }

  async function stopNow() {
    const target = child
    if (!target || hasEnded(target)) return
    const ended = new Promise((resolve) => target.once('exit', resolve))
    log(`edge-agent: stopping pid=${target.pid}`)
    await signal(target, 'SIGTERM')
    await Promise.race([ended, pause(timings.stopGraceMs, undefined, { ref: false })])
    if (hasEnded(target)) return
    await signal(target, 'SIGKILL')
    await Promise.race([ended, pause(KILL_WAIT_MS, undefined, { ref: false })])
  }

  function stop() {
    stopping ??= stopNow().finally(() => {
      stopping = null
    })
    return stopping
  }

  async function leftOverPid() {
    const address = edgeAgentHttpBase()
    if (!isTrustedLocalBackendHost(new URL(address).hostname)) return null
    const { whose, pid } = await agentAt(address)
    return whose === 'left-over' ? pid : null
  }

  const edgeAgentHttpBase = () => env.WEBUI_EDGE_BASE_URL || fixedBaseUrl

  /** Whoever names an agent answers for it. */
  const isNamed = () => Boolean(env.WEBUI_EDGE_BASE_URL)
  const whoAnswers = async (): Promise<Holder> => (isNamed() ? 'own' : whoListens())

  /** False when there is none, or it is not ours to end. */
  async function endAtOnce(): Promise<boolean> {
    const pid = child?.pid ?? (await leftOverPid())
    try {
      if (!pid) return false
      await signalProcess(pid, 'SIGKILL')
      return true
    } catch {
      return false
    }
  }

  async function replaceDeadlockedAgent() {
    log('edge-agent: watchdog confirmed a deadlocked agent (health ok, status hung twice) — SIGKILL and respawn')
    try {
      await endAtOnce()
      await pause(1000)
      await ensure()
      log('edge-agent: watchdog respawn complete')
    } catch (error) {
      log(`edge-agent: watchdog respawn failed: ${(error as Error).message}`)
    }
  }

  let strikes = 0
  async function sample() {
    const isOurs = !disabled() && isAgentOfOurs(await whoAnswers())
    if (!isOurs || !(await answersWell(`${edgeAgentHttpBase()}/api/health`, timings.watchdogHealthTimeoutMs))) {
      strikes = 0
      return
    }
    if (await answersWell(`${edgeAgentHttpBase()}/api/v1/edge/status`, timings.watchdogStatusTimeoutMs)) {
      strikes = 0
      return
    }
    strikes += 1
    if (strikes < EDGE_WATCHDOG_HUNG_STRIKES) {
      log(
        `edge-agent: watchdog strike ${strikes}/${EDGE_WATCHDOG_HUNG_STRIKES} (status hung) — waiting for the next sample`,
      )
      return
    }
    strikes = 0
    await replaceDeadlockedAgent()
  }

  return {
    /** Where the agent answers. */
    edgeAgentHttpBase,
    /** Whose program would get what is sent there. */
    whoAnswers,
    /** The same for the page, which asks often: whether an agent of ours is known to answer. */
    mayPageAsk: () => isNamed() || knowsAgent(),
    ensure,
    /** Ends an agent that cannot be asked, also one that was left over. */
    endAtOnce,
    getPid: () => child?.pid ?? null,

    /** Seeds the configuration first; an agent that lacks it says so itself. */
    async ensureEdgeAgentForIdentity() {
      const seeded = configuration.seedEdgeAgentProfile()
      if (!seeded.ok) log(`edge-agent seed failed: ${seeded.reason}`)
      return ensure()
    },

    stop,

    /** Looks for an agent that accepts connections but hangs on everything that matters. */
    startEdgeWatchdog() {
      let busy = false
      setInterval(async () => {
        if (busy) return
        busy = true
        await sample()
        busy = false
      }, timings.watchdogIntervalMs).unref()
    },
  }
}

export type EdgeAgentSupervisor = ReturnType<typeof createEdgeAgentSupervisor>
