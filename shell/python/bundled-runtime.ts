import { join, resolve } from 'node:path'
import { readJsonObject } from '../system/json-record'
import { atomicWriteJson } from '../system/replace-file'

/** Tells whether two runtime folders hold the same runtime. */
export interface RuntimeIdentity {
  version: string
  platform: string
  architecture: string
}

/** The runtime that a payload brings along. */
export interface BundledRuntime {
  /** "directory" for a folder that is ready; anything else is a packed file. */
  type?: string
  relative_path?: string
  archive_name?: string
  format?: string
  requires_conda_unpack?: boolean
  ready_marker_name?: string
}

/** Missing and damaged files say equally little; the runtime is then prepared again. */
const readOptionalJsonFile = (path: string) => readJsonObject(path).value ?? {}

const text = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '')

export function parseRuntimeVersionFromArchiveName(archiveName: string): string {
  return /^runtime-[^-]+-[^-]+-(.+)\.tar\.gz$/.exec(archiveName)?.[1] ?? ''
}

export function normalizeRuntimeArchitecture(platform: string, architecture: string): string {
  const known = (value: string, prefix: string) => {
    if (new RegExp(`${prefix}(?:arm64|aarch64)$`).test(value)) return 'arm64'
    return new RegExp(`${prefix}(?:x64|x86_64|amd64)$`).test(value) ? 'x64' : ''
  }
  return known(architecture.trim().toLowerCase(), '^') || known(platform.trim().toLowerCase(), '(?:^|-)')
}

export function readRuntimeIdentity(runtimeRoot: string): RuntimeIdentity | null {
  const manifest = readOptionalJsonFile(join(runtimeRoot, 'runtime-manifest.json'))
  const platform = text(manifest.platform)
  const identity = {
    version: text(manifest.version) || text(manifest.runtime_version),
    platform,
    architecture: normalizeRuntimeArchitecture(platform, text(manifest.architecture) || text(manifest.arch)),
  }
  return identity.version && identity.platform && identity.architecture ? identity : null
}

export function runtimeIdentitiesMatch(one: unknown, other: unknown): boolean {
  if (!one || !other) return false
  const first = one as RuntimeIdentity
  const second = other as RuntimeIdentity
  return (
    first.version === second.version && first.platform === second.platform && first.architecture === second.architecture
  )
}

/** A runtime folder that was prepared completely, and from what. */
export interface PreparedFolder {
  shellRoot: string
  /** Empty when the runtime has none. */
  version: string
  runtimeRoot: string
  /** Names the archive or folder of the payload; empty when the payload has none. */
  bundle: string
  /** Only for a folder of the payload: the identity that the copy must have. */
  identity: RuntimeIdentity | null
}

export function installerBootstrapMarkerPath({ shellRoot, version }: Pick<PreparedFolder, 'shellRoot' | 'version'>) {
  return join(shellRoot, `runtime-install-bootstrap${version && `-${version}`}.json`)
}

export function writeInstallerBootstrapMarker(folder: PreparedFolder) {
  atomicWriteJson(installerBootstrapMarkerPath(folder), {
    runtime_version: folder.version,
    runtime_root: resolve(folder.runtimeRoot),
    archive_name: folder.bundle,
    bootstrap_source: 'first-launch',
    ...(folder.identity && { runtime_identity: folder.identity }),
    ready_at: new Date().toISOString(),
  })
}

export function bootstrapMarkerMatchesRuntime(folder: PreparedFolder): boolean {
  const marker = readOptionalJsonFile(installerBootstrapMarkerPath(folder))
  return (
    (marker.bootstrap_source === 'installer' || marker.bootstrap_source === 'first-launch') &&
    folder.bundle !== '' &&
    text(marker.archive_name) === folder.bundle &&
    resolve(text(marker.runtime_root)) === resolve(folder.runtimeRoot) &&
    (!folder.identity || runtimeIdentitiesMatch(marker.runtime_identity, folder.identity))
  )
}

/** On Windows a runtime runs from the payload's own folder; this marker says that its paths fit. */
export function writeBundledRuntimeReadyMarker(path: string, runtimeRoot: string) {
  atomicWriteJson(path, {
    runtime_root: resolve(runtimeRoot),
    runtime_identity: readRuntimeIdentity(runtimeRoot),
    runner_prepared: true,
    ready_at: new Date().toISOString(),
  })
}

export function bundledRuntimeReadyMarkerMatches(path: string, runtimeRoot: string): boolean {
  const marker = readOptionalJsonFile(path)
  return (
    marker.runner_prepared === true &&
    !Number.isNaN(Date.parse(text(marker.ready_at))) &&
    resolve(text(marker.runtime_root)) === resolve(runtimeRoot) &&
    runtimeIdentitiesMatch(marker.runtime_identity, readRuntimeIdentity(runtimeRoot))
  )
}
