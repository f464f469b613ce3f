/*
 * Drives the whole device page in a real browser against a scripted backend. Each test adjusts two
 * shared objects, the stored setup and the table of replies, then opens the page and checks both
 * what is shown and which changes were sent. Replies can be swapped while the page is open, held
 * back to let answers arrive late, or made to fail after the setup was already altered. The
 * objects are rebuilt before each test, so adjustments must be made inside the test.
 */
import { StrictMode } from 'react'
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render, renderHook } from 'vitest-browser-react'
import { useKeyboardPlace } from '../../shared/hooks/useKeyboardPlace'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { notifyActiveProjectChanged } from '../../shared/project/projectEvents'
import { connectBackend, later, nobodyThere, pressAtOnce, refusal } from '../backend.fixture'
import { DevicePage } from './DevicePage'

/**
 * The starting point of the tests: a chosen model with the follower bound to /dev/a and the leader
 * not bound.
 */
const SO_ARMS = {
  robot_type: 'so101_follower',
  robot_model: 'SO101',
  leader_type: 'so101_leader',
  robot_port: '/dev/a',
  leader_port: '',
  readiness: { model: true },
}

/** What the backend holds; a save changes it unless a test says otherwise. */
let setup: Record<string, unknown>
/**
 * Replies by method and path, either a value or a function that is given the request's body. Tests
 * change entries after connecting, so the object has to be mutated then, not replaced.
 */
let answers: Parameters<typeof connectBackend>[0]

/**
 * Merges a saved body into the setup, so the next read returns it. Object.assign gives back the
 * setup itself, which makes the whole setup the reply to the save.
 */
const keep = (body: unknown) => Object.assign(setup, body)

beforeEach(() => {
  setLanguage('en')
  localStorage.clear()
  window.location.hash = '#/device'
  setup = { ...SO_ARMS }
  answers = {
    'GET /api/projects/active': { project_id: 'p1', project_type: 'ai_training' },
    'GET /api/setup': () => ({ ...setup }),
    'GET /api/setup/camera-access': {},
    'GET /api/calibration/active': {},
    'GET /api/calibration/latest': {},
    'GET /api/setup/verify-motion/active': {},
    'GET /api/setup/verify-motion/latest': {},
    'GET /api/setup/session-zero/active': null,
    'GET /api/setup/gravity-compensation/active': null,
    'GET /api/setup/serial-ports': ['/dev/a', '/dev/b'],
    'PUT /api/setup/profile': keep,
    'PUT /api/setup/ports': keep,
    'PUT /api/setup/camera': keep,
  }
})

/**
 * Connects the backend before rendering, so that the first reads already find the replies.
 * StrictMode runs effects twice in development, which puts their cleanup to the test as well.
 */
async function open() {
  const backend = connectBackend(answers)
  await render(
    <StrictMode>
      <main>
        <DevicePage />
      </main>
      <ToastPortal />
    </StrictMode>,
  )
  // Waits for the model step; a test whose page cannot get that far has to render by itself.
  await expect.element(page.getByRole('heading', { name: 'Choose device model' })).toBeVisible()
  return backend
}

/**
 * Goes from the model step to the ports step and leaves the guide dialog that opens there.
 */
async function openPorts() {
  const backend = await open()
  await button('Next').click()
  await button('Skip to setup').click()
  return backend
}

/**
 * Exact matching matters for plain names; where a label has changing parts, the tests pass a
 * pattern instead.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const alert = page.getByRole('alert')

test('arms are chosen by one press, once, and by none on the card that is chosen already', async () => {
  // With no port bound the change of arms goes through without the question that the next test
  // meets.
  setup.robot_port = ''
  const { changes } = await open()
  // The card stands for the SO-100 as well, which would come with nothing bound.
  await button(/SOARM/).click()
  // Native clicks do not wait for the button to be enabled as locator clicks do. Both land in the
  // same turn, before the page can redraw, and still only one save may go out.
  const card = button(/K330 DM/).element() as HTMLButtonElement
  card.click()
  card.click()
  await expect.element(button(/K330 DM.*Selected/)).toBeVisible()
  // The list is compared as a whole, so it also proves that pressing the card already chosen sent
  // nothing.
  expect(changes).toEqual([
    [
      'PUT /api/setup/profile',
      {
        robot_type: 'halvek_k330_dm_follower',
        robot_model: 'K330 DM',
        robot_id: 'halvek_k330_dm_follower',
        leader_type: 'polvo_arm_q57_leader',
        leader_id: 'polvo_arm_q57_leader',
      },
    ],
  ])
})

test('other arms do not take what was set up away unasked', async () => {
  setup.readiness = { model: true, calibration: true }
  const { changes } = await open()
  // The second click of the pair must not slip through the question that the first one raises.
  await button(/K330 DM/).dblClick()
  await expect.element(page.getByText('serial ports, cameras and calibration must be completed again')).toBeVisible()
  expect(changes).toEqual([])
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  await button(/K330 DM/).click()
  await button('Reconfigure').click()
  await expect.element(button(/K330 DM.*Selected/)).toBeVisible()
  // One save in total: the cancelled attempt left none behind, and the confirmed one was sent
  // once.
  expect(changes).toHaveLength(1)
})

test('a save that the backend does not hold afterwards has failed, and the screen shows what it holds', async () => {
  // The save is answered without an error, but the setup stays as it was, so reading it again
  // shows the leader still not bound.
  answers['PUT /api/setup/ports'] = {}
  const { trackAnalyticsEvent } = await openPorts()
  await button('Rescan').click()
  await button(/^Bind to leader/)
    .first()
    .click()
  await expect.element(alert).toHaveTextContent('The backend did not confirm the device setup was saved.')
  await expect.element(page.getByText('Waiting to Be Bound')).toBeVisible()
  await expect.element(button('Next')).toBeDisabled()
  expect(trackAnalyticsEvent).toHaveBeenCalledWith(
    'serial_bind_result',
    expect.objectContaining({ success: false, role: 'leader' }),
  )
})

test('a save whose answer got lost is none that failed', async () => {
  // The reverse case: the setup takes the change and only the answer fails. The binding shows up
  // when the setup is read again, so no alert may appear.
  answers['PUT /api/setup/ports'] = (body) => {
    keep(body)
    return nobodyThere()
  }
  await openPorts()
  await button('Rescan').click()
  await button(/^Bind to leader/)
    .first()
    .click()
  await expect.element(page.getByText('Leader and follower are bound.')).toBeVisible()
  await expect.element(alert).not.toBeInTheDocument()
})

test('arms that someone steers from afar are not bound anew', async () => {
  // An open remote session makes the page refuse the unbinding before any save is sent.
  answers['GET /api/v1/edge/status'] = { peerState: 'connected', sessionId: 's1' }
  const { changes } = await openPorts()
  await button(/^Unbind/).click()
  await expect.element(page.getByText('A remote control session is active.')).toBeVisible()
  expect(changes).toEqual([])
})

test('a change that was still being prepared does not reach the project that was opened meanwhile', async () => {
  // The question about the remote session stays open until give is called, which holds the
  // unbinding in its preparation.
  const remoteSession = later()
  answers['GET /api/v1/edge/status'] = () => remoteSession.answer
  const { changes } = await openPorts()
  await button(/^Unbind/).click()
  await expect.element(button(/^Unbind/)).toBeDisabled()
  notifyActiveProjectChanged('p2')
  await expect.element(page.getByRole('heading', { name: 'Choose device model' })).toBeVisible()
  remoteSession.give({})
  // That something does not happen cannot be polled for, so the test leaves a wrongly sent save
  // 200 ms to show up.
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect(changes).toEqual([])
})

test('a cable that was pulled is told at once, and no old word on the servos stands beside it', async () => {
  setup.leader_port = '/dev/b'
  // All six servos have answered in the stored check, which is what makes the arm ready as long as
  // its port is found.
  setup.leader_servo_check = { servos: [1, 2, 3, 4, 5, 6].map((id) => ({ id, responded: true })) }
  await openPorts()
  await expect.element(page.getByText('Arm ready')).toBeVisible()
  // A look that fails says nothing of the cable.
  answers['GET /api/setup/serial-ports'] = nobodyThere
  await button('Rescan').click()
  await expect.element(page.getByText('Arm ready')).not.toBeInTheDocument()
  // The stored verdict comes back with a scan that finds the port; no new servo check is needed.
  answers['GET /api/setup/serial-ports'] = ['/dev/a', '/dev/b']
  await button('Rescan').click()
  await expect.element(page.getByText('Arm ready')).toBeVisible()
  // Whatever was found before, the step looks again when it is opened.
  await button('Back').click()
  await expect.element(page.getByRole('heading', { name: 'Choose device model' })).toBeVisible()
  // Now the scan succeeds without /dev/b. Opening the step must be enough to notice it, so Rescan
  // is not pressed here.
  answers['GET /api/setup/serial-ports'] = ['/dev/a']
  await button(/Bind Serial Port/).click()
  await expect.element(page.getByText('The bound port was not found in the latest scan.')).toBeVisible()
  await expect.element(page.getByText('Arm ready')).not.toBeInTheDocument()
})

test('a look for the bound arms that hangs keeps nobody on the step', async () => {
  setup.leader_port = '/dev/b'
  setup.readiness = { model: true, ports: true }
  // Nobody ever resolves this answer, so the scan stays open for the rest of the test. Rescan is
  // locked by it, but Next is not.
  answers['GET /api/setup/serial-ports'] = later().answer
  const { requests } = await openPorts()
  await expect.poll(() => requests).toContain('GET /api/setup/serial-ports')
  await expect.element(button('Rescan')).toBeDisabled()
  await button('Next').click()
  await expect.element(page.getByRole('heading', { name: 'Robot arm calibration' })).toBeVisible()
})

test('a stopped servo check asks no further servo, keeps no verdict, and a late reply changes nothing', async () => {
  const second = later()
  const asked: unknown[] = []
  answers['POST /api/setup/servo-check'] = (body) => {
    asked.push(body)
    // The body is pushed before the count is read, so the request for servo 2 is the one held
    // back; those before and after it are answered at once.
    return asked.length === 2 ? second.answer : { responded: true }
  }
  await openPorts()
  await button(/^Check servos/).click()
  await button('Check').click()
  await expect.poll(() => asked.length).toBe(2)
  await button('Stop check').click()
  second.give({ responded: true })
  await expect.element(button('Check')).toBeVisible()
  const states = () =>
    [...document.querySelectorAll('.servo-check > li')].map((chip) => chip.getAttribute('data-state'))
  // Servo 1 keeps its answer. Servo 2 replied only after the stop, so it stays idle like the four
  // that were not asked.
  expect(states()).toEqual(['ok', 'idle', 'idle', 'idle', 'idle', 'idle'])
  // One servo that answered does not make a whole arm ready.
  await expect.element(page.getByText('Arm ready')).not.toBeInTheDocument()

  await button('Check').click()
  await expect.element(page.getByRole('dialog').getByText('Arm ready')).toBeVisible()
  // The first run asked servos 1 and 2, the second all six. The last entry has no motor_id because
  // it is the request that stores the verdict; the stopped run sent no such request.
  expect(asked.map((body) => (body as { motor_id?: number }).motor_id)).toEqual([1, 2, 1, 2, 3, 4, 5, 6, undefined])
})

test('a servo check that was refused says nothing about the servos', async () => {
  const busy = refusal(4007, 'setup.bridge_busy')
  // Servo 1 answers and servo 2 meets a refusal, which concerns the hardware as a whole and not
  // that servo.
  answers['POST /api/setup/servo-check'] = (body) => (Object(body).motor_id === 2 ? busy() : { responded: true })
  setup.leader_servo_check = { servos: [1, 2, 3, 4, 5, 6].map((id) => ({ id, responded: true })) }
  const { changes } = await openPorts()
  await button(/^Check servos/).click()
  await button('Check').click()
  await expect.element(alert).toHaveTextContent('The hardware is in use by another task.')
  await expect.element(button('Check')).toBeEnabled()
  // Two requests, for servos 1 and 2: no third servo was asked and no verdict was stored.
  expect(changes).toHaveLength(2)
  expect(document.querySelector('[data-state="fault"]')).toBeNull()
  // Nor does what they said some other day.
  await expect.element(page.getByText('Arm ready')).not.toBeInTheDocument()
})

test('an arm that could not be reached is looked for again, and the reason is told until the check is left', async () => {
  const gone = refusal(1, 'test.gone', 'The port is gone')
  // One path serves two purposes. A body with servos stores a verdict and is accepted, while one
  // that asks a single servo fails.
  answers['POST /api/setup/servo-check'] = (body) => (Object.hasOwn(Object(body), 'servos') ? keep({}) : gone())
  const { changes } = await openPorts()
  const port = page.getByRole('article').getByText('/dev/a')
  await expect.element(port).toHaveAttribute('data-tone', 'good')
  // The port disappears after the page has scanned. Its tone turns bad below without Rescan being
  // pressed, so the failed check must have started a scan itself.
  answers['GET /api/setup/serial-ports'] = ['/dev/b']
  await button(/^Check servos/).click()
  await button('Check').click()
  await expect.element(alert).toHaveTextContent('The port is gone')
  await expect.element(port).toHaveAttribute('data-tone', 'bad')
  const silent = expect.objectContaining({ responded: false })
  // An unreachable port counts as silence of the whole arm, so all six servos are stored as not
  // responding.
  expect(changes.at(-1)?.[1]).toEqual({ role: 'follower', servos: Array(6).fill(silent) })
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  await expect.element(alert).not.toBeInTheDocument()
})

test('another project begins with its own setup, also while the first one’s is still on its way', async () => {
  await open()
  // Holds back the setup read after the first notice. It is given only after the second notice has
  // started a newer read, so the old setup arrives last and must not win.
  const old = later()
  answers['GET /api/setup'] = () => old.answer
  notifyActiveProjectChanged('p2')
  await expect.element(page.getByText('Loading')).toBeInTheDocument()
  answers['GET /api/projects/active'] = { project_id: 'p2', project_type: 'remote_teleop' }
  answers['GET /api/setup'] = {}
  notifyActiveProjectChanged('p2')
  old.give({ ...SO_ARMS })
  await expect.element(page.getByText('Select a device model above')).toBeVisible()
  // For a remote_teleop project the ports step is numbered 2 and there is no teleop check.
  await expect.element(button(/^2 ?Bind Serial Port/)).toBeVisible()
  await expect.element(button(/Teleop check/)).not.toBeInTheDocument()
})

test('a setup that cannot be read can be read again, and is given up only after a question', async () => {
  answers['GET /api/calibration/active'] = refusal(1, 'test.refused', 'No calibration')
  // Connects and renders by hand, because open() waits for a heading that a failed load does not
  // show.
  const { changes } = connectBackend(answers)
  await render(<DevicePage />)
  await expect.element(alert).toHaveTextContent('No calibration')
  await button('Reconfigure').click()
  // Escape answers the question with no, so nothing may have been sent.
  await userEvent.keyboard('{Escape}')
  expect(changes).toEqual([])
  answers['GET /api/calibration/active'] = {}
  pressAtOnce(button('Refresh'))
  await expect.element(page.getByRole('heading', { name: 'Choose device model' })).toBeVisible()
})

test('the keyboard keeps its place from step to step and through a scan', async () => {
  // open() renders the page and the toasts alone, so the hook that looks after the focus is
  // mounted separately.
  await renderHook(() => useKeyboardPlace())
  await open()
  ;(button('Next').element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}')
  // Entering the ports step opens its guide, and the focus moves into that dialog; closing it
  // leads to the heading of the new step.
  await expect.element(page.getByRole('dialog').getByRole('button', { name: 'Next' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('heading', { name: 'Select Serial Port' })).toHaveFocus()
  ;(button('Rescan').element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(button(/^Bind to leader/)).toBeVisible()
  // Rescan is disabled while a scan runs, which can cost a button its focus; it has to hold it
  // again afterwards.
  await expect.element(button('Rescan')).toHaveFocus()
})

test('cameras that were numbered anew keep their places, and nothing else is saved under a scan', async () => {
  // The top camera is saved at /dev/video0 and the side one at /dev/video2, each with a stable id
  // beside its path.
  Object.assign(setup, {
    readiness: { model: true, camera: true },
    camera_setup_mode: 'front_side',
    camera_front_index: '/dev/video0',
    camera_front_stable_id: 'top',
    camera_wrist_index: '/dev/video2',
    camera_wrist_stable_id: 'side',
    camera_wrist_role: 'side',
  })
  const camera = (index_or_path: string, stable_id: string) => ({
    index_or_path,
    stable_id,
    name: stable_id,
    width: 640,
    height: 480,
    fps: 30,
  })
  const found = (...cameras: object[]) => ({ cameras, diagnostics: { platform: 'linux' } })
  answers['GET /api/setup/cameras'] = found(camera('/dev/video0', 'top'), camera('/dev/video2', 'side'))
  const { changes } = await open()
  await button(/Bind cameras/).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  await expect
    .element(page.getByRole('group', { name: /Top Camera$/ }).getByRole('button', { name: 'top' }))
    .toBeVisible()

  const second = later()
  answers['GET /api/setup/cameras'] = () => second.answer
  await button('Rescan').click()
  // The second scan is still open here, and a change made now would rest on paths about to be
  // replaced.
  await expect.element(button(/^Unbind/).first()).toBeDisabled()
  // The paths have swapped. Matching goes by stable id, so top moves from /dev/video0 to
  // /dev/video2 and side the other way, and one save carries both.
  second.give(found(camera('/dev/video0', 'side'), camera('/dev/video2', 'top')))
  await expect.element(page.getByText('Device setup saved')).toBeVisible()
  expect(changes).toEqual([
    [
      'PUT /api/setup/camera',
      expect.objectContaining({
        camera_front_index: '/dev/video2',
        camera_front_stable_id: 'top',
        camera_wrist_index: '/dev/video0',
        camera_wrist_stable_id: 'side',
      }),
    ],
  ])
})

test('cameras are let go only after a question, and the way on leads to what is still open', async () => {
  Object.assign(setup, {
    readiness: { model: true, camera: true },
    camera_front_index: '/dev/video0',
    camera_front_stable_id: 'top',
  })
  answers['GET /api/setup/cameras'] = { cameras: [], diagnostics: { platform: 'linux' } }
  const { changes } = await open()
  await button(/Bind cameras/).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  // As with the arms, a double click may open the question but not answer it.
  await button('Skip camera setup').dblClick()
  await expect.element(page.getByText('Both cameras lose their places.')).toBeVisible()
  expect(changes).toEqual([])
  await page.getByRole('dialog').getByRole('button', { name: 'Skip camera setup' }).click()
  // The ports are not ready in this setup, so skipping the cameras leads there and not to the end.
  await expect.element(page.getByRole('heading', { name: 'Select Serial Port' })).toBeVisible()

  // With every step ready, the same page offers to finish. The notice names the same project again
  // and serves to make the page read the changed setup.
  setup.readiness = { model: true, ports: true, calibration: true, teleop: true, camera: true }
  notifyActiveProjectChanged('p1')
  await button(/Bind cameras/).click()
  await button('Finish setup').click()
  expect(window.location.hash).toBe('#/data')
})

test('the right to use the devices can be given on every step', async () => {
  setup.authorization_status = 'authorization_required'
  // The right is granted in the setup although the answer fails, so the form has to vanish on what
  // the next read says.
  answers['POST /api/setup/authorize-serial'] = () => {
    keep({ authorization_status: 'authorized' })
    // The answer gets lost.
    return nobodyThere()
  }
  const { changes } = await open()
  await page.getByLabelText('sudo password').fill('secret')
  await button('Authorize').click()
  await expect.element(page.getByLabelText('sudo password')).not.toBeInTheDocument()
  await expect.element(alert).not.toBeInTheDocument()
  // The password was sent once; the lost answer did not cause a second attempt.
  expect(changes).toEqual([['POST /api/setup/authorize-serial', { sudo_password: 'secret' }]])
})

test('without a project there is nothing to set up, but arms at work can be stopped', async () => {
  answers['GET /api/projects/active'] = {}
  answers['GET /api/calibration/active'] = { job: { job_id: 'c1', status: 'running' } }
  answers['GET /api/calibration/c1'] = { job_id: 'c1', status: 'running' }
  // Stopping also clears the active calibration, so that the next look finds no arms at work and
  // the page can fall back to its message about the missing project.
  answers['POST /api/calibration/c1/stop'] = () => {
    answers['GET /api/calibration/active'] = {}
    return { job_id: 'c1', status: 'stopped' }
  }
  connectBackend(answers)
  await render(<DevicePage />)
  await button('Stop').click()
  await expect.element(page.getByText('No active project')).toBeVisible()
})

test('a camera mode that does not come back exactly has not been saved', async () => {
  Object.assign(setup, {
    camera_setup_skipped: false,
    camera_front_index: 0,
    camera_front_stable_id: 'top',
    camera_front_width: 640,
    camera_front_height: 480,
    camera_front_fps: 30,
  })
  answers['GET /api/setup/cameras'] = { cameras: [], diagnostics: { platform: 'linux' } }
  // Stores 24 frames per second whatever was asked for. With 25 typed in, the setup that comes
  // back differs from the request, and the page has to report the save as failed.
  answers['PUT /api/setup/camera'] = (body) => keep({ ...Object(body), camera_front_fps: 24 })
  await open()
  await button(/Bind cameras/).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  await button('Custom').first().click()
  await page.getByLabelText('Custom FPS').fill('25')
  await button('Apply').click()
  await expect.element(alert).toHaveTextContent('did not echo the selected camera mode exactly')
  // What was typed is still there.
  await expect.element(page.getByLabelText('Custom FPS')).toHaveValue(25)
})
