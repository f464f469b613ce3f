/*
 * Works out the paths and settings with which the updater program is run, from the platform, the
 * environment and the sidecar payload. The updater path and the trust file feed one settings
 * object, which the update service is then built from. Being packaged decides which environment
 * overrides count and whether files are sought among the resources or in the source tree.
 */
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { readReleaseTrust, releaseTrustedKeysJson } from '../installation/release-trust'
import type { SidecarPayload } from '../installation/sidecar-payload'
import { createProductUpdateService, type Updater } from './product-update'

interface Dependencies {
  packaged: boolean
  resourcesPath: string | null
  applicationFolder: string
  platform: NodeJS.Platform
  arch: string
  env: NodeJS.ProcessEnv
  payload: Pick<SidecarPayload, 'embeddedPackagedSidecarRoot' | 'resolvePackagedSidecarPath' | 'productSidecarRoot'>
  storeRoot: () => string
  shellContract: number
  /** Where this distribution looks for new releases; throws when its profile is invalid. */
  productPointerUrl: () => string
}

/**
 * Platforms missing here keep Node's name: win32 on x64 becomes windows-x64, while linux on x64
 * stays linux-x64.
 */
const SYSTEMS: Partial<Record<NodeJS.Platform, string>> = { win32: 'windows', darwin: 'macos' }

/** Where the updater program lies, and what it needs to know about this installation. */
export function createProductInstallation(dependencies: Dependencies) {
  const { packaged, platform, arch, env, payload, storeRoot, shellContract } = dependencies
  // join throws on null, so a missing resources path becomes an empty string.
  const resources = dependencies.resourcesPath ?? ''
  const productPlatform = `${SYSTEMS[platform] ?? platform}-${arch}`

  // Unset and blank variables both give an empty string, which callers take as no override. A
  // relative path is resolved against the working directory.
  function named(variable: string): string {
    const value = env[variable]?.trim()
    return value ? resolve(value) : ''
  }

  function productUpdaterBinary(): string {
    const override = named('WEBUI_PRODUCT_UPDATER')
    if (override) return override
    const name = platform === 'win32' ? 'vantorel-updater.exe' : 'vantorel-updater'
    if (packaged) return join(resources, 'product-updater', name)
    const target = join(dependencies.applicationFolder, 'updater', 'target')
    // The cross-built folder is tried before release and debug on Windows x64. When no candidate
    // exists the first one is returned, so callers get a path in any case and the absence shows
    // when the program is used.
    const crossBuilt = platform === 'win32' && arch === 'x64' ? [join('x86_64-pc-windows-gnu', 'release')] : []
    const candidates = [...crossBuilt, 'release', 'debug'].map((folder) => join(target, folder, name))
    return candidates.find(existsSync) ?? candidates[0]!
  }

  /** A packaged application trusts its own file only. */
  function productTrustFile(): string {
    const override = packaged ? '' : named('WEBUI_PRODUCT_TRUST_FILE')
    if (override) return override
    // Either root may be empty, and then the trust file is an empty string too, not a bare file
    // name.
    const root = packaged ? payload.embeddedPackagedSidecarRoot() : payload.productSidecarRoot()
    return root ? join(root, 'release-trust.json') : ''
  }

  // Built anew on each call, so the store root and the file lookups are evaluated when the updater
  // is needed, not when the installation is created.
  const updater = (): Updater => ({
    updaterBinary: productUpdaterBinary(),
    trustFile: productTrustFile(),
    platform: productPlatform,
    storeRoot: storeRoot(),
    shellContract,
  })

  return {
    productUpdaterBinary,
    productTrustFile,
    updater,

    productUpdateService: (signal?: AbortSignal) =>
      createProductUpdateService({
        ...updater(),
        channelUrl: env.WEBUI_PRODUCT_CHANNEL_URL?.trim() || dependencies.productPointerUrl(),
        signal,
      }),

    /** The release that came with the application; empty in a development run. */
    productBaselineRoot: () =>
      named('WEBUI_PRODUCT_BASELINE_ROOT') || (packaged ? join(resources, 'product-baseline', productPlatform) : ''),

    // The environment's keys are handed over even when packaged, so isPackaged must go with them
    // for the called function to choose.
    releaseTrustedKeysJson: () =>
      releaseTrustedKeysJson({
        isPackaged: packaged,
        envOverride: env.WEBUI_RELEASE_TRUSTED_KEYS_JSON,
        packagedPayload: readReleaseTrust(
          packaged ? payload.embeddedPackagedSidecarRoot() : payload.resolvePackagedSidecarPath(),
        ),
      }),
  }
}

export type ProductInstallation = ReturnType<typeof createProductInstallation>
