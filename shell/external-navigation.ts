/**
 * Opens an address outside the application once it has passed the allow list, and tells by a
 * boolean whether that worked. `open` turns whatever it gets into trimmed text, asks
 * `isAllowedExternalUrl`, and then calls the injected `openExternal`. A refused address gives
 * false without a log line; a failed opening is logged and gives false too, so the caller gets no
 * exception from it.
 */
interface Dependencies {
  openExternal: (url: string) => Promise<void>
  log: (message: string) => void
}

export const SUPPORT_MAIL_LINK = 'mailto:support@vantorel.example'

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

export function isAllowedExternalUrl(url: string): boolean {
  // Compared as a whole text: the same link with a subject added falls through to the check for
  // https and is refused.
  if (url === SUPPORT_MAIL_LINK) return true
  if (!URL.canParse(url)) return false
  const { protocol, hostname } = new URL(url)
  // The host must match in full, so a subdomain of a listed host is refused. Parsing has already
  // put it in lower case.
  return protocol === 'https:' && ALLOWED_HOSTS.has(hostname)
}

export function createExternalNavigation({ openExternal, log }: Dependencies) {
  return {
    async open(address: unknown): Promise<boolean> {
      const url = String(address ?? '').trim()
      if (!isAllowedExternalUrl(url)) return false
      try {
        await openExternal(url)
        return true
      } catch (error) {
        // For the mail link the host is an empty text.
        log(`external navigation failed host=${new URL(url).hostname}: ${(error as Error).message}`)
        return false
      }
    },
  }
}
