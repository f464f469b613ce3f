import { join } from 'node:path'
import { build } from './build.mjs'
import { root, setUp } from './setup.mjs'
import { refuseBusyPort, runShell, workbenchEnvironment } from './start.mjs'

setUp()
refuseBusyPort()
await build({ page: false })
const { createServer } = await import('vite')
const server = await createServer({ configFile: join(root, 'vite.config.ts'), root: join(root, 'renderer') })
await server.listen()
const address = server.resolvedUrls.local[0]
console.log(`The page comes from ${address} and reloads when its sources change.`)
const code = await runShell({ ...workbenchEnvironment(), WEBUI_FRONTEND_BASE_URL: address })
await server.close()
process.exit(code)
