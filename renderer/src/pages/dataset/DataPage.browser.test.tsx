/*
 * Runs the whole dataset page in a browser against a backend made of prepared answers. Each test
 * fills or changes the answers by method and path, opens the page, acts as a user would, and
 * checks what is shown and which changes were sent. Many tests swap an answer while the page is
 * open, or hold one back, to fix the order in which things arrive. The groups cover the list, a
 * single dataset, merging, and exchange with Hugging Face.
 */
import '../../styles/tokens.css'
import '../../styles/base.css'
import '../../styles/components.css'
import { StrictMode } from 'react'
import { beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { cleanup, render } from 'vitest-browser-react'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { tellSavedElsewhere } from '../../shared/savedDataset'
import { connectBackend, later, nobodyThere, pressAtOnce, refusal } from '../backend.fixture'
import { DataPage } from './DataPage'

/**
 * The short form that the list gives. The detail below adds three episodes, and `more` comes last
 * in both, so that a test can override any field.
 */
const record = (dataset_id: string, more = {}) => ({ dataset_id, dataset_name: `Set ${dataset_id}`, ...more })
const detail = (id: string, more = {}) => record(id, { episodes: [0, 1, 2].map(episode), ...more })
/**
 * Indices start at 0, while the page counts episodes from 1: index 0 appears as "Episode 1".
 */
const episode = (episode_index: number) => ({ episode_index, task_text: `Task of ${episode_index}` })

/**
 * The connected backend is handed this very object, so a test that changes answers after open()
 * must set its keys. Assigning a new object would not reach the backend.
 */
let answers: Parameters<typeof connectBackend>[0]

/** A dataset that is listed and can be opened. */
function have(...ids: string[]) {
  // Replaces the list as a whole but only adds to the other answers: after have('b') dataset a is
  // no longer listed, though its detail can still be read. It also resets the detail of each id it
  // is given, so a special answer has to be set after it.
  answers['GET /api/datasets'] = ids.map((id) => record(id, { episode_count: 3 }))
  for (const id of ids) {
    answers[`GET /api/datasets/${id}`] = detail(id)
    answers[`GET /api/datasets/${id}/preview`] = {}
    answers[`GET /api/datasets/${id}/repair-diagnosis`] = { repairable: false, status: 'healthy' }
    answers[`GET /api/datasets/${id}/integrity-check`] = () => null
  }
}

// Builds the answers anew, so nothing that one test has changed reaches the next. The address is
// reset too, because some tests name a dataset in it.
beforeEach(() => {
  setLanguage('en')
  window.location.hash = '#/data'
  answers = { 'GET /api/datasets/replay/active': () => null }
  have('a', 'b')
})

async function open(bridge = {}) {
  // Connected before the page is rendered, because the page starts to read as soon as it is there.
  // The returned object holds the requests and changes that the tests check.
  const backend = connectBackend(answers, bridge)
  await render(
    <StrictMode>
      <DataPage />
      <ToastPortal />
    </StrictMode>,
  )
  return backend
}

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const heading = (name: string) => page.getByRole('heading', { name })
/**
 * The button that opens a card has a name that begins with the dataset's name and a colon, which
 * tells it from the other buttons of the card.
 */
const openDataset = (id: string) => button(new RegExp(`^Set ${id}:`)).click()

describe('the list', () => {
  // A refusal and an answer without content both leave the list unknown, and the page must raise
  // an alert for either.
  test.each([
    ['could not be read', refusal(1000, 'test', 'Out of order')],
    ['the answer lacks', () => null],
  ])('that %s is not called empty', async (_, answer) => {
    answers['GET /api/datasets'] = answer
    await open()
    await expect.element(page.getByRole('alert')).toBeVisible()
    await expect.element(page.getByText('No datasets in this project')).not.toBeInTheDocument()
    // Only now is there a true empty list, and only now may the page say so.
    answers['GET /api/datasets'] = []
    pressAtOnce(button('Refresh'))
    await expect.element(page.getByText('No datasets in this project')).toBeVisible()
  })

  test('tells of a failed build also where nothing can be done about it', async () => {
    // Without a dataset_id the card has no actions, and the failure has to be told all the same.
    answers['GET /api/datasets'] = [{ dataset_name: 'Half', status: 'ERROR' }]
    await open()
    await expect.element(page.getByText('Build incomplete')).toBeVisible()
  })

  test('refuses a taken name before it asks, and shows where the backend refuses one', async () => {
    answers['PATCH /api/datasets/a'] = refusal(7118)
    const { changes } = await open()
    const rename = async (name: string) => {
      await page.getByLabelText('Dataset name').fill(name)
      await userEvent.keyboard('{Enter}')
      await expect.element(page.getByText('This name already exists. Use another name.')).toBeVisible()
    }
    await button('Rename').first().click()
    // Differs from "Set b" only in case and in the spaces around it, which is enough to count as
    // taken. Nothing may be sent for it.
    await rename(' SET B ')
    expect(changes).toEqual([])
    // This name passes the page's own check, so it is sent, and the refusal of the backend has to
    // appear in the same words at the field.
    await rename('Free')
    expect(changes).toEqual([['PATCH /api/datasets/a', { dataset_name: 'Free' }]])
  })

  test('opens the dataset that the address names, until the operator has gone back', async () => {
    window.location.hash = '#/data?dataset_id=b'
    await open()
    await expect.element(heading('Set b')).toBeVisible()
    await button('← Back to dataset list').click()
    await expect.element(heading('Dataset list')).toBeVisible()
    // Choosing another dataset after going back must open that one, and not the one from the
    // address again.
    await openDataset('a')
    await expect.element(heading('Set a')).toBeVisible()
  })

  test('opens the dataset that the address names also when the backend lists it late', async () => {
    window.location.hash = '#/data?dataset_id=new'
    answers['GET /api/datasets'] = []
    await open()
    // A dataset named by the address but not listed yet means waiting, even though the list is
    // empty.
    await expect.element(page.getByText('Loading datasets')).toBeVisible()
    await expect.element(page.getByText('No datasets in this project')).not.toBeInTheDocument()
    // Nothing is pressed after this: the page has to ask again by itself and then open the
    // dataset.
    have('a', 'new')
    await expect.element(heading('Set new')).toBeVisible()
    await expect.element(page.getByText('Loading datasets')).not.toBeInTheDocument()
  })

  test('tears nobody away from what he does when a late dataset is there', async () => {
    window.location.hash = '#/data?dataset_id=new'
    await open()
    await button('Rename').first().click()
    // A half typed name is work under way. The new dataset may join the list, but opening it now
    // would throw the text away.
    await page.getByLabelText('Dataset name').fill('Half a na')
    have('a', 'b', 'new')
    await expect.element(button(/^Set new:/)).toBeVisible()
    await expect.element(page.getByLabelText('Dataset name')).toHaveValue('Half a na')
  })

  test('shows what a message calls saved, and no longer what somebody else has deleted', async () => {
    await open()
    await openDataset('a')
    await expect.element(heading('Set a')).toBeVisible()
    // Takes a out of the backend's list while it is open, as a deletion from elsewhere would.
    // Going back has to bring the present list.
    have('b')
    await button('← Back to dataset list').click()
    await expect.element(button(/^Set b:/)).toBeVisible()
    await expect.element(button(/^Set a:/)).not.toBeInTheDocument()
    have('b', 'new')
    // Stands for a message from another screen that something was saved. It must show its toast
    // and also bring the new dataset into the list that is already open.
    void tellSavedElsewhere(async () => record('new'))
    await expect.element(page.getByText('Saved as “Set new”')).toBeVisible()
    await expect.element(button(/^Set new:/)).toBeVisible()
  })

  test('keeps the dialog and the dataset when a deletion fails', async () => {
    answers['DELETE /api/datasets/a'] = refusal(1, 'test', 'In use')
    const { changes } = await open()
    await button('Delete').first().click()
    // Looked for inside the dialog, because the cards behind it have delete buttons of the same
    // name.
    const confirm = page.getByRole('dialog').getByRole('button', { name: 'Delete' })
    await confirm.click()
    await expect.element(page.getByText('In use').first()).toBeVisible()
    answers['DELETE /api/datasets/a'] = {}
    have('b')
    // The dialog is still open after the refusal, so the same button serves for the second
    // attempt. Together they make the two changes counted at the end.
    await confirm.click()
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
    await expect.element(heading('Set a')).not.toBeInTheDocument()
    expect(changes).toHaveLength(2)
  })
})

describe('a dataset', () => {
  test('is not overwritten by the late answer about another', async () => {
    const late = later()
    // The answer for a is held back until give() is called, so it can be made to arrive after b
    // has been opened.
    answers['GET /api/datasets/a'] = () => late.answer
    await open()
    await openDataset('a')
    await button('← Back to dataset list').click()
    await openDataset('b')
    await expect.element(page.getByText('Task of 1').first()).toBeVisible()
    // The detail of a comes in while b is on screen. It must change neither the heading nor the
    // content.
    late.give(detail('a', { dataset_name: 'Too late' }))
    await expect.element(heading('Set b')).toBeVisible()
    await expect.element(heading('Too late')).not.toBeInTheDocument()
  })

  test('takes a review mark and its diagnosis, whichever comes first', async () => {
    // The first diagnosis has to fail, since the test needs the button that asks for it again.
    answers['GET /api/datasets/a/repair-diagnosis'] = refusal(1, 'test', 'Busy')
    const reviewed = { ...episode(1), flags: ['review'] }
    answers['POST /api/datasets/a/episodes/1/review'] = detail('a', { episodes: [episode(0), reviewed] })
    const { changes } = await open()
    await openDataset('a')
    await expect.element(page.getByText('Integrity check did not complete')).toBeVisible()

    const diagnosis = later()
    answers['GET /api/datasets/a/repair-diagnosis'] = () => diagnosis.answer
    // The second diagnosis is now under way and held back, and the review mark is written while it
    // is.
    await button('Check again').click()
    await button('Mark for review').nth(1).click()
    await expect.element(button('Clear review mark')).toBeVisible()
    expect(changes).toEqual([['POST /api/datasets/a/episodes/1/review', { review: true }]])
    // The diagnosis arrives last and must be added to the dataset as it is now. Putting back the
    // state from when it was asked for would lose the mark.
    diagnosis.give({ repairable: true, bad_episodes: [{ episode_index: 0 }] })
    await expect.element(page.getByText('1 automatically repairable episode found')).toBeVisible()
    await expect.element(button('Clear review mark')).toBeVisible()
  })

  test('keeps a review mark as it was pressed last, also while another one is being written', async () => {
    // What the backend has stored. The dataset is built from it at each request, so an answer
    // shows the marks as they are at that moment.
    const marked = new Set<number>()
    const dataset = () =>
      detail('a', {
        episodes: [0, 1, 2].map((index) => ({ ...episode(index), flags: marked.has(index) ? ['review'] : [] })),
      })
    answers['GET /api/datasets/a'] = dataset
    const first = later()
    // Gives an answer that waits for `until`, if there is one, and only then stores the mark.
    // Episode 0 is held up in this way, while 1 and 2 are written at once.
    const write = (index: number, until?: Promise<unknown>) => async (body: unknown) => {
      await until
      if ((body as { review: boolean }).review) marked.add(index)
      else marked.delete(index)
      return dataset()
    }
    answers['POST /api/datasets/a/episodes/0/review'] = write(0, first.answer)
    for (const index of [1, 2]) answers[`POST /api/datasets/a/episodes/${index}/review`] = write(index)
    const { changes } = await open()
    await openDataset('a')
    const flag = (index: number) =>
      page
        .getByRole('listitem')
        .nth(index)
        .getByRole('button', { name: /^(Mark for|Clear) review/ })
    // While the write for 0 hangs, 1 is marked and unmarked again and 2 is marked. The page shows
    // these presses at once but has sent one change so far.
    for (const index of [0, 1, 1, 2]) await flag(index).click()
    await expect.element(flag(1)).toHaveAttribute('aria-pressed', 'false')
    await expect.element(flag(2)).toHaveAttribute('aria-pressed', 'true')
    expect(changes).toHaveLength(1)
    first.give(null)
    // Once the first write is through, the marks that differ from the stored state follow. The two
    // presses on 1 cancel each other out, so only 2 is sent and the count ends at two, not four.
    await expect.poll(() => [...marked]).toEqual([0, 2])
    await expect.element(flag(2)).toBeEnabled()
    await expect.element(flag(1)).toHaveAttribute('aria-pressed', 'false')
    expect(changes).toHaveLength(2)
  })

  test('that could not be read looks like it, and not sound', async () => {
    // The preview can be read though the detail cannot. What little it holds must not make the
    // dataset look sound or its episode look unnamed.
    answers['GET /api/datasets/a/preview'] = { episodes: [{ episode_index: 0 }] }
    const known = answers['GET /api/datasets/a']
    answers['GET /api/datasets/a'] = refusal(1, 'test', 'Damaged')
    await open()
    await openDataset('a')
    await expect.element(page.getByRole('alert')).toHaveTextContent('Damaged')
    await expect.element(page.getByText('Clean')).not.toBeInTheDocument()
    await expect.element(page.getByText('Unnamed task')).not.toBeInTheDocument()
    answers['GET /api/datasets/a'] = known
    pressAtOnce(button('Refresh'))
    await expect.element(page.getByText('Task of 1').first()).toBeVisible()
  })

  test('shows its episodes before the slow reads are there', async () => {
    // A promise that never settles keeps both reads pending for the whole test. The episodes must
    // not wait for them, and a pending read must not be told as a failed one.
    const never = () => new Promise(() => {})
    for (const part of ['preview', 'repair-diagnosis']) answers[`GET /api/datasets/a/${part}`] = never
    await open()
    await openDataset('a')
    await expect.element(button('Mark for review').first()).toBeEnabled()
    await expect.element(page.getByText(/did not return|returned no/)).not.toBeInTheDocument()
  })

  test('joins two tasks only when asked to', async () => {
    answers['PATCH /api/datasets/a'] = {}
    const { changes } = await open()
    await openDataset('a')
    await button('Edit: Task text').first().click()
    // Another task has this text already, so the rename would make one task of two. The page has
    // to ask first, and nothing is sent until the dialog is confirmed.
    await page.getByRole('textbox').fill('Task of 1')
    await userEvent.keyboard('{Enter}')
    await expect.element(page.getByRole('dialog')).toHaveTextContent('they cannot be separated again')
    expect(changes).toEqual([])
    await button('Join tasks').click()
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
    expect(changes).toEqual([
      ['PATCH /api/datasets/a', { task_rename: { from_task: 'Task of 0', to_task: 'Task of 1' } }],
    ])
  })

  test('marks no episode that a filter hides', async () => {
    await open()
    await openDataset('a')
    await button('Delete episodes').click()
    // The filter leaves one of the three episodes in sight. "Select all" then takes that one
    // alone, which is why the button counts 1.
    await button('Task of 1').click()
    await button('Select all').click()
    await expect.element(button('Continue (1)')).toBeEnabled()
  })

  test('leaves marked episodes out of a copy, which opens', async () => {
    const copying = 'POST /api/datasets/a/delete-episodes'
    answers[copying] = refusal(1, 'test', 'Disk full')
    const { changes } = await open()
    await openDataset('a')
    await button('Delete episodes').click()
    await button('Select all').click()
    // With all three marked the copy would have no episode left, so the way on is closed.
    await expect.element(button('Continue (3)')).toBeDisabled()
    await button('Clear').click()
    // Episode 3 has index 2 and Episode 1 has index 0. They are chosen from the back, yet the
    // request must carry [0, 2].
    await button('Episode 3').click()
    await button('Episode 1').click()
    await button('Continue (2)').click()
    await expect.element(page.getByText('3 → 1 episode')).toBeVisible()
    const name = page.getByLabelText('New Dataset name')
    await expect.element(name).toHaveValue('Set a-cleaned')
    await name.fill('Cleaned')
    await userEvent.keyboard('{Enter}')
    await expect.element(page.getByRole('alert')).toHaveTextContent('Disk full')
    // The copy has to be listed and readable before its creation is answered, because the page
    // opens it right after.
    have('a', 'b', 'copy')
    answers[copying] = record('copy')
    await button('Create deletion copy').click()
    await expect.element(heading('Set copy')).toBeVisible()
    // The first change is the attempt that was refused. The second carries the same name without
    // its being typed again.
    expect(changes[1]).toEqual([copying, { episode_indices: [0, 2], dataset_name: 'Cleaned' }])
  })

  test('is filtered by the quality of its episodes, only where advanced options are shown', async () => {
    const reading = 'GET /api/datasets/a/quality-analysis'
    const copying = 'POST /api/datasets/a/filtered-copy'
    // Episodes 0, 1 and 2 last 4, 9 and 10 seconds. The range set further down counts against
    // these durations.
    const metrics = [4, 9, 10].map((duration_s, episode_index) => ({ episode_index, duration_s, change_percentile: 1 }))
    answers[reading] = refusal(1, 'test', 'Unreadable')
    const { requests, changes } = await open()
    await openDataset('a')
    // Leaves only the episode with index 1 in view, which matters later: the quality filter has to
    // reach the hidden ones as well.
    await button('Task of 1').click()
    await expect.element(page.getByText('Quality filter')).not.toBeInTheDocument()
    window.webuiDebug!.showAdvancedSettings()
    // The setting would otherwise stay on for the tests that follow.
    onTestFinished(() => void window.webuiDebug!.hideAdvancedSettings())
    const panel = page.getByRole('region', { name: 'Quality filter' })
    await expect.element(panel).toBeVisible()
    // Showing the panel is not enough to start the analysis; it is read only when its button is
    // pressed.
    expect(requests).not.toContain(reading)

    await panel.getByRole('button').click()
    await expect.element(panel.getByRole('alert')).toHaveTextContent('Unreadable')
    answers[reading] = { metrics, suggestions: { high_change: [2] }, warnings: ['Short'] }
    pressAtOnce(button('Retry'))
    await expect.element(panel.getByText('Short')).toBeVisible()
    await expect.element(panel.getByText('No episodes fall outside this range.')).toBeVisible()
    await expect.element(button('Create filtered copy')).toBeDisabled()
    // With the minimum at 4.5, the episode of 4 seconds falls outside the range, and the other two
    // stay inside.
    await panel.getByLabelText('Min').fill('4.5')

    // The task filter hides the episode.
    const [short, changing] = ['Duration outside range', 'Highest action change'].map((name) =>
      panel.getByRole('region', { name }),
    )
    // Opens the preview of the short episode, which has index 0 and is hidden by the task filter.
    await short!.getByRole('button').click()
    await expect.element(heading('Replay preview Episode 1')).toBeVisible()
    await changing!.getByRole('checkbox').click()
    // The first checkbox excludes index 2 and this one index 0, so one episode is kept and two are
    // left out. The preview must stay where it was.
    await short!.getByRole('checkbox').click()
    await expect.element(heading('Replay preview Episode 1')).toBeVisible()
    await expect.element(panel).toHaveTextContent('1 kept2 excluded')
    // The range takes the episode of 4 seconds in again, but an exclusion that was chosen stays
    // until it is taken back by hand.
    await panel.getByLabelText('Min').fill('4')
    await expect.element(panel.getByLabelText('Episode 1 · Exclude from copy')).toBeChecked()

    await button('Create filtered copy').click()
    const name = page.getByLabelText('New dataset name')
    await expect.element(name).toHaveValue('Set a_filtered')
    // Taken by "Set b" but for the case, so the page refuses it without asking the backend.
    await name.fill('set B')
    await expect.element(page.getByText('A dataset with this name already exists')).toBeVisible()
    await expect.element(button('Confirm and create')).toBeDisabled()
    answers[copying] = refusal(1, 'test', 'The disk is full')
    await name.fill('Set copy')
    await userEvent.keyboard('{Enter}')
    await expect.element(page.getByText('The disk is full')).toBeVisible()
    // The copy is made, and its answer lost.
    answers[copying] = () => {
      have('a', 'b', 'copy')
      return nobodyThere()
    }
    await userEvent.keyboard('{Enter}')
    // Although the request seemed to fail, the copy is in the list under the name that was asked
    // for. The page must find it there and open it instead of showing an error.
    await expect.element(heading('Set copy')).toBeVisible()
    expect(changes[1]).toEqual([copying, { dataset_name: 'Set copy', exclude_episode_indices: [0, 2] }])
  })

  test('without any task is given its first one', async () => {
    answers['GET /api/datasets/a'] = detail('a', { episodes: [{ episode_index: 0 }] })
    answers['PATCH /api/datasets/a'] = {}
    const { changes } = await open()
    await openDataset('a')
    await button('Edit: Task text').click()
    // The write itself answers with an empty object, so the new task can reach the page only
    // through the next read of the dataset.
    answers['GET /api/datasets/a'] = detail('a', { episodes: [{ episode_index: 0, task_text: 'Fold' }] })
    await page.getByRole('textbox').fill(' Fold ')
    await userEvent.keyboard('{Enter}')
    await expect.element(button('Fold')).toBeVisible()
    // There is no old task to rename from, hence a plain task_text with the spaces trimmed off,
    // and not the task_rename used elsewhere.
    expect(changes).toEqual([['PATCH /api/datasets/a', { task_text: 'Fold' }]])
  })
})

test('a merge goes in the order of choice, and says at the name that it is taken', async () => {
  answers['POST /api/datasets/merge'] = refusal(7118)
  const { changes } = await open()
  await button('Merge').click()
  // The name is on the card as well as in the dialog; the last match is the one in the dialog.
  // Choosing b before a sets the order of the merge.
  await page.getByText('Set b').last().click()
  await page.getByText('Set a').last().click()
  // Both datasets have the same three task texts, which count once, and three episodes each, which
  // add up to six.
  await expect.element(page.getByText('Merged: 3 tasks · 6 episodes')).toBeVisible()
  // Somebody else's, which the screen does not know yet, is not taken for the new one.
  answers['GET /api/datasets'] = [record('a'), record('b'), record('c', { dataset_name: 'red-block-transfer' })]
  await button('Merge 2 datasets').click()
  // A dataset with the wanted name has turned up in the list, but the refusal shows that it is not
  // the result of this merge. It must be told as a taken name and not opened.
  await expect.element(page.getByText('A dataset with this name already exists')).toBeVisible()
  have('a', 'b', 'both')
  answers['POST /api/datasets/merge'] = record('both')
  await page.getByLabelText('New dataset name').fill('Both')
  await userEvent.keyboard('{Enter}')
  await expect.element(heading('Set both')).toBeVisible()
  expect(changes[1]).toEqual(['POST /api/datasets/merge', { source_dataset_ids: ['b', 'a'], dataset_name: 'Both' }])
})

describe('the hub', () => {
  const UPLOAD = 'POST /api/datasets/a/huggingface/upload'
  const job = (status: string, more = {}) => ({ job_id: 'j', status, dataset_id: 'a', ...more })

  // Runs after the outer setup, which has just made a new answers object. The tests here start
  // connected unless they replace this answer.
  beforeEach(() => {
    answers['GET /api/huggingface/session'] = { connected: true, namespace: 'me' }
  })

  test('is asked once, and again only after the operator has agreed to an update', async () => {
    const refused = later()
    answers[UPLOAD] = () => refused.answer
    const { changes } = await open()
    await button('Share').first().click()
    const name = page.getByLabelText('Repository name')
    await expect.element(name).toHaveFocus()
    await name.fill('cube')
    // The second Enter falls into the time when the first upload is still unanswered, and must not
    // send another.
    await userEvent.keyboard('{Enter}{Enter}')
    refused.give(refusal(1, 'dataset.hf.repo_exists')())
    await expect.element(page.getByText('This repository already exists. Update it?')).toBeVisible()
    expect(changes).toHaveLength(1)
    // Agreement to update holds for one repository. A new name takes the question back, and the
    // button is an ordinary upload again.
    await name.fill('other')
    await expect.element(button('Upload')).toBeVisible()

    answers[UPLOAD] = refusal(1, 'dataset.hf.repo_exists')
    await button('Upload').click()
    answers[UPLOAD] = job('uploading')
    answers['GET /api/datasets/huggingface/upload-jobs/j'] = job('ready')
    await name.click()
    // Enter in the field must not count as agreement, so the number of changes stays at two until
    // the button is pressed.
    await userEvent.keyboard('{Enter}')
    expect(changes).toHaveLength(2)
    await button('Confirm update').click()
    expect(changes[2]![1]).toMatchObject({ repo_name: 'other', update_existing: true, private: true, revision: null })
    await expect.element(page.getByText('Dataset uploaded to Hugging Face')).toBeVisible()
  })

  test('that is found not to be connected moves the focus from the locked fields to the way to connect', async () => {
    const session = later()
    answers['GET /api/huggingface/session'] = () => session.answer
    await open()
    await button('Share').first().click()
    // The focus is in the field while the session is still unknown. If it stayed there once the
    // field is locked, the keyboard user would be left with nothing to act on.
    await expect.element(page.getByLabelText('Repository name')).toHaveFocus()
    session.give({ connected: false })
    await expect.element(button('Configure Hugging Face Token')).toHaveFocus()
  })

  test('goes on with an upload that runs already', async () => {
    const context = { operation: 'upload_dataset_to_huggingface', dataset_id: 'a', job_id: 'j' }
    // The refusal names the job that is already running. The page has to take job j from this
    // context and follow it as if it had started it.
    answers[UPLOAD] = () =>
      Response.json(
        { code: 7130, msg: '', result: null, detail: { name: 'dataset.hf.upload_job_active', context } },
        { status: 409 },
      )
    answers['GET /api/datasets/huggingface/upload-jobs/j'] = job('uploading', { repo_name: 'running' })
    await open()
    await button('Share').first().click()
    await button('Upload').click()
    // Comes from the job's own state and not from what the dialog proposed, which shows that the
    // running upload was taken over.
    await expect.element(page.getByLabelText('Repository name')).toHaveValue('running')
    await expect.element(button('Cancel upload')).toBeVisible()
  })

  test('offers another upload when the backend has forgotten the last one', async () => {
    answers[UPLOAD] = job('uploading')
    // A job that can no longer be found has to count as ended. Otherwise the dialog would wait for
    // it without end and lock the upload button.
    answers['GET /api/datasets/huggingface/upload-jobs/j'] = () =>
      Response.json({ code: 1, msg: '', result: null, detail: { name: 'job.gone' } }, { status: 404 })
    await open()
    await button('Share').first().click()
    await button('Upload').click()
    await expect.element(page.getByText('Hugging Face upload failed')).toBeVisible()
    await expect.element(button('Upload')).toBeEnabled()
  })

  test('cancels the upload that the dialog shows, and tells the end of each', async () => {
    const upload = (id: string, status = 'uploading') => ({ job_id: `job-${id}`, dataset_id: id, status })
    // Both uploads are under way before the page opens, so it learns of them from the list and not
    // from a press of its own.
    answers['GET /api/datasets'] = ['a', 'b'].map((id) => record(id, { hf_upload: upload(id) }))
    for (const id of ['a', 'b']) answers[`GET /api/datasets/huggingface/upload-jobs/job-${id}`] = upload(id)
    answers['POST /api/datasets/huggingface/upload-jobs/job-b/cancel'] = upload('b', 'cancelled')
    const { changes } = await open()
    await button('Share').nth(1).click()
    await button('Cancel upload').click()
    await expect.element(page.getByText('Upload cancelled')).toBeVisible()
    // Only the upload of b, the second card, may be cancelled, though a runs at the same time.
    expect(changes.map(([operation]) => operation)).toEqual(['POST /api/datasets/huggingface/upload-jobs/job-b/cancel'])
    // The upload of a ends while the dialog has been showing b, and its end must be told
    // nevertheless.
    answers['GET /api/datasets/huggingface/upload-jobs/job-a'] = upload('a', 'ready')
    await expect.element(page.getByText('Dataset uploaded to Hugging Face')).toBeVisible()
  })

  test('calls a cancelled upload cancelled, also when the cancel is answered after that', async () => {
    const cancel = later()
    answers[UPLOAD] = job('uploading')
    answers['POST /api/datasets/huggingface/upload-jobs/j/cancel'] = () => cancel.answer
    answers['GET /api/datasets/huggingface/upload-jobs/j'] = job('cancelled')
    await open()
    await button('Share').first().click()
    await button('Upload').click()
    await button('Cancel upload').click()
    await expect.element(page.getByText('Upload cancelled')).toBeVisible()
    // This answer is older than the state the page has already read. Taking it over would turn a
    // finished cancellation back into one under way and lock the button.
    cancel.give(job('cancelling'))
    await expect.element(button('Upload')).toBeEnabled()
    await expect.element(page.getByText('Upload cancelled')).toBeVisible()
  })

  test.each([
    { missed: 'without an answer', answer: nobodyThere },
    // The browser has sent the request again, and the repository is the first one's.
    { missed: 'refused for itself', answer: refusal(1, 'dataset.hf.repo_exists') },
  ])('takes an upload that ended while it was $missed for done, and an earlier one not', async ({ answer }) => {
    // The list shows a finished upload with the given job id, which is how the page can tell a new
    // one from one that was there before.
    const listed = (job_id: string) => [record('a', { hf_upload: job('ready', { job_id }) })]
    answers['GET /api/datasets'] = listed('earlier')
    answers[UPLOAD] = nobodyThere
    await open()
    await button('Share').first().click()
    await button('Upload').click()
    // The list still has only the upload from before this attempt. Its success says nothing about
    // the lost request, so the error has to be shown.
    await expect.element(page.getByRole('dialog').getByRole('alert')).toBeVisible()
    answers[UPLOAD] = () => {
      // The upload is listed before its request fails. A job id that was not there earlier proves
      // that this attempt went through, whichever way the answer was missed.
      answers['GET /api/datasets'] = listed('new')
      return answer()
    }
    await button('Upload').click()
    await expect.element(page.getByText('Dataset uploaded to Hugging Face')).toBeVisible()
    await expect.element(page.getByRole('dialog').getByRole('alert')).not.toBeInTheDocument()
  })

  test('leads back to the import whose paths were too long, whatever was opened since', async () => {
    answers['POST /api/datasets/huggingface/download'] = job('downloading')
    const failed = job('failed', { error: { code: 7138 } })
    answers['GET /api/datasets/huggingface/download-jobs/j'] = () => failed
    // The two desktop functions that the repair needs, handed to the page as its bridge and both
    // succeeding at once.
    const enabling = {
      enableWindowsLongPaths: async () => ({ ok: true }),
      restartBackendSidecar: async () => ({ ok: true }),
    }
    await open(enabling)
    await button('HF import').click()
    await page.getByLabelText('Repo ID').fill('lab/towels')
    await page.getByLabelText('Dataset name').fill('Towels')
    await button('Import').click()
    await button('Close').last().click()
    // Opens another dialog over the failed import, so that the way back has to restore the import
    // and not merely uncover it.
    await button('Share').first().click()
    await button('Enable long paths').click()
    await expect.element(page.getByLabelText('Repo ID')).toHaveValue('lab/towels')
    await expect.element(button('Import')).toBeEnabled()
  })

  test('tells how an import has ended when nobody looks at the datasets', async () => {
    answers['POST /api/datasets/huggingface/download'] = job('downloading')
    answers['GET /api/datasets/huggingface/download-jobs/j'] = job('downloading')
    await open()
    await button('HF import').click()
    await page.getByLabelText('Repo ID').fill('lab/towels')
    await page.getByLabelText('Dataset name').fill('Towels')
    await button('Import').click()
    await expect.element(button('Cancel download')).toBeVisible()
    // Unmounts the page during the download. The page rendered next must show the same import with
    // its name, without being told of it.
    await cleanup()

    const again = await render(<DataPage />)
    await expect.element(button('Cancel download')).toBeVisible()
    await expect.element(page.getByText('Towels')).toBeVisible()
    await again.unmount()
    // Only the toasts are on screen now. The failure can be told only if the job is followed
    // outside the page.
    await render(<ToastPortal />)
    answers['GET /api/datasets/huggingface/download-jobs/j'] = job('failed', { progress_message: 'Disk full' })
    await expect.element(page.getByText('Disk full')).toBeVisible()
  })

  test('shows the dataset of an import whose answer got lost as soon as it is there', async () => {
    answers['POST /api/datasets/huggingface/download'] = nobodyThere
    await open()
    await button('HF import').click()
    await page.getByLabelText('Repo ID').fill('lab/towels')
    await page.getByLabelText('Dataset name').fill('Set towels')
    await button('Import').click()
    await expect.element(page.getByText('The answer got lost.').first()).toBeVisible()
    // The import was answered by nobody, yet a dataset with the name asked for now turns up in the
    // list.
    have('a', 'b', 'towels')
    // Given up to eight seconds, because nothing is pressed here and the page has to read the list
    // again by itself.
    await expect.element(button(/^Set towels:/), { timeout: 8000 }).toBeVisible()
    // It would now ask for another name, for the same dataset once more.
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  })

  test('says nothing of a repository that is no longer asked about', async () => {
    const inspection = later()
    answers['POST /api/datasets/huggingface/inspect'] = () => inspection.answer
    await open()
    await button('HF import').click()
    await page.getByLabelText('Repo ID').fill('lab/towels')
    const inspect = page.getByRole('button', { name: 'Inspect', exact: true })
    await inspect.click()
    await expect.element(inspect).toBeDisabled()
    // The field now names another repository while the answer about the first is still on its way.
    // That refusal must free the button but show no message.
    await page.getByLabelText('Repo ID').fill('lab/cups')
    inspection.give(refusal(1, 'test', 'Unknown repository')())
    await expect.element(inspect).toBeEnabled()
    await expect.element(page.getByText('Unknown repository')).not.toBeInTheDocument()
  })

  test('asks for a token first, and opens what it has brought', async () => {
    answers['GET /api/huggingface/session'] = { connected: false }
    answers['PUT /api/huggingface/session'] = refusal(1, 'test', 'Unknown token')
    const { changes } = await open()
    await button('HF import').click()
    const token = page.getByLabelText('Access Token')
    await token.fill(' secret ')
    await userEvent.keyboard('{Enter}')
    await expect.element(page.getByRole('alert')).toHaveTextContent('Unknown token')
    // A refused token is cleared from the field, so the next attempt starts empty.
    await expect.element(token).toHaveValue('')
    answers['PUT /api/huggingface/session'] = { connected: true }
    await token.fill('secret')
    await button('Connect').click()
    expect(changes.at(-1)).toEqual(['PUT /api/huggingface/session', { token: 'secret' }])

    await page.getByLabelText('Repo ID').fill('lab/towels')
    // Equals "Set b" apart from case, so the import stays locked until another name is given.
    await page.getByLabelText('Dataset name').fill('SET B')
    await expect.element(button('Import')).toBeDisabled()
    await page.getByLabelText('Dataset name').fill('Towels')
    answers['POST /api/datasets/huggingface/download'] = job('downloading')
    // The finished job carries the dataset it has made, and its id is what lets the page open it.
    answers['GET /api/datasets/huggingface/download-jobs/j'] = job('ready', { dataset: record('towels') })
    have('a', 'b', 'towels')
    await button('Import').click()
    await expect.element(heading('Set towels')).toBeVisible()
  })
})
