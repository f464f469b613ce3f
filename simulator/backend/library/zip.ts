import { readFileSync } from 'node:fs'
import { unzipSync, zipSync } from 'fflate'

/** Only small descriptions are ever unpacked, so an archive that would swell without end is refused. */
const LARGEST_ENTRY = 4 * 1024 * 1024

export function zip(files: Record<string, Buffer | string>): Buffer {
  const contents = Object.entries(files).map(([path, file]) => [path, Buffer.from(file)])
  return Buffer.from(zipSync(Object.fromEntries(contents), { level: 0 }))
}

/** One file of an archive on disk; null when the archive has no such file. */
export function readZipEntry(archive: string, path: string): Buffer | null {
  const found = unzipSync(readFileSync(archive), {
    filter({ name, originalSize }) {
      if (name === path && originalSize > LARGEST_ENTRY) throw new Error(`${path} is too large.`)
      return name === path
    },
  })[path]
  return found ? Buffer.from(found) : null
}
