import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { afterEach, describe, expect, test } from 'vitest'
import { freePort } from './free-port.fixture'
import { findPortHolder, linuxView, macView, readNetstat } from './port-holder'

const children: ChildProcess[] = []
afterEach(() => {
  for (const child of children.splice(0)) process.kill(-child.pid!, 'SIGKILL')
})

const LISTEN = `const server = require('node:net').createServer((socket) => socket.on('data', () => process.exit(1)))
server.listen(Number(process.env.LISTEN_AT || 0), process.env.HOST || '127.0.0.1', () => console.log(process.pid, server.address().port))`
/** A process that starts the listener in its turn. */
const PARENT = `require('node:child_process').spawn(process.execPath, ['-e', process.env.LISTEN, 'our program'], { stdio: 'inherit' })`

/** The last argument names the program, as on every command line. */
async function listen(
  args: string[],
  { env = {}, user }: { env?: Record<string, string>; user?: number } = {},
): Promise<{ pid: number; port: number; parent: number }> {
  const child = spawn(process.execPath, ['-e', ...args], {
    env: { ...process.env, LISTEN, ...env },
    stdio: ['ignore', 'pipe', 'inherit'],
    detached: true,
    uid: user,
  })
  children.push(child)
  const [pid, port] = String((await once(child.stdout, 'data'))[0])
    .split(' ')
    .map(Number)
  return { pid: pid!, port: port!, parent: child.pid! }
}

const isOurProgram = (command: string) => command.includes('our program')

// The tools that macOS has are on most Linux machines as well.
const views = [
  { system: 'Linux', view: linuxView, isHere: process.platform === 'linux' },
  { system: 'macOS', view: macView, isHere: !spawnSync('lsof', ['-v']).error },
]

describe.each(views.filter(({ isHere }) => isHere))('on $system', ({ view }) => {
  const whose = (port: number, own?: number) => findPortHolder(port, { own, isOurProgram, view })

  test('a free port is nobody’s', async () => {
    expect(await whose(await freePort())).toEqual({ whose: 'nobody', pid: null })
  })

  test.each(['127.0.0.1', '0.0.0.0', '::'])('a program of ours is told from others at %s', async (HOST) => {
    const { pid, port } = await listen([LISTEN, 'our program'], { env: { HOST } })
    expect(await whose(port, pid)).toEqual({ whose: 'own', pid })
    expect(await whose(port, process.ppid)).toEqual({ whose: 'left-over', pid })
    const other = await listen([LISTEN, 'a web server'], { env: { HOST } })
    expect(await whose(other.port)).toEqual({ whose: 'another-program', pid: other.pid })
  })

  test('who listens at other addresses only is in nobody’s way', async () => {
    const server = createServer().listen({ host: '::', ipv6Only: true, port: 0 })
    await once(server, 'listening')
    expect(await whose((server.address() as AddressInfo).port)).toEqual({ whose: 'nobody', pid: null })
    server.close()
  })

  test('what our own program has started listens for it', async () => {
    const { pid, port, parent } = await listen([PARENT, 'launcher'])
    expect(await whose(port, parent)).toEqual({ whose: 'own', pid })
    expect(await whose(port)).toEqual({ whose: 'left-over', pid })
  })

  test('a program that an open workbench has started belongs to that one', async () => {
    const { pid, port } = await listen([PARENT, '/opt/vantorel/dist/shell/main.js'])
    expect(await whose(port)).toEqual({ whose: 'another-workbench', pid })
  })

  test.runIf(process.getuid?.() === 0)('another user’s program is a stranger, whatever it calls itself', async () => {
    const { port } = await listen([LISTEN, 'our program'], { user: 65534 })
    expect(await whose(port)).toMatchObject({ whose: 'another-program' })
  })
})

test('Windows names the listeners in its own language', () => {
  const table = `
  Proto  Lokale Adresse         Remoteadresse          Status           PID
  TCP    0.0.0.0:135            0.0.0.0:0              ABHÖREN         1136
  TCP    127.0.0.1:18100        0.0.0.0:0              ABHÖREN         4711\r
  TCP    127.0.0.1:18100        127.0.0.1:50312        HERGESTELLT     4711
  TCP    127.0.0.1:50312        127.0.0.1:18100        HERGESTELLT     99
  TCP    [::]:18100             [::]:0                 ABHÖREN         4712
  UDP    0.0.0.0:18100          *:*                                    5`
  expect(readNetstat(table, 18100)).toEqual([4711, 4712])
  expect(readNetstat(table, 50312)).toEqual([])
})
