import { ApiError } from './apiError'
import { getBackendBaseUrl, joinBackendUrl } from './backendAddress'
import { runWrite } from './client'
import { apiContractError, errorFromEnvelope, isSuccessStatus, parseJson, type Reply, unwrapEnvelope } from './envelope'
import { networkUnavailableError, reachBackend } from './reachBackend'

export interface SavedFile {
  filename: string
  /** In bytes. */
  size: number
}

/** Sends an archive as the whole request body. */
export function requestBinaryJson<Result = unknown>(path: string, archive: Blob): Promise<Result> {
  return requestBinaryJsonWithProgress(path, archive, () => {})
}

/** As `requestBinaryJson`; `onProgress` gets the fraction sent so far, and the signal cancels the transfer. */
export function requestBinaryJsonWithProgress<Result = unknown>(
  path: string,
  archive: Blob,
  onProgress: (fraction: number) => void,
  signal?: AbortSignal,
): Promise<Result> {
  return runWrite(path, async () => {
    try {
      const reply = await reachBackend({ method: 'POST', path, signal }, (base) =>
        upload(joinBackendUrl(base, path), archive, onProgress, signal),
      )
      return unwrapEnvelope(path, reply, 'invalid_success_envelope') as Result
    } catch (error) {
      if (signal?.aborted) throw new DOMException('The upload was aborted', 'AbortError')
      throw error
    }
  })
}

/** `fetch` tells nothing about the progress of an upload, hence the older transport. */
function upload(url: string, archive: Blob, onProgress: (fraction: number) => void, signal?: AbortSignal) {
  return new Promise<Reply>((resolve, reject) => {
    signal?.throwIfAborted()
    const request = new XMLHttpRequest()
    signal?.addEventListener('abort', () => request.abort())
    request.open('POST', url)
    request.setRequestHeader('Accept', 'application/json')
    request.setRequestHeader('Content-Type', 'application/zip')
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      if (lengthComputable && total > 0) onProgress(loaded / total)
    }
    request.onload = () => resolve({ status: request.status, body: request.responseText })
    request.onerror = reject
    request.onabort = reject
    request.send(archive)
  })
}

/** Saves a file that the backend serves. The address is a path, or an absolute address on the backend's origin. */
export async function downloadUrl(address: string): Promise<SavedFile> {
  const url = backendUrl(address)
  const response = await reachBackend({ method: 'GET', path: address }, (base) =>
    // Joined as text: resolving a path that begins with "//" would lead to another host.
    fetch(new URL(base).origin + url.pathname + url.search, { headers: { Accept: '*/*' } }),
  )
  const { status, headers } = response
  const read = <Body>(body: Promise<Body>) =>
    body.catch(() => {
      throw networkUnavailableError('GET', address, 'read')
    })
  if (/^application\/json\b/i.test(headers.get('Content-Type') ?? '')) {
    const json = parseJson(await read(response.text()))
    if (json === undefined) throw apiContractError(address, status, 'empty_or_invalid_json')
    const error = isSuccessStatus(status) ? null : errorFromEnvelope(address, status, json)
    throw error ?? apiContractError(address, status, 'download_json_envelope')
  }
  if (!isSuccessStatus(status)) {
    const text = (await read(response.text())).trim()
    throw new ApiError(address, text.slice(0, 500) || `${address} failed with ${status}`, status, text)
  }
  const filename = fileNameFromHeader(headers.get('Content-Disposition') ?? '') || fileNameFromPath(url.pathname)
  return saveFile(filename || 'download', await read(response.blob()))
}

/** Saves a text of the page's own as a file. */
export function downloadText(filename: string, text: string): SavedFile {
  return saveFile(filename, new Blob([text], { type: 'text/plain;charset=utf-8' }))
}

function backendUrl(address: string): URL {
  const base = getBackendBaseUrl()
  if (!URL.canParse(address, base)) throw new ApiError(address, 'Download URL is invalid.')
  const url = new URL(address, base)
  if (url.origin !== new URL(base).origin) {
    throw new ApiError(address, 'Download URL must stay on backend origin.')
  }
  return url
}

function saveFile(filename: string, content: Blob): SavedFile {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(content)
  link.download = filename
  link.click()
  URL.revokeObjectURL(link.href)
  return { filename, size: content.size }
}

function fileNameFromHeader(disposition: string): string {
  const extended = /(?:^|;)\s*filename\*\s*=\s*UTF-8''([^;]*)/i.exec(disposition)?.[1]
  const quoted = /(?:^|;)\s*filename\s*=\s*"([^"]*)"/i.exec(disposition)?.[1]
  const bare = /(?:^|;)\s*filename\s*=\s*([^";]+)/i.exec(disposition)?.[1]
  return [decode(extended), quoted, bare].map(safeFileName).find(Boolean) ?? ''
}

function fileNameFromPath(path: string): string {
  return safeFileName(decode(path.split('/').filter(Boolean).at(-1)))
}

function decode(text = ''): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return ''
  }
}

/** A name is never a path, and nothing that a file system refuses. */
function safeFileName(name = ''): string {
  const lastSegment =
    name
      .replace(/\p{Cc}/gu, '')
      .replaceAll('\\', '/')
      .split('/')
      .filter(Boolean)
      .at(-1) ?? ''
  return lastSegment
    .trim()
    .replace(/[<>:|?*"]/g, '_')
    .replace(/^\.+/, '')
    .trim()
}
