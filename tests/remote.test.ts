/*
 * Plays a distant operator who joins through an edge agent, and checks that the arm is given up
 * however the session ends: by unplugging, leaving, a killed shell or an agent that does not
 * cooperate. openRemoteScreen brings each test to the same point, an open service with its pairing
 * code. From there the tests steer the agent from outside and wait for the access state that the
 * page shows.
 */
import { expect, test } from 'vitest'
import { createApplication, eventually, reloadBesideArms, untilReady } from './application.fixture'
import { startEdgeAgent } from './edge-agent.fixture'

async function openRemoteScreen(application: Awaited<ReturnType<typeof createApplication>>) {
  const agent = await startEdgeAgent(application)
  const shell = application.start(agent.environment)
  const page = await shell.window()
  await untilReady(page)
  await agent.serve(page)
  await application.backend('POST', '/api/projects/project_sorting/open', {})
  await application.backend('PATCH', '/api/preferences', { language: 'en' })
  await page.evaluate('location.hash = "#/remote"')
  // A new hash alone loads nothing anew; the reload makes the page start on the remote screen with
  // the language just saved.
  await page.reload()
  const access = (state: string) => page.locator(`[data-access=${state}]`).waitFor()
  await page.getByRole('switch', { name: 'Enable Remote Service' }).click()
  await access('open')
  return { agent, shell, page, access, pairingCode: (await page.locator('output').textContent()) ?? '' }
}

test('somebody far away moves the arm until it is unplugged, and the records tell it', async () => {
  await using application = await createApplication()
  const { agent, page, access, pairingCode } = await openRemoteScreen(application)
  // The refused attempt comes first, so the join below also shows that a wrong code does not spoil
  // the right one.
  await expect(agent.operator('join', { pairingCode: 'WRONGCODE222' })).rejects.toThrow('pairing code')
  await agent.operator('join', { pairingCode, name: 'Maya Lindt' })
  await access('connected')
  await agent.operator('drive', { controlMode: 'leader' })
  await access('controlling')
  await page.locator('.remote-state', { hasText: 'Maya Lindt' }).waitFor()

  // An empty list of ports is how the simulated world unplugs the arm.
  await application.backend('PATCH', '/simulator/world', { ports: [] })
  await access('closed')
  await page.getByText('Error: arm disconnected.').waitFor()
  await page.getByRole('tab', { name: 'Session Records' }).click()
  // nth counts from 0, so this passes over the first row of the table.
  const latest = page.getByRole('row').nth(1)
  await latest.getByText('Arm lost').waitFor()
  await latest.getByRole('button', { name: 'View details' }).click()
  await page.getByText('Operator Maya Lindt connected').waitFor()
})

test('leaving closes the service, even when its agent hangs', async () => {
  await using application = await createApplication()
  const { agent, page, access, pairingCode } = await openRemoteScreen(application)
  await agent.operator('join', { pairingCode })
  await access('connected')
  // SIGSTOP freezes the process without ending it. It can no longer answer or quit by itself, so
  // leaving must work without its help.
  agent.signal('SIGSTOP')
  await page.getByRole('tab', { name: 'Session Records' }).click()
  await page.getByRole('button', { name: 'Stop and leave' }).click()
  await page.getByRole('heading', { name: 'Control Sessions' }).waitFor()
  // Nothing is left that could still let somebody at the arm.
  expect(application.processes().filter(({ command }) => command.includes('edge_agent'))).toEqual([])
})

test('a session ends with the workbench, and the next start lets nobody in again', async () => {
  await using application = await createApplication()
  const { agent, shell, access, pairingCode } = await openRemoteScreen(application)
  await agent.operator('join', { pairingCode })
  await access('connected')
  // SIGKILL cannot be caught, so the shell gets no chance to close the session. The check below
  // confirms that it really stayed open, without which the next start would have nothing to clear
  // up.
  shell.kill('SIGKILL')
  await shell.exited
  expect(await agent.isOpen()).toBe(true)

  const next = application.start(agent.environment)
  const page = await next.window()
  await untilReady(page)
  // Asked once and without polling: by the time the new window is ready, the old session must
  // already be closed. The arm itself may follow a little later, so that is polled.
  expect(await agent.isOpen()).toBe(false)
  const arm = async () => (await application.backend('GET', '/api/control/arm/status')).body
  await eventually('an arm that nobody has', async () => (await arm()).includes('"connected":false'))

  await agent.serve(page)
  await agent.open()
  // From wherever the operator was, a page that is loaded shows who may come to the arm.
  expect(await page.evaluate('location.hash')).not.toBe('#/remote')
  await page.reload()
  await page.getByRole('switch', { name: 'Disable Remote Service' }).waitFor()
  // SIGTERM, unlike the SIGKILL above, leaves time for an orderly end, so here the session must be
  // closed as soon as the shell has exited.
  next.kill('SIGTERM')
  expect(await next.exited).toBe(0)
  expect(await agent.isOpen()).toBe(false)
})

test.each(['hang', 'refuse'] as const)('an agent that would %s keeps nobody at the arm', async (mood) => {
  await using application = await createApplication()
  const { agent, page, access, pairingCode } = await openRemoteScreen(application)
  await agent.operator('join', { pairingCode })
  await agent.operator('drive')
  await access('controlling')
  // Set only once the operator is in control, so that joining and driving still work and just the
  // ending meets the trouble.
  await agent.operator(mood)
  // A page that comes later may have only the backend's word that somebody drives.
  await reloadBesideArms(page)
  await access('controlling')
  await page.getByRole('button', { name: 'End session' }).click()
  const agents = () => application.processes().filter(({ command }) => command.includes('edge_agent'))
  // The agent's process has to be gone within 6000 ms, whether it hangs or refuses.
  await eventually('the end of the agent', () => agents().length === 0, 6000)
  await access('closed')
})
