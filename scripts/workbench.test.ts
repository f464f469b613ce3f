/*
 * Tests the checks that come before a start, with real processes and real ports. Each start is a
 * Node.js child that imports workbench.mjs and prints "goes on" if it was not refused. The tests
 * then compare what the child said with what was expected: for starts at the same moment, for a
 * backend left behind, and for a port that something else holds.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'
import { freePort } from '../shell/system/free-port.fixture'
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

test('of many starts at once, one goes on', async () => {
  const port = await freePort()
  // The interval keeps the winner alive, and with it the lock that the others must run into.
  const begin = `const { refuseSecondStart } = await import('${WORKBENCH}')
    await refuseSecondStart()
    console.log('goes on')
    setInterval(() => {}, 1000)`
  const start = () =>
    spawn(process.execPath, ['--input-type=module', '-e', begin], {
      env: { ...process.env, WEBUI_DESKTOP_BACKEND_PORT: String(port) },
    })
  const starts = Array.from({ length: 6 }, start)
  onTestFinished(() => {
    for (const one of starts) one.kill('SIGKILL')
  })
  // Resolves with whatever comes first. A refusal is cut at its first full stop or bracket, so the
  // process number drops out: "The workbench is already running (process 41)…" becomes "The
  // workbench is already running ", with the space at its end.
  const end = (process: ReturnType<typeof start>) =>
    new Promise<string>((resolve) => {
      process.stdout.once('data', () => resolve('goes on'))
      process.stderr.on('data', (text) => resolve(String(text).trim().split(/[.(]/)[0]!))
    })
  const ends = await Promise.all(starts.map(end))
  // Which start wins is left open, so the ends are sorted; a capital T comes before a small g.
  expect(ends.toSorted()).toEqual([...Array(5).fill('The workbench is already running '), 'goes on'])

  const first = starts[ends.indexOf('goes on')]!
  // SIGKILL leaves the winner no chance to close its server. The next start must still get
  // through, which shows that the lock does not outlive its holder.
  first.kill('SIGKILL')
  await once(first, 'exit')
  starts.push(start())
  expect(await end(starts.at(-1)!)).toBe('goes on')
})

test.each([
  { left: 'robot/bin/python backend.desktop_entry', named: '', told: 'another program (process' },
  { left: 'robot/bin/python backend.desktop_entry', named: 'robot/bin/python', told: 'goes on' },
  { left: 'robot/bin/python backend.app:create_app', named: 'robot/bin/python', told: 'goes on' },
  { left: 'simulator/runtime/bin/python backend.desktop_entry', named: '', told: 'goes on' },
  {
    left: 'simulator/runtime/bin/python backend.desktop_entry',
    named: 'robot/bin/python',
    told: 'another program (process',
  },
])('beside a backend of $left, a start with $named: $told', async ({ left, named, told }) => {
  const listen = `require('node:net').createServer().listen(0, '127.0.0.1', function () { console.log(this.address().port) })`
  // The text in left does nothing but appear in the command line of this process, which is where
  // refuseBusyPort looks for signs of a backend.
  const backend = spawn(process.execPath, ['-e', listen, left])
  onTestFinished(() => void backend.kill())
  const [port] = await once(backend.stdout, 'data')
  const begin = `import('${WORKBENCH}').then(({ refuseBusyPort }) => refuseBusyPort()).then(() => console.error('goes on'))`
  const start = spawn(process.execPath, ['-e', begin], {
    env: { ...process.env, WEBUI_DESKTOP_BACKEND_PORT: String(port).trim(), WEBUI_DESKTOP_RUNTIME_PYTHON: named },
  })
  // Refusal and success both go to stderr, so its first piece decides. A simulated backend beside
  // a start that names robot/bin/python is refused, and so is the reverse.
  const [said] = await once(start.stderr, 'data')
  expect(String(said)).toContain(told)
})

// An empty PATH hides the tool that finds the holder of a port, so the holder cannot be seen, just
// as with a program of another user.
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
  // Waits for 'close' rather than 'exit', because by then stderr has been read to its end.
  expect(await new Promise((resolve) => start.once('close', resolve))).toBe(1)
  expect(said).toContain(told)
})
