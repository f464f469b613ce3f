/*
 * Runs the whole settings page with its real providers against a faked backend, and checks how its
 * parts get along when answers are late, refused or changed. `connectBackend` takes answers keyed
 * by method and path; a test can replace them later through `answers` and see what was sent in
 * `changes`. Answers made with `later` stay pending until given, which fixes the order of events
 * without timers. A focus event on the window stands for the operator's return and makes the page
 * read the account again.
 */
import { StrictMode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { BackendStartupProvider } from '../../app/contexts/BackendStartupContext'
import { CloudAccountProvider } from '../../app/contexts/CloudAccountContext'
import { LanguageInitProvider } from '../../app/contexts/LanguageInitContext'
import { setLanguage } from '../../shared/i18n'
import { toastList } from '../../shared/kit/toast'
import { connectBackend, later, refusal } from '../backend.fixture'
import { SettingsPage } from './SettingsPage'
import '../../shared/desktop/debugAdvanced'

const ACCOUNT = { profile: { username: 'Ada', email: 'ada@lab.example' }, capabilities: { password: true } }

beforeEach(() => {
  setLanguage('en')
  // Each test starts at the profile unless it sets another address before `open`.
  window.location.hash = '#/settings?section=profile'
})
afterEach(() => {
  // The advanced switch is set through `window`, outside the rendered tree, and would carry over
  // into the next test.
  window.webuiDebug?.hideAdvancedSettings()
})

const open = () =>
  render(
    <StrictMode>
      <BackendStartupProvider>
        <LanguageInitProvider>
          <CloudAccountProvider>
            <SettingsPage onOpenCloudAuth={() => {}} />
          </CloudAccountProvider>
        </LanguageInitProvider>
      </BackendStartupProvider>
    </StrictMode>,
  )
/**
 * Looked up within the navigation, so a button of the same name elsewhere on the page cannot
 * match.
 */
const section = (name: string) => page.getByRole('navigation').getByRole('button', { name, exact: true })
const isCurrent = (name: string) => expect.element(section(name)).toHaveAttribute('aria-current', 'page')

test('the screen is there although nothing can be read, and follows its address', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { answers } = connectBackend({})
  // Storage needs the advanced switch, which is still off, so the page must fall back to the
  // profile.
  window.location.hash = '#/settings?x=1&section=storage'
  await open()
  await isCurrent('Profile')
  await expect.element(page.getByText('Unable to confirm sign-in status')).toBeVisible()
  window.webuiDebug?.showAdvancedSettings()
  await section('Software settings').click()
  await page.getByText('Advanced software & accessory settings').click()
  // What the operator prefers is not known, so no control says or changes it.
  await expect.element(page.getByText('Hardware preferences')).toBeVisible()
  await expect.element(page.getByRole('switch')).not.toBeInTheDocument()
  await expect.element(page.getByText('Auto select')).not.toBeInTheDocument()
  await section('Storage').click()
  await isCurrent('Storage')
  // Hiding the advanced settings takes away the section being shown, so the page has to move to
  // another one.
  window.webuiDebug?.hideAdvancedSettings()
  await isCurrent('Software settings')
  await expect.element(page.getByText('Hugging Face')).toBeVisible()
  await expect.element(page.getByText('Not connected')).not.toBeInTheDocument()
  // What can be read again comes by itself.
  answers['GET /api/huggingface/session'] = { connected: true, namespace: 'lab' }
  await expect.element(page.getByText('@lab')).toBeVisible()
  // The address follows the fallback, not only the marked button.
  expect(window.location.hash).toBe('#/settings?section=software')
  await expect.element(section('Storage')).not.toBeInTheDocument()
  // Without a section in the address the page opens billing.
  window.location.hash = '#/settings'
  await isCurrent('Billing')
})

test('typing goes on while the account is read again, and reaches the backend as typed', async () => {
  const again = later()
  // The first reading is answered at once; each later one waits for `again`.
  let reads = 0
  const { changes } = connectBackend({
    'GET /api/cloud/auth/me': { authenticated: true },
    'GET /api/account': () => (++reads > 1 ? again.answer : ACCOUNT),
    'PATCH /api/account/profile': {},
  })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await open()
  await page.getByRole('button', { name: 'Edit' }).click()
  await page.getByLabelText('Workplace').fill('Cell 4')
  // Starts the second reading while the form is open and holds unsaved text.
  window.dispatchEvent(new Event('focus'))
  // The late answer differs in a field that was typed in and in one that was not. Region must take
  // over `North`, while workplace must keep `Cell 4` instead of `Old`.
  again.give({ ...ACCOUNT, profile: { ...ACCOUNT.profile, workplace: 'Old', region: 'North' } })
  await expect.element(page.getByLabelText('Region')).toHaveValue('North')
  await page.getByRole('button', { name: 'Save' }).click()
  await expect.element(page.getByRole('button', { name: 'Edit' })).toBeVisible()
  expect(changes[0]).toMatchObject(['PATCH /api/account/profile', { username: 'Ada', workplace: 'Cell 4' }])
})

test('a second edit does not write back what the account was before the first one', async () => {
  // Never given, so the account cannot be read again after the first save.
  const again = later()
  let profile = { ...ACCOUNT.profile, workplace: 'Old' }
  const { answers, changes } = connectBackend({
    'GET /api/cloud/auth/me': { authenticated: true },
    'GET /api/account': () => ({ ...ACCOUNT, profile }),
    'PATCH /api/account/profile': (body: unknown) => {
      // Keeps the saved fields in the fake account, as a backend would.
      profile = { ...profile, ...(body as object) }
      // From now on readings hang, so the second edit has only what the page knows from the first
      // save.
      answers['GET /api/account'] = () => again.answer
      return {}
    },
  })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await open()
  await page.getByRole('button', { name: 'Edit' }).click()
  await page.getByLabelText('Workplace').fill('New')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('button', { name: 'Edit' }).click()
  await page.getByLabelText('Region').fill('North')
  await page.getByRole('button', { name: 'Save' }).click()
  await expect.poll(() => changes).toHaveLength(2)
  // Workplace was not touched in the second edit; `Old` here would undo the first one.
  expect(changes[1]).toMatchObject(['PATCH /api/account/profile', { workplace: 'New', region: 'North' }])
})

test('an order that fills the screen goes with its account', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const order = { order_no: 'SR1', display_name: 'Starter', status: 'fulfilled' }
  const { answers } = connectBackend({
    'GET /api/cloud/auth/me': { authenticated: true, user: { id: 'u', email: 'ada@lab.example' } },
    'GET /api/account': ACCOUNT,
    'GET /api/account/billing/orders': { items: [order] },
    'GET /api/account/billing/orders/SR1': order,
  })
  // Billing has the id `account` in the address.
  window.location.hash = '#/settings?section=account'
  await open()
  await page.getByRole('tab', { name: 'Transaction history' }).click()
  await page.getByRole('button', { name: /SR1/ }).click()
  await expect.element(page.getByText('Order details')).toBeVisible()
  // The session and the account both turn to signed out, and the focus event below makes the page
  // notice.
  answers['GET /api/cloud/auth/me'] = { authenticated: false }
  answers['GET /api/account'] = refusal(3101, 'cloud.auth.required')
  window.dispatchEvent(new Event('focus'))
  // The navigation is hidden while an order fills the screen, so this also proves that it has come
  // back.
  await isCurrent('Billing')
  await expect.element(page.getByText('Order details')).not.toBeInTheDocument()
})

test('a dialog of billing goes with its account, and what was typed in it waits for the account', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const signedIn = {
    'GET /api/cloud/auth/me': { authenticated: true, user: { id: 'u', email: 'ada@lab.example' } },
    'GET /api/account': { ...ACCOUNT, billing_provider: 'billing_bff' },
    'GET /api/account/billing/benefits': {},
  }
  // A copy, so that replacing answers cannot alter `signedIn`, which is put back further down.
  const { answers } = connectBackend({ ...signedIn })
  window.location.hash = '#/settings?section=account'
  await open()
  const enter = page.getByRole('button', { name: 'Enter code' })
  await enter.click()
  await page.getByRole('textbox').fill('GIFT')
  answers['GET /api/cloud/auth/me'] = { authenticated: false }
  answers['GET /api/account'] = refusal(3101, 'cloud.auth.required')
  window.dispatchEvent(new Event('focus'))
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  Object.assign(answers, signedIn)
  window.dispatchEvent(new Event('focus'))
  // A locator searches anew on each use, so it finds the button of the billing part that has been
  // mounted again.
  await enter.click()
  await expect.element(page.getByRole('textbox')).toHaveValue('GIFT')
})

test('a part that cannot be read yet holds back no other, and shows when it has come', async () => {
  // Holds back the session alone, while the account is answered at once.
  const session = later()
  connectBackend({ 'GET /api/cloud/auth/me': () => session.answer, 'GET /api/account': ACCOUNT })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await open()
  await isCurrent('Profile')
  await expect.element(page.getByText('ada@lab.example')).toBeVisible()
  await expect.element(page.getByText('Account profile backend is unavailable')).not.toBeInTheDocument()
  // The address of the account is already shown, but editing waits until the session is known.
  await expect.element(page.getByRole('button', { name: 'Edit' })).not.toBeInTheDocument()
  session.give({ authenticated: true })
  await expect.element(page.getByRole('button', { name: 'Edit' })).toBeEnabled()
})

test('a profile that hangs holds back no password, and its failure is told also on another screen', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Keeps the save pending while the operator moves on to the password.
  const saving = later()
  connectBackend({
    'GET /api/cloud/auth/me': { authenticated: true },
    'GET /api/account': ACCOUNT,
    'PATCH /api/account/profile': saving.answer,
  })
  const screen = await open()
  await page.getByRole('button', { name: 'Edit' }).click()
  await page.getByLabelText('Workplace').fill('Cell 4')
  await page.getByRole('button', { name: 'Save' }).click()
  await section('Password').click()
  await expect.element(page.getByLabelText('Current password')).toBeEnabled()
  // Leaves before the save has ended, so no component is there to show its failure.
  await screen.unmount()
  // The fixture turns `undefined` into a refusal, as the expected message shows.
  saving.give(undefined)
  // Asks the toast store directly, since no toast portal is rendered in this tree.
  await expect.poll(toastList).toMatchObject([{ tone: 'error', message: 'Refused: PATCH /api/account/profile' }])
})
