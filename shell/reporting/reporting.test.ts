/*
 * Runs the assembled application against two local receivers and checks crash reports and usage
 * events together. A backend start that fails and a notice from the page must each produce a crash
 * report, and the usage events must arrive although the application quits right after the last
 * one. The configuration comes in through `env`, the test plays the page through the options of
 * the fake window, and the log file is read at the end.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createApplication } from '../application'
import { createFakeRuntime, type FakeWindow } from '../desktop-runtime/fake-runtime.fixture'
import { createStartUp } from '../start-up'
import { freePort } from '../system/free-port.fixture'
import { createReportReceiver } from './report-receiver.fixture'

test('what a page and a failed start report reaches the services that are configured, and the quit waits for it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'reporting-'))
  // Analytics accepts only an https address, whereas the crash DSN may be plain http.
  const usage = await createReportReceiver({ secure: true })
  const crashes = await createReportReceiver()
  onTestFinished(() => {
    usage.close()
    crashes.close()
    rmSync(folder, { recursive: true, force: true })
  })
  mkdirSync(join(folder, 'payload/backend'), { recursive: true })
  // This version comes back in the release and in app_version.
  writeFileSync(join(folder, 'package.json'), '{ "version": "1.2.3", "shellContract": 2 }')
  const runtime = createFakeRuntime({ folders: { appData: join(folder, 'roaming') } })
  const application = createApplication({
    runtime,
    applicationFolder: folder,
    scriptsFolder: import.meta.dirname,
    env: {
      XDG_DATA_HOME: folder,
      WEBUI_EDGE_AGENT_DISABLE: '1',
      // A start that cannot succeed, and names the place that it failed at.
      WEBUI_DESKTOP_BACKEND_REPO_ROOT: join(folder, 'payload'),
      WEBUI_DESKTOP_RUNTIME_PYTHON: join(folder, 'no-python'),
      WEBUI_DESKTOP_BACKEND_PORT: String(await freePort()),
      GA_ENABLED: '1',
      GA_COLLECTION_URL: usage.address,
      GA_MEASUREMENT_ID: 'G-1',
      GA_API_SECRET: 'usage-secret',
      SENTRY_DSN: `${crashes.address.replace('//', '//crashkey@')}/7`,
    },
  })
  await createStartUp(application).run()
  const { onNotice, bridgeValues } = (runtime.windows()[0] as FakeWindow).options
  // `toEqual` admits no further value, so the DSN must not be handed to the page.
  expect(bridgeValues().sentry).toEqual({
    enabled: true,
    environment: 'production',
    release: 'vantorel-robotics@1.2.3',
  })
  onNotice('captureRendererError', { message: 'page failure' })
  await vi.waitFor(() => expect(crashes.received).toHaveLength(2), 10_000)
  // Sorted, because the test does not rely on which failure arrives first.
  expect(crashes.received.map(({ body }) => /SidecarStartupError|page failure/.exec(body)?.[0]).sort()).toEqual([
    'SidecarStartupError',
    'page failure',
  ])

  onNotice('setAnalyticsUser', { userId: 'ann' })
  onNotice('trackAnalyticsEvent', { name: 'task_run_start', params: { project_id: 'p1' } })
  // Follows the last event at once, before its one-second timer can fire, so the exit has to wait
  // for the flush in the shutdown.
  runtime.quit()
  await vi.waitFor(() => expect(runtime.record.exitCode).toBe(0), 10_000)
  // The two events differ in their user, so they come in separate requests.
  const events = usage.received.flatMap(({ body }) => JSON.parse(body).events)
  expect(events.map(({ name }) => name)).toEqual(['first_app_start', 'task_run_start'])
  expect(events[1].params).toMatchObject({ project_id: 'p1', account: 'ann', app_version: '1.2.3', language: 'en-US' })
  const log = readFileSync(join(application.layout().logsRoot, 'electron-main.log'), 'utf8')
  expect(log).toContain('GA analytics initialized')
  expect(log).not.toMatch(/usage-secret|crashkey/)
})
