/*
 * Checks the mask that offers to rebuild the local index after the backend reports it missing. The
 * tests bring it up with a refused project request, then rebuild, skip or lose the answer, and
 * look whether it stays away. Later project requests are the probe: they would bring the mask back
 * if it had not taken the outcome in.
 */
import '../styles/tokens.css'
import '../styles/components.css'
import '../styles/frame.css'
import { StrictMode } from 'react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { connectBackend, later, nobodyThere, refusal } from '../pages/backend.fixture'
import { api, subscribeWritesInDoubt } from '../shared/api'
import { setLanguage } from '../shared/i18n'
import { Modal } from '../shared/kit/Modal'
import { ResourceIndexRecoveryMask } from './ResourceIndexRecoveryMask'

const REBUILD = 'POST /api/storage/resource-index/rebuild'

let backend: ReturnType<typeof connectBackend>

const mask = page.getByRole('dialog', { name: 'Rebuild the local index', exact: true })
const button = (name: string) => page.getByRole('button', { name })
/**
 * The refusal is swallowed because the mask has to notice it without help from the caller.
 */
const missTheIndex = () => api.getProjects().catch(() => {})

beforeEach(() => {
  setLanguage('en')
  backend = connectBackend({
    'GET /api/projects': refusal(1049, 'system.resource_index.rebuild_required'),
    [REBUILD]: refusal(9999, 'storage.disk_full', 'The disk is full.'),
  })
})

test('the operator rebuilds the index, again after a failure, or works without it', async () => {
  const screen = await render(
    <StrictMode>
      <ResourceIndexRecoveryMask />
    </StrictMode>,
  )
  await missTheIndex()
  await expect.element(mask).toBeVisible()
  // Escape must leave the mask up, as the next line still needs its button.
  await userEvent.keyboard('{Escape}')
  await button('Rebuild now').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('The disk is full.')
  // Another refused request must not wipe the message of the failed rebuild.
  await missTheIndex()
  await expect.element(page.getByRole('alert')).toBeVisible()
  const readAgain = vi.fn()
  // Subscribed after the failed attempt, so the single call counted below belongs to the rebuild
  // that worked.
  onTestFinished(subscribeWritesInDoubt(readAgain))

  backend.answers[REBUILD] = {}
  await button('Rebuild now').click()
  await expect.element(mask).not.toBeInTheDocument()
  expect(readAgain).toHaveBeenCalledOnce()

  // A fresh mount starts over, and the next refusal shows the mask again.
  await screen.unmount()
  await render(<ResourceIndexRecoveryMask />)
  await missTheIndex()
  await button('Skip for now').click()
  await missTheIndex()
  await expect.element(mask).not.toBeInTheDocument()
})

test('a rebuild that does not end holds nobody', async () => {
  await render(<ResourceIndexRecoveryMask />)
  await missTheIndex()
  const rebuilt = later()
  backend.answers[REBUILD] = rebuilt.answer
  await button('Rebuild now').click()
  await button('Skip for now').click()
  await expect.element(mask).not.toBeInTheDocument()
  // The rebuild ends after the operator has skipped it; the request that follows gives that late
  // answer time to land.
  rebuilt.give({})
  await api.getPreferences().catch(() => {})
  await missTheIndex()
  await expect.element(mask).not.toBeInTheDocument()
})

test('a rebuild whose answer was lost is done', async () => {
  await render(<ResourceIndexRecoveryMask />)
  await missTheIndex()
  backend.answers[REBUILD] = () => {
    // The index is back although the caller gets no answer, so the mask cannot rely on the
    // rebuild's own reply.
    backend.answers['GET /api/projects'] = []
    return nobodyThere()
  }
  await button('Rebuild now').click()
  await expect.element(mask).not.toBeInTheDocument()
})

test('a dialog that opens beneath has the keyboard only when the mask has gone', async () => {
  const workbench = (asked: boolean) => (
    <>
      <ResourceIndexRecoveryMask />
      {asked && <Modal title="Welcome" onClose={() => {}} />}
    </>
  )
  const screen = await render(workbench(false))
  await missTheIndex()
  await expect.element(page.getByRole('dialog')).toHaveFocus()
  await screen.rerender(workbench(true))
  // Tab must move to the mask's own button, although the newer dialog is mounted by now.
  await userEvent.keyboard('{Tab}')
  await expect.element(button('Skip for now')).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(button('Close')).toHaveFocus()
})
