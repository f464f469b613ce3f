/*
 * Drives the project page in a real browser against a faked backend and checks what the user sees,
 * which changing requests went out and where the hash points. Each test sets its answers by method
 * and path, opens the page and often alters the answers midway, to act out a lost reply or a
 * change made elsewhere. Most of the cases guard two promises: a project is not created twice, and
 * a late or failed request does not undo what the user did since. Two of them call shared
 * functions directly to bring about requests that overlap.
 */
import { StrictMode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { api, type JsonObject } from '../../shared/api'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { openProject } from '../../shared/project/openProject'
import { ACTIVE_PROJECT_CHANGED_EVENT } from '../../shared/project/projectEvents'
import { connectBackend, later, nobodyThere, pressAtOnce, refusal } from '../backend.fixture'
import { ProjectPage } from './ProjectPage'

/**
 * The slash in 'a/1' shows whether ids are encoded in paths: its requests must go to a%2F1.
 */
const PROJECTS = [
  { project_id: 'a/1', name: 'Blocks', description: 'Into the tray' },
  { project_id: 'b', name: 'Waving' },
]

/**
 * The backend keeps reading this object after open(), so a test has to change its entries.
 * Assigning a new object midway would have no effect.
 */
let answers: Parameters<typeof connectBackend>[0]

// The answers are built anew each time because the tests add, replace and delete entries.
beforeEach(() => {
  setLanguage('en')
  window.location.hash = '#/project'
  answers = { 'GET /api/projects': PROJECTS, 'GET /api/setup': { robot_model: 'SO101' } }
})

/**
 * StrictMode runs effects twice in development, which would expose a page that acts twice on
 * arrival. No router is rendered, so entering the workspace shows in the hash alone and the page
 * stays mounted.
 */
function open() {
  const backend = connectBackend(answers)
  return render(
    <StrictMode>
      <ProjectPage />
      <ToastPortal />
    </StrictMode>,
  ).then(() => backend)
}

/**
 * Exact, since 'Delete' would otherwise match 'Delete permanently' too. Locators look the element
 * up at each use, so those below can be shared by all tests.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const dialog = page.getByRole('dialog')
const nameField = page.getByLabelText('Project name')

test('a new project is created, opened and entered, once', async () => {
  window.location.hash = '#/project?create=1'
  let create = (_: object) => {}
  // The answer is held back until create() is called, so that the second Enter falls while the
  // first request is still under way.
  answers['POST /api/projects'] = () => new Promise((resolve) => (create = resolve))
  answers['POST /api/projects/new/open'] = {}
  const { changes, trackAnalyticsEvent } = await open()
  const announced = vi.fn()
  window.addEventListener(ACTIVE_PROJECT_CHANGED_EVENT, (event) => announced((event as CustomEvent).detail), {
    once: true,
  })

  await expect.element(nameField).toHaveFocus()
  // The way back must not open the dialog again.
  expect(window.location.hash).toBe('#/project')
  await userEvent.keyboard(' Bricks ')
  await page.getByRole('radio', { name: 'Action Playback' }).click()
  // The click on the radio took the focus away, and Enter submits from the name field only.
  await nameField.click()
  await userEvent.keyboard('{Enter}{Enter}')
  await expect.element(button('Create & start')).toBeDisabled()
  create({ project_id: 'new' })

  await expect.poll(() => window.location.hash).toBe('#/workspace')
  // One creation and one opening, in this order, in spite of two Enters. The name ' Bricks '
  // arrives without its spaces.
  expect(changes).toEqual([
    ['POST /api/projects', { name: 'Bricks', description: '', robot_model: '', project_type: 'action_playback' }],
    ['POST /api/projects/new/open', {}],
  ])
  expect(announced).toHaveBeenCalledExactlyOnceWith({ projectId: 'new' })
  expect(trackAnalyticsEvent).toHaveBeenCalledExactlyOnceWith(
    'project_create',
    expect.objectContaining({ project_id: 'new', project_type: 'action_playback', success: true }),
  )
})

test('a project that came without an id is not entered, and nothing typed is lost', async () => {
  answers['POST /api/projects'] = {}
  const { changes, trackAnalyticsEvent } = await open()
  await button('New project').click()
  await nameField.fill('Bricks')
  await button('Create & start').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('the backend did not return a project ID')
  await button('Cancel').click()
  await button('New project').click()
  await expect.element(nameField).toHaveValue('Bricks')
  // One request means that no opening was tried, and no analytics event means that the creation
  // was not counted as a success.
  expect([changes.length, trackAnalyticsEvent.mock.calls.length, window.location.hash]).toEqual([1, 0, '#/project'])
})

test.each([
  { lost: 'the answer to its creation', create: nobodyThere },
  { lost: 'the answer to its opening', create: () => ({ project_id: 'new' }) },
])('a project that was created is never hidden, nor created twice, when $lost was lost', async ({ create }) => {
  answers['GET /api/projects'] = []
  // The project enters the list as soon as the request arrives, whatever becomes of the answer. In
  // the first row the creation has worked although the page is told that it failed.
  answers['POST /api/projects'] = () => {
    answers['GET /api/projects'] = [{ project_id: 'new', name: 'Bricks' }]
    return create()
  }
  answers['POST /api/projects/new/open'] = nobodyThere
  const { changes } = await open()
  await button('New project').click()
  await nameField.fill('Bricks')
  await button('Create & start').click()
  // The heading belongs to the card, so the page has read the list again after the failure.
  await expect.element(page.getByRole('heading', { name: 'Bricks' })).toBeInTheDocument()

  answers['POST /api/projects/new/open'] = {}
  await button('Create & start').click()
  await expect.poll(() => window.location.hash).toBe('#/workspace')
  // The second press must open the project that exists instead of asking for another one.
  expect(changes.filter(([operation]) => operation === 'POST /api/projects')).toHaveLength(1)
})

test('a project is not created twice because nobody could tell whether it was', async () => {
  // The list becomes unreadable together with the creation, so the page cannot find out at once
  // whether the project exists.
  answers['POST /api/projects'] = () => {
    answers['GET /api/projects'] = nobodyThere
    return nobodyThere()
  }
  answers['POST /api/projects/new/open'] = {}
  const { changes } = await open()
  await button('New project').click()
  await nameField.fill('Bricks')
  await button('Create & start').click()
  await expect.element(page.getByRole('alert').first()).toBeVisible()
  // Now the list can be read and shows a 'Bricks' that was not there before. The second press has
  // to look before it creates.
  answers['GET /api/projects'] = [...PROJECTS, { project_id: 'new', name: 'Bricks' }]
  await button('Create & start').click()
  await expect.poll(() => window.location.hash).toBe('#/workspace')
  expect(changes.filter(([operation]) => operation === 'POST /api/projects')).toHaveLength(1)
})

// The list keeps answering with PROJECTS, which never contains 'new'. The second press must notice
// this and send a second creation, not hold on to an id that is gone.
test('a project that was deleted before it could be opened is created anew', async () => {
  answers['POST /api/projects'] = { project_id: 'new' }
  answers['POST /api/projects/new/open'] = nobodyThere
  const { changes } = await open()
  await button('New project').click()
  await nameField.fill('Bricks')
  await button('Create & start').click()
  await expect.element(page.getByRole('alert')).toBeVisible()

  answers['POST /api/projects/new/open'] = {}
  await button('Create & start').click()
  await expect.poll(() => window.location.hash).toBe('#/workspace')
  expect(changes.filter(([operation]) => operation === 'POST /api/projects')).toHaveLength(2)
})

test('a project that could not be opened stays when something else was chosen since', async () => {
  const created: unknown[] = []
  answers['POST /api/projects'] = (body) => {
    created.push(Object(body).project_type)
    // Counted after the push, so the first project is new1 and the second new2. Opening new1 has
    // no answer set and is refused.
    const project_id = `new${created.length}`
    answers['GET /api/projects'] = [...PROJECTS, { project_id, name: 'Bricks' }]
    return { project_id }
  }
  const { changes } = await open()
  await button('New project').click()
  await nameField.fill('Bricks')
  await button('Create & start').click()
  await expect.element(page.getByRole('alert')).toBeVisible()

  answers['POST /api/projects/new2/open'] = {}
  // The purpose is fixed at creation, so the project made as 'ai_training' cannot be used for this
  // choice, and a second one is needed.
  await page.getByRole('radio', { name: 'Remote Teleop' }).click()
  await button('Create & start').click()
  await expect.poll(() => window.location.hash).toBe('#/workspace')
  expect(created).toEqual(['ai_training', 'remote_teleop'])
  // The first project must not be cleared away in silence, even though it was never opened.
  expect(changes.filter(([operation]) => String(operation).startsWith('DELETE'))).toEqual([])
})

test('a project that could not be opened is opened by the next press, with what was typed since', async () => {
  const created: JsonObject[] = []
  answers['GET /api/projects'] = () => created
  answers['POST /api/projects'] = (body) => {
    // Counted before the push here, so 'Bricks' becomes new0 and 'Tiles' new1.
    const project = { ...Object(body), project_id: `new${created.length}` }
    // refusal() returns an answer function, which is called at once here because this code already
    // runs inside one.
    if (created.some(({ name }) => name === project.name)) return refusal(1103, 'project.name.duplicate', 'Taken')()
    created.push(project)
    return project
  }
  answers['PATCH /api/projects/new0'] = {}
  const { changes } = await open()
  await button('New project').click()
  // Both openings are refused, which leaves two created projects that were never entered.
  for (const name of ['Bricks', 'Tiles']) {
    await nameField.fill(name)
    await button('Create & start').click()
    await expect.element(page.getByRole('heading', { name })).toBeInTheDocument()
  }

  answers['POST /api/projects/new0/open'] = {}
  await nameField.fill('Bricks')
  await page.getByLabelText('Description').fill('Red ones')
  await button('Create & start').click()
  await expect.poll(() => window.location.hash).toBe('#/workspace')
  expect(created).toHaveLength(2)
  // Going back to 'Bricks' must lead to new0, with the description typed since saved to it. A
  // third project would make created longer than 2.
  expect(changes).toContainEqual(['PATCH /api/projects/new0', { name: 'Bricks', description: 'Red ones' }])
})

test('a project can be created while the list cannot be read', async () => {
  answers['POST /api/projects'] = { project_id: 'new' }
  answers['POST /api/projects/new/open'] = {}
  await open()
  await button('New project').click()
  // The list could be read when the page opened and fails only from here on, so it is the check
  // around the creation that must not stand in the way.
  answers['GET /api/projects'] = nobodyThere
  await nameField.fill('Bricks')
  await button('Create & start').click()
  await expect.poll(() => window.location.hash).toBe('#/workspace')
})

// Here the backend clearly refused, unlike the cases where the answer was lost. A project of the
// same name in the list is then somebody else's.
test('a project that somebody else has created since the list was read is not entered as the new one', async () => {
  answers['POST /api/projects'] = refusal(1103, 'project.name.duplicate', 'This name is taken')
  await open()
  await button('New project').click()
  await nameField.fill('Bricks')
  answers['GET /api/projects'] = [...PROJECTS, { project_id: 'other', name: 'Bricks' }]
  // Opening the other project would succeed, so entering it by mistake would show in the hash.
  answers['POST /api/projects/other/open'] = {}
  await button('Create & start').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('This name is taken')
  expect(window.location.hash).toBe('#/project')
})

test('a name can change its letters, but not to another project’s', async () => {
  answers['PATCH /api/projects/a%2F1'] = {}
  const { changes } = await open()
  await button('Edit').first().click()
  // Differs from 'Waving' only in its capitals and must still count as taken. ' BLOCKS ' then
  // passes because it clashes with nothing but the project's own name.
  await nameField.fill('WAVING')
  await button('Save').click()
  await expect.element(page.getByText('This name already exists.')).toBeVisible()
  await nameField.fill(' BLOCKS ')
  await button('Save').click()
  await expect.element(dialog).not.toBeInTheDocument()
  // A single entry proves that the name that was taken never reached the backend.
  expect(changes).toEqual([['PATCH /api/projects/a%2F1', { name: 'BLOCKS', description: 'Into the tray' }]])
})

test('nothing is deleted by a double click, by a cancelled question or by a refused request', async () => {
  const { changes } = await open()
  const firstQuestion = page.getByRole('heading', { name: 'Delete project' })
  await button('Delete').first().click()
  // The second click of the pair may land on the confirm button of the next question, and must not
  // count as its answer.
  await button('Continue deleting').dblClick()
  await expect.element(page.getByRole('heading', { name: 'Permanently delete project?' })).toBeVisible()
  expect(changes).toEqual([])
  await userEvent.keyboard('{Escape}')

  // After Escape the next deletion has to begin with the first question again, not with the final
  // one.
  await button('Delete').nth(1).click()
  await expect.element(firstQuestion).toBeVisible()
  await button('Continue deleting').click()
  await button('Delete permanently').click()
  // No answer is set for this DELETE, so the backend refuses it. The dialog has to stay, with its
  // button ready for another try.
  await expect.element(page.getByRole('alert')).toHaveTextContent('Refused: DELETE /api/projects/b')
  await expect.element(button('Delete permanently')).toBeEnabled()

  answers['DELETE /api/projects/b'] = {}
  answers['GET /api/projects'] = PROJECTS.slice(0, 1)
  await button('Delete permanently').click()
  await expect.element(page.getByRole('heading', { name: 'Waving' })).not.toBeInTheDocument()
  await expect.element(dialog).not.toBeInTheDocument()
})

test('a deletion that takes long holds up no other work', async () => {
  // This answer is never given, so the deletion stays under way until the test ends.
  answers['DELETE /api/projects/a%2F1'] = later().answer
  answers['POST /api/projects/b/open'] = {}
  await open()
  await button('Delete').first().click()
  await button('Continue deleting').click()
  await button('Delete permanently').click()
  await expect.element(button('Delete permanently')).toBeDisabled()
  await userEvent.keyboard('{Escape}')
  await button('Delete').nth(1).click()
  // Busy belongs to the project being deleted: the question about the second one must not inherit
  // it.
  await expect.element(button('Continue deleting')).toBeEnabled()
  await userEvent.keyboard('{Escape}')
  await button('Open project').nth(1).click()
  await expect.poll(() => window.location.hash).toBe('#/workspace')
})

test('projects that could not be read are not called none', async () => {
  // A route without an answer is refused, which stands for a list that could not be read.
  delete answers['GET /api/projects']
  await open()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Refused: GET /api/projects')
  await expect.element(page.getByText('No projects yet')).not.toBeInTheDocument()
  answers['GET /api/projects'] = []
  pressAtOnce(button('Refresh'))
  await expect.element(page.getByText('No projects yet')).toBeVisible()
})

// The backend may finish the two openings in either order. If it ends with 'a' active although 'b'
// was wanted last, 'b' must be opened once more; if 'b' is active, two requests are enough.
test.each([
  { open: 'a', requests: ['a', 'b', 'b'] },
  { open: 'b', requests: ['a', 'b'] },
])('of two projects, the one that was wanted last stays open: $requests', async ({ open: active, requests }) => {
  const slow = later()
  const backend = connectBackend({
    'POST /api/projects/a/open': slow.answer,
    'POST /api/projects/b/open': {},
    'GET /api/projects/active': { project_id: active },
  })
  const first = openProject('a')
  await openProject('b')
  // Only now does the first opening end, after the second one is already done.
  slow.give({})
  await first
  expect(backend.changes.map(([operation]) => operation)).toEqual(requests.map((id) => `POST /api/projects/${id}/open`))
})

test('an opening that hangs keeps nobody from another project, and its end is no news afterwards', async () => {
  const slow = later()
  answers['POST /api/projects/a%2F1/open'] = slow.answer
  answers['POST /api/projects/b/open'] = {}
  answers['GET /api/projects/active'] = { project_id: 'b' }
  const { changes } = await open()
  await button('Open project').first().click()
  await button('Open project').last().click()
  await expect.poll(() => window.location.hash).toBe('#/workspace')
  window.location.hash = '#/project'
  slow.give(undefined)
  // Nothing is expected to happen, so there is no change to poll for and the test has to wait a
  // fixed time.
  await new Promise((resolve) => setTimeout(resolve, 100))
  // Two requests, one for each press: the late end of the first must neither open anything again
  // nor move the user off the page.
  expect([changes.length, window.location.hash]).toEqual([2, '#/project'])
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('arms that are still being saved stay with the project that they were chosen for', async () => {
  const slow = later()
  answers['PUT /api/setup/ports'] = slow.answer
  answers['POST /api/projects/b/open'] = {}
  const { changes } = await open()
  // Not awaited, because the opening has to be pressed while the ports are still being saved.
  void api.savePorts({ robot_port: '/dev/a', leader_port: '/dev/b' })
  await button('Open project').last().click()
  await new Promise((resolve) => setTimeout(resolve, 100))
  // The one request so far is the saving of the ports; the opening waits until that has been
  // answered.
  expect(changes).toHaveLength(1)
  slow.give({})
  await expect.poll(() => changes.at(-1)).toEqual(['POST /api/projects/b/open', {}])
})

// The page is unmounted and rendered again against the same backend, so the typed name has to be
// kept somewhere other than in the state of the mounted component.
test('what was typed for a new project outlives a screen that begins anew', async () => {
  connectBackend(answers)
  const first = await render(<ProjectPage />)
  await button('New project').click()
  await nameField.fill('Bricks')
  await first.unmount()
  await render(<ProjectPage />)
  await button('New project').click()
  await expect.element(nameField).toHaveValue('Bricks')
})
