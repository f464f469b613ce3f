import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright'
import type { createApplication } from './application.fixture'

type Application = Awaited<ReturnType<typeof createApplication>>

/** What the one who steers from afar does, and how the agent itself fails. */
type Deed = 'join' | 'drive' | 'rest' | 'lose' | 'leave' | 'hang' | 'refuse'

/**
 * The simulated edge agent on a port of its own, so that several workbenches can run side by side; the real one has a
 * fixed port. It ends with the workbench.
 */
export async function startEdgeAgent({ folder: ownFolder, port }: Application) {
  const folder = join(ownFolder, 'edge-agent')
  cpSync(join(import.meta.dirname, '../simulator/edge-agent'), folder, { recursive: true })
  const agent = spawn(join(folder, 'edge_agent'), {
    cwd: folder,
    env: { ...process.env, SIMULATED_EDGE_PORT: '0', WEBUI_BACKEND_BASE_URL: `https://127.0.0.1:${port}` },
  })
  const [line] = await once(agent.stdout, 'data')
  const address = `http://127.0.0.1:${String(line).trim().split(' ').at(-1)}`

  return {
    /** For the shell. */
    environment: { WEBUI_EDGE_BASE_URL: address, WEBUI_EDGE_AGENT_ROOT: folder },
    /** Leads the page here, which looks for the agent at its fixed port. */
    async serve(page: Page) {
      await page.route('http://127.0.0.1:63301/**', (route) => {
        const { pathname } = new URL(route.request().url())
        return route.continue({ url: `${address}${pathname}` })
      })
    },
    async operator(deed: Deed, details: Record<string, string> = {}) {
      const reply = await fetch(`${address}/simulator/operator`, {
        method: 'POST',
        body: JSON.stringify({ deed, ...details }),
      })
      const { code, message } = (await reply.json()) as { code: number; message: string }
      if (code !== 200) throw new Error(`The operator cannot ${deed}: ${message}`)
    },
    async open() {
      await fetch(`${address}/api/v1/edge/remote/start`, { method: 'POST', body: '{ "audience": "private" }' })
    },
    /** Whether somebody could still come in. */
    async isOpen() {
      const reply = await fetch(`${address}/api/v1/edge/status`)
      return ((await reply.json()) as { result: { remoteEnabled: boolean } }).result.remoteEnabled
    },
    signal: (name: NodeJS.Signals) => agent.kill(name),
  }
}
