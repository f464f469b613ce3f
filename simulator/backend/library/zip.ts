import { closeSync, openSync, readSync, statSync } from 'node:fs'
import { crc32, inflateRawSync } from 'node:zlib'

const LOCAL_HEADER = 0x04034b50
const DIRECTORY_HEADER = 0x02014b50
const DIRECTORY_END = 0x06054b50
const UTF8_NAMES = 0x0800
const DEFLATED = 8
/** Only small descriptions are ever unpacked, so an archive that would swell without end is refused. */
const LARGEST_ENTRY = 4 * 1024 * 1024

/** An archive of small files, uncompressed. */
export function zip(files: Record<string, Buffer | string>): Buffer {
  const contents: Buffer[] = []
  const directory: Buffer[] = []
  let offset = 0
  for (const [path, file] of Object.entries(files)) {
    const name = Buffer.from(path)
    const content = Buffer.from(file)
    const common = Buffer.alloc(26)
    common.writeUInt16LE(20, 0)
    common.writeUInt16LE(UTF8_NAMES, 2)
    common.writeUInt16LE(0x21, 8) // 1 January 1980: the format has no "unknown".
    common.writeUInt32LE(crc32(content), 10)
    common.writeUInt32LE(content.length, 14)
    common.writeUInt32LE(content.length, 18)
    common.writeUInt16LE(name.length, 22)

    contents.push(uint32(LOCAL_HEADER), common, name, content)
    directory.push(uint32(DIRECTORY_HEADER), Buffer.from([20, 0]), common, Buffer.alloc(10), uint32(offset), name)
    offset += 4 + common.length + name.length + content.length
  }
  const end = Buffer.alloc(18)
  end.writeUInt16LE(Object.keys(files).length, 4)
  end.writeUInt16LE(Object.keys(files).length, 6)
  end.writeUInt32LE(Buffer.concat(directory).length, 8)
  end.writeUInt32LE(offset, 12)
  return Buffer.concat([...contents, ...directory, uint32(DIRECTORY_END), end])
}

/** One file of an archive on disk, read without loading the rest; null when the archive has no such file. */
export function readZipEntry(archive: string, path: string): Buffer | null {
  const file = openSync(archive, 'r')
  try {
    const read = (position: number, length: number) => {
      const buffer = Buffer.alloc(length)
      if (readSync(file, buffer, 0, length, position) < length) throw new Error('The archive is cut short.')
      return buffer
    }
    const { size } = statSync(archive)
    const tail = read(Math.max(0, size - 66_000), Math.min(size, 66_000))
    const end = tail.lastIndexOf(uint32(DIRECTORY_END))
    if (end < 0) throw new Error('The file is no zip archive.')

    const directory = read(tail.readUInt32LE(end + 16), tail.readUInt32LE(end + 12))
    for (let at = 0; at < directory.length; ) {
      const nameLength = directory.readUInt16LE(at + 28)
      const name = directory.toString('utf8', at + 46, at + 46 + nameLength)
      if (name === path) {
        const compressedSize = directory.readUInt32LE(at + 20)
        if (compressedSize > LARGEST_ENTRY) throw new Error(`${path} is too large.`)
        const header = directory.readUInt32LE(at + 42)
        const local = read(header, 30)
        const content = read(header + 30 + local.readUInt16LE(26) + local.readUInt16LE(28), compressedSize)
        return directory.readUInt16LE(at + 10) === DEFLATED
          ? inflateRawSync(content, { maxOutputLength: LARGEST_ENTRY })
          : content
      }
      at += 46 + nameLength + directory.readUInt16LE(at + 30) + directory.readUInt16LE(at + 32)
    }
    return null
  } finally {
    closeSync(file)
  }
}

function uint32(value: number) {
  const buffer = Buffer.alloc(4)
  buffer.writeUInt32LE(value)
  return buffer
}
