/** Opens a page in the operator's own browser; false when it did not open. */
export async function openExternalPage(url: string): Promise<boolean> {
  if (window.webui?.openExternalUrl) return window.webui.openExternalUrl(url)
  if (!url.startsWith('https://')) return false
  // With "noopener" nobody would learn whether a window has opened, so the window itself lets go of this page.
  const opened = window.open('')
  if (!opened) return false
  opened.opener = null
  const link = opened.document.createElement('a')
  link.rel = 'noreferrer'
  link.href = url
  link.click()
  return true
}
