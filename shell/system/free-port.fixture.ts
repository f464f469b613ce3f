import { once } from 'node:events'
import { createServer } from 'node:net'

/** Below the ports that the system hands out, so that no connection of another test takes one in between. */
const FIRST_PORT = 10_000
const BLOCKS = 220
const PORTS_A_BLOCK = 100

/** A server that listens there, or null when somebody else does. */
async function listenAt(port: number) {
  const server = createServer().unref().listen(port, '127.0.0.1')
  return once(server, 'listening').then(
    () => server,
    () => null,
  )
}

/**
 * The block whose first port this process holds until it ends. Other workers, and other runs of the tests, take the next
 * one: a shell would end the backend of another test on its port as one that was left over.
 */
async function claimBlock() {
  for (let tries = 0; tries < BLOCKS; tries++) {
    const first = FIRST_PORT + ((process.pid + tries) % BLOCKS) * PORTS_A_BLOCK
    if (await listenAt(first)) return first
  }
  throw new Error('No ports are free.')
}

const block = await claimBlock()
let handedOut = 0

/** A port on which nobody listens, and that no other test is given while this one runs. */
export async function freePort(): Promise<number> {
  for (let tries = 1; tries < PORTS_A_BLOCK; tries++) {
    const port = block + 1 + (handedOut++ % (PORTS_A_BLOCK - 1))
    const server = await listenAt(port)
    if (!server) continue
    await new Promise((resolve) => server.close(resolve))
    return port
  }
  throw new Error('No port is free.')
}
