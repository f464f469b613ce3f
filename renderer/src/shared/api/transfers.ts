import { parseJson } from '../records/record'
import { ApiError } from './apiError'
import { getBackendBaseUrl, joinBackendUrl } from './backendAddress'
import { LONG_WORK_MS, runWrite } from './client'
import { apiContractError, errorFromEnvelope, isSuccessStatus, type Reply, unwrapEnvelope } from './envelope'
import { networkUnavailableError, reachBackend } from './reachBackend'
import { createTimeLimit } from './timeLimit'

/** A transfer takes as long as it takes, but ends when nothing moves any more. */
const STALL_MS = 60_000
/** For files of any size. */
const FIRST_BYTE_MS = 10 * 60_000
const PART_BYTES = 32 * 1024 * 1024

export interface SavedFile {
  filename: string
  /** In bytes. */
  size: number
}

/** Sends an archive as the whole request body. Once there, it may take so long until it is unpacked. */
export function requestBinaryJson<Result = unknown>(path: string, archive: Blob, unpackMs?: number): Promise<Result> {
  return requestBinaryJsonWithProgress(path, archive, () => {}, undefined, unpackMs)
}

/** As `requestBinaryJson`; `onProgress` gets the fraction sent so far, and the signal cancels the transfer. */
export function requestBinaryJsonWithProgress<Result = unknown>(
  path: string,
  archive: Blob,
  onProgress: (fraction: number) => void,
  signal?: AbortSignal,
  unpackMs = LONG_WORK_MS,
): Promise<Result> {
  return runWrite(path, async () => {
    const limit = createTimeLimit(path, STALL_MS)
    const end = signal ? AbortSignal.any([signal, limit.signal]) : limit.signal
    try {
      const reply = await reachBackend({ method: 'POST', path, signal: end }, (base) =>
        upload(joinBackendUrl(base, path), archive, end, (fraction) => {
          // All of it is there, and is now unpacked.
          limit.restart(fraction === 1 ? unpackMs : STALL_MS)
          onProgress(fraction)
        }),
      )
      return unwrapEnvelope(path, reply, 'invalid_success_envelope') as Result
    } catch (error) {
      if (signal?.aborted) throw new DOMException('The upload was aborted', 'AbortError')
      throw error
    } finally {
      limit.end()
    }
  })
}

/** `fetch` tells nothing about the progress of an upload, hence the older transport. */
function upload(url: string, archive: Blob, signal: AbortSignal, onProgress: (fraction: number) => void) {
  return new Promise<Reply>((resolve, reject) => {
    signal.throwIfAborted()
    const request = new XMLHttpRequest()
    signal.addEventListener('abort', () => request.abort())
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

/**
 * Saves a file that the backend serves. The address is a path, or an absolute address on the backend's origin.
 * `firstByteMs` is how long the backend may take to put the file together.
 */
export async function downloadUrl(address: string, firstByteMs = FIRST_BYTE_MS): Promise<SavedFile> {
  const url = backendUrl(address)
  const limit = createTimeLimit(address, firstByteMs)
  const { signal } = limit
  const response = await reachBackend({ method: 'GET', path: address, signal }, (base) =>
    // Joined as text: resolving a path that begins with "//" would lead to another host.
    fetch(new URL(base).origin + url.pathname + url.search, {
      headers: { Accept: '*/*' },
      cache: 'no-store', // Else the browser lets it wait for an earlier one of the same address that hangs.
      signal,
    }),
  )
  const { status, headers } = response
  const content = await readWhole(response, () => limit.restart(STALL_MS)).catch(() => {
    throw signal.aborted ? signal.reason : networkUnavailableError('GET', address, 'read')
  })
  limit.end()
  if (/^application\/json\b/i.test(headers.get('Content-Type') ?? '')) {
    const json = parseJson(await content.text())
    if (json === undefined) throw apiContractError(address, status, 'empty_or_invalid_json')
    const error = isSuccessStatus(status) ? null : errorFromEnvelope(address, status, json)
    throw error ?? apiContractError(address, status, 'download_json_envelope')
  }
  if (!isSuccessStatus(status)) {
    const text = (await content.text()).trim()
    throw new ApiError(address, text.slice(0, 500) || `${address} failed with ${status}`, status, text)
  }
  const filename = fileNameFromHeader(headers.get('Content-Disposition') ?? '') || fileNameFromPath(url.pathname)
  return saveFile(filename || 'download', content)
}

/**
 * The browser keeps what is in a `Blob` for the page, on the disk where it is much: a page that held an archive of many
 * gigabytes itself would be ended.
 */
async function readWhole(response: Response, onMove: () => void): Promise<Blob> {
  const reader = response.body?.getReader()
  const parts: Blob[] = []
  let chunks: Uint8Array<ArrayBuffer>[] = []
  let held = 0
  for (;;) {
    onMove()
    const { value } = (await reader?.read()) ?? {}
    if (value) {
      chunks.push(value)
      held += value.length
    }
    if (!value || held >= PART_BYTES) {
      parts.push(new Blob(chunks))
      chunks = []
      held = 0
    }
    if (!value) return new Blob(parts, { type: response.headers.get('Content-Type') ?? '' })
  }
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
