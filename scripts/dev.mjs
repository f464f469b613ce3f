/*
 * Starts the workbench with its page served from source by Vite, while shell and simulator are
 * built first.
 */
import { join } from 'node:path'
import { build } from './build.mjs'
import { root, setUp } from './setup.mjs'
import { refuseBusyPort, refuseSecondStart, runWorkbench } from './workbench.mjs'

await refuseSecondStart()
await setUp()
await refuseBusyPort()
await build({ page: false })
const { createServer } = await import('vite')
const server = await createServer({ configFile: join(root, 'vite.config.ts'), root: join(root, 'renderer') })
// The local address below is known only once the server listens.
await server.listen()
const [address] = server.resolvedUrls.local
console.log(`The page comes from ${address} and reloads when its sources change.`)
await runWorkbench({ WEBUI_FRONTEND_BASE_URL: address })
