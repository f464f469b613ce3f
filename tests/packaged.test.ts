import { execFileSync } from 'node:child_process'
import { chmodSync, cpSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'
import { createApplication, eventually } from './application'

const project = join(import.meta.dirname, '..')

/** The workbench as an installer would lay it out, with the built page and the simulated backend as its release. */
function installPackage() {
  const root = mkdtempSync(join(tmpdir(), 'package-'))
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
  const launcher = pathToFileURL(join(project, 'simulator/runtime/bin/python'))
  write('runtime/bin/python', `#!/usr/bin/env node\nimport(${JSON.stringify(launcher)})\n`)
  chmodSync(join(root, 'runtime/bin/python'), 0o755)
  write('runtime/bin/conda-unpack')
  write('backend/__init__.py')
  const release = {
    frontend: join(project, 'dist/renderer'),
    backend: join(root, 'backend'),
    runtime: join(root, 'runtime'),
  }
  const options = {
    to: join(resources, 'product-baseline', `${process.platform}-${process.arch}`),
    keys: join(root, 'keys'),
    version: '3.2.1',
    ...release,
  }
  execFileSync(
    join(project, 'simulator/updater/publish-release'),
    Object.entries(options).flatMap(([name, value]) => [`--${name}`, value]),
  )
  cpSync(
    join(root, 'keys/release-trust.json'),
    join(resources, 'desktop-sidecar', process.platform, 'release-trust.json'),
  )
  symlinkSync(join(project, 'simulator/updater'), join(resources, 'product-updater'))
  return join(resources, 'app/dist/shell/main.js')
}

test('an installed workbench makes its release ready, opens it and commits it', async () => {
  const main = installPackage()
  await using application = await createApplication({ command: [process.execPath, main] })
  const shell = application.start()
  await eventually('a committed release', () => application.mainLog().includes('Product Release health committed'))
  expect(JSON.parse((await application.backend('GET', '/api/version')).body)).toMatchObject({
    result: { version: '3.2.1' },
  })
  const log = application.mainLog()
  expect(log).toMatch(/loading frontend file .*product-store.*index\.html[\s\S]*main window finished loading frontend/)
  expect(log).not.toContain('recovery.html')
  shell.kill('SIGTERM')
  expect(await shell.exited).toBe(0)
  expect(application.processes()).toEqual([])
})

test('a second start beside a moving arm only brings the window forward', async () => {
  const main = installPackage()
  await using application = await createApplication({
    command: [process.execPath, main],
    environment: {
      WEBUI_FRONTEND_ENTRY_URL: `${pathToFileURL(join(project, 'dist/renderer/index.html'))}#/collection`,
    },
  })
  const first = application.start()
  await eventually('a committed release', () => application.mainLog().includes('Product Release health committed'))
  const loads = () => application.mainLog().match(/loading frontend/g)?.length
  const loadsOfFirst = loads()
  const started = await application.backend('POST', '/api/recordings/start', {
    dataset_name: 'Noon light',
    task_text: 'Put the red block into the tray',
    num_episodes: 1,
    episode_duration_s: 600,
  })
  expect(started.status).toBe(200)
  await eventually('a page that holds the arm', () => application.mainLog().includes('quit guard updated active=true'))
  expect(await application.start().exited).toBe(0)
  await eventually('the word of the second start', () => application.mainLog().includes('focusing existing window'))
  expect(loads()).toBe(loadsOfFirst)
  first.kill('SIGTERM')
  expect(await first.exited).toBe(0)
})
