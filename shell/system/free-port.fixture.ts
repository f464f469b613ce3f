import { createServer } from 'node:net'

const PORTS_A_WORKER = 200
/** Below the ports that the system hands out, so that no connection of another test takes one in between. */
const FIRST_PORT = 10_000 + (Number(process.env.VITEST_POOL_ID ?? 0) % 100) * PORTS_A_WORKER
/** Two runs of the tests side by side have workers of the same number, but begin at other ports. */
let handedOut = process.pid % PORTS_A_WORKER

/** A port on which nobody listens, and that no other test is given while this one runs. */
export async function freePort(): Promise<number> {
  for (let tries = 0; tries < PORTS_A_WORKER; tries++) {
    const port = FIRST_PORT + (handedOut++ % PORTS_A_WORKER)
    const isFree = await new Promise<boolean>((resolve) => {
      const server = createServer()
      server.once('error', () => resolve(false))
      server.listen(port, '127.0.0.1', () => server.close(() => resolve(true)))
    })
    if (isFree) return port
  }
  throw new Error('No port is free.')
}
