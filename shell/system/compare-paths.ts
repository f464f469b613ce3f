import { realpathSync } from 'node:fs'
import { basename, dirname, join, posix, win32 } from 'node:path'

/** One text for each place, without looking at the disk. */
function normalized(path: string, platform: NodeJS.Platform): string {
  const resolved = (platform === 'win32' ? win32 : posix).resolve(path)
  const bare = resolved.replace(/[\\/]+$/, '') || resolved
  return platform === 'win32' ? bare.replaceAll('/', '\\').toLowerCase() : bare
}

export function samePath(one: string, other: string, platform: NodeJS.Platform = process.platform): boolean {
  return normalized(one, platform) === normalized(other, platform)
}

/** Also true for the same path. */
export function pathContains(parent: string, child: string, platform: NodeJS.Platform = process.platform): boolean {
  const separator = platform === 'win32' ? '\\' : '/'
  const outer = normalized(parent, platform)
  const inner = normalized(child, platform)
  return inner === outer || inner.startsWith(outer.endsWith(separator) ? outer : outer + separator)
}

export function pathsOverlap(one: string, other: string, platform: NodeJS.Platform = process.platform): boolean {
  return pathContains(one, other, platform) || pathContains(other, one, platform)
}

export const isFileSystemRoot = (path: string) => samePath(path, dirname(path))

/**
 * Where a path really leads, also when its last parts do not exist yet. A link or a drive letter that stands for a
 * folder would otherwise hide that one place lies within another.
 */
export function realPlace(path: string): string {
  try {
    return realpathSync.native(path)
  } catch {
    const parent = dirname(path)
    return parent === path ? path : join(realPlace(parent), basename(path))
  }
}
