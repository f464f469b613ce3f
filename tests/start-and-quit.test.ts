/*
 * Checks what outlives a shell, depending on how it ends. After an orderly quit the data remain
 * and no process does; after a kill a backend may be left over, and the next start has to deal
 * with it. Both tests start a second shell on the same application to see this.
 */
import { expect, test } from 'vitest'
import { callApi } from './api-client.fixture'
import { createApplication, eventually, untilReady } from './application.fixture'

test('a project made in the window is there after a restart, and a quit leaves nothing running', async () => {
  await using application = await createApplication()

  const first = application.start()
  const page = await first.window()
  await untilReady(page)
  await callApi(page, 'createProject', { name: 'Fold towels', project_type: 'ai_training' })
  first.kill('SIGTERM')
  expect(await first.exited).toBe(0)
  expect(application.processes()).toEqual([])

  const second = application.start()
  const again = await second.window()
  await untilReady(again)
  expect(JSON.stringify(await callApi(again, 'getProjects'))).toContain('Fold towels')
})

test('a killed shell takes its browser along, and the next start leaves one backend', async () => {
  await using application = await createApplication()

  const first = application.start()
  const page = await first.window()
  await untilReady(page)
  const [orphan] = application.backends()
  first.kill('SIGKILL')
  await first.exited
  // Polled, since the browser ends only after its shell; the one process still allowed is the
  // orphaned backend.
  await eventually('the end of the browser', () => application.processes().length <= 1)

  const second = application.start()
  await untilReady(await second.window())
  const backends = application.backends()
  expect(backends).toHaveLength(1)
  // A different process id shows that the old backend was replaced, not taken over.
  expect(backends[0]!.pid).not.toBe(orphan!.pid)
})
