/*
 * Runs the remote page in a browser against a pretended backend, agent and desktop shell. All
 * three are made anew before each test, which adjusts them and then calls open() to connect them
 * and render the page. Later changes go through the agent object or through variables that the
 * answers read at each request. The page learns of them only when it asks again, hence the
 * generous timeouts.
 */
import { StrictMode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render, renderHook } from 'vitest-browser-react'
import type { EdgeAgentAnswer } from '../../../../contract/webui'
import { useActiveTaskNavigation } from '../../shared/arms/activeTaskNavigation'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { dismissToast } from '../../shared/kit/toast'
import { connectBackend, nobodyThere } from '../backend.fixture'
import { RemoteTeleopPage } from './RemoteTeleopPage'

/**
 * Enough for the service to open: two cameras, and a follower whose port is also in the list of
 * serial ports. The tests for missing devices take one of these away.
 */
const SETUP = {
  robot_type: 'so101_follower',
  robot_id: 'so101_follower',
  robot_port: 'COM4',
  camera_front_index: 0,
  camera_wrist_index: 1,
}

/** The agent as the page and the shell meet it, and whether it does what it is told. */
let agent: {
  /**
   * Reported as remoteEnabled by both the status and the identity.
   */
  open: boolean
  operator: boolean
  /**
   * When false, a request to leave is answered as usual, but the operator stays.
   */
  heedsLeave: boolean
  heedsStop: boolean
  /**
   * With 'gone' nobody answers at the agent's address; with 'hanging' its answer does not come in
   * time.
   */
  silent: '' | 'gone' | 'hanging'
}
let answers: Parameters<typeof connectBackend>[0]
let shell: Record<
  'edgeAgentStart' | 'edgeAgentStop' | 'edgeAgentRefreshIdentity',
  ReturnType<typeof vi.fn<() => Promise<EdgeAgentAnswer>>>
>
/**
 * The code that the shell has on record; empty for a new installation.
 */
let storedCode: string

/**
 * Works from the agent as it is at the moment of the request. The two silences fail differently
 * because the page must tell them apart: one reads Off, the other Unavailable.
 */
const status = () => {
  if (agent.silent === 'gone') nobodyThere()
  if (agent.silent) throw new DOMException('no answer', 'TimeoutError')
  // Without an operator, both keys are missing rather than false or empty.
  const peer = agent.operator ? { ready: true, sessionId: 'session-of-maya' } : {}
  return { runMode: 'auto', remoteEnabled: agent.open, step: agent.open ? 'waiting-select' : 'idle', ...peer }
}

beforeEach(() => {
  setLanguage('en')
  storedCode = 'ABCDEFGHJKLM'
  agent = { open: false, operator: false, heedsLeave: true, heedsStop: true, silent: '' }
  answers = {
    'GET /api/setup': SETUP,
    'GET /api/setup/cameras/stable-id-check?thorough=true': { all_found: true, roles: [] },
    'GET /api/setup/serial-ports': [{ path: 'COM4' }],
    'GET /api/control/arm/status': { connected: false, mode: 'idle' },
    'GET /api/control/video/rtp/sessions': { sessions: [] },
    'GET /api/remote-teleop/sessions': { sessions: [] },
    'GET /api/remote-teleop/current-control': () => ({ operatorName: 'Maya Lindt', controlMode: 'leader' }),
    'POST /api/control/video/rtp/stop-active': {},
    'GET /api/v1/edge/status': status,
    'POST /api/v1/edge/leave': () => {
      if (agent.heedsLeave) agent.operator = false
      return status()
    },
  }
  shell = {
    edgeAgentStart: vi.fn(async () => {
      agent.open = true
      return { ok: true, pairingCode: 'ABCDEFGHJKLM' } as const
    }),
    edgeAgentStop: vi.fn(async () => {
      // A stop that is heeded sends the operator away too; ending a session falls back on this
      // when leaving does not help.
      if (agent.heedsStop) Object.assign(agent, { open: false, operator: false })
      return { ok: true } as const
    }),
    edgeAgentRefreshIdentity: vi.fn(async () => ({ ok: true, pairingCode: 'NPQRSTUVWXYZ' }) as const),
  }
})

/**
 * Comes after a test has set up its agent and answers. StrictMode runs effects twice on mounting,
 * so a step meant to happen once per visit shows up here if it is done twice.
 */
async function open() {
  const { trackAnalyticsEvent } = connectBackend(answers)
  const edgeAgentIdentity = async () => ({
    runMode: 'auto',
    remoteEnabled: agent.open,
    pairingCode: storedCode,
    deviceId: 'edge-1',
  })
  // What is already on the bridge stays, and only the agent's functions are put over it.
  vi.stubGlobal('webui', { ...window.webui, ...shell, edgeAgentIdentity })
  await render(
    <StrictMode>
      <RemoteTeleopPage />
      <ToastPortal />
    </StrictMode>,
  )
  return { trackAnalyticsEvent }
}

/**
 * Locators search anew at each use, so they can be made before anything is rendered.
 */
const headline = page.getByRole('status').first()
/**
 * The switch is one control whose name follows the state: Enable while off, Cancel while opening,
 * Disable while on.
 */
const enable = page.getByRole('switch', { name: 'Enable Remote Service' })
const disable = page.getByRole('switch', { name: 'Disable Remote Service' })
const endSession = page.getByRole('button', { name: 'End session' })

test('the service opens, tells who comes, and closes only after a question while somebody is there', async () => {
  const { trackAnalyticsEvent } = await open()
  await enable.click()
  await expect.element(headline).toHaveTextContent('Connectable')
  await vi.waitFor(() =>
    expect(trackAnalyticsEvent).toHaveBeenCalledWith(
      'remote_service_result',
      expect.objectContaining({ success: true, device_hash: 'b35902f6' }),
    ),
  )
  agent.operator = true
  // Title and name are neighbouring elements without a blank between them, hence the joined text.
  await expect.element(headline).toHaveTextContent('ConnectedMaya Lindt')
  await disable.click()
  await page.getByRole('button', { name: 'Cancel' }).click()
  expect(shell.edgeAgentStop).not.toHaveBeenCalled()
  await disable.click()
  // The button in the bar has the same name, so this one is looked up inside the dialog.
  await page.getByRole('dialog').getByRole('button', { name: 'End session' }).click()
  await expect.element(headline).toHaveTextContent('Off')
  expect(agent).toMatchObject({ open: false, operator: false })
})

test.each([
  { what: 'a refused stop', answer: { ok: false as const, code: 15004, message: 'timed out' } },
  { what: 'a stop that changes nothing', answer: { ok: true as const } },
])('after $what the service still counts as open, and can be closed again', async ({ answer }) => {
  agent.open = true
  // Holds for one call only, so the second press below reaches the ordinary stop and does close
  // the service.
  shell.edgeAgentStop.mockResolvedValueOnce(answer)
  await open()
  await expect.element(headline).toHaveTextContent('Connectable')
  await disable.click()
  // Even an ok is not taken at its word: the agent still reports itself open, so the page has to
  // complain.
  await expect.element(page.getByRole('alert'), { timeout: 8000 }).toHaveTextContent('could not be stopped')
  await expect.element(headline).toHaveTextContent('Connectable')
  await disable.click()
  await expect.element(headline).toHaveTextContent('Off')
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('an opening that is called off leaves nothing open, however late the start comes', async () => {
  // Replaced by the resolve function once the start is called; it lets the test decide when the
  // start completes.
  let finishStart = () => {}
  shell.edgeAgentStart.mockImplementation(async () => {
    await new Promise<void>((resolve) => {
      finishStart = resolve
    })
    agent.open = true
    return { ok: true, pairingCode: 'ABCDEFGHJKLM' }
  })
  await open()
  await enable.click()
  await expect.element(headline).toHaveTextContent('Preparing')
  // Before this call, finishStart would do nothing and the start would hang for good.
  await vi.waitFor(() => expect(shell.edgeAgentStart).toHaveBeenCalled())
  await page.getByRole('switch', { name: 'Cancel' }).click()
  await vi.waitFor(() => expect(shell.edgeAgentStop).toHaveBeenCalled())
  finishStart()
  // The first stop belongs to the cancel, the second to the start that came through after it.
  // Without the second, the agent would be left open.
  await vi.waitFor(() => expect(shell.edgeAgentStop).toHaveBeenCalledTimes(2))
  await expect.element(enable).toBeVisible()
  expect(agent.open).toBe(false)
})

test('who cannot be sent away loses the whole service', async () => {
  // The agent answers the request to leave but keeps the operator, so End session can succeed only
  // by stopping the service.
  Object.assign(agent, { open: true, operator: true, heedsLeave: false })
  await open()
  await endSession.click()
  await expect.element(headline, { timeout: 8000 }).toHaveTextContent('Off')
  expect(agent.operator).toBe(false)
})

test('ending a session keeps the service open, and is over when the arm is let go', async () => {
  // The arm reports for itself: the operator leaves the agent at once, yet the session lasts until
  // the arm is no longer connected.
  let connected = true
  answers['GET /api/control/arm/status'] = () => ({ connected, mode: 'following' })
  Object.assign(agent, { open: true, operator: true })
  await open()
  await endSession.click()
  // Only the arm is still held here, and that alone is enough for the alert and for Controlling to
  // stay.
  await expect.element(page.getByRole('alert'), { timeout: 13_000 }).toHaveTextContent('could not be stopped')
  await expect.element(headline).toHaveTextContent('Controlling')
  connected = false
  await expect.element(headline, { timeout: 8000 }).toHaveTextContent('Connectable')
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  // The agent did let the operator go, so the service must not be stopped as a last resort.
  expect(shell.edgeAgentStop).not.toHaveBeenCalled()
  // That it took long is no trouble of the next session.
  agent.operator = true
  await expect.element(headline).toHaveTextContent('ConnectedMaya Lindt')
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('an agent that falls silent is no closed service, and the backend tells who has the arm', async () => {
  let connected = false
  answers['GET /api/control/arm/status'] = () => ({ connected, mode: 'following' })
  // The service is open, but the page never gets to hear it from the agent.
  Object.assign(agent, { open: true, silent: 'hanging' })
  await open()
  await expect.element(headline, { timeout: 8000 }).toHaveTextContent('Unavailable')
  await expect.element(page.getByRole('button', { name: 'Retry' })).toBeVisible()
  // Whoever leaves now closes the service first.
  expect((await renderHook(useActiveTaskNavigation)).result.current.guard).not.toBeNull()
  // The agent remains silent; state and name now come from the backend's arm status and its
  // current-control answer.
  connected = true
  await expect.element(headline, { timeout: 8000 }).toHaveTextContent('ControllingMaya Lindt')
  await expect.element(endSession).toBeVisible()
  // The stop turns the hanging agent into one that is gone and frees the arm. Both are needed for
  // Off, since hanging alone reads Unavailable and a connected arm reads Controlling.
  shell.edgeAgentStop.mockImplementation(async () => {
    agent.silent = 'gone'
    connected = false
    return { ok: true }
  })
  await endSession.click()
  await expect.element(headline, { timeout: 8000 }).toHaveTextContent('Off')
})

test('a crashed agent is a closed service that can be opened, and a double click opens or closes it once', async () => {
  Object.assign(agent, { open: true })
  await open()
  await expect.element(headline).toHaveTextContent('Connectable')
  // The agent vanishes without a stop having been asked for, and the page must still offer to open
  // the service.
  Object.assign(agent, { open: false, silent: 'gone' })
  await expect.element(headline).toHaveTextContent('Off')
  agent.silent = ''
  // The second press lands on whatever the switch has become by then, and must not undo the
  // opening.
  await enable.dblClick()
  await expect.element(headline).toHaveTextContent('Connectable')
  expect(shell.edgeAgentStop).not.toHaveBeenCalled()
  await disable.dblClick()
  await expect.element(headline).toHaveTextContent('Off')
  // Still the one start from above: the second press on Disable has not opened the service again.
  expect(shell.edgeAgentStart).toHaveBeenCalledOnce()
})

test('why a session broke off is told once', async () => {
  // Starts out as a running session, which the page sees before it ends.
  const session = {
    session_id: 's1',
    started_at: '2026-01-05T09:00:00Z',
    ended_at: null as string | null,
    end_reason: '',
  }
  // Hands out a copy each time, so that a later change to the session cannot reach an answer the
  // page already holds.
  const readSessions = vi.fn(() => ({ sessions: [{ ...session }] }))
  answers['GET /api/remote-teleop/sessions'] = readSessions
  agent.open = true
  await open()
  await expect.element(headline).toHaveTextContent('Connectable')
  Object.assign(session, { ended_at: '2026-01-05T09:01:00Z', end_reason: 'arm_lost' })
  agent.open = false
  const notice = page.getByText('Error: arm disconnected. The remote service was interrupted.')
  await expect.element(notice, { timeout: 8000 }).toBeVisible()
  await expect.element(headline).toHaveTextContent('Off')
  dismissToast()
  // Counting starts over, and two more reads are awaited: by then the page has met the same ended
  // session again, and a repeated notice would have shown.
  readSessions.mockClear()
  await vi.waitFor(() => expect(readSessions).toHaveBeenCalledTimes(2), 8000)
  await expect.element(notice).not.toBeInTheDocument()
})

test.each([
  { lacks: 'a camera', change: { camera_wrist_index: null }, reason: 'camera_required' },
  { lacks: 'a follower', change: { robot_port: '' }, reason: 'follower_required' },
])('without $lacks the service stays closed', async ({ change, reason }) => {
  // Just one device is taken away, so the reason reported below can only come from that one.
  answers['GET /api/setup'] = { ...SETUP, ...change }
  const { trackAnalyticsEvent } = await open()
  await enable.click()
  await expect.element(page.getByText('before enabling the remote service')).toBeVisible()
  expect(shell.edgeAgentStart).not.toHaveBeenCalled()
  // A refusal is reported as a result too, although the shell was never asked to start.
  expect(trackAnalyticsEvent).toHaveBeenCalledWith(
    'remote_service_result',
    expect.objectContaining({ success: false, failure_reason: reason }),
  )
})

test('a new installation gets one code at the first visit, and a new one only while nobody can come in', async () => {
  storedCode = ''
  await open()
  const code = page.getByText('NPQRSTUVWXYZ')
  await expect.element(code).toBeVisible()
  // Exactly one request, although StrictMode mounts the page twice; a second one would ask for yet
  // another code.
  expect(shell.edgeAgentRefreshIdentity).toHaveBeenCalledTimes(1)
  const refresh = page.getByRole('button', { name: 'Refresh' })
  // This refresh fails, and the code shown before must stay beside the alert.
  shell.edgeAgentRefreshIdentity.mockResolvedValueOnce({ ok: false, reason: 'pairing-code-not-stored' })
  await refresh.click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  await expect.element(code).toBeVisible()
  await enable.click()
  await expect.element(headline).toHaveTextContent('Connectable')
  // With the service on, the code is in use and cannot be replaced.
  await expect.element(refresh).toBeDisabled()
})
