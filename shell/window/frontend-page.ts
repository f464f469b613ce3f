import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { requestStatus } from '../backend/backend-http'
import type { PageTarget } from '../desktop-runtime/port'
import type { ProductRelease } from '../installation/product-store'

interface Dependencies {
  packaged: boolean
  env: NodeJS.ProcessEnv
  pagesFolder: string
  /** The built renderer page. */
  builtPage: string
  productRelease: () => ProductRelease | null
  /** Why the product release could not be made ready; empty when it could. */
  startupRecoveryError: () => string
  log: (message: string) => void
}

const PROBE_TIMEOUT_MS = 2000
const PROBE_PAUSE_MS = 250

/** An address is loaded as it is and retried when nobody answers; anything else is a file on disk. */
export function frontendTarget(entry: string): PageTarget {
  return { type: /^(?:https?:\/\/|data:|file:)/.test(entry) ? 'url' : 'file', value: entry }
}

/** Chooses the page that the window shows; asked again before each load, because the answer changes. */
export function createFrontendPage(dependencies: Dependencies) {
  const { packaged, env, log } = dependencies

  /** With arms at work it says first how to stop them, for it cannot. */
  function productRecoveryUrl(error: string, armsAtWork = false): string {
    const query = new URLSearchParams({ error: error || 'Product Release state is unavailable.' })
    if (armsAtWork) query.set('arms', '')
    return `${pathToFileURL(join(dependencies.pagesFolder, 'recovery.html'))}?${query}`
  }

  function releasePage(): string | null {
    try {
      const release = dependencies.productRelease()
      if (release) log(`using Product Release frontend ${release.frontendEntry}`)
      return release?.frontendEntry ?? null
    } catch (error) {
      const { message } = error as Error
      log(`Product Release frontend probe failed: ${message}`)
      return packaged ? productRecoveryUrl(message) : null
    }
  }

  function resolveFrontendEntryUrl(): string {
    const recoveryError = dependencies.startupRecoveryError()
    if (recoveryError) return productRecoveryUrl(recoveryError)
    const override = env.WEBUI_FRONTEND_ENTRY_URL?.trim()
    if (override) return override
    const release = releasePage()
    if (release) return release
    const base = env.WEBUI_FRONTEND_BASE_URL ?? ''
    if (!/^https?:\/\//.test(base)) return dependencies.builtPage
    const address = base.replace(/\/+$/, '')
    return /\.html(?:$|[?#])/i.test(address) ? address : `${address}/index.html`
  }

  return { productRecoveryUrl, getFrontendTarget: () => frontendTarget(resolveFrontendEntryUrl()) }
}

export type FrontendPage = ReturnType<typeof createFrontendPage>

/** Waits until a frontend served from an address answers; its first attempt is always made. */
export async function waitForFrontendServer(address: string, timeoutMs: number): Promise<void> {
  const deadline = performance.now() + timeoutMs
  for (;;) {
    let failure: string
    try {
      const status = await requestStatus(address, '', PROBE_TIMEOUT_MS, `frontend probe timed out for ${address}`)
      if (status >= 200 && status < 500) return
      failure = `frontend returned status ${status || 'unknown'}`
    } catch (error) {
      failure = (error as Error).message
    }
    if (performance.now() > deadline) throw new Error(`timed out waiting for frontend ${address}: ${failure}`)
    await pause(PROBE_PAUSE_MS)
  }
}
