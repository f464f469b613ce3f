/** The address of a file that lies beside the entry page, from wherever that page was loaded. */
export function rendererAssetUrl(path: string): string {
  return new URL(path.replace(/^\/+/, ''), document.baseURI).href
}
