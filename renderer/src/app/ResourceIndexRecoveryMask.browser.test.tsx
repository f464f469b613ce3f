import { StrictMode } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { api } from '../shared/api'
import { setLanguage } from '../shared/i18n'
import { ResourceIndexRecoveryMask } from './ResourceIndexRecoveryMask'

test('the operator rebuilds the index, again after a failure, or works without it', async () => {
  setLanguage('en')
  let rebuildWorks = false
  vi.spyOn(window, 'fetch').mockImplementation(async (input) => {
    const isRebuild = String(input).endsWith('/rebuild')
    if (isRebuild && rebuildWorks) return Response.json({ code: 200, msg: 'success', result: {}, detail: null })
    const detail = isRebuild
      ? { name: 'storage.disk_full', user_message: 'The disk is full.' }
      : { name: 'system.resource_index.rebuild_required' }
    return Response.json({ code: isRebuild ? 9999 : 1049, msg: 'failed', result: null, detail }, { status: 500 })
  })
  const reload = vi.fn()
  const missTheIndex = () => api.getProjects().catch(() => {})
  const screen = await render(
    <StrictMode>
      <ResourceIndexRecoveryMask reload={reload} />
    </StrictMode>,
  )
  const dialog = page.getByRole('dialog', { name: 'Rebuild the local index' })
  const rebuild = page.getByRole('button', { name: 'Rebuild now' })

  await missTheIndex()
  await expect.element(dialog).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await rebuild.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('The disk is full.')
  expect(reload).not.toHaveBeenCalled()

  rebuildWorks = true
  await rebuild.click()
  await expect.poll(() => reload.mock.calls.length).toBe(1)

  await screen.unmount()
  await render(<ResourceIndexRecoveryMask />)
  await missTheIndex()
  await page.getByRole('button', { name: 'Skip for now' }).click()
  await missTheIndex()
  await expect.element(dialog).not.toBeInTheDocument()
})
