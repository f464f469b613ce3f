/*
 * Takes a fresh project through the device setup: choosing the arm, binding both ports, then
 * placing two cameras. The page is worked by clicks, while `ask` prepares the project, pulls the
 * cable in the simulated world and reads the setup that was stored in the end.
 */
import { expect, test } from 'vitest'
import { createApplication, untilReady } from './application.fixture'

test('a new project’s arms and cameras are connected, and a cable pulled in between is told', async () => {
  await using application = await createApplication({ scenario: 'first-run' })
  const ask = async (method: string, path: string, body?: unknown) =>
    JSON.parse((await application.backend(method, path, body)).body).result
  const shell = application.start()
  const page = await shell.window()
  await untilReady(page)
  await ask('PATCH', '/api/preferences', { language: 'en' })
  const { project_id } = await ask('POST', '/api/projects', { name: 'Bricks', project_type: 'ai_training' })
  await ask('POST', `/api/projects/${project_id}/open`, {})
  await page.evaluate('location.hash = "#/device"')
  // Starts the page anew, now with the language and the open project that were set behind its
  // back.
  await page.reload()
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const row = (port: string) => page.getByRole('listitem').filter({ hasText: port })

  await button(/SOARM/).click()
  await button(/SOARM.*Selected/).waitFor()
  await button('Next').click()
  await button('Skip to setup').click()

  await button('Rescan').click()
  await row('/dev/ttyACM1')
    .getByRole('button', { name: /^Bind to leader/ })
    .click()
  await row('/dev/ttyACM1').getByText('Bound').waitFor()

  // Read once and used for both changes: pulling the cable and plugging it in again differ in
  // `connected` of one port, and the other ports go back as they were.
  const { ports } = await ask('GET', '/simulator/world')
  const withLeader = (connected: boolean) => ({
    ports: ports.map((port: { path: string }) => (port.path === '/dev/ttyACM1' ? { ...port, connected } : port)),
  })
  await ask('PATCH', '/simulator/world', withLeader(false))
  // The page is told of the missing cable by a new scan, so each change of the world is followed
  // by one.
  await button('Rescan').click()
  await page.getByText('The bound port was not found in the latest scan.').waitFor()
  await ask('PATCH', '/simulator/world', withLeader(true))
  await button('Rescan').click()
  // Asking for the follower alone shows that the leader's binding has outlived the pulled cable.
  await page.getByText('Connect the follower USB, then scan and bind it.').waitFor()
  await row('/dev/ttyACM0')
    .getByRole('button', { name: /^Bind to follower/ })
    .click()
  await page.getByText('Leader and follower are bound.').waitFor()

  await button(/Bind cameras/).click()
  await button('Use this layout').click()
  const place = (name: string) => page.getByRole('group', { name, exact: true })
  await place('1 Top Camera').getByRole('button').first().click()
  // The first camera went to the top place, so the last button that can still be pressed gives the
  // side another one: /dev/video0 and /dev/video2 in the check below.
  await place('2 Side Camera').getByRole('button', { disabled: false }).last().click()
  // Next can be pressed once the step is complete, so the stored setup is read after that.
  await page.getByRole('navigation').getByRole('button', { name: 'Next', disabled: false }).waitFor()

  const { readiness, ...setup } = await ask('GET', '/api/setup')
  expect(readiness).toEqual({ model: true, ports: true, calibration: false, teleop: false, camera: true })
  expect([setup.leader_port, setup.robot_port]).toEqual(['/dev/ttyACM1', '/dev/ttyACM0'])
  expect([setup.camera_front_index, setup.camera_wrist_index]).toEqual(['/dev/video0', '/dev/video2'])
})
