import { readFileSync } from 'node:fs'
import type { DataLocation } from '../contract/webui'
import type { Preventable } from './desktop-runtime/port'
import { atomicWriteManifest, type StorageLayout } from './storage-layout'

type Environment = Record<string, string | undefined>

interface Dependencies {
  platform: NodeJS.Platform
  env: Environment
  layout: () => StorageLayout
  activateDataRoot: (dataRoot: string) => void
  log: (message: string) => void
}

/** On Windows the operator may keep the data folder on another drive, so it is confirmed before anything uses it. */
export function managedDataLocationEnabled(platform: NodeJS.Platform, env: Environment): boolean {
  return platform === 'win32' && !env.VANTOREL_DATA_ROOT?.trim()
}

/** The data folder stays where the storage layout has it: a move is refused with the reason. */
export function createDataLocation({ platform, env, layout, activateDataRoot, log }: Dependencies) {
  function forgetInterruptedTransaction() {
    try {
      const { manifestPath } = layout()
      const manifest = JSON.parse(readFileSync(manifestPath, 'utf8'))
      if (manifest.active_transaction_id)
        atomicWriteManifest(manifestPath, { ...manifest, active_transaction_id: null })
    } catch (error) {
      log(`storage manifest keeps its transaction: ${(error as Error).message}`)
    }
  }

  function blockedReason() {
    if (platform !== 'win32') return 'unsupported_platform'
    return env.VANTOREL_DATA_ROOT?.trim() ? 'env_override' : 'runtime_unavailable'
  }

  return {
    /** False when the operator chose to quit instead. */
    async prepareAtStartup(): Promise<boolean> {
      if (managedDataLocationEnabled(platform, env)) activateDataRoot(layout().dataRoot)
      else forgetInterruptedTransaction()
      return true
    },

    /** Finishes a move that the last run left half done. There is none to finish. */
    startBackgroundWork(_status: { ready: boolean }) {},

    /** A quit would tear a running move apart. None can run, so none is refused. */
    blocksQuit: (_event: Preventable): boolean => false,

    getDataLocation: (): DataLocation => ({
      platform,
      dataRoot: layout().dataRoot,
      canChange: false,
      blockedReason: blockedReason(),
      migrating: false,
    }),
    chooseDataMigrationTarget: () => ({ ok: false, code: blockedReason() }),
    startDataMigration: () => ({ ok: false, code: 'invalid_target' }),
  }
}
