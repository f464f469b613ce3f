/*
 * Runs the model page in a browser against a scripted backend. A table maps operations to answers,
 * or to functions that make them; it is rebuilt before each test and changed while the page is
 * open, to play jobs that start, end or get lost. Opening the page returns the rendered screen
 * together with the writes that were sent, so tests check both what the operator sees and what the
 * backend was asked to do. Answers held back on purpose fix the order of events that would
 * otherwise race.
 */
import '../../styles/tokens.css'
import '../../styles/base.css'
import '../../styles/components.css'
import { StrictMode } from 'react'
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { BackendStartupProvider } from '../../app/contexts/BackendStartupContext'
import { CloudAccountProvider } from '../../app/contexts/CloudAccountContext'
import { api } from '../../shared/api'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { connectBackend, later, nobodyThere, refusal } from '../backend.fixture'
import { ModelPage } from './ModelPage'

/**
 * Serves both as the answer to a start and as an entry in a list of jobs. Tests spread it and
 * change single fields; its running status is what brings up the Stop button.
 */
const JOB = {
  job_id: 'j1',
  status: 'running',
  dataset_id: 'd1',
  policy_type: 'act',
  train_steps: 1000,
  gpu_type: 'A100',
}
const QUOTE = 'GET /api/cloud/training-billing-precheck'
const START = 'POST /api/cloud/train-jobs'
/**
 * The steps are echoed, so a test can send a price that belongs to another request. Amounts are in
 * a finer unit than the screen shows: 68493 appears as 100 credits and 684930 as 1,000.
 */
const quote = (train_steps: number) => ({
  model: 'A100',
  train_steps,
  can_start: true,
  estimated_credits: 68493,
  available_credits: 684930,
})

/**
 * The backend fixture is given this very object, so an entry changed after open counts from the
 * next request on.
 */
let answers: Parameters<typeof connectBackend>[0]

beforeEach(() => {
  setLanguage('en')
  window.location.hash = ''
  // The plain case from which tests depart: signed in, one dataset, this computer and one cloud
  // GPU to train on, no jobs, and a quote that the balance covers.
  answers = {
    'GET /api/cloud/auth/me': {
      authenticated: true,
      user: { id: 'u', email: 'o@example.org' },
      account: 'o@example.org',
    },
    'GET /api/datasets': [{ dataset_id: 'd1', dataset_name: 'Blocks' }],
    'GET /api/account/compute-hardware': [{ hardware_id: 'local' }],
    'GET /api/cloud/training-models': [{ policy_type: 'act', default_train_steps: 1000 }],
    'GET /api/setup': {},
    'GET /api/local/train-jobs': [],
    'GET /api/cloud/train-jobs': [],
    'GET /api/account/billing/wallet': { credits_remaining: 684930 },
    'GET /api/cloud/training-gpu-options': [{ name: 'a', gpu_type: 'A100', credits_per_hour: 68493 }],
    'GET /api/models/export-build/active': { status: 'idle' },
    'PATCH /api/preferences': (body) => body,
    [QUOTE]: quote(1000),
    [START]: JOB,
  }
})

/**
 * StrictMode mounts effects twice in development, so an effect that cannot bear a repeat shows up
 * here. The toast portal is rendered beside the page because many tests read toasts.
 */
async function open(initialSection?: 'models') {
  const backend = connectBackend(answers)
  const screen = await render(
    <StrictMode>
      <BackendStartupProvider>
        <CloudAccountProvider>
          <ModelPage initialSection={initialSection} onOpenCloudAuth={() => {}} />
          <ToastPortal />
        </CloudAccountProvider>
      </BackendStartupProvider>
    </StrictMode>,
  )
  return { ...backend, ...screen }
}

const UNCONFIRMED = /^Cloud training creation could not be confirmed/
/** A refusal that is an answer, and not the end of a backend. */
const refused =
  (code: number, status: number, name = 'test.refused') =>
  () =>
    Response.json({ code, msg: '', result: null, detail: { name } }, { status })

/**
 * The exact match keeps a short name from also finding longer ones that contain it; a regular
 * expression is matched as it is.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const dialog = () => page.getByRole('dialog')
/**
 * Looked up inside the dialog, because the form behind it has a button of the same name.
 */
const confirm = () => dialog().getByRole('button', { name: 'Start training' })
/**
 * Picks out the requests that would cost money, so a test can count them whatever else was
 * written.
 */
const started = ({ changes }: { changes: unknown[][] }) => changes.filter(([operation]) => operation === START)

/** Up to the last question before money is spent. */
async function chooseCloud() {
  const backend = await open()
  // The GPU options arrive after the first render; choosing one before that would find nothing to
  // select.
  await expect.element(page.getByRole('option', { name: /A100/ })).toBeInTheDocument()
  // The option's value is made of a prefix and the GPU's name, here a, not its gpu_type.
  await page.getByLabelText('Training hardware').selectOptions('cloud:a')
  await expect.element(button('Start training')).toBeEnabled()
  // Opens the dialog with the estimate and sends no order yet; the order goes out with confirm.
  await button('Start training').click()
  return backend
}

test('this computer trains while nothing of the cloud can be read, with the steps that were typed', async () => {
  // Holds back the cloud's policies, so the steps can be typed before their default is known.
  const models = later()
  answers['GET /api/cloud/training-models'] = models.answer
  // Nobody ever gives these answers, so both reads stay open for the whole test.
  for (const path of ['cloud/training-gpu-options', 'setup']) answers[`GET /api/${path}`] = later().answer
  answers['POST /api/local/train-jobs'] = JOB
  const { changes } = await open()
  // Typed before the default of 1000 arrives in the next step; the request below must still carry
  // 700.
  await page.getByLabelText('Steps').fill('700')
  models.give([{ policy_type: 'act', default_train_steps: 1000 }])
  await page.getByLabelText('Training hardware').selectOptions('local')
  await button('Start training').click()
  const request = { dataset_id: 'd1', policy_type: 'act', train_steps: 700, hardware_id: 'local', gpu_type: '' }
  await expect.poll(() => changes).toContainEqual(['POST /api/local/train-jobs', request])
})

test('who is signed out comes back from a policy of the cloud to this computer', async () => {
  answers['GET /api/cloud/auth/me'] = { authenticated: false }
  answers['GET /api/cloud/training-models'] = [
    { policy_type: 'act', default_train_steps: 1000 },
    { policy_type: 'pi05', label: 'Pi', default_train_steps: 3000 },
  ]
  await open()
  // This policy is listed by the cloud only, and for someone signed out it leads to the request to
  // sign in.
  await page.getByLabelText('Policy', { exact: true }).selectOptions('pi05')
  await expect.element(page.getByText('Sign in to start cloud training')).toBeVisible()
  await page.getByLabelText('Training hardware').selectOptions('local')
  await expect.element(page.getByText('Sign in to start cloud training')).not.toBeInTheDocument()
  // Choosing this computer brings back act along with its default of 1000 steps, not the 3000 of
  // the policy that was left.
  await expect.element(page.getByLabelText('Policy', { exact: true })).toHaveValue('act')
  await expect.element(page.getByLabelText('Steps')).toHaveValue('1000')
  await expect.element(button('Start training')).toBeEnabled()
})

describe('a cloud training', () => {
  test('is bought once, however often the button is pressed', async () => {
    const late = later()
    // A function that hands out one shared promise: if a second order were sent, it would be
    // recorded too and would wait for the same answer.
    answers[START] = () => late.answer
    const backend = await chooseCloud()
    await expect.element(dialog()).toHaveTextContent('Estimated charge: 100 credits.')
    await expect.element(confirm()).toBeEnabled()
    await userEvent.dblClick(confirm())
    // The dialog closes on the first press, before the backend has answered.
    await expect.element(dialog()).not.toBeInTheDocument()
    // The name is matched loosely here, unlike in button, so a label with more text in it is found
    // as well.
    await expect.element(page.getByRole('button', { name: 'Start training' })).toBeDisabled()
    // The list and the job must know the training before the answer is released, since the page
    // may read either one right after it.
    answers['GET /api/cloud/train-jobs'] = [JOB]
    answers['GET /api/cloud/train-jobs/j1'] = JOB
    late.give(JOB)
    await expect.element(button('Stop')).toBeVisible()
    // Comparing the whole list proves two things at once: one order was sent, and it had exactly
    // these fields.
    expect(started(backend)).toEqual([
      [START, { dataset_id: 'd1', policy_type: 'act', train_steps: 1000, gpu_type: 'A100' }],
    ])
  })

  // Two ways for an order to reach the backend without the page hearing of it: the connection
  // fails, or the answer stays open forever. Both must end the same way.
  test.each([
    { fate: 'was lost', answer: nobodyThere },
    { fate: 'is long in coming', answer: () => new Promise(() => {}) },
  ])('whose answer $fate is found at work, and not offered again', async ({ answer }) => {
    // The job enters the list as soon as the order arrives, whatever becomes of the answer, so the
    // list is the one place where the page can find it.
    answers[START] = () => {
      answers['GET /api/cloud/train-jobs'] = [JOB]
      return answer()
    }
    const backend = await chooseCloud()
    await expect.element(confirm()).toBeEnabled()
    await confirm().click()
    await expect.element(button('Stop')).toBeVisible()
    await expect.element(button('Stop')).toBeEnabled()
    await expect.element(page.getByText('Cloud training started')).toBeVisible()
    await expect.element(button('Start training')).toBeDisabled()
    // One order in all: finding the job must not involve sending it again.
    expect(started(backend)).toHaveLength(1)
  })

  test('is not bought again by who leaves and comes back before the answer', async () => {
    // Kept open while the page is closed and opened again, so the second page meets an order that
    // is still undecided.
    const late = later()
    answers[START] = () => late.answer
    const { unmount } = await chooseCloud()
    await expect.element(confirm()).toBeEnabled()
    await confirm().click()
    // Takes away all state held by components; what still blocks a second order has to live
    // outside them.
    await unmount()
    await open()
    await page.getByLabelText('Training hardware').selectOptions('cloud:a')
    // The form lacks nothing, yet the button stays locked: the undecided order alone holds it
    // back.
    await expect.element(page.getByText('Ready to train')).toBeVisible()
    await expect.element(page.getByRole('button', { name: 'Start training' })).toBeDisabled()
    // The second pair of parentheses makes the response itself, since a late answer is given as a
    // value. This refusal settles that nothing was bought, so the button is free again.
    late.give(refused(1202, 402)())
    await expect.element(button('Start training')).toBeEnabled()
  })

  test('that could not be confirmed is looked for before another one can be bought', async () => {
    // Unlike other refusals, this one leaves open whether a training was created, so the page may
    // not simply offer the button again.
    answers[START] = refused(6212, 400, 'training.cloud.create_unconfirmed')
    const backend = await chooseCloud()
    await expect.element(confirm()).toBeEnabled()
    // Faked only once the dialog is ready, so loading runs at normal speed. Just the timers are
    // replaced; dates stay real.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
    // Registered at once, so the real timers come back even if an expectation below fails.
    onTestFinished(() => void vi.useRealTimers())
    await confirm().click()
    // The clock may move only after the order was sent, or the time would pass before the search
    // for the job has begun.
    await expect.poll(() => started(backend)).toHaveLength(1)
    // After 25 seconds the page is still looking: the button is locked and no failure is told.
    await vi.advanceTimersByTimeAsync(25_000)
    await expect.element(page.getByRole('button', { name: 'Start training' })).toBeDisabled()
    await expect.element(page.getByText(UNCONFIRMED)).not.toBeInTheDocument()

    // Now 31 seconds have passed in all. The search has given up, so the warning shows and another
    // order is allowed.
    await vi.advanceTimersByTimeAsync(6000)
    await expect.element(page.getByText(UNCONFIRMED)).toBeVisible()
    await expect.element(button('Start training')).toBeEnabled()
    // It may show even later, and then nothing is left to confirm.
    answers['GET /api/cloud/train-jobs'] = [JOB]
    // Long enough for the list to be read again without any action by the operator.
    await vi.advanceTimersByTimeAsync(11_000)
    await expect.element(button('Stop')).toBeVisible()
    await expect.element(page.getByText(UNCONFIRMED)).not.toBeInTheDocument()
    expect(started(backend)).toHaveLength(1)
  })

  // The same refusal as in the test before, but with real timers and a job that turns up while the
  // page is still looking, so no warning may appear at all.
  test('that shows some time after an unconfirmed start counts as started', async () => {
    answers[START] = refused(6212, 400, 'training.cloud.create_unconfirmed')
    const backend = await chooseCloud()
    await expect.element(confirm()).toBeEnabled()
    await confirm().click()
    // The job is listed only after the order went out; listed earlier, it would look like a
    // training begun elsewhere.
    await expect.poll(() => started(backend)).toHaveLength(1)
    answers['GET /api/cloud/train-jobs'] = [JOB]
    await expect.element(page.getByText('Cloud training started')).toBeVisible()
    await expect.element(button('Stop')).toBeVisible()
    await expect.element(page.getByText(UNCONFIRMED)).not.toBeInTheDocument()
  })

  test('is not bought beside one that has begun in another window since the list was read', async () => {
    const backend = await chooseCloud()
    await expect.element(confirm()).toBeEnabled()
    // Changed while the dialog is already open, so what the page has read still says that there is
    // no job. The other dataset marks this one as not the training being ordered.
    answers['GET /api/cloud/train-jobs'] = [{ ...JOB, dataset_id: 'd2' }]
    answers['GET /api/cloud/train-jobs/j1'] = JOB
    // Confirming has to look at the list once more before it sends anything.
    await confirm().click()
    await expect.element(button('Stop')).toBeVisible()
    await expect.element(page.getByText('Cloud training started')).not.toBeInTheDocument()
    // The other training is shown, but it is not announced as started and no order left.
    expect(started(backend)).toEqual([])
  })

  // Ends the session while the dialog is open and then restores it. The hardware is chosen again,
  // but the question about money must wait for a new press of the button.
  test('is not asked about again by itself once its GPU was gone, as after the end of a session', async () => {
    await chooseCloud()
    await expect.element(confirm()).toBeEnabled()
    answers['GET /api/cloud/auth/me'] = { authenticated: false }
    answers[QUOTE] = refused(6101, 401, 'cloud.auth.required')
    // Returning to the window makes the page read the account again, so no timer is needed here.
    window.dispatchEvent(new Event('focus'))
    await expect.element(dialog()).not.toBeInTheDocument()
    answers['GET /api/cloud/auth/me'] = { authenticated: true, user: { id: 'u' }, account: 'o@example.org' }
    answers[QUOTE] = quote(1000)
    window.dispatchEvent(new Event('focus'))
    // Waits until the GPU is back and can be used; only then does a missing dialog mean that it
    // did not reopen by itself.
    await expect.element(page.getByLabelText('Training hardware')).toHaveValue('cloud:a')
    await expect.element(button('Start training')).toBeEnabled()
    await expect.element(dialog()).not.toBeInTheDocument()
  })

  test('goes from the screen with its account, and what was open of it too', async () => {
    answers['GET /api/cloud/train-jobs'] = [JOB]
    answers['GET /api/cloud/train-jobs/j1'] = JOB
    await open()
    await button('Logs').click()
    await expect.element(dialog()).toBeVisible()
    answers['GET /api/cloud/auth/me'] = { authenticated: false }
    answers['GET /api/account'] = refused(3101, 401, 'cloud.auth.required')
    // Plays a request made anywhere in the app that meets an ended session. Its rejection is
    // expected; the job and its open log must go from the screen on account of it.
    await expect(api.getAccount()).rejects.toThrow()
    await expect.element(dialog()).not.toBeInTheDocument()
    // Without the account's job the page stands as it does when there are no trainings.
    await expect.element(page.getByText('Waiting to start')).toBeVisible()
    await expect.element(button('Logs')).not.toBeInTheDocument()
  })

  test('names its steps before money is spent', async () => {
    await chooseCloud()
    // Label and value may sit in separate elements, whose text is joined without a space, so the
    // pattern allows any or none.
    await expect.element(dialog()).toHaveTextContent(/Steps\s*1000/)
  })

  test('is never agreed to at the price of another one', async () => {
    const late = later()
    const backend = await chooseCloud()
    await expect.element(confirm()).toBeEnabled()
    // Closes the first dialog, for which a price for 1000 steps is already known.
    await userEvent.keyboard('{Escape}')
    answers[QUOTE] = () => late.answer
    await page.getByLabelText('Steps').fill('2000')
    await button('Start training').click()
    // Neither the earlier price nor none at all may be agreed to while the new one is on its way.
    await expect.element(confirm()).toBeDisabled()
    // The answer is again for 1000 steps while the form says 2000, so it does not fit. The dialog
    // must treat it as no estimate and keep the button locked.
    late.give(quote(1000))
    await expect.element(dialog()).toHaveTextContent('Cloud has not provided an estimated charge yet.')
    await expect.element(confirm()).toBeDisabled()
    expect(started(backend)).toEqual([])
  })
})

// Begins with an empty balance that forbids the start, then changes the quote and returns to the
// window: the balance of 684930 must show as 1,000 credits and free the button.
test('credits that were bought elsewhere count as soon as the operator is back', async () => {
  answers[QUOTE] = { ...quote(1000), can_start: false, reason: 'insufficient_credits', available_credits: 0 }
  await open()
  await expect.element(page.getByRole('option', { name: /A100/ })).toBeInTheDocument()
  await page.getByLabelText('Training hardware').selectOptions('cloud:a')
  await expect.element(page.getByText('Balance: 0 credits')).toBeVisible()
  await expect.element(button('Start training')).toBeDisabled()
  answers[QUOTE] = quote(1000)
  window.dispatchEvent(new Event('focus'))
  await expect.element(page.getByText('Balance: 1,000 credits')).toBeVisible()
  await expect.element(button('Start training')).toBeEnabled()
})

test('jobs that are still being read are not called none, and a form that lacks something is not ready', async () => {
  const late = later()
  // Keeps the read of local jobs open until the test releases it with an empty list.
  answers['GET /api/local/train-jobs'] = () => late.answer
  await open()
  // Waits for the form first: on a page that has not rendered yet, the two checks for missing text
  // would pass without proving anything.
  await expect.element(page.getByText('Training config')).toBeVisible()
  await expect.element(page.getByText('Waiting to start')).not.toBeInTheDocument()
  await expect.element(page.getByText('Start a training job to see it here.')).not.toBeInTheDocument()
  late.give([])
  await expect.element(page.getByText('Waiting to start')).toBeVisible()
  // Training hardware has not been chosen yet, so the form is incomplete even though all jobs are
  // read.
  await expect.element(page.getByText('Ready to train')).not.toBeInTheDocument()
  await page.getByLabelText('Training hardware').selectOptions('cloud:a')
  await expect.element(page.getByText('Ready to train')).toBeVisible()
})

test('a training at work shows, and can be stopped, while nothing else is answered', async () => {
  // Unlike later, this can never be answered, so the page has to manage without these reads to the
  // end.
  const never = () => new Promise(() => {})
  for (const read of ['GET /api/datasets', 'GET /api/setup', 'GET /api/cloud/train-jobs']) answers[read] = never
  answers['GET /api/local/train-jobs'] = [JOB]
  // The backend accepts the stop and lists the job as stopping, but its answer is lost. The page
  // can learn of the success only from the list.
  answers['POST /api/local/train-jobs/j1/stop'] = () => {
    answers['GET /api/local/train-jobs'] = [{ ...JOB, status: 'stopping' }]
    return nobodyThere()
  }
  await open()
  await button('Stop').click()
  await dialog().getByRole('button', { name: 'Stop' }).click()
  await expect.element(page.getByText('Stop sent')).toBeVisible()
  await expect.element(dialog()).not.toBeInTheDocument()
})

test('a training stays in sight while the list of jobs cannot be read, and its end is told', async () => {
  answers['GET /api/local/train-jobs'] = [JOB]
  answers['GET /api/local/train-jobs/j1'] = JOB
  answers['GET /api/local/train-jobs/j1/logs'] = { content: 'step 1' }
  await open()
  await expect.element(button('Stop')).toBeVisible()
  // From here on the list fails, while the single job and its log can still be read.
  answers['GET /api/local/train-jobs'] = refusal(1, 'test', 'Out of order')
  // The message may stand in more than one place, and one of them is enough.
  await expect.element(page.getByText('Out of order').first()).toBeVisible()
  await expect.element(button('Stop')).toBeVisible()
  const done = { ...JOB, status: 'succeeded', model_registered: true, model_id: 'm/1' }
  // The list and the single job are changed together, so the page hears the same end from
  // whichever it reads first.
  answers['GET /api/local/train-jobs'] = [done]
  answers['GET /api/local/train-jobs/j1'] = done
  await expect.element(page.getByText('Model training completed')).toBeVisible()
  // The slash in the id m/1 has to be encoded as %2F to remain part of the query value.
  await expect.element(page.getByRole('link', { name: 'Run' })).toHaveAttribute('href', '#/run?model_id=m%2F1')
  await expect.element(button('Stop')).not.toBeInTheDocument()
}, 20_000)

test('of two trainings, begun in other windows, the chosen one is stopped, and the end of each is told', async () => {
  // Differs in id and steps; the steps appear in the button's name, and that is how the test tells
  // the two trainings apart.
  const other = { ...JOB, job_id: 'j2', train_steps: 2000 }
  answers['GET /api/local/train-jobs'] = [other]
  answers['GET /api/cloud/train-jobs'] = [JOB]
  answers['POST /api/cloud/train-jobs/j1/stop'] = { ...JOB, status: 'stopping' }
  const { changes } = await open()
  // Picks the cloud training with 1000 steps, though a local one is also at work.
  await page.getByRole('button', { name: /1000 steps/ }).click()
  await button('Stop').click()
  await dialog().getByRole('button', { name: 'Stop' }).click()
  await expect.element(page.getByText('Stop sent')).toBeVisible()
  // The stop went to the cloud job j1 alone; the local j2 was left in peace.
  expect(changes).toEqual([['POST /api/cloud/train-jobs/j1/stop', {}]])
  // Ends the training that is not selected: its end must be told all the same.
  answers['GET /api/local/train-jobs'] = [{ ...other, status: 'succeeded' }]
  await expect.element(page.getByText('Model training completed')).toBeVisible()
  // The chosen training is still listed as running, so its button stays.
  await expect.element(button('Stop')).toBeVisible()
}, 20_000)

test('a result that never came here can be fetched after a newer training too, and is not deleted unawares', async () => {
  const done = { ...JOB, status: 'succeeded', created_at: '2026-01-02T12:00:00Z', model_registered: true }
  // One day older than the finished one, and with a failed download, so its result exists only in
  // the cloud.
  const unfetched = {
    ...done,
    job_id: 'j0',
    train_steps: 500,
    created_at: '2026-01-01T12:00:00Z',
    model_registered: false,
    metadata: { local_model_pull: { status: 'failed' } },
  }
  answers['GET /api/cloud/train-jobs'] = [done, unfetched]
  answers['POST /api/cloud/train-jobs/j0/pull-to-local'] = {}
  const { changes } = await open()
  // Selects the older training by its 500 steps; otherwise the newer one would be in view.
  await page.getByRole('button', { name: /500 steps/ }).click()
  await button('Redownload').click()
  await expect.element(page.getByText('Model download restarted')).toBeVisible()
  expect(changes).toEqual([['POST /api/cloud/train-jobs/j0/pull-to-local', {}]])
  // The second Delete belongs to the older training, whose model would be lost for good, and the
  // dialog has to say so.
  await button('Delete').nth(1).click()
  await expect.element(dialog()).toHaveTextContent('can no longer be downloaded')
})

describe('the models', () => {
  const model = (id: string, more = {}) => ({ model_id: id, display_name: `Model ${id}`, ...more })
  beforeEach(() => {
    // Runs after the outer beforeEach, so it adds the two models to a table that has just been
    // rebuilt.
    answers['GET /api/models'] = [model('a'), model('b')]
  })

  test('that could not be read are not called none', async () => {
    // A failed read must show its error, not the text for an empty library.
    answers['GET /api/models'] = refusal(1, 'test', 'Out of order')
    await open('models')
    await expect.element(page.getByText('Out of order')).toBeVisible()
    await expect.element(page.getByText('No models yet')).not.toBeInTheDocument()
  })

  test('refuse a taken name before asking, and show where the backend refuses one', async () => {
    answers['PATCH /api/models/a'] = refusal(6102)
    const { changes } = await open('models')
    await button('Rename').first().click()
    // MODEL B differs from Model b in case only and is refused without a request. Free passes that
    // check and is refused by the backend, with the same message for the operator.
    for (const name of ['MODEL B', 'Free']) {
      await page.getByLabelText('Model name').fill(name)
      await userEvent.keyboard('{Enter}')
      await expect.element(page.getByText('This name already exists. Use another name.').first()).toBeVisible()
    }
    // A single write proves that the first name was stopped on this side.
    expect(changes).toEqual([['PATCH /api/models/a', { name: 'Free' }]])
  })

  test('wait for no detail that is late, and are not covered by it', async () => {
    const late = later()
    answers['GET /api/models/a'] = () => late.answer
    answers['GET /api/models/b'] = model('b', { task: 'Stack' })
    await open('models')
    await button(/View detail: Model a/).click()
    // Going on to another dialog gives up the detail of a, which is still being read.
    await button('Delete').first().click()
    // The record arrives while the delete dialog is open and must not open a detail over it.
    late.give(model('a'))
    await dialog().getByRole('button', { name: 'Cancel' }).click()
    await expect.element(dialog()).not.toBeInTheDocument()
    await button(/View detail: Model b/).click()
    // A detail asked for afterwards opens as usual, so giving up one does not block the next.
    await expect.element(dialog().getByRole('heading', { name: 'Model b' })).toBeVisible()
  })

  test('are exported one at a time, also when the operator has left', async () => {
    const late = later()
    answers['POST /api/models/a/export-build'] = {}
    // Keeps the export of a unfinished while b is tried and while the page is closed.
    answers['GET /api/models/a/export-progress'] = () => late.answer
    answers['GET /api/models/a/export'] = {}
    const { unmount } = await open('models')
    await button('Export').first().click()
    await dialog().getByRole('button', { name: 'Export' }).click()
    await button('Continue in background').click()
    await button('Export').nth(1).click()
    await expect.element(page.getByText(/^Model a is still exporting/)).toBeVisible()
    await unmount()
    // Just the portal is rendered, without the page: the export must go on by itself and still be
    // able to tell its result.
    await render(<ToastPortal />)
    late.give({ status: 'ready', bytes_done: 1, bytes_total: 1 })
    // The empty answer to the last request holds no address, so this message shows that the export
    // went through to its final step, without a real download.
    await expect.element(page.getByText('The backend did not return a model download URL.')).toBeVisible()
  })

  test('are exported also when answers are lost on the way', async () => {
    let packaging = { status: 'idle' } as object
    // A function, so each read sees the current value of packaging and not the one from the start.
    answers['GET /api/models/export-build/active'] = () => packaging
    answers['POST /api/models/a/export-build'] = () => {
      // The build has begun before the answer is lost, so the page can find it by asking for the
      // active export.
      packaging = { status: 'packaging', model_id: 'a' }
      return nobodyThere()
    }
    answers['GET /api/models/a/export-progress'] = () => {
      // Replaces its own entry before failing: the first read of the progress is lost, and the
      // second one says ready.
      answers['GET /api/models/a/export-progress'] = { status: 'ready', bytes_done: 1, bytes_total: 1 }
      return nobodyThere()
    }
    answers['GET /api/models/a/export'] = {}
    await open('models')
    await button('Export').first().click()
    await dialog().getByRole('button', { name: 'Export' }).click()
    await expect.element(page.getByText('The backend did not return a model download URL.')).toBeVisible()
  })

  test('are imported while the operator is elsewhere, and one whose name was taken meanwhile is not called imported', async () => {
    const late = later()
    // Replaces the method of the api itself, so the upload does not pass through the table of
    // answers and its end is in the test's hands.
    vi.spyOn(api, 'importModelArchive').mockImplementation(() => late.answer)
    const { unmount } = await open('models')
    await button('Import').click()
    await userEvent.upload(document.querySelector<HTMLElement>('input[type=file]')!, new File(['x'], 'Mine.zip'))
    await dialog().getByRole('button', { name: 'Import' }).click()
    await button('Import in background').click()
    await unmount()
    const second = await open('models')
    await button('Import').click()
    // The name was taken from Mine.zip before the page was closed, so the running import has
    // outlived its screen.
    await expect.element(page.getByLabelText('Model name')).toHaveValue('Mine')
    await expect.element(button('Import in background')).toBeVisible()
    // A model with the same name now exists, but it came from local training. The name alone must
    // not turn the failed import into a success.
    answers['GET /api/models'] = [model('c', { display_name: 'Mine', source_kind: 'local_training' })]
    late.give(Promise.reject(new Error('The name is taken')))
    await expect.element(dialog()).toHaveTextContent('The name is taken')
    await expect.element(page.getByText('Model imported')).not.toBeInTheDocument()
    // Another file brings its own name, and leaves one that was typed.
    const choose = (name: string) =>
      userEvent.upload(document.querySelector<HTMLElement>('input[type=file]')!, new File(['x'], name))
    await choose('Other.zip')
    await expect.element(page.getByLabelText('Model name')).toHaveValue('Other')
    await page.getByLabelText('Model name').fill('Own')
    await choose('Third.zip')
    // Other replaced a name that came from a file, but Own was typed, so Third.zip leaves it
    // alone.
    await expect.element(page.getByLabelText('Model name')).toHaveValue('Own')
    // The same screen, begun anew as after the backend has been away.
    await second.unmount()
    await open('models')
    await expect.element(page.getByLabelText('Model name')).toHaveValue('Own')
    // The form outlives the screen, so it is cancelled here and does not reach into the next test.
    await dialog().getByRole('button', { name: 'Cancel' }).click()
  })

  test('a refusal to share that comes after the dialog was closed is told, and changes nothing in the next', async () => {
    const late = later()
    answers['GET /api/huggingface/session'] = { connected: true, namespace: 'me' }
    answers['POST /api/models/a/share'] = () => late.answer
    await open('models')
    await button('Share').first().click()
    await dialog().getByRole('button', { name: 'Share' }).click()
    // Closes the dialog while the request is still open, so the refusal has no dialog left to
    // appear in.
    await userEvent.keyboard('{Escape}')
    late.give(refusal(1, 'model.share.repo_exists')())
    // The refusal is told as an alert instead, since the operator would otherwise not learn that
    // sharing failed.
    await expect.element(page.getByRole('alert')).toBeVisible()
    await expect.element(button('Share').nth(1)).toBeEnabled()
    await button('Share').nth(1).click()
    // The next dialog starts with the name of its own model and, as checked below, without the
    // error of the one before.
    await expect.element(dialog().getByLabelText('Model repository name')).toHaveValue('model-b')
    await expect.element(page.getByText('This repository exists.')).not.toBeInTheDocument()
  })
})
