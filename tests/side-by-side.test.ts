/*
 * Puts several programs on one computer in each other's way: workbenches that want the same remote
 * service, and strangers that hold the ports first. The agent's port is fixed, so the tests run
 * only if it is free when the file is loaded. open starts a workbench with its own copy of the
 * agent, agent speaks to whichever agent holds the port, and listenAt takes a port and keeps what
 * it hears. The pages' requests carry a language of their own, by which heard tells them from
 * those of other tests.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { test as base, expect } from 'vitest'
import { probePort } from '../shell/backend/port-ownership'
import { createApplication, eventually, untilReady } from './application.fixture'

/** Where every edge agent of this computer listens. */
const AGENT_PORT = 63301
/**
 * A probe that resolves counts as a free port and one that rejects as a taken one. It is awaited
 * at the top level because runIf needs the answer while the tests are being declared.
 */
const isFree = await probePort('127.0.0.1', AGENT_PORT).then(
  () => true,
  () => false,
)
/** Whoever has a workbench open beside the tests keeps his remote service. */
const test = base.runIf(isFree)

/** The language that this test's own pages ask in, by which their requests are known anywhere. */
const OWN = 'eo'

type Application = Awaited<ReturnType<typeof createApplication>>

/** With an edge agent of its own, as an installed workbench has it. */
async function open(application: Application) {
  const agentFolder = join(application.folder, 'edge-agent')
  cpSync(join(import.meta.dirname, '../simulator/edge-agent'), agentFolder, { recursive: true })
  const shell = application.start({ WEBUI_EDGE_AGENT_DISABLE: '', WEBUI_EDGE_AGENT_ROOT: agentFolder })
  const page = await shell.window()
  // Set before the reload, so that the requests of the remote screen carry the mark too.
  await page.setExtraHTTPHeaders({ 'Accept-Language': OWN })
  await untilReady(page)
  await application.backend('POST', '/api/projects/project_sorting/open', {})
  await application.backend('PATCH', '/api/preferences', { language: 'en' })
  // Waits until the shell has logged its attempt to provide an agent; only then is the remote
  // screen opened.
  await application.logged('edge-agent ensure: ')
  await page.evaluate('location.hash = "#/remote"')
  await page.reload()
  const service = page.getByRole('switch', { name: 'Enable Remote Service' })
  await service.waitFor()
  return { page, service, shell }
}

async function agent(path: string, body?: object) {
  // Without a body the options stay undefined and fetch sends a GET; with one it is a POST.
  const options = body && { method: 'POST', body: JSON.stringify(body) }
  const reply = await fetch(`http://127.0.0.1:${AGENT_PORT}${path}`, options)
  return ((await reply.json()) as { result: { sessionId: string; pairingCode: string } }).result
}

const hasAccess = (page: Page, state: string) => page.locator(`[data-access=${state}]`).waitFor()

test('of two workbenches only one has the remote service, and the other one never touches it', async () => {
  await using one = await createApplication()
  await using other = await createApplication()
  const first = await open(one)
  await first.service.click()
  await hasAccess(first.page, 'open')
  const { pairingCode } = await agent('/api/v1/edge/status')
  const { sessionId } = await agent('/simulator/operator', { deed: 'join', pairingCode })
  await hasAccess(first.page, 'connected')

  const second = await open(other)
  await second.service.click()
  await second.page.getByText('Another open Vantorel Robotics window on this computer').waitFor()
  second.shell.kill('SIGTERM')
  expect(await second.shell.exited).toBe(0)
  // The same session and code as before: neither the second workbench's attempt nor its quit has
  // disturbed the operator of the first.
  expect(await agent('/api/v1/edge/status')).toMatchObject({ sessionId, pairingCode })

  // Opened while the first workbench still has the service, so its page must cope with the port
  // becoming free later, without a restart.
  const again = await open(other)
  first.shell.kill('SIGTERM')
  expect(await first.shell.exited).toBe(0)
  await again.service.click()
  await hasAccess(again.page, 'open')
  // The code is asked for again, since another workbench's service now answers on the port.
  await agent('/simulator/operator', { deed: 'join', pairingCode: (await agent('/api/v1/edge/status')).pairingCode })
  await hasAccess(again.page, 'connected')
})

/** Another user's program, where there can be one; it writes down whatever it hears. */
async function listenAt(port: number) {
  // An 'error' event without a listener would end the program, so a connection that breaks off is
  // ignored. Each piece of data is printed after 'heard ', which is where the output is split
  // later.
  const script = `require('node:net').createServer((socket) => socket.on('error', () => {}).on('data', (text) => console.log('heard ' + text)))
    .listen(${port}, '127.0.0.1', () => console.log('listening'))`
  // Only root may start a program as another user; for anyone else, or where getuid does not
  // exist, uid stays undefined and the program runs as the same user.
  const program = spawn(process.execPath, ['-e', script], { uid: process.getuid?.() === 0 ? 65534 : undefined })
  let said = ''
  program.stdout.on('data', (text) => (said += text))
  // The first output is 'listening', so the port is held once this returns. It must be free
  // beforehand: a program that fails to listen prints nothing here to wait for.
  await once(program.stdout, 'data')
  return {
    /** Without the pages of other tests, which look for an agent on the same port at the same time. */
    heard: () =>
      said
        .split('heard ')
        .slice(1)
        .filter((request) => request.includes(`Accept-Language: ${OWN}`) || !request.includes('Sec-Fetch-Mode')),
    // Called at the end of the scope that declared the listener with using, so the port is given
    // back even when a test fails.
    [Symbol.dispose]: () => void program.kill('SIGKILL'),
  }
}

test('a stranger on both ports hears nothing, and the operator learns of him', async () => {
  await using application = await createApplication()
  using onAgentPort = await listenAt(AGENT_PORT)
  const { page, service, shell } = await open(application)
  await service.click()
  await page.getByText('Another program on this computer').waitFor()

  // The backend has to die first, as its port can only be taken once it is free; the stranger must
  // then be there before the restart is clicked.
  for (const { pid } of application.backends()) process.kill(pid, 'SIGKILL')
  await eventually('a free port', () => application.backends().length === 0)
  using onBackendPort = await listenAt(application.port)
  const restart = page.locator('.backend-failure [data-variant="primary"]')
  await restart.click()
  await page.getByText('Another application is using the local backend port').waitFor()
  shell.kill('SIGTERM')
  expect(await shell.exited).toBe(0)
  expect([onAgentPort.heard(), onBackendPort.heard()]).toEqual([[], []])
})
