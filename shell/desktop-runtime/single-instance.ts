import { createHash } from 'node:crypto'
import { chmodSync, lstatSync, openSync, rmSync, statSync, unlinkSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { join } from 'node:path'

/** The shortest that any system allows for the address of a socket. */
const LONGEST_ADDRESS = 103

/**
 * One lock for each folder of user data, so that separate set-ups can run side by side. It lies where only this user can
 * write: another one could otherwise keep the workbench from starting, or load the page anew beside a moving arm.
 */
export function lockAddress(platform: NodeJS.Platform, userData: string, environment = process.env) {
  const name = `vantorel-${createHash('sha256').update(userData).digest('hex').slice(0, 20)}`
  if (platform === 'win32') return `\\\\.\\pipe\\${name}`
  const { XDG_RUNTIME_DIR: runtimeFolder } = environment
  // After a change of user it may still name the folder of the one before.
  const owner = runtimeFolder && statSync(runtimeFolder, { throwIfNoEntry: false })?.uid
  const folder = runtimeFolder && owner === process.getuid?.() ? runtimeFolder : userData
  const address = join(folder, name)
  if (Buffer.byteLength(address) <= LONGEST_ADDRESS) return address
  // A Mac has a folder for temporary files for each user, with a short name.
  if (platform === 'darwin') return join(environment.TMPDIR ?? folder, name)
  // The folder stays open for as long as this process lives, and has a short name as such.
  return `/proc/self/fd/${openSync(folder, 'r')}/${name}`
}

type Answer = 'mine' | 'taken' | 'free'

function listen(address: string, onSecondLaunch: (argv: string[]) => void): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const server = createServer({ allowHalfOpen: true }, (socket) => {
      let text = ''
      socket.setEncoding('utf8').on('data', (part) => {
        text += part
      })
      socket.on('error', () => socket.destroy())
      socket.on('end', () => {
        socket.end('heard')
        onSecondLaunch(text.split('\0'))
      })
    })
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve('taken')
      else reject(error)
    })
    server.listen(address, () => {
      server.unref()
      if (!isPipe(address)) chmodSync(address, 0o600)
      resolve('mine')
    })
  })
}

function tellHolder(address: string): Promise<Answer> {
  return new Promise((resolve) => {
    const socket = connect(address, () => socket.end(process.argv.join('\0')))
    socket.on('data', () => resolve('taken'))
    // A holder that is too busy to answer still holds the lock.
    socket.setTimeout(3_000, () => {
      socket.destroy()
      resolve('taken')
    })
    socket.on('error', () => resolve('free'))
    // Windows closes both directions at once, before the holder can answer.
    socket.on('close', () => resolve('taken'))
  })
}

const isPipe = (address: string) => address.startsWith('\\\\.\\pipe')

/** Names this very socket file; a later one at the same place has another stamp. */
function stampOf(address: string) {
  const file = isPipe(address) ? undefined : lstatSync(address, { bigint: true, throwIfNoEntry: false })
  return file && `${file.ino} ${file.ctimeNs}`
}

/** False when another process holds the lock; that one has been told. */
export async function takeSingleInstance(address: string, onSecondLaunch: (argv: string[]) => void): Promise<boolean> {
  for (;;) {
    if ((await listen(address, onSecondLaunch)) === 'mine') {
      if (!isPipe(address)) process.once('exit', () => rmSync(address, { force: true }))
      return true
    }
    const found = stampOf(address)
    if ((await tellHolder(address)) === 'taken') return false
    // The holder ended just now, or left its socket file behind when it was killed. Another start may have seen that too,
    // and hold the lock by now.
    if (found && stampOf(address) === found) unlinkSync(address)
  }
}
