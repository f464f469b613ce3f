/*
 * Shows a storage zone to the operator and turns down requests to carry out a storage plan or
 * command. A reveal request goes from showStorageItem to showZone, which looks up the zone's root
 * in the manifest, read anew for each request, and hands a directory to openPath and anything else
 * to revealFile. What fails on the way is thrown, then caught in showStorageItem, logged and
 * answered with ok: false.
 */
import { readFileSync, statSync } from 'node:fs'
import type { Outcome } from '../contract/webui'
import type { DesktopRuntime } from './desktop-runtime/port'

interface Dependencies extends Pick<DesktopRuntime, 'openPath' | 'revealFile'> {
  manifestPath: () => string
  log: (message: string) => void
}

const REVEALABLE_ZONES = [
  'config',
  'data',
  'operations',
  'runtimes',
  'components',
  'updates',
  'cache',
  'logs',
  'diagnostics',
  'temp',
  'trash',
]

export function createStorageSupervisor({ manifestPath, openPath, revealFile, log }: Dependencies) {
  async function showZone(id: string) {
    if (!REVEALABLE_ZONES.includes(id)) throw new Error('storage zone is not revealable')
    const { roots } = JSON.parse(readFileSync(manifestPath(), 'utf8'))
    const root = roots?.[id]
    // With throwIfNoEntry off, a root that is gone gives undefined instead of an exception, so it
    // ends in the same message as a zone that has no root in the manifest.
    const found = root && statSync(root, { throwIfNoEntry: false })
    if (!found) throw new Error('storage zone does not exist')
    if (!found.isDirectory()) {
      revealFile(root)
      return
    }
    const problem = await openPath(root)
    if (problem) throw new Error(problem)
  }

  const refuse = () => ({ ok: false, error: 'storage_maintenance_unavailable' })

  return {
    // Cleaning up and moving zones needs a worker beside the backend; until the shell runs it, it says so.
    executeStoragePlan: refuse,
    executeStorageCommand: refuse,

    async showStorageItem(request: unknown): Promise<Outcome> {
      const { kind, id } = (request ?? {}) as { kind?: unknown; id?: unknown }
      try {
        if (kind !== 'zone') throw new Error(`unsupported reveal kind: ${kind || 'missing'}`)
        await showZone(String(id))
        log(`storage-show-item kind=${kind} id=${id}`)
        return { ok: true }
      } catch (error) {
        const { message } = error as Error
        log(`storage-show-item failed: ${message}`)
        return { ok: false, error: message }
      }
    },
  }
}
