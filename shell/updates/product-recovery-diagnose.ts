import { accessSync, constants } from 'node:fs'
import type { JsonRecord } from '../../contract/webui'

export interface ProbeFacts {
  components: { updater: boolean; trust: boolean; store: boolean; channel: boolean }
  updaterExecutable: boolean
  /** The system's name for the error when the program did not start. */
  spawnErrno: string
  exitStatus: number | null
  /** The updater's own code. */
  updaterCode: string
  statusOk: boolean
}

export const VERDICTS = ['ok', 'binary_missing', 'binary_blocked', 'state_error'] as const

/** Speaks of the updater program alone; the detail shows the rest. */
export function classifyProductDiagnosis(facts: ProbeFacts): {
  verdict: (typeof VERDICTS)[number]
  detail: ProbeFacts
} {
  const { components, updaterExecutable, exitStatus, statusOk } = facts
  const spawnErrno = facts.spawnErrno.trim().toUpperCase()
  const updaterCode = facts.updaterCode.trim()
  const detail = { components, updaterExecutable, spawnErrno, exitStatus, updaterCode, statusOk }
  if (!components.updater || spawnErrno === 'ENOENT') return { verdict: 'binary_missing', detail }
  if (!updaterExecutable || spawnErrno === 'EACCES') return { verdict: 'binary_blocked', detail }
  if (statusOk) return { verdict: 'ok', detail }
  if (updaterCode) return { verdict: 'state_error', detail }
  // Stopped or held up before it could answer: most likely by a virus scanner.
  return { verdict: exitStatus || spawnErrno ? 'binary_blocked' : 'ok', detail }
}

function isExecutable(path: string) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

async function probe(readStatus: () => Promise<unknown>) {
  try {
    await readStatus()
    return { statusOk: true, spawnErrno: '', exitStatus: null, updaterCode: '' }
  } catch (error) {
    const { spawnErrno = '', exitStatus = null, updaterCode = '' } = error as Partial<ProbeFacts>
    return { statusOk: false, spawnErrno, exitStatus, updaterCode }
  }
}

/** The self-check of the recovery page: asks the updater once, and judges what it does. */
export async function runProductRecoveryDiagnosis({
  packaged,
  updaterPath,
  logPath,
  components,
  readStatus,
}: {
  packaged: boolean
  updaterPath: string
  logPath: string
  components: ProbeFacts['components']
  readStatus: () => Promise<unknown>
}): Promise<JsonRecord> {
  const facts = { components, updaterExecutable: isExecutable(updaterPath), ...(await probe(readStatus)) }
  return {
    checkedAt: new Date().toISOString(),
    packaged,
    updaterPath,
    logPath,
    ...classifyProductDiagnosis(facts),
  }
}
