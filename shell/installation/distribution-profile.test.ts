/*
 * Checks which distribution profiles are accepted, with which message the others are refused, and
 * which source wins when both the environment and the packaged file name one. The refusals start
 * from one valid test channel profile and change a field or two, so that a single rule breaks at a
 * time. The last test works on a real file in a temporary folder, because the resolver reads it
 * from disk.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { resolveDistributionUpdateSources, validateProfile } from './distribution-profile'

const HOST = 'https://updates.example'
const profile = {
  schema: 1,
  distribution_namespace: 'blue-2',
  product_pointer_url: `${HOST}/channels/blue-2/product-pointers/linux/x64/stable.json`,
  desktop_update_manifest_url: `${HOST}/channels/blue-2/installer-manifests/linux/x64/latest.json`,
}
/**
 * Swaps the origin and keeps the path, so a local address still fits its target and differs only
 * in scheme and host.
 */
const local = (url: string) => url.replace(HOST, 'http://127.0.0.1:8080')
const publicProfile = {
  schema: 1,
  product_pointer_url: `${HOST}/product-pointers/linux/x64/stable.json`,
  desktop_update_manifest_url: `${HOST}/releases/linux/x64/latest.json`,
}

test.each([
  { what: 'a test channel', given: profile, namespace: 'blue-2' },
  { what: 'the public channel', given: publicProfile, namespace: '' },
  {
    what: 'a test channel on this machine',
    given: {
      ...profile,
      product_pointer_url: local(profile.product_pointer_url),
      desktop_update_manifest_url: local(profile.desktop_update_manifest_url),
    },
    namespace: 'blue-2',
  },
])('$what is accepted', ({ given, namespace }) => {
  // The addresses come back as given because they are already in the form that URL parsing
  // produces.
  expect(validateProfile(given, 'linux', 'x64')).toEqual({
    namespace,
    productPointerUrl: given.product_pointer_url,
    desktopUpdateManifestUrl: given.desktop_update_manifest_url,
  })
})

// The order of the checks matters here. With only the pointer moved to loopback, the pair is
// neither all HTTPS nor all loopback and fails before the origins are compared. Port 444 passes
// the HTTPS check and fails on the origin.
test.each([
  { change: { zebra: 1, ant: 2 }, message: 'distribution profile has unknown fields: ant, zebra' },
  { change: { schema: '1' }, message: 'unsupported distribution profile schema: 1' },
  { change: { distribution_namespace: 'Blue' }, message: 'invalid distribution namespace: Blue' },
  { change: { product_pointer_url: 'stable.json' }, message: 'distribution profile URLs are invalid: ' },
  {
    change: { product_pointer_url: local(profile.product_pointer_url) },
    message: 'distribution source must use HTTPS; loopback HTTP requires a non-empty namespace',
  },
  {
    change: {
      product_pointer_url: profile.product_pointer_url.replace(HOST, 'http://127.0.0.1.updates.example'),
      desktop_update_manifest_url: profile.desktop_update_manifest_url.replace(
        HOST,
        'http://127.0.0.1.updates.example',
      ),
    },
    message: 'distribution source must use HTTPS; loopback HTTP requires a non-empty namespace',
  },
  {
    change: { product_pointer_url: profile.product_pointer_url.replace('example', 'example:444') },
    message: 'distribution profile URLs must use the same HTTPS origin',
  },
  {
    change: { product_pointer_url: `${profile.product_pointer_url}?x` },
    message: 'distribution profile product_pointer_url does not match its target',
  },
  {
    change: { desktop_update_manifest_url: publicProfile.desktop_update_manifest_url },
    message: 'distribution profile desktop_update_manifest_url does not match its target',
  },
])('"$message"', ({ change, message }) => {
  // `toThrow` with a text looks for a part of the message, so the case of the invalid URL can
  // leave out the parser's own words.
  expect(() => validateProfile({ ...profile, ...change }, 'linux', 'x64')).toThrow(message)
})

test('the environment replaces the file, but only as a pair', () => {
  const sidecarRoot = mkdtempSync(join(tmpdir(), 'profile-'))
  writeFileSync(join(sidecarRoot, 'distribution-profile.json'), JSON.stringify(publicProfile))
  const resolve = (env: Record<string, string>) =>
    resolveDistributionUpdateSources({ sidecarRoot, env, platform: 'linux', arch: 'x64' })
  // Without either variable the file decides.
  expect(resolve({}).productPointerUrl).toBe(publicProfile.product_pointer_url)
  const override = { WEBUI_PRODUCT_CHANNEL_URL: profile.product_pointer_url }
  // One variable alone throws, although a valid file is there to fall back on.
  expect(() => resolve(override)).toThrow('must be set together')
  // The pair does not go through `validateProfile`, so "anything" will do as the manifest address.
  // The namespace is read from the path of the pointer.
  expect(resolve({ ...override, WEBUI_DESKTOP_UPDATE_MANIFEST_URL: 'anything' }).namespace).toBe('blue-2')
  rmSync(sidecarRoot, { recursive: true })
})
