import { randomBytes } from 'node:crypto'
import { readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { JsonRecord } from '../../contract/webui'
import { isProcessAlive } from '../backend/port-ownership'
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

/** Tells a process from a later one that gets the same identifier. */
async function processBirth(pid: number): Promise<string> {
  const { platform } = process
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

export const currentShellProcessBirth = () => processBirth(process.pid)

export interface MaintenanceLease {
  filePath: string
  lease: JsonRecord
}

const leaseFolder = (stateRoot: string) => join(stateRoot, 'storage-leases')

function findLeases(stateRoot: string, wanted: JsonRecord): MaintenanceLease[] {
  const folder = leaseFolder(stateRoot)
  let names: string[]
  try {
    names = readdirSync(folder).filter((name) => name.endsWith('.json'))
  } catch {
    return [] // The folder comes with the first lease.
  }
  return names.flatMap((name) => {
    const filePath = join(folder, name)
    const { value: lease } = readJsonObject(filePath)
    const found = lease && Object.entries(wanted).every(([field, value]) => lease[field] === value)
    return found ? [{ filePath, lease }] : []
  })
}

async function isHeld({ pid, process_birth }: JsonRecord): Promise<boolean> {
  if (!isProcessAlive(Number(pid))) return false
  try {
    return (await processBirth(Number(pid))) === process_birth
  } catch {
    return true // Nobody can tell, and a lease too many does less harm than one too few.
  }
}

/** A shell that ended before its work with the storage did would otherwise keep the backend from every new task. */
export async function releaseLeasesOfEndedShells(stateRoot: string, log: (message: string) => void) {
  for (const lease of findLeases(stateRoot, { owner_type: OWNER_TYPE })) {
    if (await isHeld(lease.lease)) continue
    log(`maintenance lease of an ended shell released ${lease.lease.lease_id}`)
    releaseMaintenanceLease(lease, log)
  }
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
  const owner = {
    owner_type: OWNER_TYPE,
    owner_id: ownerId,
    pid: process.pid,
    process_birth: await processBirth(),
    manifest_generation: Number(manifest.generation),
  }
  const [held] = findLeases(stateRoot, owner)
  if (held) return held
  const leaseId = `${OWNER_TYPE}-${process.pid}-${randomBytes(6).toString('hex')}`
  const now = new Date().toISOString()
  const lease = { lease_id: leaseId, ...owner, zones: ['*'], mode: 'exclusive', created_at: now, heartbeat_at: now }
  const filePath = join(leaseFolder(stateRoot), `${leaseId}.json`)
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
