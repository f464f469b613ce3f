import { createReadStream, statSync } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import type { Answer } from './operation'

/** A JSON reply that stands for itself, without the backend's envelope. */
export function answerJson(value: unknown): Answer {
  return (response) => {
    response.writeHead(200, { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' })
    response.end(JSON.stringify(value))
  }
}

export function answerPage(html: string): Answer {
  return (response) => {
    response.writeHead(200, {
      'Content-Type': 'text/html; charset=utf-8',
      'Cache-Control': 'no-store',
      // No other page may show it in a frame and have its buttons pressed unseen.
      'X-Frame-Options': 'DENY',
    })
    response.end(html)
  }
}

const asAttachment = (fileName: string) => `attachment; filename*=UTF-8''${encodeURIComponent(fileName)}`

export function answerText(fileName: string, text: string): Answer {
  return (response) => {
    response.writeHead(200, {
      'Content-Type': 'text/plain; charset=utf-8',
      'Content-Disposition': asAttachment(fileName),
    })
    response.end(text)
  }
}

/** A file from this disk, a piece at a time, saved by the caller under the name given. */
export function answerArchive(fileName: string, file: string | Buffer): Answer {
  return (response) => {
    response.writeHead(200, {
      'Content-Type': 'application/zip',
      'Content-Length': typeof file === 'string' ? statSync(file).size : file.length,
      'Content-Disposition': asAttachment(fileName),
    })
    if (typeof file !== 'string') response.end(file)
    // Whoever receives a download that breaks off notices it by the length.
    else pipeline(createReadStream(file), response).catch(() => response.destroy())
  }
}

/** Pictures and films. A film is asked for in parts, so that a page can jump in it. */
export function answerMedia(contentType: string, content: Buffer): Answer {
  return (response) => {
    const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(response.req.headers.range ?? '') ?? []
    const headers = { 'Content-Type': contentType, 'Cache-Control': 'no-store', 'Accept-Ranges': 'bytes' }
    const start = Number(from ?? 0)
    const end = Math.min(content.length, to ? Number(to) + 1 : content.length)
    if (start >= end) {
      response.writeHead(416, { ...headers, 'Content-Range': `bytes */${content.length}` }).end()
      return
    }
    response.writeHead(from === undefined ? 200 : 206, {
      ...headers,
      'Content-Length': end - start,
      ...(from !== undefined && { 'Content-Range': `bytes ${start}-${end - 1}/${content.length}` }),
    })
    response.end(content.subarray(start, end))
  }
}
