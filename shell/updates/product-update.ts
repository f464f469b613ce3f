import { dirname } from 'node:path'
import type { JsonRecord } from '../../contract/webui'
import { asRecord, parseJson } from '../system/json-record'
import { type EndedRun, runToEnd } from '../system/run-command'

export interface Updater {
  updaterBinary: string
  /** Handed to the updater, never read here. */
  trustFile: string
  /** Such as "linux-x64". */
  platform: string
  storeRoot: string
  shellContract: number
}

const text = (value: unknown) => (typeof value === 'string' ? value : '')
const object = (value: unknown) => (typeof value === 'object' ? value : null)
const integer = (value: unknown) => (Number.isInteger(value) ? (value as number) : null)

/** A run of the updater that did not do what it was asked. A page receives its fields along with the message. */
export class UpdaterError extends Error {
  readonly updaterCode: string
  readonly code: number | null
  readonly errorName: string
  readonly domain: string
  readonly retryable: boolean
  readonly debugMessage: string
  readonly context: object
  readonly diagnostics: object | null
  readonly reporting: string
  readonly url: string
  readonly installerRequired: boolean
  readonly blockReason: string
  readonly shellContract: number | null
  readonly minimumShellContract: number | null
  /** Tells a program that never ran from one that ran and failed. */
  readonly spawnErrno: string
  readonly exitStatus: number | null

  constructor(action: string, { exitCode, stdout, stderr, error }: EndedRun) {
    const record = asRecord(parseJson(stdout))
    super(text(record.user_message) || text(record.message) || stderr.trim() || `Product updater ${action} failed`)
    this.updaterCode = text(record.code)
    this.code = /^\s*\d+\s*$/.test(text(record.error_code)) ? Number(record.error_code) : integer(record.error_code)
    this.errorName = text(record.error_name)
    this.domain = text(record.domain) || 'system'
    this.retryable = record.retryable === true
    this.debugMessage = text(record.debug_message)
    this.context = object(record.context) ?? {}
    this.diagnostics = object(record.diagnostics)
    this.reporting = text(record.reporting)
    this.url = text(record.url)
    this.installerRequired = record.installer_required === true
    this.blockReason = text(record.block_reason)
    this.shellContract = integer(record.shell_contract)
    this.minimumShellContract = integer(record.minimum_shell_contract)
    this.spawnErrno = error?.code ?? ''
    this.exitStatus = exitCode
  }
}

/** While the store changes there is no backend, and a start waits for each look; a slow disk needs its time all the same. */
const LIMITS_MS = { look: 60_000, change: 10 * 60_000 }

// The page has the texts of these names in the operator's language.
export const channelSilent = () =>
  Object.assign(new Error('The update channel does not answer.'), { errorName: 'system.update.request_timeout' })
export const updaterSilent = () =>
  Object.assign(new Error('The updater does not answer.'), {
    errorName: 'system.request.timeout',
    spawnErrno: 'ETIMEDOUT',
  })

interface RunOptions {
  channelUrl?: string
  /** Ends the run, as a quit does. */
  signal?: AbortSignal | undefined
  withoutContract?: boolean
}

/**
 * Only this program changes the product store. The shell never waits for it in place: it also carries the output of the
 * backend, which would stand still, with the arms that it drives, while nobody reads.
 */
export function runUpdater(
  { updaterBinary, trustFile, platform, storeRoot, shellContract }: Updater,
  [action, ...args]: [string, ...string[]],
  { channelUrl, signal, withoutContract = false }: RunOptions = {},
): Promise<EndedRun> {
  const options = ['--trust-file', trustFile, '--platform', platform, '--install-root', dirname(storeRoot)]
  if (!withoutContract) options.push('--shell-contract', String(shellContract))
  if (channelUrl) options.push('--channel-url', channelUrl)
  // Whoever ends a run waits for no answer: the store is whole after a crash as well.
  return runToEnd(updaterBinary, [...options, action, ...args], { signal, killSignal: 'SIGKILL' }).ended
}

/** Each operation is one run of the updater program. */
export function createProductUpdateService({
  channelUrl = '',
  signal,
  limitsMs = LIMITS_MS,
  ...updater
}: Updater & { channelUrl?: string; signal?: AbortSignal; limitsMs?: typeof LIMITS_MS }) {
  const { updaterBinary, trustFile, platform, storeRoot, shellContract } = updater
  const complete = updaterBinary && trustFile && platform && storeRoot
  if (!complete || !Number.isInteger(shellContract) || shellContract <= 0) {
    throw new Error(
      'Product Update service requires updater, trust file, platform, Product Store root, and a positive shell contract',
    )
  }

  function requireChannel() {
    if (!channelUrl) throw new Error('Product Update channel URL is unavailable')
    return channelUrl
  }

  async function run(
    command: [string, ...string[]],
    { limitMs = limitsMs.change, ...channel }: { limitMs?: number; channelUrl?: string } = {},
  ): Promise<JsonRecord> {
    const limit = AbortSignal.timeout(limitMs)
    const options = { ...channel, signal: signal ? AbortSignal.any([signal, limit]) : limit }
    let ended = await runUpdater(updater, command, options)
    const complaint = `${ended.stdout}\n${ended.stderr}`
    // An updater from before the shell contract still does everything else.
    if (ended.exitCode !== 0 && /unexpected argument\s+['"]?--shell-contract/i.test(complaint)) {
      ended = await runUpdater(updater, command, { ...options, withoutContract: true })
    }
    if (ended.error && limit.aborted) throw channel.channelUrl ? channelSilent() : updaterSilent()
    if (ended.exitCode !== 0) throw new UpdaterError(command[0], ended)
    const output = parseJson(ended.stdout)
    if (output === undefined) throw new Error(`Product updater ${command[0]} returned invalid JSON`)
    const record = asRecord(output)
    if (record.status !== 'ok') throw new UpdaterError(command[0], ended)
    return record
  }

  return Object.freeze({
    status: () => run(['product-status'], { limitMs: limitsMs.look }),
    check: async () => run(['product-check'], { limitMs: limitsMs.look, channelUrl: requireChannel() }),
    activate: (releaseDigest: string) => run(['product-activate', '--release-digest', releaseDigest]),
    commit: (releaseDigest: string) => run(['product-commit', '--release-digest', releaseDigest]),
    reconcile: () => run(['product-reconcile']),
    rollback: () => run(['product-rollback']),

    /** Downloads, verifies and unpacks a release. That can be stopped; the completion tells what came of it. */
    stageAsync({ expectedReleaseDigest = '', progressFile = '' }): {
      stop: () => void
      completion: Promise<JsonRecord>
    } {
      const expected = expectedReleaseDigest ? ['--expected-release-digest', expectedReleaseDigest] : []
      const progress = progressFile ? ['--progress-file', progressFile] : []
      const command = ['product-stage', ...expected, ...progress] as [string, ...string[]]
      const end = new AbortController()
      const ended = runUpdater(updater, command, { channelUrl: requireChannel(), signal: end.signal })
      const completion = ended.then((run) => {
        if (run.error) throw run.error
        const record = asRecord(parseJson(run.stdout))
        if (run.exitCode !== 0 || record.status !== 'ok') throw new UpdaterError('product-stage', run)
        return record
      })
      return { stop: () => end.abort(), completion }
    },
  })
}

export type ProductUpdateService = ReturnType<typeof createProductUpdateService>
