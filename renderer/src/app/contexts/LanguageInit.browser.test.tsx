/*
 * Renders the whole app in a browser against a scripted backend and follows how the page gets its
 * language: from the saved preferences, from the dialog for a first choice, or from the language
 * menu. A test sets the answers for READ and SAVE, starts the app, and changes an answer before
 * the step that will ask for it. Outages are played through pushStatus, which is filled when the
 * app subscribes, so it has to be called after start.
 */
import { StrictMode } from 'react'
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { connectBackend, later, nobodyThere, refusal } from '../../pages/backend.fixture'
import { getLanguage, setLanguage } from '../../shared/i18n'
import { App } from '../App'
import '../../styles/tokens.css'
import '../../styles/base.css'
import '../../styles/components.css'
import '../../styles/frame.css'
import '../../styles/account.css'

const READ = 'GET /api/preferences'
const SAVE = 'PATCH /api/preferences'

let pushStatus: (status: unknown) => void
let backend: ReturnType<typeof connectBackend>

const dialog = page.getByRole('dialog')
const button = (name: string) => page.getByRole('button', { name, exact: true })

/**
 * The answer has to be in place before rendering, because the app reads the preferences as soon as
 * the backend counts as usable.
 */
async function start(preferences: object) {
  backend.answers[READ] = preferences
  await render(
    <StrictMode>
      <App />
    </StrictMode>,
  )
}

beforeEach(async () => {
  await page.viewport(1120, 760)
  window.location.hash = '#/overview'
  // Japanese is neither a choice made below nor the dialog's fallback, so getLanguage() shows
  // whether a choice has taken effect on the page.
  setLanguage('ja')
  backend = connectBackend(
    { 'GET /api/cloud/auth/me': {} },
    {
      appMode: 'desktop',
      getBackendStartupStatus: async () => ({ ready: true, managed: true }),
      restartBackendSidecar: async () => ({ ok: true }),
      onBackendStartupStatusChanged(callback: typeof pushStatus) {
        pushStatus = callback
        return () => {}
      },
    },
  )
})

test('the first choice speaks the highlighted language, and counts once the backend confirms it', async () => {
  await start({ language: 'zh', language_configured: false })
  await expect.element(page.getByRole('heading', { name: 'Choose your language' })).toBeVisible()
  await expect.element(button('Continue')).toHaveFocus()
  // Escape does not dismiss the first choice: the radio clicked next is still there.
  await userEvent.keyboard('{Escape}')
  await page.getByRole('radio', { name: 'Français' }).click()
  await expect.element(page.getByRole('heading', { name: 'Choisissez votre langue' })).toBeVisible()

  // The string 'true' is no confirmation, just the boolean is. The dialog stays open in French
  // while the page stays at 'ja'.
  backend.answers[SAVE] = { language: 'fr', language_configured: 'true' }
  await button('Continuer').click()
  await expect.element(dialog.getByRole('alert')).toHaveTextContent('n’a pas confirmé la langue choisie')
  await expect.element(button('Continuer')).toHaveFocus()
  expect(getLanguage()).toBe('ja')

  backend.answers[SAVE] = { language: 'fr', language_configured: true }
  await userEvent.keyboard('{Enter}')
  await expect.element(dialog).not.toBeInTheDocument()
  expect(getLanguage()).toBe('fr')
})

test('a choice that cannot be saved holds nobody up for long', async () => {
  await start({ language: 'zh', language_configured: false })
  await page.getByRole('radio', { name: 'Français' }).click()
  backend.answers[SAVE] = nobodyThere
  await button('Continuer').click()
  await expect.element(dialog.getByRole('alert')).toHaveTextContent('Le service local est indisponible.')
  expect(getLanguage()).toBe('ja')

  // The second failure lets the operator through: saveRefused is set by now, so the language is
  // applied unsaved, the dialog closes, and the reason moves to a toast.
  await button('Continuer').click()
  await expect.element(dialog).not.toBeInTheDocument()
  expect(getLanguage()).toBe('fr')
  await expect.element(page.getByText('Le service local est indisponible.')).toBeVisible()
})

// The heading shows which language the dialog falls back to: a supported one from the answer even
// if unconfirmed ('fr'), English in place of 'de', and the page's own when the read fails.
test.each([
  { preferences: { language: 'fr', language_configured: 'true' }, heading: 'Choisissez votre langue' },
  { preferences: { language: 'de', language_configured: true }, heading: 'Choose your language' },
  { preferences: refusal(1000), heading: '言語を選択してください' },
])('preferences that confirm no language ask to try again: $heading', async ({ preferences, heading }) => {
  await start(preferences)
  await expect.element(page.getByRole('heading', { name: heading })).toBeVisible()
  await expect.element(page.getByRole('radio').first()).toBeDisabled()
  backend.answers[READ] = { language: 'en', language_configured: true }
  await userEvent.keyboard('{Enter}')
  await expect.element(dialog).not.toBeInTheDocument()
  expect(getLanguage()).toBe('en')
})

test('preferences that stay out of reach hold nobody up: the choice counts for now, and is not saved', async () => {
  await start(refusal(1000))
  // A second failed read turns readBlocked into unsaved, after which a language can be picked for
  // the time being.
  await button('再試行').click()
  await page.getByRole('radio', { name: 'English' }).click()
  await button('Continue').click()
  await expect.element(dialog).not.toBeInTheDocument()
  expect(getLanguage()).toBe('en')
  expect(backend.changes).toEqual([])
  // Not asked again when the backend returns and still cannot tell.
  const reads = () => backend.requests.filter((request) => request === READ).length
  const before = reads()
  pushStatus({ ready: false, managed: true })
  pushStatus({ ready: true, managed: true })
  // Without waiting for the new read, the missing dialog would prove nothing.
  await expect.poll(reads).toBeGreaterThan(before)
  await expect.element(page.getByRole('heading', { level: 1 })).toBeVisible()
  await expect.element(dialog).not.toBeInTheDocument()
})

test('a backend that dies under the first choice can be restarted', async () => {
  await start({ language: 'en', language_configured: false })
  await expect.element(dialog).toBeVisible()
  // The restart button is looked up by its English label, and the page would otherwise still be in
  // Japanese.
  setLanguage('en')
  pushStatus({ ready: false, managed: true, error: 'backend exited' })
  await expect.element(dialog).not.toBeInTheDocument()
  await button('Restart local service').click()
  pushStatus({ ready: true, managed: true })
  // The return of the backend brings another read, which still says that no language is
  // configured, so the dialog comes back.
  await expect.element(dialog).toBeVisible()
})

test('a language chosen while the saved one is still being read stays', async () => {
  const slow = later()
  await start(slow.answer)
  backend.answers[SAVE] = { language: 'fr', language_configured: true }
  await button('言語: 日本語').click()
  await button('Français').click()
  await expect.element(button('Langue: Français')).toBeVisible()
  // Set before the slow answer is released: that one finds the page at 'fr' instead of 'ja', is
  // dropped, and triggers the second read, which gets this answer.
  backend.answers[READ] = { language: 'fr', language_configured: true }
  slow.give({ language: 'en', language_configured: true })
  await expect.poll(() => backend.requests.filter((request) => request === READ).length).toBe(2)
  await expect.element(button('Langue: Français')).toBeVisible()
})

test('a screen begins in the saved language, but does not wait for it long', async () => {
  await start(later().answer)
  // The pending answer is never given here. The main area stays empty until the wait of 500 ms
  // runs out, then the screen appears without it.
  await expect.element(page.getByRole('main')).toBeEmptyDOMElement()
  await expect.element(page.getByRole('heading', { level: 1 })).toBeVisible()
})

test('the language menu changes the language only when the backend has saved it', async () => {
  await start({ language: 'en', language_configured: true })
  const toggle = button('Language: English')
  await toggle.click()
  // Leaving the menu with Escape chooses nothing, and the focus returns to the toggle, on which
  // the next Enter relies.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Escape}')
  await expect.element(toggle).toHaveFocus()
  await expect.element(toggle).toHaveAttribute('aria-expanded', 'false')

  backend.answers[SAVE] = nobodyThere
  await userEvent.keyboard('{Enter}{ArrowUp}{Enter}')
  await expect.element(page.getByText('The local backend is unavailable.').first()).toBeVisible()
  await expect.element(toggle).toHaveAttribute('aria-expanded', 'true')

  // Done all the same, but the answer is lost.
  backend.answers[SAVE] = () => {
    // The write changes what the next read returns and then fails, so the app can learn of the
    // success just by reading the preferences.
    backend.answers[READ] = { language: 'fr', language_configured: true }
    return nobodyThere()
  }
  await button('Français').click()
  await expect.element(button('Langue: Français')).toHaveFocus()
  await expect.element(button('Langue: Français')).toHaveAttribute('aria-expanded', 'false')
})
