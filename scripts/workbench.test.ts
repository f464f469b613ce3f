import { spawn } from 'node:child_process'
import { lchownSync, mkdtempSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'
import { listenerQuery, processQuery } from './processes.mjs'

const WORKBENCH = pathToFileURL(join(import.meta.dirname, 'workbench.mjs')).href

test('each system is asked for the holder of a port with a tool that it has', () => {
  const tools = (platform: NodeJS.Platform) => [listenerQuery(18100, platform)[0], processQuery(7, platform)[0]]
  expect([tools('linux'), tools('darwin'), tools('win32')]).toEqual([
    ['lsof', 'ps'],
    ['lsof', 'ps'],
    ['powershell.exe', 'powershell.exe'],
  ])
})

test.runIf(process.platform === 'linux')('of many starts at once, one goes on', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'starts-'))
  const begin = join(folder, 'start.mjs')
  writeFileSync(
    begin,
    `const { refuseSecondStart } = await import('${WORKBENCH}')
     refuseSecondStart()
     console.log('goes on')
     setInterval(() => {}, 1000)`,
  )
  // Left behind by a start that was killed.
  writeFileSync(join(folder, `vantorel-start-${process.getuid?.()}-18100-${process.pid}`), '')
  const starts = Array.from({ length: 6 }, () => {
    const { WEBUI_DESKTOP_BACKEND_PORT: _, ...env } = process.env
    return spawn(process.execPath, [begin], { env: { ...env, TMPDIR: folder } })
  })
  onTestFinished(() => {
    for (const start of starts) start.kill('SIGKILL')
    rmSync(folder, { recursive: true, force: true })
  })
  const ends = starts.map(
    (start) =>
      new Promise<string>((resolve) => {
        start.stdout.once('data', () => resolve('goes on'))
        start.stderr.on('data', (text) => /already running/.test(String(text)) && resolve('refused'))
      }),
  )
  expect((await Promise.all(ends)).sort()).toEqual(['goes on', ...Array(5).fill('refused')])
})

// Only the superuser can play a stranger.
test.runIf(process.getuid?.() === 0)("a stranger's link to an older file keeps nobody from starting", async () => {
  const folder = mkdtempSync(join(tmpdir(), 'starts-'))
  const workbench = join(folder, 'start.mjs')
  writeFileSync(workbench, 'setInterval(() => {}, 1000)')
  utimesSync(workbench, 1, 1)
  const other = spawn(process.execPath, [workbench])
  onTestFinished(() => {
    other.kill('SIGKILL')
    rmSync(folder, { recursive: true, force: true })
  })
  const link = join(folder, `vantorel-start-0-18100-${other.pid}`)
  symlinkSync(workbench, link)
  lchownSync(link, 4711, 4711)
  const { WEBUI_DESKTOP_BACKEND_PORT: _, ...env } = process.env
  const begin = `import('${WORKBENCH}').then(({ refuseSecondStart }) => refuseSecondStart())`
  const start = spawn(process.execPath, ['-e', begin], { env: { ...env, TMPDIR: folder } })
  expect(await new Promise((resolve) => start.once('exit', resolve))).toBe(0)
})

test.each([
  { holder: 'another program', path: process.env.PATH, told: 'another program (process' },
  { holder: 'a program that this user cannot see', path: '', told: 'cannot be seen' },
])('a port that $holder holds ends the start', async ({ path, told }) => {
  const server = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await new Promise((resolve) => server.once('listening', resolve))
  const { port } = server.address() as AddressInfo
  const start = spawn(
    process.execPath,
    [
      '-e',
      `import('${WORKBENCH}').then(({ refuseBusyPort }) => refuseBusyPort()).then(() => console.error('goes on'))`,
    ],
    { env: { ...process.env, PATH: path, WEBUI_DESKTOP_BACKEND_PORT: String(port) } },
  )
  let said = ''
  start.stderr.on('data', (text) => {
    said += text
  })
  expect(await new Promise((resolve) => start.once('close', resolve))).toBe(1)
  expect(said).toContain(told)
})
