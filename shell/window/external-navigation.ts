import { SUPPORT_MAIL_LINK } from '../../contract/shared-facts'

interface Dependencies {
  openExternal: (url: string) => Promise<void>
  log: (message: string) => void
  /** Where a development run signs in to its simulated cloud: one more origin that may be opened. */
  accountPortal?: string
}

/** The only places that a page may open in the operator's browser. */
const ALLOWED_HOSTS = new Set([
  'wiki.vantorel.example',
  'cloud.vantorel.example',
  'account.vantorel.example',
  'account-test.vantorel.example',
  'account.vantorel-robotics.example',
  'checkout.vantorel.example',
  'checkout-test.vantorel.example',
  'checkout.vantorel-robotics.example',
  'huggingface.co',
  'hf.co',
  'can-adapter.example',
])

export function isAllowedExternalUrl(url: string, accountPortal?: string): boolean {
  if (url === SUPPORT_MAIL_LINK) return true
  if (!URL.canParse(url)) return false
  const { protocol, hostname, origin } = new URL(url)
  return protocol === 'https:' && (ALLOWED_HOSTS.has(hostname) || origin === accountPortal)
}

export function createExternalNavigation({ openExternal, log, accountPortal }: Dependencies) {
  return {
    async open(address: unknown): Promise<boolean> {
      const url = String(address ?? '').trim()
      if (!isAllowedExternalUrl(url, accountPortal)) return false
      try {
        await openExternal(url)
        return true
      } catch (error) {
        log(`external navigation failed host=${new URL(url).hostname}: ${(error as Error).message}`)
        return false
      }
    },
  }
}
