import { randomInt } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { EdgeAgentAnswer, EdgeAgentIdentity, JsonRecord } from '../../contract/webui'
import { backendFetch } from '../backend/backend-http'
import { asRecord } from '../system/json-record'
import { replaceFile } from '../system/replace-file'
import type { EdgeAgentConfiguration } from './edge-agent-configuration'
import { type EdgeAgentSupervisor, isAgentOfOurs } from './edge-agent-supervisor'

interface Dependencies {
  edgeAgent: Pick<EdgeAgentSupervisor, 'edgeAgentHttpBase' | 'whoAnswers' | 'ensure' | 'endAtOnce'>
  configuration: Pick<EdgeAgentConfiguration, 'seedEdgeAgentProfile'>
  userDataRoot: () => string
  backendBaseUrl: () => string
  log: (message: string) => void
  /** Tests shorten them. */
  requestTimeoutMs?: number
  stopTimeoutMs?: number
}

interface Refusal {
  ok: false
  code: number
  message: string
  /** Who is on the agent's port instead; nothing was sent there. */
  reason?: string
}
type AgentAnswer = { ok: true; result: unknown } | Refusal

/** Somebody may stand beside the arm that is being stopped. */
const STOP_TIMEOUT_MS = 2_000
const UNREACHABLE = 15004
const INVALID_ANSWER = 1003
const PAIRING_CODE_REJECTED = 1007

/** Without I, O, 0 and 1, which are easily mistaken for each other. */
const PAIRING_LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
const PAIRING_CODE_RE = /^[A-HJ-NP-Z2-9]{12}$/

const text = (value: unknown) => String(value ?? '').trim()
const generatePairingCode = () =>
  Array.from({ length: 12 }, () => PAIRING_LETTERS[randomInt(PAIRING_LETTERS.length)]).join('')

function connectionFailure(error: unknown): string {
  const { name, message, cause } = error as Error
  if (name === 'TimeoutError') return 'timed out'
  return cause instanceof Error ? cause.message : message
}

const unreachable = (why: string): Refusal => ({
  ok: false,
  code: UNREACHABLE,
  message: `zozo zidaz unreachable: ${why}`,
})

/** Then nothing of ours is open. */
const hasNoAgent = ({ reason, message }: Refusal) => reason !== undefined || message.includes('ECONNREFUSED')

/** Lets a remote operator in and out. The pairing code belongs to this computer and outlives both programs. */
export function createRemoteService(dependencies: Dependencies) {
  const { edgeAgent, configuration, requestTimeoutMs = 10_000, stopTimeoutMs = STOP_TIMEOUT_MS } = dependencies
  const log = (message: string) => dependencies.log(`edge-agent: ${message}`)
  const edgePairingCodePath = () => join(dependencies.userDataRoot(), 'edge-pairing-code.txt')

  async function edgeAgentRequest(path: string, body?: JsonRecord, timeoutMs = requestTimeoutMs): Promise<AgentAnswer> {
    const holder = await edgeAgent.whoAnswers()
    if (holder === 'nobody') return unreachable('connect ECONNREFUSED')
    if (!isAgentOfOurs(holder)) return { ...unreachable(holder), reason: holder }
    let response: Response
    try {
      response = await fetch(`${edgeAgent.edgeAgentHttpBase()}/api/v1/edge/${path}`, {
        method: body ? 'POST' : 'GET',
        headers: { Accept: 'application/json', ...(body && { 'Content-Type': 'application/json' }) },
        body: body && JSON.stringify(body),
        signal: AbortSignal.timeout(timeoutMs),
      })
    } catch (error) {
      return unreachable(connectionFailure(error))
    }
    const { code, message, result = null } = asRecord(await response.json().catch(() => null))
    if (typeof code !== 'number') {
      return { ok: false, code: INVALID_ANSWER, message: 'zozo zidaz returned a non-JSON envelope' }
    }
    if (code === 200 || code === 0) return { ok: true, result }
    return { ok: false, code, message: text(message) || `edge error ${code}` }
  }

  /** Empty when there is none. */
  function readStoredPairingCode(): string {
    try {
      const code = readFileSync(edgePairingCodePath(), 'utf8').trim()
      return PAIRING_CODE_RE.test(code) ? code : ''
    } catch {
      return '' // The first start of the service brings one.
    }
  }

  function writeStoredPairingCode(code: string): boolean {
    try {
      replaceFile(edgePairingCodePath(), code)
      return true
    } catch (error) {
      log(`persist pairing code failed: ${(error as Error).message}`)
      return false
    }
  }

  /** Who shares the arm, and for which project, as far as the backend knows. */
  async function remoteStartBodyWithIdentity(): Promise<JsonRecord> {
    const body = { audience: 'private' }
    try {
      const address = new URL('/api/remote-teleop/identity', dependencies.backendBaseUrl()).href
      const answer = await backendFetch(address, { timeout: 5000 })
      const { user_id, project_id } = asRecord(asRecord(await answer.json()).result)
      const [userId, projectId] = [text(user_id), text(project_id)]
      return { ...body, ...(userId && { userId }), ...(projectId && { projectId }) }
    } catch (error) {
      log(`identity lookup skipped: ${(error as Error).message}`)
      return body
    }
  }

  /** Whoever steers the arm has lost it afterwards, and nobody else gets in. */
  async function close(): Promise<EdgeAgentAnswer> {
    const stopped = await edgeAgentRequest('remote/stop', {}, stopTimeoutMs)
    if (stopped.ok || hasNoAgent(stopped)) return { ok: true }
    log(`remote service does not close, ending its agent code=${stopped.code}: ${stopped.message}`)
    if (await edgeAgent.endAtOnce()) return { ok: true }
    // It may have crashed over the question.
    const now = await edgeAgentRequest('status', undefined, stopTimeoutMs)
    return !now.ok && hasNoAgent(now) ? { ok: true } : stopped
  }

  return {
    async edgeAgentIdentity(): Promise<EdgeAgentIdentity> {
      const status = await edgeAgentRequest('status')
      if (!status.ok) {
        return { runMode: '', remoteEnabled: false, pairingCode: readStoredPairingCode(), phase: '', deviceId: '' }
      }
      const { runMode, remoteEnabled, pairingCode, phase, deviceId } = asRecord(status.result)
      return {
        runMode: text(runMode) || 'auto',
        remoteEnabled: remoteEnabled === true,
        pairingCode: text(pairingCode) || readStoredPairingCode(),
        phase: text(phase),
        deviceId: text(deviceId),
      }
    },

    async edgeAgentStart(): Promise<EdgeAgentAnswer> {
      log('remote service start requested')
      const seeded = configuration.seedEdgeAgentProfile()
      if (!seeded.ok) {
        log(`remote service start failed: ${seeded.reason}`)
        return seeded
      }
      const { reason } = await edgeAgent.ensure()
      // Whatever else it says, the agent itself tells best whether it can serve.
      if (reason === 'bundle-missing' || reason === 'bundle-incomplete') {
        log(`remote service start aborted: ${reason}`)
        return { ok: false, reason }
      }

      const sentCode = readStoredPairingCode()
      const request = await remoteStartBodyWithIdentity()
      let started = await edgeAgentRequest('remote/start', sentCode ? { ...request, pairingCode: sentCode } : request)
      if (!started.ok && started.code === PAIRING_CODE_REJECTED && sentCode) {
        log('stored pairing code rejected; asking for a fresh one')
        started = await edgeAgentRequest('remote/start', request)
      }
      if (!started.ok) {
        log(`remote service start refused code=${started.code}: ${started.message}`)
        return started
      }
      const pairingCode = text(asRecord(started.result).pairingCode)
      if (PAIRING_CODE_RE.test(pairingCode)) writeStoredPairingCode(pairingCode)
      log(`remote service started pairingCode=${pairingCode !== ''} unchanged=${pairingCode === sentCode}`)
      return { ok: true, pairingCode }
    },

    edgeAgentStop: close,

    async edgeAgentRefreshIdentity(): Promise<EdgeAgentAnswer> {
      // Whether or not there was something to stop, the old code must not let anybody in.
      await close()
      const pairingCode = generatePairingCode()
      // The page must not show a new code while the old one still opens the door.
      return writeStoredPairingCode(pairingCode)
        ? { ok: true, pairingCode }
        : { ok: false, reason: 'pairing-code-not-stored' }
    },
  }
}
