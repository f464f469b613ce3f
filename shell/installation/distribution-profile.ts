/*
 * Decides which two addresses the application asks for updates, and checks a packaged profile
 * strictly before using it. `resolveDistributionUpdateSources` takes a pair from the environment
 * first, then the profile file beside the sidecar, and otherwise returns empty addresses. A
 * profile from the file goes through `validateProfile`, which rebuilds the expected path from
 * namespace, system and architecture and demands an exact match. The namespace is an empty text
 * for a valid public profile, and null when there is no profile or an overriding pointer names no
 * channel.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord, readJson } from '../system/json-record'

/** Where this distribution looks for updates; empty texts when nowhere. */
export interface DistributionUpdateSources {
  /** Marks an isolated test channel. */
  namespace: string | null
  productPointerUrl: string
  desktopUpdateManifestUrl: string
}

type Environment = Record<string, string | undefined>

/**
 * Lower-case letters and digits in groups joined by single hyphens: "blue-2" passes, "Blue", "-a"
 * and "a--b" do not. No slash or dot can occur, so the name fits into a URL path as one segment.
 */
const NAMESPACE = /^[a-z0-9]+(?:-[a-z0-9]+)*$/
const FIELDS = new Set(['schema', 'distribution_namespace', 'product_pointer_url', 'desktop_update_manifest_url'])
/**
 * From Node's platform names to those used in the update paths.
 */
const SYSTEMS: Record<string, string> = { darwin: 'macos', linux: 'linux', win32: 'windows' }

export function namespaceFromProductPointerUrl(url: string): string | null {
  if (!URL.canParse(url)) return null
  // "/channels/blue-2/product-pointers/..." gives "blue-2"; a path that does not begin with a
  // channel gives null.
  const name = /^\/channels\/([^/]+)\//.exec(new URL(url).pathname)?.[1]
  return name && NAMESPACE.test(name) ? name : null
}

/** A parsed address has its numbers in full, so a name such as "127.example.com" is told apart. */
function isLoopback(host: string) {
  // `hostname` keeps the brackets around an IPv6 address. The anchors make sure that
  // "127.0.0.1.updates.example" does not count as loopback.
  return host === 'localhost' || host === '[::1]' || /^127(?:\.\d+){3}$/.test(host)
}

function parseUrls(...urls: unknown[]) {
  try {
    // A missing field becomes the text "undefined", which does not parse and so ends in the same
    // error as a malformed address.
    return urls.map((url) => new URL(String(url)))
  } catch (error) {
    throw new Error(`distribution profile URLs are invalid: ${(error as Error).message}`)
  }
}

export function validateProfile(profile: unknown, platform: string, arch: string): DistributionUpdateSources {
  if (!isRecord(profile)) throw new Error('distribution profile must be a JSON object')
  const unknown = Object.keys(profile).filter((name) => !FIELDS.has(name))
  // Sorted, so the message does not depend on the order of the fields in the file.
  if (unknown.length > 0) throw new Error(`distribution profile has unknown fields: ${unknown.sort().join(', ')}`)
  if (profile.schema !== 1) throw new Error(`unsupported distribution profile schema: ${profile.schema}`)

  // A missing, null or empty namespace means the public channel.
  const namespace = String(profile.distribution_namespace || '')
  if (namespace && !NAMESPACE.test(namespace)) throw new Error(`invalid distribution namespace: ${namespace}`)
  const system = SYSTEMS[platform]
  if (!system || (arch !== 'arm64' && arch !== 'x64')) {
    throw new Error(`unsupported distribution target: ${platform}/${arch}`)
  }

  const [pointer, manifest] = parseUrls(profile.product_pointer_url, profile.desktop_update_manifest_url) as [URL, URL]
  const secure = [pointer, manifest].every((url) => url.protocol === 'https:')
  const local = [pointer, manifest].every((url) => url.protocol === 'http:' && isLoopback(url.hostname))
  // HTTPS on both addresses is enough by itself. Plain HTTP needs loopback on both and a namespace
  // as well, so a public profile can never point to this machine that way.
  if (!secure && !(namespace && local)) {
    throw new Error('distribution source must use HTTPS; loopback HTTP requires a non-empty namespace')
  }
  // The port is part of the origin, so two loopback addresses with different ports are refused as
  // well.
  if (pointer.origin !== manifest.origin) {
    throw new Error('distribution profile URLs must use the same HTTPS origin')
  }
  // For "blue-2" on linux/x64 the pointer must be at
  // /channels/blue-2/product-pointers/linux/x64/stable.json; without a namespace the path starts
  // at /product-pointers.
  const channel = namespace ? `/channels/${namespace}` : ''
  const target = `${system}/${arch}`
  const expected = [
    ['product_pointer_url', pointer, `${channel}/product-pointers/${target}/stable.json`],
    [
      'desktop_update_manifest_url',
      manifest,
      `${channel}/${namespace ? 'installer-manifests' : 'releases'}/${target}/latest.json`,
    ],
  ] as const
  // The origin carries no user name or password, so an address containing them fails this
  // comparison too.
  for (const [field, url, path] of expected) {
    // An empty query or fragment leaves no trace in `search` and `hash`.
    if (url.href !== `${url.origin}${path}`) throw new Error(`distribution profile ${field} does not match its target`)
  }
  return { namespace, productPointerUrl: pointer.href, desktopUpdateManifestUrl: manifest.href }
}

export function resolveDistributionUpdateSources({
  sidecarRoot,
  env,
  platform,
  arch,
}: {
  sidecarRoot: string | null
  env: Environment
  platform: string
  arch: string
}): DistributionUpdateSources {
  // A variable of nothing but spaces counts as not set.
  const productPointerUrl = (env.WEBUI_PRODUCT_CHANNEL_URL ?? '').trim()
  const desktopUpdateManifestUrl = (env.WEBUI_DESKTOP_UPDATE_MANIFEST_URL ?? '').trim()
  if (productPointerUrl || desktopUpdateManifestUrl) {
    if (!productPointerUrl || !desktopUpdateManifestUrl) {
      throw new Error('WEBUI_PRODUCT_CHANNEL_URL and WEBUI_DESKTOP_UPDATE_MANIFEST_URL must be set together')
    }
    return {
      namespace: namespaceFromProductPointerUrl(productPointerUrl),
      productPointerUrl,
      desktopUpdateManifestUrl,
    }
  }

  const file = sidecarRoot && join(sidecarRoot, 'distribution-profile.json')
  // A missing file is a normal case. One that exists but cannot be read or parsed throws below.
  if (!file || !existsSync(file)) return { namespace: null, productPointerUrl: '', desktopUpdateManifestUrl: '' }
  let profile: unknown
  try {
    profile = readJson(file)
  } catch (error) {
    throw new Error(`invalid packaged distribution profile: ${(error as Error).message}`)
  }
  // Outside the `try`, so the validator's messages reach the caller without the prefix for an
  // unreadable file.
  return validateProfile(profile, platform, arch)
}
