/*
 * Checks the dashboard view model as plain data, without rendering anything. Each test lays a few
 * raw records over an otherwise empty project through one helper, builds the whole model, and
 * compares the part it cares about. Texts are compared in English after going through the real
 * translator, so a changed translation can fail a test here as well as changed logic can.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import { buildWorkspaceDashboardViewModel, type WorkspaceDashboardInput } from './workspaceDashboardViewModel'

// The expected texts below are English, so the language has to be set before a test calls t.
setLanguage('en')

const workspace = (input: Partial<WorkspaceDashboardInput> = {}) =>
  buildWorkspaceDashboardViewModel({
    project: { name: 'Blocks' },
    datasets: [],
    models: [],
    trainJobs: [],
    setup: {},
    armConnection: {},
    t,
    // Gives empty text for a missing time, which the arm card turns into "Not checked".
    formatCheckedTime: (value) => String(value ?? ''),
    formatAssetTime: (value) => String(value || '—'),
    ...input,
  })

/**
 * The two ports are spelled in different styles on purpose: both the snake_case and the camelCase
 * aliases have to be found for the arms to count as set up.
 */
const ports = { leader_port: 'COM3', robotPort: 'COM4' }
/**
 * The slash in the id shows up as %2F in the expected links, which proves that ids are encoded.
 */
const DATASET = { id: 'd/1', dataset_name: 'Red', episode_count: 4, created_at: 'noon', task_text: 'Stack' }
const MODEL = { id: 'm/1', name: 'ACT' }

// The status is matched exactly, so "Connected" with a capital counts as unknown. A description of
// "$" becomes the pattern "^$" and demands empty text: arms that are set up but unchecked get no
// description. One port alone is treated like no setup.
test.each([
  { status: 'connected', setup: ports, title: 'Connected', description: 'Arm detected', button: 'Reconnect' },
  { status: 'connected', setup: {}, title: 'Connected', description: 'Arm detected', button: 'Open device setup' },
  {
    status: 'disconnected',
    setup: ports,
    title: 'Disconnected',
    description: 'Reconnect the arm',
    button: 'Reconnect',
  },
  { status: 'Connected', setup: {}, title: 'Not checked', description: 'No previous', button: 'Open device setup' },
  { status: undefined, setup: ports, title: 'Not checked', description: '$', button: 'Reconnect' },
  {
    status: undefined,
    setup: { leader_port: 'COM3' },
    title: 'Not checked',
    description: 'No previous',
    button: 'Open',
  },
])('arms "$status" with $setup are $title', ({ status, setup, title, description, button }) => {
  const { arm } = workspace({ setup, armConnection: { status } })
  expect(arm).toMatchObject({
    statusTitle: title,
    statusDescription: expect.stringMatching(`^${description}`),
    configure: { label: expect.stringMatching(`^${button}`) },
    checkedAt: 'Not checked',
  })
  // The rows exist exactly when both ports do, whatever the status says.
  expect(arm.configRows !== null).toBe(Boolean(setup.leader_port && 'robotPort' in setup))
})

// Collecting needs connected arms, so both "disconnected" and an unknown status hold it back. With
// a dataset the next step is training, which goes ahead without arms.
test.each([
  { status: 'connected', datasets: [], ready: true },
  { status: 'disconnected', datasets: [], ready: false },
  { status: undefined, datasets: [], ready: false },
  { status: 'disconnected', datasets: [DATASET], ready: true },
])('with arms "$status" the next step of $datasets.length datasets is ready: $ready', ({ status, datasets, ready }) => {
  const { workflow } = workspace({ setup: { ...ports, completed: true }, armConnection: { status }, datasets })
  expect(workflow.ready).toBe(ready)
})

// The blank robot_model is passed over, yet robot_type from the same setup still beats the K330 RS
// of the check. The false in camera_setup_skipped is a real value and hides the check's true; the
// wrist role is missing from both setups and so comes from actual.
test('the configuration comes from the setup, else from what the check knows', () => {
  const setup = { ...ports, robot_model: ' ', robot_type: 'so101_follower', camera_setup_skipped: false }
  const armConnection = {
    checked_at: '10:00',
    setup: { robot_model: 'K330 RS', leader_port: 'COM9', camera_setup_skipped: true },
    actual: { camera_wrist_role: ' Gripper ' },
  }
  const { arm } = workspace({ setup, armConnection })
  expect(arm.checkedAt).toBe('Checked at 10:00')
  expect(arm.configRows?.map(({ value }) => value)).toEqual([
    'SO101',
    'COM3',
    'COM4',
    'Top camera + gripper view: Eye-in-Hand',
  ])
})

// The rows run in order of precedence: skipped cameras win over a role, a role or mode over a free
// label, and a dash is left when nothing is known. Modes are compared without regard to case.
test.each([
  [{ camera_setup_skipped: true, camera_wrist_role: 'side' }, 'Cameras not configured'],
  [{ camera_wrist_role: 'side' }, 'Top camera + side-view assistance: Eye-to-Hand'],
  [{ camera_setup_mode: 'FRONT_SIDE' }, 'Top camera + side-view assistance: Eye-to-Hand'],
  [{ camera_setup_mode: 'front_only' }, 'Top camera: single camera'],
  [{ camera_layout: ' Two above ' }, 'Two above'],
  [{}, '—'],
])('cameras %o are laid out as "%s"', (cameras, label) => {
  expect(workspace({ setup: { ...ports, ...cameras } }).arm.configRows?.at(-1)?.value).toBe(label)
})

// In steps, ">" marks the current one. The last case shows that a project's own completed flag
// moves the suggestion on to collecting, while the steps go by the setup record and stay at the
// first.
test.each([
  {
    what: 'new',
    input: {},
    next: 'Complete device setup',
    links: ['#/device'],
    steps: ['>Pending', 'Pending', 'Pending', 'Pending'],
  },
  {
    what: 'set up',
    input: { setup: { completed: true } },
    next: 'Collect demo data',
    links: ['#/data', '#/collection'],
    steps: ['Done', '>Pending', 'Pending', 'Pending'],
  },
  {
    what: 'collected',
    input: { setup: { completed: true }, datasets: [DATASET] },
    next: 'Train',
    links: ['#/model?dataset_id=d%2F1', '#/data'],
    steps: ['Done', 'Done', '>Pending', 'Pending'],
  },
  {
    what: 'trained',
    input: {
      setup: { completed: true },
      datasets: [DATASET],
      trainJobs: [{ status: 'done', dataset_id: 'd/1' }],
      models: [MODEL],
    },
    next: 'Run',
    links: ['#/run?model_id=m%2F1', '#/data'],
    steps: ['Done', 'Done', 'Done', '>Ready'],
  },
  {
    what: 'called complete, without a complete setup',
    input: { project: { completed: true } },
    next: 'Collect demo data',
    links: ['#/data', '#/collection'],
    steps: ['>Pending', 'Pending', 'Pending', 'Pending'],
  },
])('a project that is $what goes on with "$next"', ({ input, next, links, steps }) => {
  const { workflow } = workspace(input)
  expect(workflow.nextTitle).toBe(next)
  // A suggestion may have no second link; the filter drops it, so links lists one or two
  // addresses.
  expect([workflow.primary.href, workflow.secondary?.href].filter(Boolean)).toEqual(links)
  expect(workflow.steps.map(({ state, current }) => (current ? `>${state}` : state))).toEqual(steps)
})

// Playback leaves out the camera row, the "connect" hint and the dataset, training and model
// cards, and its workflow has two steps in place of four.
test('a project for action playback needs neither cameras nor training', () => {
  const project = { project_type: 'action_playback', action_count: 2 }
  const bound = workspace({ project, setup: { ...ports, completed: true } })
  expect(bound.arm.configRows?.map(({ key }) => key)).toEqual(['model', 'leader', 'follower'])
  expect(bound.workflow.steps.map(({ state }) => state)).toEqual(['Done', '2 saved actions'])
  expect(bound.assets.items.map(({ key }) => key)).toEqual(['setup', 'actions'])
  expect(workspace({ project }).arm.emptySteps.map(({ key }) => key)).toEqual(['power', 'setup'])
})

// The cloud line looks at every job in the list, whereas the asset summary leaves out jobs whose
// dataset is not among the project's. The same job therefore yields a "completed" line and a count
// of 0.
test('a training on a dataset that is gone counts as finished, not as this project’s', () => {
  const { assets, cloud } = workspace({ trainJobs: [{ status: 'succeeded', dataset_id: 'gone' }] })
  expect(cloud.trainLine).toBe('Blocks · completed, ready for model run')
  expect(assets.items[2]).toMatchObject({ value: '0 runs', meta: 'No successful training yet' })
})

// Each string is value, then meta. The model's name appears twice in the last one because its meta
// joins the name to the run line, which names the model again.
test('the assets tell of the latest of each kind', () => {
  const trainJobs = [{ status: 'done', dataset_id: 'd/1', train_steps: 500, created_at: 'one' }]
  const { assets } = workspace({ datasets: [DATASET], models: [MODEL], trainJobs })
  expect(assets.items.map(({ value, meta }) => `${value} | ${meta}`)).toEqual([
    '— | Waiting for device setup',
    '1 dataset · 4 episodes | Red · 4 episodes · noon',
    '1 run | one · 500 steps',
    '1 | ACT · ACT · runnable',
  ])
})
