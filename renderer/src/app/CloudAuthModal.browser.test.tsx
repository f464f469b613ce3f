/*
 * Drives the device sign-in dialog in a browser against a scripted backend. `startSignIn` opens
 * the dialog and starts a request, and the tests then swap entries in `backend.answers` to decide
 * what later polls get. Results are read from the alert, the toasts, the focus and the list of
 * requests. An answer that the first request or poll must see has to be set before `startSignIn`.
 */
import { StrictMode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { connectBackend, later, nobodyThere, refusal } from '../pages/backend.fixture'
import { setLanguage } from '../shared/i18n'
import { ToastPortal } from '../shared/kit/ToastPortal'
import { AccountDialogs } from './AccountDialogs'
import { BackendStartupProvider } from './contexts/BackendStartupContext'
import { CloudAccountProvider, useCloudAccount } from './contexts/CloudAccountContext'

const START = 'POST /api/cloud/auth/device/start'
/**
 * The flow id `flow/1` holds a slash, so it has to arrive in the path as `flow%2F1`; sent as it
 * is, it would add a path segment and miss this entry.
 */
const STATUS = 'GET /api/cloud/auth/device/flow%2F1'
const SESSION = 'GET /api/cloud/auth/me'
const FLOW = {
  flow_id: 'flow/1',
  status: 'pending',
  user_code: 'BCDF-GHJK',
  verification_uri_complete: 'https://account.vantorel.example/device?code=BCDF-GHJK',
  poll_interval_seconds: 0.2,
  error: null,
}
const APPROVED = { ...FLOW, status: 'succeeded' }

const openExternalUrl = vi.fn(async () => true)
let backend: ReturnType<typeof connectBackend>

/**
 * Shows the account as the button's own name: `nobody` means signed out, and an e-mail address
 * proves that the sign-in reached the context.
 */
function LogIn() {
  const { account, setAuthOpen } = useCloudAccount()
  return (
    <button type="button" onClick={() => setAuthOpen(true)}>
      {account || 'nobody'}
    </button>
  )
}

const dialog = page.getByRole('dialog', { name: 'Log in' })
const button = (name: string) => page.getByRole('button', { name, exact: true })
const text = (words: string) => expect.element(page.getByText(words))

/**
 * Needs a signed-out session, since it finds the first button by the name `nobody`. StrictMode
 * runs effects twice on mount in development, so an effect that does not clean up after itself can
 * show here.
 */
async function startSignIn() {
  await render(
    <StrictMode>
      <BackendStartupProvider>
        <CloudAccountProvider>
          <LogIn />
          <AccountDialogs />
          <ToastPortal />
        </CloudAccountProvider>
      </BackendStartupProvider>
    </StrictMode>,
  )
  await button('nobody').click()
  await button('Open User Center').click()
}

beforeEach(() => {
  setLanguage('en')
  // `mockReset` forgets the calls and also the answer, so the default of a page that opens is set
  // again.
  openExternalUrl.mockReset().mockResolvedValue(true)
  // Built anew for each test, so entries that one test replaces do not reach the next.
  const answers = { [SESSION]: { authenticated: false, user: null }, [START]: FLOW, [STATUS]: FLOW }
  backend = connectBackend(answers, { openExternalUrl })
})

test('an approved sign-in is no success while the account cannot be read', async () => {
  await startSignIn()
  await text('BCDF-GHJK').toBeVisible()
  expect(openExternalUrl).toHaveBeenCalledExactlyOnceWith(FLOW.verification_uri_complete)
  // Empties the list in place so that the count at the end starts from here.
  backend.requests.length = 0
  // The refusal is in place before the approval; in the other order a poll between the two lines
  // could read the session without being refused.
  backend.answers[SESSION] = refusal(1041)
  backend.answers[STATUS] = APPROVED
  await text('Authorization completed, but the account status could not be refreshed.').toBeVisible()
  await expect.element(dialog).not.toBeInTheDocument()
  await text('Signed in to your Vantorel account').not.toBeInTheDocument()
  // The account is asked for twice after the approval before the failure stands.
  expect(backend.requests.filter((request) => request === SESSION)).toHaveLength(2)
})

test('a page that does not open leaves code and address, and an approval elsewhere still signs in', async () => {
  openExternalUrl.mockResolvedValue(false)
  // With the clipboard refusing, the copy button has to fall back to selecting the address.
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('refused'))
  await startSignIn()
  const alert = dialog.getByRole('alert')
  await expect.element(alert).toHaveTextContent('User Center could not be opened.')
  const polls = () => backend.requests.filter((request) => request === STATUS).length
  // More than one poll shows that waiting goes on although no page opened. The alert is checked
  // again afterwards because a pending answer must not wipe it.
  await expect.poll(polls, { timeout: 5000 }).toBeGreaterThan(1)
  await expect.element(alert).toHaveTextContent('User Center could not be opened.')

  await button('Copy sign-in URL').click()
  await expect.element(alert).toHaveTextContent('The URL is selected')
  const address = page.getByLabelText('Sign-in URL').element() as HTMLInputElement
  expect(document.activeElement).toBe(address)
  // The selection reaches the last character, so the whole address can be copied by hand.
  expect(address.selectionEnd).toBe(FLOW.verification_uri_complete.length)

  backend.answers[SESSION] = { authenticated: true, user: { email: 'ann@b.example' } }
  backend.answers[STATUS] = APPROVED
  await text('Signed in to your Vantorel account').toBeVisible()
  await expect.element(button('ann@b.example')).toBeVisible()
})

test('a backend that answers without a word on how it goes is asked again', async () => {
  // A 204 has no body and so no status to read; the dialog must count it as neither approval nor
  // failure.
  backend.answers[STATUS] = () => new Response(null, { status: 204 })
  await startSignIn()
  const polls = () => backend.requests.filter((request) => request === STATUS).length
  await expect.poll(polls, { timeout: 5000 }).toBeGreaterThan(1)
  backend.answers[SESSION] = { authenticated: true, user: { email: 'ann@b.example' } }
  backend.answers[STATUS] = APPROVED
  await text('Signed in to your Vantorel account').toBeVisible()
})

test('a backend that is away is told, and asked again', async () => {
  backend.answers[STATUS] = nobodyThere
  await startSignIn()
  const alert = dialog.getByRole('alert')
  await expect.element(alert).toHaveTextContent('The local backend is unavailable.')
  // A pending answer after the outage has to clear the alert and leave the same request waiting.
  backend.answers[STATUS] = FLOW
  await expect.element(alert).not.toBeInTheDocument()
  await expect.element(page.getByRole('heading', { name: 'Waiting for browser authorization' })).toBeVisible()
})

test.each([
  { status: 'expired', error: null, told: 'Authorization failed. Start again.' },
  { status: 'denied', error: { code: 3108 }, told: 'You denied this authorization request.' },
])('a request that is $status can be started again from the keyboard', async ({ status, error, told }) => {
  backend.answers[STATUS] = { ...FLOW, status, error }
  await startSignIn()
  await expect.element(dialog.getByRole('alert')).toHaveTextContent(told)
  backend.answers[START] = { ...FLOW, user_code: 'WXZB-CDFG' }
  // Leaves the new request's poll without an answer, so the old `expired` or `denied` status
  // cannot end it too.
  backend.answers[STATUS] = later().answer
  // Enter goes to whatever has the focus, so the focus must have arrived before the key is
  // pressed.
  await expect.element(button('Start again')).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await text('WXZB-CDFG').toBeVisible()
  await expect.element(button('Reopen authorization page')).toHaveFocus()
  await expect.element(button('Start again')).not.toBeInTheDocument()
})

test('a request that the backend no longer knows can be started again', async () => {
  // Here the poll itself is refused, unlike the cases above, where it succeeds and reports a
  // status that ends the request.
  backend.answers[STATUS] = refusal(3110, 'cloud.auth.device.invalid_grant')
  await startSignIn()
  await expect.element(button('Start again')).toBeEnabled()
  backend.answers[STATUS] = FLOW
  await button('Start again').click()
  await expect.element(dialog.getByRole('alert')).not.toBeInTheDocument()
})

test('a dialog that was closed opens no browser', async () => {
  const slow = later()
  backend.answers[START] = slow.answer
  await startSignIn()
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()
  // The start is answered after the dialog has gone, which is the moment a browser page could
  // still open by mistake.
  slow.give(FLOW)
  // Opening the dialog anew gives the late answer time to land before the missing call is checked.
  await button('nobody').click()
  await expect.element(button('Open User Center')).toBeEnabled()
  expect(openExternalUrl).not.toHaveBeenCalled()
})
