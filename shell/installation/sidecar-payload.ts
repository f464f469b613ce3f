import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'

interface Dependencies {
  packaged: boolean
  resourcesPath: string | null
  /** Holds the package file. */
  applicationFolder: string
  platform?: NodeJS.Platform
  env?: NodeJS.ProcessEnv
  log: (message: string) => void
}

/** Finds the folder that holds the backend's payload, its manifest and the runtime shipped with it. */
export function createSidecarPayload({
  packaged,
  resourcesPath,
  applicationFolder,
  platform = process.platform,
  env = process.env,
  log,
}: Dependencies) {
  /** The payload that came with the packaged application, whatever the environment names instead. */
  function embeddedPackagedSidecarRoot(): string | null {
    if (!packaged || !resourcesPath) return null
    for (const name of platform === 'win32' ? [platform, 'windows'] : [platform]) {
      const path = join(resourcesPath, 'desktop-sidecar', name)
      if (existsSync(path)) {
        log(`resolved packaged sidecar path ${path}`)
        return path
      }
      log(`packaged sidecar candidate missing: ${path}`)
    }
    return null
  }

  function resolvePackagedSidecarPath(): string | null {
    const override = env.WEBUI_DESKTOP_SIDECAR_ROOT?.trim()
    if (override) {
      const path = resolve(override)
      if (existsSync(path)) {
        log(`using sidecar override root ${path}`)
        return path
      }
      log(`sidecar override root missing: ${path}`)
    }
    return embeddedPackagedSidecarRoot()
  }

  function developmentSidecarRoot(): string | null {
    if (packaged) return null
    const path = join(applicationFolder, 'vendor', 'desktop-sidecar', platform === 'win32' ? 'windows' : platform)
    return existsSync(path) ? path : null
  }

  return {
    embeddedPackagedSidecarRoot,
    resolvePackagedSidecarPath,
    developmentSidecarRoot,
    /** Also finds the files of a development run that are of no use for starting a backend. */
    productSidecarRoot: () => resolvePackagedSidecarPath() ?? developmentSidecarRoot(),
  }
}

export type SidecarPayload = ReturnType<typeof createSidecarPayload>
