import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { interruptArmsWork } from './arms/interruption'
import { createControl } from './control'
import { ownCertificate } from './http/certificate'
import { leaveOldReports } from './library/storage'
import { endLocalTrainings } from './library/training'
import { routes } from './routes'
import { emptyWorld } from './scenarios/empty-world'
import { SCENARIOS, type ScenarioName } from './scenarios/scenarios'
import { createBackendServer } from './server'
import { meetStartFaults } from './start-faults'
import { openArchives } from './world/archives'
import { openStore } from './world/store'

const {
  WEBUI_BACKEND_STORAGE_ROOT = process.cwd(),
  WEBUI_BACKEND_PORT = '18100',
  SIMULATOR_SCENARIO = 'established',
  SIMULATOR_CONTROL,
  SIMULATOR_START_FAULTS = '{}',
} = process.env
// The simulator knows no sign-in for callers, so it never listens beyond this machine.
const HOST = '127.0.0.1'
const SIGN_OF_LIFE_MS = 1000
const COMPONENTS = ['robot-drivers', 'datasets', 'recording']

const log = (line: string) => console.log(`${new Date().toISOString()} ${line}`)

function giveUp(reason: string): never {
  console.error(reason)
  process.exit(1)
}

// The shell may end first and take the other end of the pipe with it; that is no reason to end in the middle of a write.
process.stdout.on('error', () => {})
process.on('SIGTERM', () => process.exit(0))
process.on('SIGINT', () => process.exit(0))

if (!Object.hasOwn(SCENARIOS, SIMULATOR_SCENARIO)) {
  giveUp(`There is no scenario "${SIMULATOR_SCENARIO}". Choose one of: ${Object.keys(SCENARIOS).join(', ')}.`)
}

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
const control = SIMULATOR_CONTROL === '1' ? createControl() : null
const store = openStore(folder, SCENARIOS[SIMULATOR_SCENARIO as ScenarioName], emptyWorld)
if (store.setAside) log(`the saved world cannot be read and was put into ${store.setAside}`)
const archives = openArchives(join(folder, 'archives'))
if (SIMULATOR_SCENARIO !== 'first-run' && process.env.WEBUI_STORAGE_MANIFEST_PATH) leaveOldReports()
const certificate = await ownCertificate(folder)
const server = createBackendServer({ certificate, store, archives, routes, control, clock: Date.now, log })

server.on('error', (error: NodeJS.ErrnoException) => {
  giveUp(error.code === 'EADDRINUSE' ? `Port ${WEBUI_BACKEND_PORT} is already in use.` : error.message)
})
if (control) await meetStartFaults(JSON.parse(SIMULATOR_START_FAULTS), control)
server.listen(Number(WEBUI_BACKEND_PORT), HOST, () => {
  // Only now is it certain that no other backend is at work in this folder.
  store.transact(
    (world) => {
      if (store.lastAliveAt === null) return
      const lastAliveAt = store.lastAliveAt + world.clockAheadMs
      interruptArmsWork(world, lastAliveAt)
      endLocalTrainings(world, lastAliveAt)
    },
    { irrevocable: true }, // A full disk must not keep the operator from where he can make room.
  )
  setInterval(store.giveSignOfLife, SIGN_OF_LIFE_MS).unref()
  archives.keepOnly(store.mentions)
  log(`simulated backend ready on https://${HOST}:${(server.address() as AddressInfo).port}`)
})
