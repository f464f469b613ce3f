import { createHash } from 'node:crypto'
import { unlinkSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { join } from 'node:path'

/** One lock for each folder of user data, so that separate set-ups can run side by side. */
export function lockAddress(platform: NodeJS.Platform, userData: string) {
  const name = `vantorel-${createHash('sha256').update(userData).digest('hex').slice(0, 20)}`
  if (platform === 'win32') return `\\\\.\\pipe\\${name}`
  // Linux has sockets without a file: they vanish with their process and leave nothing stale.
  return platform === 'linux' ? `\0${name}` : join(userData, 'instance.sock')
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
  })
}

/** False when another process holds the lock; that one has been told. */
export async function takeSingleInstance(address: string, onSecondLaunch: (argv: string[]) => void): Promise<boolean> {
  for (;;) {
    if ((await listen(address, onSecondLaunch)) === 'mine') return true
    if ((await tellHolder(address)) === 'taken') return false
    // The holder ended just now, or left its socket file behind when it was killed.
    if (!address.startsWith('\0')) {
      try {
        unlinkSync(address)
      } catch {
        // Another start has removed it.
      }
    }
  }
}
