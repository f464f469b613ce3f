import { join } from 'node:path'
import { ownCertificate } from './certificate'
import { routes } from './routes'
import { createBackendServer } from './server'
import { openStore } from './store'
import { emptyWorld } from './world'

const { WEBUI_BACKEND_STORAGE_ROOT = process.cwd(), WEBUI_BACKEND_PORT = '18100' } = process.env
// The simulator knows no sign-in for callers, so it never listens beyond this machine.
const HOST = '127.0.0.1'
const COMPONENTS = ['robot-drivers', 'datasets', 'recording']

const log = (line: string) => console.log(`${new Date().toISOString()} ${line}`)

// The shell may end first and take the other end of the pipe with it; that is no reason to end in the middle of a write.
process.stdout.on('error', () => {})
process.on('SIGTERM', () => process.exit(0))
process.on('SIGINT', () => process.exit(0))

for (const [index, component] of COMPONENTS.entries()) {
  const progress = {
    phase: 'runtime-imports',
    current: index + 1,
    total: COMPONENTS.length,
    module: 'simulator',
    component,
  }
  console.log(`WEBUI_BACKEND_STARTUP_PROGRESS ${JSON.stringify(progress)}`)
}

const folder = join(WEBUI_BACKEND_STORAGE_ROOT, 'simulated-backend')
const store = openStore(folder, emptyWorld, emptyWorld)
const server = createBackendServer({ certificate: await ownCertificate(folder), store, routes, log })

server.on('error', (error: NodeJS.ErrnoException) => {
  console.error(error.code === 'EADDRINUSE' ? `Port ${WEBUI_BACKEND_PORT} is already in use.` : error.message)
  process.exit(1)
})
server.listen(Number(WEBUI_BACKEND_PORT), HOST, () =>
  log(`simulated backend ready on https://${HOST}:${WEBUI_BACKEND_PORT}`),
)
