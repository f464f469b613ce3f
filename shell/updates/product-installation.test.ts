/*
 * Builds an installation over two temporary sidecar folders and checks which trust file, keys and
 * updater path it chooses, once as a packaged application and once as a development run.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createSidecarPayload } from '../installation/sidecar-payload'
import { temporaryFolder } from '../started-shell.fixture'
import { createProductInstallation } from './product-installation'

test.each([{ packaged: true }, { packaged: false }])(
  'whom a build trusts is its own affair when packaged ($packaged), and can be set otherwise',
  ({ packaged }) => {
    const folder = temporaryFolder()
    const [own, other] = [join(folder, 'desktop-sidecar/linux'), join(folder, 'other')]
    for (const root of [own, other]) {
      mkdirSync(root, { recursive: true })
      // The only key holds the path of its own folder, so the assertions can tell which file was
      // read.
      writeFileSync(join(root, 'release-trust.json'), JSON.stringify({ keys: { from: root } }))
    }
    const shared = { packaged, resourcesPath: folder, applicationFolder: folder, platform: 'linux' as const }
    const install = (env: NodeJS.ProcessEnv) =>
      createProductInstallation({
        ...shared,
        arch: 'x64',
        env,
        payload: createSidecarPayload({ ...shared, env, log: () => {} }),
        storeRoot: () => '/store',
        shellContract: 2,
        productPointerUrl: () => '',
      })
    // The three overrides are set together. The packaged case must still end at its own folder,
    // the other one at the values given here.
    const overridden = install({
      WEBUI_DESKTOP_SIDECAR_ROOT: other,
      WEBUI_PRODUCT_TRUST_FILE: '/other.json',
      WEBUI_RELEASE_TRUSTED_KEYS_JSON: '{"from":"environment"}',
    })
    expect(overridden.productTrustFile()).toBe(packaged ? join(own, 'release-trust.json') : '/other.json')
    expect(JSON.parse(overridden.releaseTrustedKeysJson())).toEqual({ from: packaged ? own : 'environment' })
    expect(install({ WEBUI_PRODUCT_UPDATER: '/tool' }).productUpdaterBinary()).toBe('/tool')

    // A list in place of the key record gives an empty string, not an exception.
    writeFileSync(join(own, 'release-trust.json'), '{"keys":["no record"]}')
    expect(install({}).releaseTrustedKeysJson()).toBe('')
  },
)
