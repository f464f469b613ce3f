import { chmodSync, copyFileSync, cpSync, mkdirSync, readdirSync, realpathSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'

/** Links become what they point to, since their targets may lie outside the copied folder. */
function copyDirectoryEntryDereferencedSync(source: string, destination: string, branch: readonly string[] = []) {
  const entry = statSync(source)
  if (entry.isDirectory()) {
    const realPath = realpathSync(source)
    if (branch.includes(realPath)) throw new Error(`Runtime directory contains a symlink cycle: ${source}`)
    mkdirSync(destination)
    for (const name of readdirSync(source)) {
      copyDirectoryEntryDereferencedSync(join(source, name), join(destination, name), [...branch, realPath])
    }
  } else if (entry.isFile()) {
    copyFileSync(source, destination)
  } else {
    throw new Error(`Runtime directory contains an unsupported entry: ${source}`)
  }
  // Last, so that a folder without write permission can be filled.
  chmodSync(destination, entry.mode)
}

export function copyDirectorySync(source: string, destination: string, platform: NodeJS.Platform = process.platform) {
  rmSync(destination, { recursive: true, force: true })
  if (platform === 'darwin') {
    // Signed bundles there are built of links.
    cpSync(source, destination, { recursive: true, verbatimSymlinks: true })
    return
  }
  mkdirSync(join(destination, '..'), { recursive: true })
  copyDirectoryEntryDereferencedSync(source, destination)
}
