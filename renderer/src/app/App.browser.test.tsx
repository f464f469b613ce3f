/*
 * Runs the app in a real browser against a faked backend and a faked shell, and checks what the
 * operator sees when the backend dies, an arm is busy, a task is left, the account or project
 * changes, or the window quits. Each test calls `connect` before it draws anything, since the page
 * uses the bridge as soon as it mounts. After that it changes `backend.answers` to affect later
 * requests, or calls `push` to speak as the shell. Both are shared by the whole module, as are
 * address, language and window size, so a test must not rely on what an earlier one left.
 */
import { StrictMode, useState } from 'react'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { connectBackend, later, refusal } from '../pages/backend.fixture'
import { api } from '../shared/api'
import {
  ACTIVE_TASK_RELEASE_REQUIRED,
  type ActiveTaskStopResult,
  completePendingActiveTaskNavigation,
  useActiveTaskNavigationGuard,
} from '../shared/arms/activeTaskNavigation'
import { letWindowGo } from '../shared/arms/quitGuard'
import { setLanguage } from '../shared/i18n'
import { Modal } from '../shared/kit/Modal'
import { App } from './App'
import { ErrorBoundary } from './ErrorBoundary'
import '../styles/tokens.css'
import '../styles/base.css'
import '../styles/components.css'
import '../styles/frame.css'

const READY = { ready: true, managed: true }
/**
 * Not ready and with an error text, which the app treats as failed; `starting` is left out, so the
 * recovery banner appears and not the startup mask.
 */
const EXITED = { ready: false, managed: true, phase: 'backend-exited', error: 'backend exited', logPath: '/log' }

/**
 * One answer for each place where work on an arm could show up, all of them idle. Tests replace a
 * single entry to make an arm busy, or to make its state unknown.
 */
const ARMS_AT_REST = {
  'GET /api/calibration/active': { job: null },
  'GET /api/setup/session-zero/active': null,
  'GET /api/setup/verify-motion/active': null,
  'GET /api/setup/verify-motion/latest': null,
  'GET /api/setup/gravity-compensation/active': null,
  'GET /api/recordings': [],
  'GET /api/datasets/replay/active': null,
  'GET /api/runs': [],
  'GET /api/actions/runtime': { machine_state: 'idle', busy: false, active_job: null },
  'GET /api/control/arm/status': { connected: false },
}

/** What the shell would push. */
const push = { status: (_: unknown) => {}, quitBlocked: (_: unknown) => {}, shutdown: () => {} }
/**
 * Replaced by each `connect`, so take it afresh in every test and do not keep it from an earlier
 * one.
 */
let backend: ReturnType<typeof connectBackend>

/** The workbench's shell, with its backend in this state. */
function connect(status: unknown, bridge: object = {}) {
  // Subscribing stores the page's callback as the function that a test calls. Ending a
  // subscription does nothing, so the latest subscriber stays; after the double mount of
  // StrictMode that is the one still alive.
  const subscription = (name: keyof typeof push) => (callback: () => void) => {
    push[name] = callback
    return () => {}
  }
  // A configured language keeps the first-language dialog from covering the screen, and the
  // training project supplies the steps that most addresses here belong to.
  const answers = {
    'GET /api/version': { app_version: 'v2.4.1' },
    'GET /api/preferences': { language: 'en', language_configured: true },
    'GET /api/cloud/auth/me': { authenticated: false, user: null },
    'GET /api/projects/active': { project_type: 'ai_training' },
    ...ARMS_AT_REST,
  }
  // A test's own members are spread last and so win over the defaults.
  backend = connectBackend(answers, {
    appMode: 'desktop',
    // Keeps answering with the state given at the start. A later push changes what the page was
    // told, not what it would hear if it asked again.
    getBackendStartupStatus: async () => status,
    onBackendStartupStatusChanged: subscription('status'),
    onQuitBlocked: subscription('quitBlocked'),
    onShutdownStarted: subscription('shutdown'),
    ...bridge,
  })
}

/**
 * The address is set before drawing, so the router starts on that screen. StrictMode mounts
 * effects twice in development, which also exercises their cleanup.
 */
async function open(hash: string, task?: RunningTaskProps) {
  window.location.hash = hash
  await render(
    <StrictMode>
      <App />
      {task && <RunningTask {...task} />}
    </StrictMode>,
  )
}

/**
 * What `stop` resolves to decides the outcome: false keeps the operator on the screen, true lets
 * the pending navigation go on, and the release constant keeps it waiting.
 */
interface RunningTaskProps {
  stop: () => Promise<ActiveTaskStopResult>
}

/** Stands in for a screen whose task holds the arms, and shows it in a dialog. */
function RunningTask({ stop }: RunningTaskProps) {
  const [shown, setShown] = useState(false)
  // The guard is active for as long as this component is mounted. It is drawn beside the app and
  // not inside a screen, so a change of route does not end it.
  useActiveTaskNavigationGuard({ active: true, reason: 'recording', stop })
  return (
    <>
      <button type="button" onClick={() => setShown(true)}>
        Show the arm
      </button>
      {shown && <Modal title="The arm" onClose={() => setShown(false)} />}
    </>
  )
}

beforeEach(async () => {
  // The test before may have left an arm at work.
  letWindowGo()
  // One test below shrinks the window to 400 pixels in height, and another switches to French;
  // both are set back here.
  await page.viewport(1120, 760)
  setLanguage('en')
})

/**
 * Names match by part and without regard to case, so "Stop" also finds longer labels. That is why
 * some tests add `first()` or `exact`.
 */
const heading = (name: string) => page.getByRole('heading', { name })
const button = (name: string) => page.getByRole('button', { name })

describe('the backend', () => {
  test('dies, is restarted once however often one presses, and returns to one fresh screen', async () => {
    // Holds the resolver of the pending restart, so the test can look at the busy button for as
    // long as it likes.
    let finishRestart = (_: unknown) => {}
    const restartBackendSidecar = vi.fn(() => new Promise((resolve) => (finishRestart = resolve)))
    connect(READY, { restartBackendSidecar })
    await open('#/workspace')
    await expect.element(heading('Project workspace')).toBeVisible()
    // The element itself is kept, because a new screen would carry the same heading and could not
    // be told from the old one by its text.
    const firstScreen = heading('Project workspace').element()

    push.status(EXITED)
    await expect.element(heading('Backend unavailable')).toBeVisible()
    expect(firstScreen.isConnected).toBe(false)
    // The focused screen is gone, so the focus has to move into the banner, or the keyboard would
    // be left nowhere.
    expect(document.activeElement?.textContent).toContain('Backend unavailable')

    const restart = button('Restart local service')
    await restart.click()
    await expect.element(button('Restarting local service…')).toBeDisabled()
    expect(restartBackendSidecar).toHaveBeenCalledOnce()

    // Emptied so that the last check covers only what is asked after the restart.
    backend.requests.length = 0
    const screens: Node[] = []
    // Watches the direct children of `main` only, so each entry is a whole screen put in and not a
    // change within one.
    const watch = new MutationObserver((changes) => {
      for (const { addedNodes } of changes) screens.push(...addedNodes)
    })
    watch.observe(document.getElementById('main-content')!, { childList: true })
    finishRestart({ ok: true })
    push.status({ ...EXITED, starting: true, phase: 'manual-restart' })
    // Ready is told twice on purpose: the second push must not mount the screen again.
    push.status(READY)
    push.status(READY)
    await expect.element(heading('Project workspace')).toBeVisible()
    await expect.element(heading('Backend unavailable')).not.toBeInTheDocument()
    watch.disconnect()
    expect(screens).toHaveLength(1)
    // Compares the list with itself less its duplicates, so it fails as soon as one request has
    // been sent twice.
    expect(backend.requests).toEqual([...new Set(backend.requests)])
  })

  test('is waited for: nothing asks it before it is ready', async () => {
    connect({ managed: true, starting: true, phase: 'extract-runtime', progress: 20 })
    await open('#/settings')
    await expect.element(page.getByRole('alertdialog', { name: 'Extracting the local Runtime' })).toBeVisible()
    await expect.element(page.getByRole('progressbar')).toHaveAttribute('aria-valuenow', '20')
    await expect.element(heading('Settings')).not.toBeInTheDocument()
    // Not even the version or the preferences may be asked for yet; the check comes after the mask
    // is visible, when the first effects have run.
    expect(backend.requests).toEqual([])
    push.status(READY)
    await expect.element(heading('Settings')).toBeVisible()
  })

  // The answer carries no error text, so the page has to supply its own, and the button must come
  // back for another attempt.
  test('could not be restarted: the operator is told and may try again', async () => {
    connect(EXITED, { restartBackendSidecar: async () => ({ ok: false }) })
    await open('#/overview')
    await button('Restart local service').click()
    await expect.element(page.getByText('The local service could not be restarted.')).toBeVisible()
    await expect.element(button('Restart local service')).toBeEnabled()
  })

  // The last case is a success without a path. It counts as a failure, because there is no file to
  // point the operator to.
  test.each([
    { answer: { ok: true, path: '/tmp/startup.zip' }, told: 'Startup diagnostics exported: /tmp/startup.zip' },
    { answer: { ok: false, canceled: true }, told: 'Startup diagnostics export canceled' },
    { answer: { ok: true }, told: 'Startup diagnostics could not be exported.' },
  ])('diagnostics answered with $answer', async ({ answer, told }) => {
    connect(EXITED, { exportStartupDiagnostics: async () => answer })
    await open('#/overview')
    await button('Export startup diagnostics').click()
    await expect.element(page.getByText(told)).toBeVisible()
  })
})

test('while nobody can tell what has the arms, the screen says so, and the arm’s own opens with the answer', async () => {
  connect(READY)
  // One refused source is enough to make the arms' state unknown, even though all the others
  // answer that they are idle.
  backend.answers['GET /api/runs'] = refusal(1000)
  await open('#/settings')
  await expect.element(heading('Settings')).toBeVisible()
  const notice = page.getByText('It is not known yet whether an arm is at work.')
  await expect.element(notice).toBeVisible()
  // The length must be the same afterwards: the move to the run screen replaces the history entry,
  // so Back does not return to a screen that would lead away again.
  const length = window.history.length
  // No push and no focus event follows, so the page has to find this out by asking again on its
  // own.
  backend.answers['GET /api/runs'] = [{ run_id: 'r', status: 'running' }]
  await expect.element(button('Stop').first()).toBeVisible()
  expect([window.location.hash, window.history.length]).toEqual(['#/run', length])
  await expect.element(notice).not.toBeInTheDocument()
})

// The training project has no such step, so its screen would normally be left at once. An unknown
// arm state holds that back, and the first idle answer lets it happen.
test('a screen that may hold a stop is not left for the sake of the project’s steps', async () => {
  connect(READY)
  backend.answers['GET /api/actions/runtime'] = refusal(1000)
  await open('#/activity')
  await expect.element(page.getByText('It is not known yet whether an arm is at work.')).toBeVisible()
  // Waiting for this tab proves that the project has been read. Without it the address would be
  // checked before there was a reason to change it.
  await expect.element(page.getByRole('tab', { name: 'Train' })).toBeVisible()
  expect(window.location.hash).toBe('#/activity')
  backend.answers['GET /api/actions/runtime'] = { machine_state: 'idle', busy: false }
  await expect.poll(() => window.location.hash, { timeout: 4000 }).toBe('#/workspace')
})

test('a screen that finds the arm busy with other work leads to the stop of that work', async () => {
  connect(READY)
  backend.answers['GET /api/projects/active'] = { project_type: 'action_playback' }
  await open('#/activity')
  // Waits for the idle screen first, so that the arm becomes busy under a screen that is already
  // open.
  await expect.element(heading('Standalone Actions')).toBeInTheDocument()
  backend.answers['GET /api/runs'] = [{ run_id: 'r', status: 'running' }]
  backend.answers['GET /api/actions/runtime'] = { machine_state: 'busy', busy: true }
  await expect.poll(() => window.location.hash, { timeout: 4000 }).toBe('#/run')
  await expect.element(button('Stop').first()).toBeVisible()
})

// Both cases start with idle arms and differ only in what makes the page ask again. The answers
// are changed before the act, so the request it causes already finds the running work.
test.each([
  ['the operator goes to another screen', () => window.location.assign('#/sessions')],
  ['the window comes to the front', () => window.dispatchEvent(new Event('focus'))],
])('what another program has set in motion can be stopped as soon as %s', async (_, act) => {
  connect(READY)
  await open('#/settings')
  await expect.element(heading('Settings')).toBeVisible()
  backend.answers['GET /api/runs'] = [{ run_id: 'r', status: 'running' }]
  backend.answers['GET /api/actions/runtime'] = { machine_state: 'busy', busy: true }
  act()
  await expect.element(button('Stop').first()).toBeVisible()
  expect(window.location.hash).toBe('#/run')
})

/**
 * Throws on each render, so a second attempt by React to draw it fails as well.
 */
function Broken(): never {
  throw new Error('broken')
}

test('an error while a screen is drawn leaves what stands around it', async () => {
  connect(READY)
  // React reports the caught error on the console, which would only clutter the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The heading stands outside the boundary. If the error got past it, React would take down the
  // whole tree, heading included.
  await render([
    <h1 key="frame">Frame</h1>,
    <ErrorBoundary key="screen">
      <Broken />
    </ErrorBoundary>,
  ])
  await expect.element(heading('Frame')).toBeVisible()
  await expect.element(button('Reload')).toBeVisible()
})

describe('a running task', () => {
  // Locators search anew at each use, so they can be made here before any page is drawn.
  const dialog = page.getByRole('dialog', { name: 'Leave this page?' })
  const leave = button('Stop and leave')

  // Clicks on links can be stopped before they take effect, whereas a typed address and Back have
  // already changed the hash and must be undone. The arrow key takes a third way, through the tab
  // list.
  const WAYS_OUT = [
    { way: 'a tab', go: () => page.getByRole('tab', { name: 'Run' }).click() },
    { way: 'a link', go: () => page.getByRole('link', { name: 'Settings' }).click() },
    { way: 'the arrow keys', go: () => userEvent.type(page.getByRole('tab', { name: 'Datasets' }), '{ArrowRight}') },
    { way: 'a typed address', go: () => window.location.assign('#/run') },
    { way: 'Back', go: () => window.history.back() },
  ]

  test.each(WAYS_OUT)('is not left by $way unless it stops', async ({ go }) => {
    connect(READY)
    // Leaves an entry in the history before the task's screen, so that Back has somewhere to go.
    window.location.hash = '#/models'
    // Read anew at each call of `stop`: the first attempt fails, and the same function succeeds
    // once this is set to true.
    let result: ActiveTaskStopResult = false
    const stop = vi.fn(async () => result)
    await open('#/data', { stop })
    await expect.element(heading('Datasets')).toBeVisible()

    await go()
    await expect.element(dialog).toBeVisible()
    // The address must already be back at the task's screen while the question is open, and
    // nothing may be stopped before the operator has confirmed.
    expect(window.location.hash).toBe('#/data')
    expect(stop).not.toHaveBeenCalled()

    await leave.click()
    await expect.element(page.getByText('The task could not be stopped safely.')).toBeVisible()
    await expect.element(heading('Datasets')).toBeInTheDocument()
    expect(window.location.hash).toBe('#/data')

    result = true
    await leave.click()
    await expect.element(heading('Datasets')).not.toBeInTheDocument()
    await expect.element(dialog).not.toBeInTheDocument()
    // Only the departure is checked, since the five ways lead to different screens.
    expect(window.location.hash).not.toBe('#/data')
  })

  test('goes on when the operator stays', async () => {
    connect(READY)
    const stop = vi.fn(async () => true)
    await open('#/data', { stop })
    await page.getByRole('link', { name: 'Settings' }).click()
    // Escape counts as staying: the question goes, the screen remains and the task is not stopped.
    await userEvent.keyboard('{Escape}')
    await expect.element(dialog).not.toBeInTheDocument()
    await expect.element(heading('Datasets')).toBeVisible()
    expect(stop).not.toHaveBeenCalled()
  })

  test('keeps its own dialog when Escape answers the question above it', async () => {
    connect(READY)
    // Keeps the stop pending until the test settles it, which leaves time to press Escape in
    // between.
    let settleStop = (_: boolean) => {}
    await open('#/data', { stop: () => new Promise((resolve) => (settleStop = resolve)) })
    await button('Show the arm').click()
    // The arm's dialog lies over the page's links, so the navigation is started through the
    // address.
    window.location.assign('#/run')
    await leave.click()
    await expect.element(button('Stopping…')).toBeDisabled()
    // While the stop is under way Escape must do nothing. The failure text that follows shows that
    // the question was still there to display it.
    await userEvent.keyboard('{Escape}')
    settleStop(false)
    await expect.element(page.getByText('The task could not be stopped safely.')).toBeVisible()
    // Now the question is no longer busy and closes. The dialog beneath it must not react to the
    // same key press.
    await userEvent.keyboard('{Escape}')
    await expect.element(dialog).not.toBeInTheDocument()
    await expect.element(page.getByRole('dialog', { name: 'The arm' })).toBeVisible()
  })

  // With the preferences refused, nobody knows whether a language was chosen. Asking for one now
  // would put a dialog over the task's controls, so none may open.
  test('can be stopped although the language is not known', async () => {
    connect(READY)
    backend.answers['GET /api/preferences'] = refusal(1000)
    await open('#/data', { stop: async () => true })
    await expect.element(heading('Datasets')).toBeVisible()
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  })

  test('that ends with the arm held is left only after its release', async () => {
    connect(READY)
    await open('#/data', { stop: async () => ACTIVE_TASK_RELEASE_REQUIRED })
    // Nothing is pending yet, so there is nothing to complete and the answer is false.
    expect(completePendingActiveTaskNavigation()).toBe(false)
    await page.getByRole('link', { name: 'Settings' }).click()
    await leave.click()
    await expect.element(dialog).not.toBeInTheDocument()
    // A second attempt to leave while the release is awaited opens no new question and does not
    // replace the first: completing it leads to Settings and not to Home.
    await page.getByRole('link', { name: 'Home' }).click()
    await expect.element(dialog).not.toBeInTheDocument()
    expect(window.location.hash).toBe('#/data')
    expect(completePendingActiveTaskNavigation()).toBe(true)
    await expect.element(heading('Settings')).toBeVisible()
  })
})

test('while the index is rebuilt, the arm can be stopped and nothing else pressed', async () => {
  connect(READY)
  // Holds back the answer to the rebuild until `give` is called, so the mask stays up while the
  // keyboard is tried.
  const rebuilt = later()
  // The refused list of actions is what sets off the rebuild. The runtime names job "j", and the
  // stop request has to carry that same id in its path.
  Object.assign(backend.answers, {
    'GET /api/projects/active': { project_type: 'action_playback' },
    'GET /api/actions': refusal(1049),
    'GET /api/actions/runtime': { machine_state: 'playing_back', busy: true, active_job: { job_id: 'j' } },
    'POST /api/storage/resource-index/rebuild': rebuilt.answer,
    'POST /api/actions/playbacks/j/stop': { job_id: 'j', status: 'stopping' },
  })
  await open('#/activity')
  const mask = page.getByRole('alertdialog')
  await expect.element(mask).toBeVisible()
  const stop = page.getByRole('button', { name: /stop/i }).first()
  await expect.element(stop).toBeVisible()
  // Tab is pressed twice: the first press reaches the stop button, the second must stay there,
  // which shows that nothing else behind the mask can take the focus.
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement).toBe(stop.element())
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement).toBe(stop.element())
  await stop.click()
  await expect.poll(() => backend.requests).toContain('POST /api/actions/playbacks/j/stop')
  // The list must be readable before the rebuild is answered, because the page asks for it again
  // as soon as that is done.
  backend.answers['GET /api/actions'] = []
  rebuilt.give({})
  await expect.element(mask).not.toBeInTheDocument()
})

test('what is typed outlives the session that is found expired, and the screen is read again', async () => {
  connect(READY)
  backend.answers['GET /api/cloud/auth/me'] = { authenticated: true, user: { id: 'u1', email: 'ann@b.example' } }
  backend.answers['GET /api/projects'] = []
  backend.answers['GET /api/account'] = refusal(3101, 'cloud.auth.required')
  await open('#/project')
  await expect.element(button('ann@b.example')).toBeVisible()
  await button('New project').first().click()
  const name = page.getByRole('dialog').getByRole('textbox').first()
  await name.fill('Red blocks')
  // Counts the reads of the project list. The number is taken before the session expires, so that
  // only a further read satisfies the poll.
  const reads = () => backend.requests.filter((request) => request === 'GET /api/projects').length
  const before = reads()
  // Any call refused for want of a sign-in will do. This one is made by the test itself, apart
  // from the open screen, and still has to reach it.
  await expect(api.getAccount()).rejects.toThrow()
  await expect.element(page.getByText('Sign in to the cloud account first.')).toBeVisible()
  await expect.poll(reads).toBeGreaterThan(before)
  // The list was read again, yet the typed name is still in its field: the refresh must not cost
  // the operator the open dialog.
  await expect.element(name).toHaveValue('Red blocks')
})

test('a profile being typed outlives the backend, is nobody else’s, and goes when its screen is left', async () => {
  connect(READY)
  // Changes who is signed in and then sends a focus event, which makes the page ask again. It
  // needs an open page, and waits until the top bar shows the new account.
  const signIn = (email: string) => {
    backend.answers['GET /api/cloud/auth/me'] = { authenticated: true, user: { id: email, email } }
    backend.answers['GET /api/account'] = { profile: { username: email, email } }
    window.dispatchEvent(new Event('focus'))
    return expect.element(button(email)).toBeVisible()
  }
  const section = page.getByRole('navigation').getByRole('button', { name: 'Profile' })
  // This field exists only while the profile is being edited, so its absence also tells that no
  // draft is open.
  const workplace = page.getByLabelText('Workplace')
  // The section that is then chosen changes the address.
  await open('#/settings')
  await signIn('ann@b.example')
  await section.click()
  await button('Edit').click()
  await workplace.fill('Cell 4')
  push.status(EXITED)
  await expect.element(workplace).not.toBeInTheDocument()
  push.status(READY)
  // Edit is not pressed again: the section comes back in editing mode with the text in place.
  await expect.element(workplace).toHaveValue('Cell 4')

  await signIn('bob@b.example')
  await button('Edit').click()
  // The second account has to press Edit and finds the field empty. Back at the first account, the
  // draft is there at once, so drafts are kept per account.
  await expect.element(workplace).toHaveValue('')
  await signIn('ann@b.example')
  await expect.element(workplace).toHaveValue('Cell 4')

  window.location.hash = '#/overview'
  // Waits until the screen is really gone. If the address changed back too soon, the screen might
  // not be left at all and the draft would rightly survive.
  await expect.element(section).not.toBeInTheDocument()
  window.location.hash = '#/settings?section=profile'
  await expect.element(button('Edit')).toBeVisible()
  await expect.element(workplace).not.toBeInTheDocument()
})

test('a project that another program has opened meanwhile is there on the return to the window', async () => {
  connect(READY)
  const projects = { first: { project_id: 'a', name: 'Blocks' }, second: { project_id: 'b', name: 'Towels' } }
  backend.answers['GET /api/projects/active'] = projects.first
  await open('#/data')
  await expect.element(page.getByText('Blocks', { exact: true })).toBeVisible()
  backend.answers['GET /api/projects/active'] = projects.second
  // Emptied so that the datasets found below are those asked for after the switch, not the ones
  // read for the first project.
  backend.requests.length = 0
  window.dispatchEvent(new Event('focus'))
  await expect.element(page.getByText('Towels', { exact: true })).toBeVisible()
  await expect.poll(() => backend.requests).toContain('GET /api/datasets')
})

test('the steps are those of the active project, and a step that it lacks leads to its overview', async () => {
  connect(READY)
  backend.answers['GET /api/projects/active'] = { project_type: 'action_playback' }
  await open('#/models')
  await expect.element(page.getByRole('tab', { name: 'Action playback' })).toBeVisible()
  await expect.element(page.getByRole('tab', { name: 'Train' })).not.toBeInTheDocument()
  // The address names a step that this kind of project does not have, so its overview is selected
  // instead.
  await expect.element(page.getByRole('tab', { name: 'Overview' })).toHaveAttribute('aria-selected', 'true')
  // Another program opens another project.
  backend.answers['GET /api/projects/active'] = { project_type: 'ai_training' }
  // Neither a push nor a focus event is sent here: going to another step has to be enough for the
  // project to be read again.
  await page.getByRole('tab', { name: 'Device' }).click()
  await expect.element(page.getByRole('tab', { name: 'Train' })).toBeVisible()
})

test('a project that cannot be read takes no screen away, and is read again', async () => {
  connect(READY)
  backend.answers['GET /api/projects/active'] = refusal(1000)
  await open('#/activity')
  // As long as the kind of project is unknown, the training steps are shown, but the open screen
  // is not left although it is none of them.
  await expect.element(page.getByRole('tab', { name: 'Train' })).toBeVisible()
  backend.answers['GET /api/projects/active'] = { project_type: 'action_playback' }
  const step = page.getByRole('tab', { name: 'Action playback' })
  // Given more time, because the page must come to its next attempt unprompted. The selected tab
  // shows that the operator is still on the same screen.
  await expect.element(step, { timeout: 8000 }).toHaveAttribute('aria-selected', 'true')
})

test('the skip link leads past the top bar without leaving the screen', async () => {
  connect(READY)
  await open('#/settings')
  await expect.element(heading('Settings')).toBeVisible()
  const link = page.getByRole('link', { name: 'Skip to main content' }).element()
  link.focus()
  const { x, y } = link.getBoundingClientRect()
  // Asks the browser what lies 20 pixels inside the link's corner, which fails if the focused link
  // is hidden or covered by the top bar.
  expect(document.elementFromPoint(x + 20, y + 20)).toBe(link)
  await userEvent.keyboard('{Enter}')
  expect(document.activeElement?.id).toBe('main-content')
  // Following the link in the usual way would have turned the hash into "#main-content" and left
  // the screen.
  expect(window.location.hash).toBe('#/settings')
})

test('the page stays where it was scrolled to when the keyboard comes to the top bar', async () => {
  await page.viewport(1120, 400)
  connect(READY)
  await open('#/overview')
  const home = page.getByRole('link', { name: 'Home' })
  await expect.element(home).toBeVisible()
  // The window shows 400 pixels, so a page taller than 500 can scroll by more than 100, and the 90
  // asked for below is not cut short.
  await expect.poll(() => document.documentElement.scrollHeight).toBeGreaterThan(500)
  window.scrollTo(0, 90)
  // Focusing makes the browser scroll an element into view. The link must count as visible
  // already, or the page would jump back to its top.
  home.element().focus()
  expect(window.scrollY).toBe(90)
})

describe('quitting', () => {
  test('is refused with a toast, or with a dialog that stays while data moves', async () => {
    const quitWarningClosed = vi.fn()
    connect(READY, { quitWarningClosed })
    await open('#/overview')
    // The reason may come as a bare string or inside an object, and blanks around it are ignored,
    // as the padded one below shows.
    push.quitBlocked('recording')
    await expect.element(page.getByText('Quit again to force close.')).toBeVisible()
    // The shell hears of the closed warning only when the toast goes. Told earlier, it would count
    // the operator's second attempt to quit as a first one.
    expect(quitWarningClosed).not.toHaveBeenCalled()
    await button('Close').click()
    expect(quitWarningClosed).toHaveBeenCalledOnce()
    push.quitBlocked({ reason: ' data_migration ' })
    const dialog = page.getByRole('dialog', { name: 'Moving data' })
    await expect.element(dialog).toBeVisible()
    // Escape has no effect on this dialog; only its Close button takes it away.
    await userEvent.keyboard('{Escape}')
    await expect.element(dialog).toBeVisible()
    await button('Close').last().click()
    await expect.element(dialog).not.toBeInTheDocument()
  })

  test('covers the page, its dialogs and every earlier notice until the end', async () => {
    connect(READY)
    await open('#/overview', { stop: async () => true })
    await button('Show the arm').click()
    push.quitBlocked({ reason: 'recording' })
    await expect.element(page.getByText(/An arm is at work or held \(.+\)\. Quit again to force close\./)).toBeVisible()
    push.quitBlocked({ reason: 'data_migration' })
    await expect.element(page.getByRole('dialog', { name: 'Moving data' })).toBeVisible()
    // The toast, the data dialog and the arm's dialog are all open at this point, so the mask has
    // to deal with each kind of layer.
    push.shutdown()
    await expect.element(page.getByText('Quit again to force close.')).not.toBeInTheDocument()
    await expect.element(page.getByRole('dialog', { name: 'Moving data' })).not.toBeInTheDocument()
    const mask = page.getByRole('alertdialog', { name: 'Cleaning up the runtime' })
    await expect.element(mask).toBeVisible()
    const { width, height } = document.documentElement.getBoundingClientRect()
    // Being in the document is not enough: the element at the middle of the page must belong to
    // the mask, so no dialog lies above it.
    expect(mask.element().contains(document.elementFromPoint(width / 2, height / 2))).toBe(true)
    // A late status push must not bring the page back once the shutdown has begun.
    push.status(READY)
    await expect.element(mask).toBeVisible()
  })
})

test('a download that fails is told of where the operator is', async () => {
  let report = (_status: object) => {}
  connect(READY, {
    onProductUpdateStatusChanged(callback: typeof report) {
      report = callback
      return () => {}
    },
  })
  await open('#/overview')
  // The failure has to follow a running download, and it is reported while the overview is open
  // and no update screen is. With neither code nor name in the report, its own text is shown.
  report({ update_phase: 'downloading' })
  report({ update_phase: 'failed', error: 'The update is damaged.' })
  await expect.element(page.getByText('The update is damaged.')).toBeVisible()
})

test('what the shell noticed is told in the language that the operator has chosen', async () => {
  // The first notice has a code, for which the page has a French text of its own; the second has
  // none and is shown as it came. The language was reset to English before the test, so the
  // notices have to wait for the stored choice.
  const startupNotices = [{ level: 'warning', code: 1048, user_message: 'Restored.' }, { user_message: 'Moved.' }]
  connect(READY, { startupNotices })
  backend.answers['GET /api/preferences'] = { language: 'fr', language_configured: true }
  await open('#/overview')
  await expect.element(page.getByText(/version précédente/)).toBeVisible()
  await expect.element(page.getByText('Moved.')).toBeVisible()
})
