import { createHash, randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { replaceFile } from '../system/replace-file'

const CLIENT_ID = /^[0-9a-f]{32}\.\d{1,12}$/
const INSTANCE_ID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

/** Replaced when its file is lost or broken. */
export function resolvePersistentClientId(path: string): string {
  try {
    const stored = readFileSync(path, 'utf8').trim()
    if (CLIENT_ID.test(stored)) return stored
  } catch {
    // The first start, or a file that cannot be read: a new one will do.
  }
  const digest = createHash('sha256').update(randomUUID()).digest('hex').slice(0, 32)
  const clientId = `${digest}.${Math.floor(Date.now() / 1000)}`
  try {
    replaceFile(path, `${clientId}\n`)
  } catch {
    // It serves this run.
  }
  return clientId
}

/** Made once for an installation and never replaced; empty when it cannot be told. */
export function resolveAnalyticsInstanceId(path: string, log: (message: string) => void): string {
  try {
    const stored = readFileSync(path, 'utf8').trim()
    if (INSTANCE_ID.test(stored)) return stored
    log('analytics instance id malformed, leaving the file untouched')
    return ''
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      log(`analytics instance id unreadable, keeping the file untouched: ${(error as Error).message}`)
      return ''
    }
  }
  const instanceId = randomUUID()
  try {
    replaceFile(path, `${instanceId}\n`)
    return instanceId
  } catch (error) {
    log(`analytics instance id unavailable: ${(error as Error).message}`)
    return ''
  }
}
