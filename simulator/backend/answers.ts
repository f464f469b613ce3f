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
