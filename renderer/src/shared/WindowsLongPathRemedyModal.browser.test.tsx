/*
 * Clicks through the long path dialog against a faked window.webui and checks which bridge calls
 * follow, in which order, and what the operator sees. The bridge members that enable builds write
 * their name into a list before they answer, and onRemedyApplied writes 'applied' into the same
 * list, so a row can state the order across both. Rows differ in which members exist and how they
 * answer.
 */
import { StrictMode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import type { Webui } from '../../../contract/webui'
import { setLanguage } from './i18n'
import { dismissToast, toastList } from './kit/toast'
import { WindowsLongPathRemedyModal } from './WindowsLongPathRemedyModal'

beforeEach(() => setLanguage('en'))
// Toasts and the stubbed global outlive a render; a toast left over from one row would be counted
// in the next.
afterEach(() => {
  dismissToast()
  vi.unstubAllGlobals()
})

async function enable(bridge?: Partial<Record<keyof Webui, () => Promise<unknown>>>) {
  const calls: string[] = []
  const members = Object.entries(bridge ?? {}).map(([name, answer]) => [
    name,
    () => {
      calls.push(name)
      return answer()
    },
  ])
  // Without a bridge window.webui is undefined, and the dialog's optional calls yield undefined
  // instead of throwing.
  vi.stubGlobal('webui', bridge && Object.fromEntries(members))
  const screen = await render(
    <WindowsLongPathRemedyModal onClose={() => {}} onRemedyApplied={() => calls.push('applied')} />,
    { wrapper: StrictMode },
  )
  const button = screen.getByText('Enable long paths')
  await button.click()
  // The dialog enables its button again in a finally block, so this waits until the whole chain of
  // bridge calls has ended.
  await expect.element(button).toBeEnabled()
  return { calls, alert: screen.getByRole('alert').query()?.textContent ?? '', toasts: toastList().length }
}

const done = async () => ({ ok: true })
/**
 * The dialog looks at ok alone here; the error text has no influence on which restart is tried
 * next.
 */
const refused = async () => ({ ok: false, error: 'backend_already_ready' })

test.each([
  { name: 'no bridge', bridge: undefined, calls: [], alert: 'Enabling did not take effect', toasts: 0 },
  {
    name: 'cancelled',
    bridge: { enableWindowsLongPaths: async () => ({ ok: false, error: 'cancelled' }), restartBackendSidecar: done },
    calls: ['enableWindowsLongPaths'],
    alert: 'Authorization was cancelled',
    toasts: 0,
  },
  {
    name: 'the backend restarts',
    bridge: { enableWindowsLongPaths: done, restartBackendSidecar: done, restartDesktopApp: done },
    calls: ['enableWindowsLongPaths', 'restartBackendSidecar', 'applied'],
    alert: '',
    toasts: 0,
  },
  {
    name: 'a healthy backend refuses, so the application restarts',
    bridge: { enableWindowsLongPaths: done, restartBackendSidecar: refused, restartDesktopApp: done },
    calls: ['enableWindowsLongPaths', 'restartBackendSidecar', 'applied', 'restartDesktopApp'],
    alert: '',
    toasts: 0,
  },
  {
    name: 'nothing can restart, and the operator is told',
    bridge: { enableWindowsLongPaths: done, restartBackendSidecar: refused },
    calls: ['enableWindowsLongPaths', 'restartBackendSidecar', 'applied'],
    alert: '',
    toasts: 1,
  },
])('$name', async ({ bridge, calls, alert, toasts }) => {
  const result = await enable(bridge)
  expect(result).toMatchObject({ calls, toasts })
  expect(result.alert).toContain(alert)
})
