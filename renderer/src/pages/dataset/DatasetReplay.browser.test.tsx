/*
 * Runs the replay workspace and its controls in a real browser against scripted backend answers.
 * Each test fills the shared answers table, mounts Screen through open, and then changes the table
 * to play the next event on the robot's side. The checks look at what the operator sees and at the
 * order of the requests that change something. Much of it concerns lost, late or refused answers,
 * where the screen must neither lose the stop button too early nor bring a finished replay back.
 */
import { StrictMode, useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { JsonObject } from '../../shared/api'
import { requestAppNavigation, stopActiveTaskAndLeave } from '../../shared/arms/activeTaskNavigation'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { connectBackend, later, leaveInVain, nobodyThere, refusal } from '../backend.fixture'
import { DatasetReplay } from './DatasetReplay'
import { useDataAction } from './dataActionFeedback'
import { shownEpisode } from './datasetReplay'
import { episodesOf } from './dataViewModel'
import { useDatasetReplayWorkspace } from './useDatasetReplayWorkspace'

/**
 * Method and path together are the key into answers and also the name under which a request is
 * recorded, so a typo here would break both the script and the comparison.
 */
const START = 'POST /api/datasets/a/replay/0'
const STOP = 'POST /api/datasets/replay/stop-active'
const LOOK = 'GET /api/datasets/replay/r1'
const RELEASE = 'POST /api/datasets/replay/r1/confirm-release'

const episodes = episodesOf({ episodes: [{ episode_index: 0 }, { episode_index: 1 }] })
/**
 * All records share the id r1, which the LOOK and RELEASE paths contain. Fields in more come last
 * and override the defaults, as with episode_index: 1.
 */
const record = (status: string, more = {}) => ({ replay_id: 'r1', dataset_id: 'a', episode_index: 0, status, ...more })

const ACTIVE = 'GET /api/datasets/replay/active'
/**
 * Tests go on writing to this object after open has handed it to connectBackend, and they rely on
 * later requests seeing the new entries. An entry is either a plain answer or a function that
 * makes one.
 */
let answers: Parameters<typeof connectBackend>[0]

// Storage is emptied because traces of one replay could otherwise reach the next test. English is
// set because the locators search by visible wording, and the hash gives the leaving tests a known
// place to start from.
beforeEach(() => {
  sessionStorage.clear()
  localStorage.clear()
  setLanguage('en')
  window.location.hash = '#/data'
  answers = {
    [ACTIVE]: null,
    [START]: record('running'),
    [LOOK]: record('running', { completed_frames: 3, total_frames: 9 }),
  }
})

/**
 * A minimal page around the workspace: it selects episodes, starts a replay and shows which
 * episode would be on display. The output element has the implicit role status and comes before
 * the replay bar, so the first status on the page is always the row key.
 */
function Screen({ active }: { active: JsonObject | null }) {
  const action = useDataAction()
  const [selectedEpisodeKey, select] = useState('')
  const replay = useDatasetReplayWorkspace({
    action,
    activeReplay: active,
    // The list of datasets plays no part in these tests, so refreshing it does nothing.
    refreshDatasetsSilently: async () => {},
  })
  // Dataset a is the one on display, and an empty key means nothing was selected yet. The
  // assertion holds because episodes is never empty here.
  const episode = shownEpisode(replay.record, 'a', episodes, episodes, selectedEpisodeKey)!
  return (
    <>
      <output>{episode.row_key}</output>
      <button type="button" onClick={() => select('episode-1')}>
        Second
      </button>
      {replay.canStart && (
        <button type="button" onClick={() => replay.openConfirmation('a', episode)}>
          Replay
        </button>
      )}
      <DatasetReplay replay={replay} />
      <ToastPortal />
    </>
  )
}

/**
 * Mounts a fresh screen and returns the recorded changes with a way to unmount. StrictMode runs
 * effects twice in development, so a start or stop sent from a careless effect would show up as an
 * extra request.
 */
async function open(active: JsonObject | null = null) {
  const backend = connectBackend(answers)
  const { unmount } = await render(
    <StrictMode>
      <Screen active={active} />
    </StrictMode>,
  )
  return { changes: backend.changes, unmount }
}

/**
 * Exact matching is needed because Replay is also contained in the name Stop replay.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Keeps the operation and drops the rest of each entry. The expected lists name only POST
 * requests, although the state is being read in between.
 */
const operations = (changes: unknown[][]) => changes.map(([operation]) => operation)

// The double click must result in one START. Index 0 with 3 of 9 frames reads as Episode 1 · 3/9
// frames. Selecting the second episode has no visible effect while the first is moving the arm;
// the choice shows only once the replay has completed.
test('a replay starts once, shows its episode and frame, and reports its end', async () => {
  const { changes } = await open()
  await button('Replay').click()
  await button('Confirm and start').dblClick()
  await expect.element(page.getByText('Episode 1 · 3/9 frames')).toBeVisible()
  await button('Second').click()
  await expect.element(page.getByRole('status').first()).toHaveTextContent('episode-0')
  expect(operations(changes)).toEqual([START])

  answers[LOOK] = record('completed')
  await expect.element(page.getByText('Robot replay completed')).toBeVisible()
  await expect.element(button('Stop replay')).not.toBeInTheDocument()
  await expect.element(page.getByRole('status').first()).toHaveTextContent('episode-1')
})

// START is held open so that Escape comes while nobody knows whether the arm moves. One STOP goes
// out at once, and a second follows when the late answer says running, since the first may have
// arrived before there was anything to stop.
test('whoever cancels while the arm is about to move stops it', async () => {
  const { answer, give } = later()
  answers[START] = () => answer
  answers[STOP] = record('stopped')
  const { changes } = await open()
  await button('Replay').click()
  await button('Confirm and start').click()
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => operations(changes)).toEqual([START, STOP])
  give(record('running'))
  await expect.poll(() => operations(changes)).toEqual([START, STOP, STOP])
  await expect.element(button('Replay')).toBeVisible()
})

test('a replay whose start got no answer closes the question and shows its stop', async () => {
  answers[START] = () => {
    // The backend starts the replay although its answer was lost, and names it as active only 300
    // ms later, so the screen has to find it by asking.
    setTimeout(() => (answers[ACTIVE] = record('running')), 300)
    return nobodyThere()
  }
  answers[STOP] = nobodyThere
  const { changes } = await open()
  await button('Replay').click()
  await button('Confirm and start').click()
  await expect.element(page.getByText('3/9', { exact: false }), { timeout: 5000 }).toBeVisible()
  await expect.element(button('Confirm and start')).not.toBeInTheDocument()
  // A stop that got lost is repeated for this replay, and not for the next one.
  await button('Stop replay').click()
  await expect.element(button('Stop replay')).toHaveTextContent('Not confirmed yet')
  answers[LOOK] = record('completed')
  await expect.element(button('Stop replay')).not.toBeInTheDocument()
  // Counted after the replay has ended; a second of silence shows that the repeated STOP has
  // ceased and cannot hit a later replay.
  const sent = changes.length
  await new Promise((resolve) => setTimeout(resolve, 1000))
  expect(changes.length).toBe(sent)
})

// The refusal comes with a running replay of index 1, so the bar must read Episode 2 rather than
// the episode that was asked for. The alert must stay visible next to the stop button.
test('whoever was refused because another episode is being replayed is told so, and can stop that one', async () => {
  answers[START] = () => {
    answers[ACTIVE] = record('running', { episode_index: 1 })
    answers[LOOK] = record('running', { episode_index: 1, completed_frames: 3, total_frames: 9 })
    return refusal(7001)()
  }
  await open()
  await button('Replay').click()
  await button('Confirm and start').click()
  await expect.element(page.getByText('Episode 2 · 3/9 frames')).toBeVisible()
  await expect.element(button('Stop replay')).toBeVisible()
  await expect.element(page.getByRole('alert')).toBeVisible()
})

// Mounts three times. The first screen sees the replay running, the second learns of the failure
// although it was given no active replay, and the third must not ask about r1 again, which is how
// the test knows the news was marked as told.
test('what ended a replay while the screen was away is told once when it returns', async () => {
  const { unmount } = await open(record('running'))
  await expect.element(page.getByText('3/9', { exact: false })).toBeVisible()
  await unmount()
  answers[LOOK] = record('failed', { error: { user_message: 'The backend ended.' } })
  const told = page.getByText('The backend ended.')
  const returned = await open()
  await expect.element(told.first(), { timeout: 4000 }).toBeVisible()
  await expect.element(button('Replay')).toBeVisible()
  await returned.unmount()
  const asked = vi.fn(() => record('failed'))
  answers[LOOK] = asked
  await open()
  await new Promise((resolve) => setTimeout(resolve, 1500))
  expect(asked).not.toHaveBeenCalled()
})

// A look is still under way when the stop succeeds. Its outdated answer says running, and taking
// it at its word would put the stop button back.
test('an answer from before the stop does not bring the replay back', async () => {
  const { answer, give } = later()
  const look = vi.fn(() => answer)
  answers[LOOK] = look
  answers[STOP] = record('stopped')
  await open(record('running'))
  await expect.poll(() => look.mock.calls.length).toBe(1)
  await button('Stop replay').click()
  await expect.element(button('Stop replay')).not.toBeInTheDocument()
  give(record('running'))
  // Gives the late answer time to be rendered; without the pause the check would pass before
  // anything could go wrong.
  await new Promise((resolve) => setTimeout(resolve, 50))
  await expect.element(button('Stop replay')).not.toBeInTheDocument()
})

// An unreachable backend does not mean that nothing is running, so the stop button is offered
// without any record. Once the active replay can be read, its frames appear.
test('a replay can be stopped while nobody can tell of it, and is followed as soon as somebody can', async () => {
  answers[ACTIVE] = nobodyThere
  await open(null)
  await expect.element(button('Stop replay')).toBeVisible()
  answers[ACTIVE] = record('running')
  await expect.element(page.getByText('3/9', { exact: false })).toBeVisible()
})

// The way out stays shut until the release is confirmed. The stop ends in damped_hold, Escape does
// not get rid of the dialog, and a reply with released false leaves the hash at #/data. Only when
// a look reports released true does the pending navigation go through, even though the reply to
// that release was lost.
test('nobody leaves before the arm that holds itself was really released', async () => {
  answers[STOP] = record('stopping')
  answers[RELEASE] = record('damped_hold', { released: false })
  await open(record('running'))
  requestAppNavigation('#/device')
  const leaving = stopActiveTaskAndLeave()
  answers[LOOK] = record('damped_hold')
  const release = button('Arm is safe, release damping')
  await expect.element(release).toBeVisible()
  expect(await leaving).toBe(true)
  await userEvent.keyboard('{Escape}')
  await release.click()
  await expect.element(page.getByText('The backend did not confirm a safe robot release').first()).toBeVisible()
  expect(window.location.hash).toBe('#/data')

  // The answer is lost, but not the release.
  answers[RELEASE] = () => {
    answers[LOOK] = record('stopped', { released: true })
    return nobodyThere()
  }
  await release.click()
  await expect.poll(() => window.location.hash).toBe('#/device')
  await expect.element(release).not.toBeInTheDocument()
})

// The replay is stopping from the outset and never gets further. Over three attempts to leave, the
// number of requests sent is expected to go 0, 1, 2, so each wait in vain adds a single STOP.
test('a replay that does not end gets another stop from who has waited for it in vain', async () => {
  answers[LOOK] = answers[STOP] = record('stopping')
  const { changes } = await open(record('stopping'))
  await expect.element(button('Stop replay')).toBeVisible()
  requestAppNavigation('#/device')
  expect(await leaveInVain(3, () => changes.length)).toEqual([0, 1, 2])
})

// The refused stop counts as proof that the replay is over. Both reads still say running, and the
// wait of 2.5 seconds makes sure that a later look does not revive it.
test('a replay that is over already holds nobody back, although the backend goes on naming it', async () => {
  answers[STOP] = refusal(7003)
  answers[ACTIVE] = record('running')
  await open(record('running'))
  requestAppNavigation('#/device')
  expect(await stopActiveTaskAndLeave()).toBe(true)
  expect(window.location.hash).toBe('#/device')
  await new Promise((resolve) => setTimeout(resolve, 2500)) // Longer than from one look to the next.
  await expect.element(button('Replay')).toBeVisible()
  await expect.element(button('Stop replay')).not.toBeInTheDocument()
})

// Episode 1 of dataset b must not move the selection in dataset a, so episode-0 stays. The second
// case has the status in capitals and the index as a string, and both must still be understood.
test.each([
  { of: 'another dataset', replay: record('running', { dataset_id: 'b', episode_index: 1 }), shows: 'episode-0' },
  { of: 'this dataset', replay: record('RELEASING', { episode_index: '1' }), shows: 'episode-1' },
])('a running replay of $of can be stopped here and shows $shows', async ({ replay, shows }) => {
  // The look has to return the same record, or the default one for episode 0 of dataset a would
  // replace it.
  answers[LOOK] = replay
  await open(replay)
  await expect.element(button('Stop replay')).toBeVisible()
  await expect.element(page.getByRole('status').first()).toHaveTextContent(shows)
  await expect.element(button('Replay')).not.toBeInTheDocument()
})
