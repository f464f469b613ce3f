/*
 * Drives the whole settings page at its software section, with the backend's routes and the
 * window.webui bridge both faked. Each test sets its answers first, renders Screen, presses the
 * real buttons and then reads the toasts, texts and button states. The cases are about failures:
 * an update that cannot be applied, a check or download that ends badly, and an answer that never
 * comes.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { ProductUpdateStatus } from '../../../../contract/webui'
import { BackendStartupProvider } from '../../app/contexts/BackendStartupContext'
import { CloudAccountProvider } from '../../app/contexts/CloudAccountContext'
import { setLanguage } from '../../shared/i18n'
import { ToastPortal } from '../../shared/kit/ToastPortal'
import { connectBackend, later } from '../backend.fixture'
import { SettingsPage } from './SettingsPage'

/**
 * A release that is already staged, which is what lets the tests press "Restart and update".
 */
const READY: ProductUpdateStatus = {
  available: true,
  checked: true,
  staged: true,
  update_phase: 'ready',
  product_version: '2.0.0',
}
const DENIED = { code: 1008, user_message: 'Denied.', context: { reason: 'pkexec_cancelled' } }

// The page reads its section from the hash, so it must be set before the first render. Console
// warnings are silenced because the tests provoke failures.
beforeEach(() => {
  setLanguage('en')
  window.location.hash = '#/settings?section=software'
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
/**
 * A new backend number changes the key, which unmounts the page and mounts a fresh one. The
 * providers and the toast portal stay, so a message can outlive the page that caused it.
 */
const Screen = ({ backend = 1 }) => (
  <BackendStartupProvider>
    <CloudAccountProvider>
      <SettingsPage key={backend} onOpenCloudAuth={() => {}} />
    </CloudAccountProvider>
    <ToastPortal />
  </BackendStartupProvider>
)
const button = (name: string) => page.getByRole('button', { name, exact: true })
const toast = page.getByRole('alert')

test.each([
  { what: 'a release', pending: false, says: 'The release is not in the store.' },
  { what: 'a desktop application', pending: true, says: /permission|Denied/ },
])('$what that cannot be applied is told of on the screen that the new backend brings', async ({ pending, says }) => {
  const answer = later()
  // Waits until the test releases the answer, then fails in one of two ways: a desktop update
  // resolves with applied: false and an error object, while a release rejects.
  const fail = async () => {
    await answer.answer
    if (pending) return { applied: false, error: DENIED }
    throw new Error('The release is not in the store.')
  }
  connectBackend({ 'GET /api/desktop/update/status': { update_pending: pending } })
  vi.stubGlobal('webui', {
    getProductUpdateStatus: async () => READY,
    restartToApplyProductUpdate: fail,
    restartToApplyDesktopUpdate: fail,
  })
  const { rerender } = await render(<Screen />)
  await button('Restart and update').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Restart and update' }).click()
  // The page is replaced while the answer is still held back, so the failure reaches code started
  // by a page that is gone. Releasing the answer earlier would not test this.
  await rerender(<Screen backend={2} />)
  answer.give({})
  await expect.element(toast).toHaveTextContent(says)
})

test('a check that nobody answered is a failure, and never "up to date"', async () => {
  connectBackend({ 'POST /api/desktop/update/check': { available: false, checked: true } })
  // Does nothing until the page subscribes; onProductUpdateStatusChanged then puts the page's
  // callback here, so the fake check can push a status.
  let push = (_status: ProductUpdateStatus) => {}
  vi.stubGlobal('webui', {
    getProductUpdateStatus: async () => ({ available: true, checked: true, update_phase: 'current' }),
    async checkProductUpdate() {
      // The failed status is pushed before the promise rejects, so the page hears of the same
      // failure twice.
      push({ available: true, checked: true, update_phase: 'failed', error: 'The channel answered 404.' })
      throw new Error('The channel answered 404.')
    },
    restartToApplyDesktopUpdate: () => {},
    onProductUpdateStatusChanged(callback: typeof push) {
      push = callback
      return () => {}
    },
  })
  await render(<Screen />)
  await expect.element(page.getByText('Up to date')).toBeVisible()
  await button('Check for updates').click()
  await expect.element(page.getByText('The channel answered 404.').first()).toBeVisible()
  // The backend's own check still answers that nothing is available, which alone would read as up
  // to date; the failed release check has to outweigh it.
  await expect.element(page.getByText('Up to date')).not.toBeInTheDocument()
  await expect.element(page.getByText('Update check completed')).not.toBeInTheDocument()
})

test.each([
  { press: 'Check for updates', said: 'Update check completed' },
  { press: 'Download update', said: 'Update download started' },
])('"$press" that ends in a failed state is no success', async ({ press, said }) => {
  connectBackend({ 'POST /api/desktop/update/check': { available: false, checked: true } })
  // The promise resolves, so the failure can be seen only in update_phase. Code that looks at
  // rejection alone would announce a success.
  const fail = async () => ({ available: true, checked: true, update_phase: 'failed', error: 'The store is damaged.' })
  vi.stubGlobal('webui', {
    getProductUpdateStatus: async () => ({ available: true, checked: true, update_available: true }),
    checkProductUpdate: fail,
    downloadProductUpdate: fail,
    restartToApplyDesktopUpdate: () => {},
  })
  await render(<Screen />)
  await button(press).click()
  await expect.element(toast).toHaveTextContent('The store is damaged.')
  await expect.element(page.getByText(said)).not.toBeInTheDocument()
})

test('a download whose answer is lost goes on, and what is downloaded survives a failed check', async () => {
  const status = { downloading: false, update_pending: false, pending_version: '' }
  const { answers } = connectBackend({
    'GET /api/desktop/update/status': status,
    'POST /api/desktop/update/check': { available: true, version: '9.0.0', status },
  })
  // Adds to the existing bridge instead of replacing it, so window.webui must already be set by
  // now.
  Object.assign(window.webui!, { checkProductUpdate: async () => READY, restartToApplyDesktopUpdate: () => {} })
  await render(<Screen />)
  await button('Check for updates').click()
  await button('Download update').click()
  // No answer was set up for the download request, so the first press ends in a toast.
  await expect.element(toast).toBeVisible()

  // The backend now reports 9.0.0 as pending, the same version that the check offered, so the
  // second press ends with an update that can be applied.
  answers['GET /api/desktop/update/status'] = { ...status, update_pending: true, pending_version: '9.0.0' }
  await button('Download update').click()
  await expect.element(button('Restart and update')).toBeEnabled()
  // With its answer removed, the next check cannot succeed. The downloaded update must still be on
  // offer afterwards.
  delete answers['POST /api/desktop/update/check']
  await button('Check for updates').click()
  await expect.element(button('Check for updates')).toBeEnabled()
  await expect.element(button('Restart and update')).toBeEnabled()
})
