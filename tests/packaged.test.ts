/*
 * Lays out an installed workbench in a temporary folder and runs it with Node, to test its
 * releases and its single window. `installPackage` copies the built shell, publishes a first
 * release and returns the entry point together with a way to activate a broken one. The tests need
 * the built shell and page in `dist`, as nothing is built here. They follow the start mainly
 * through the log, and each shell is ended and awaited before the test is over.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, cpSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'
import { createApplication, eventually } from './application.fixture'

const project = join(import.meta.dirname, '..')

const updater = join(project, 'simulator/updater')

/** The workbench as an installer would lay it out, with the built page and the simulated backend as its release. */
function installPackage() {
  const root = mkdtempSync(join(tmpdir(), 'package-'))
  // Registered before anything is copied, so the folder also goes when a later step throws. The
  // linked folders lose only their links.
  onTestFinished(() => rmSync(root, { recursive: true, force: true }))
  const resources = join(root, 'resources')
  for (const part of ['package.json', 'icons', 'dist/shell', 'dist/chunks']) {
    cpSync(join(project, part), join(resources, 'app', part), { recursive: true })
  }
  symlinkSync(join(project, 'node_modules'), join(resources, 'app/node_modules'))

  const write = (path: string, content = '') => {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), content)
  }
  // The runtime's `python` is a Node script that imports the simulator's launcher. The launcher's
  // address is absolute, so it is found from wherever the release is unpacked.
  const launcher = pathToFileURL(join(project, 'simulator/runtime/bin/python'))
  write('runtime/bin/python', `#!/usr/bin/env node\nimport(${JSON.stringify(launcher)})\n`)
  chmodSync(join(root, 'runtime/bin/python'), 0o755)
  write('runtime/bin/conda-unpack')
  write('backend/__init__.py')
  const publish = (version: string, to: string, runtime: string) => {
    const release = { frontend: join(project, 'dist/renderer'), backend: join(root, 'backend'), runtime }
    // Each entry becomes an option and its value, so `version` gives `--version 3.2.1`. Both
    // releases use the same key folder, and the second is therefore signed with the keys the
    // installation knows.
    const options = Object.entries({ to, keys: join(root, 'keys'), version, ...release })
    execFileSync(
      join(updater, 'publish-release'),
      options.flatMap(([name, value]) => [`--${name}`, value]),
    )
  }
  publish('3.2.1', join(resources, 'product-baseline', `${process.platform}-${process.arch}`), join(root, 'runtime'))
  // This has to follow the first `publish`, as the trust file does not exist in the new folder
  // before.
  cpSync(
    join(root, 'keys/release-trust.json'),
    join(resources, 'desktop-sidecar', process.platform, 'release-trust.json'),
  )
  symlinkSync(updater, join(resources, 'product-updater'))
  return {
    main: join(resources, 'app/dist/shell/main.js'),
    /** Activates a release whose backend ends at once, as an update would have done. */
    updateToBroken(installRoot: string) {
      // The script fails when its first argument is `-m` and succeeds otherwise. A backend started
      // as a module thus ends at once, while other calls to this runtime pass.
      write('broken/bin/python', '#!/bin/sh\ntest "$1" != -m\n')
      chmodSync(join(root, 'broken/bin/python'), 0o755)
      write('broken/bin/conda-unpack')
      publish('3.3.0', join(root, 'next'), join(root, 'broken'))
      const options = ['--install-root', installRoot, '--baseline-root', join(root, 'next')]
      execFileSync(join(updater, 'vantorel-updater'), [...options, 'product-import-baseline'])
    },
  }
}

test('an installed workbench commits its release, and soon goes back to it when an update does not run', async () => {
  const { main, updateToBroken } = installPackage()
  await using application = await createApplication({ command: [process.execPath, main] })
  const shell = application.start()
  await application.logged('Product Release health committed')
  expect(JSON.parse((await application.backend('GET', '/api/version')).body)).toMatchObject({
    result: { version: '3.2.1' },
  })
  const log = application.mainLog()
  // The page must come from the product store, and the log must show it loading before it has
  // finished; `[\s\S]*` lets the two entries stand on different lines.
  expect(log).toMatch(/loading frontend file .*product-store.*index\.html[\s\S]*main window finished loading frontend/)
  expect(log).not.toContain('recovery.html')
  shell.kill('SIGTERM')
  expect(await shell.exited).toBe(0)

  // The update goes into the installation the first start has used, and only after that shell has
  // exited.
  updateToBroken(join(application.folder, 'd/Vantorel Robotics'))
  const updated = application.start()
  await application.logged('Product Release health committed after managed restart')
  // The log may still hold the page of the first start, so only a load that follows the managed
  // restart counts.
  await eventually('its page', () =>
    /committed after managed restart[\s\S]*finished loading/.test(application.mainLog()),
  )
  updated.kill('SIGTERM')
  expect(await updated.exited).toBe(0)
  expect(application.processes()).toEqual([])
})

test('a second start beside a moving arm only brings the window forward', async () => {
  const { main } = installPackage()
  await using application = await createApplication({
    command: [process.execPath, main],
    environment: {
      WEBUI_FRONTEND_ENTRY_URL: `${pathToFileURL(join(project, 'dist/renderer/index.html'))}#/collection`,
    },
  })
  const first = application.start()
  await application.logged('Product Release health committed')
  const loads = () => application.mainLog().match(/loading frontend/g)?.length
  // Taken before the second start. Any further load, in this window or another, would raise the
  // count.
  const loadsOfFirst = loads()
  const started = await application.backend('POST', '/api/recordings/start', {
    dataset_name: 'Noon light',
    task_text: 'Put the red block into the tray',
    num_episodes: 1,
    episode_duration_s: 600,
  })
  expect(started.status).toBe(200)
  // The second start has to wait until the shell knows of the moving arm, which this entry shows.
  await application.logged('quit guard updated active=true')
  // The second process must end by itself with code 0, leaving the window to the first.
  expect(await application.start().exited).toBe(0)
  await application.logged('focusing existing window')
  expect(loads()).toBe(loadsOfFirst)
  // SIGTERM ends the first shell in spite of the active guard, without the second request that a
  // closed window needs.
  first.kill('SIGTERM')
  expect(await first.exited).toBe(0)
})
