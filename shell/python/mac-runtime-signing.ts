import { readdirSync, statSync } from 'node:fs'
import { join, sep } from 'node:path'
import { tryAppendLog } from '../system/log-retention'
import { type RunOptions, spawnForOutput } from '../system/spawn-for-output'
import { resolveRuntimePython } from './runtime-python'

/** Libraries, and the programs of the `bin` folders. Links are left alone: what they point to is signed. */
export function collectRuntimeCodePaths(runtimeRoot: string): string[] {
  return readdirSync(runtimeRoot, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((path) => {
      if (/\.(?:so|dylib)$/.test(path)) return true
      return path.split(sep).slice(0, -1).includes('bin') && (statSync(path).mode & 0o111) !== 0
    })
    .sort()
}

/** macOS refuses to run downloaded files; not every folder carries the mark. */
export async function clearRuntimeQuarantine(runtimeRoot: string, logPath: string, options: RunOptions) {
  tryAppendLog(logPath, `clearing quarantine attributes under ${runtimeRoot}`)
  try {
    await spawnForOutput('xattr', ['-dr', 'com.apple.quarantine', runtimeRoot], { ...options, logPath })
  } catch (error) {
    options.signal?.throwIfAborted()
    tryAppendLog(logPath, `ignoring quarantine clear failure: ${(error as Error).message}`)
  }
}

/** Fitting a runtime to its folder changes its files, and macOS kills changed code at its start. */
export async function resignRuntimeForMac(runtimeRoot: string, logPath: string, options: RunOptions) {
  const paths = collectRuntimeCodePaths(runtimeRoot)
  tryAppendLog(logPath, `re-signing copied runtime after conda-unpack: ${paths.length} files`)
  for (const path of paths) {
    await spawnForOutput('codesign', ['--force', '--sign', '-', '--timestamp=none', path], { ...options, logPath })
  }
  const python = resolveRuntimePython(runtimeRoot)
  if (python) await spawnForOutput('codesign', ['--verify', '--verbose=2', python], { ...options, logPath })
}
