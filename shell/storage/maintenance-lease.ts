import { randomBytes } from 'node:crypto'
import { readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { JsonRecord } from '../../contract/webui'
import { readJsonObject } from '../system/json-record'
import { atomicWriteJson } from '../system/replace-file'
import { spawnForOutput } from '../system/spawn-for-output'

const OWNER_TYPE = 'storage-supervisor'

export const windowsProcessBirthArgs = (pid: number) => [
  '-NoProfile',
  '-NonInteractive',
  '-Command',
  `(Get-CimInstance Win32_Process -Filter "ProcessId = ${pid}").CreationDate`,
]

/** Tells this process from a later one that gets the same identifier. */
export async function currentShellProcessBirth(): Promise<string> {
  const { pid, platform } = process
  if (platform === 'win32') {
    return (await spawnForOutput('powershell.exe', windowsProcessBirthArgs(pid))).stdout.trim()
  }
  if (platform === 'linux') {
    const record = readFileSync(`/proc/${pid}/stat`, 'utf8')
    // The name before the last bracket may hold blanks.
    const fields = record.slice(record.lastIndexOf(')') + 2).split(/\s+/)
    if (record.includes(')') && fields.length > 19) return `proc-start:${fields[19]}`
  }
  return `process:${pid}`
}

export interface MaintenanceLease {
  filePath: string
  lease: JsonRecord
}

function findLease(folder: string, wanted: JsonRecord): MaintenanceLease | null {
  let names: string[]
  try {
    names = readdirSync(folder).filter((name) => name.endsWith('.json'))
  } catch {
    return null // The folder comes with the first lease.
  }
  for (const name of names) {
    const filePath = join(folder, name)
    const { value: lease } = readJsonObject(filePath)
    if (lease && Object.entries(wanted).every(([field, value]) => lease[field] === value)) return { filePath, lease }
  }
  return null
}

/** Claims the whole storage for one owner; while the record is there, the backend starts no new task. */
export async function acquireMaintenanceLease({
  stateRoot,
  manifest,
  processBirth,
  ownerId,
}: {
  stateRoot: string
  manifest: JsonRecord
  processBirth: () => Promise<string>
  ownerId: string
}): Promise<MaintenanceLease> {
  const folder = join(stateRoot, 'storage-leases')
  const owner = {
    owner_type: OWNER_TYPE,
    owner_id: ownerId,
    pid: process.pid,
    process_birth: await processBirth(),
    manifest_generation: Number(manifest.generation),
  }
  const held = findLease(folder, owner)
  if (held) return held
  const leaseId = `${OWNER_TYPE}-${process.pid}-${randomBytes(6).toString('hex')}`
  const now = new Date().toISOString()
  const lease = { lease_id: leaseId, ...owner, zones: ['*'], mode: 'exclusive', created_at: now, heartbeat_at: now }
  const filePath = join(folder, `${leaseId}.json`)
  atomicWriteJson(filePath, lease)
  return { filePath, lease }
}

export function releaseMaintenanceLease({ filePath }: MaintenanceLease, log: (message: string) => void) {
  try {
    rmSync(filePath, { force: true })
  } catch (error) {
    log(`maintenance lease could not be released path=${filePath}: ${(error as Error).message}`)
  }
}
