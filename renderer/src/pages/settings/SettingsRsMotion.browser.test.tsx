/*
 * Runs the motion settings in a real browser against a fake backend. Rerendering Screen with
 * another rsMotion stands for a new reading of the stored settings, since reloadSettings does
 * nothing here.
 */
import { StrictMode } from 'react'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { RS_MIT_KP_JOINTS } from '../../shared/device/rsMotion'
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { setLanguage } from '../../shared/i18n'
import { connectBackend } from '../backend.fixture'
import { SettingsRsMotion } from './SettingsRsMotion'

/**
 * Builds a new object on each call, so that even equal values count as a new reading for an effect
 * that depends on rsMotion.
 */
const stored = (gripper: number) => ({
  effective_mit_kp: Object.fromEntries(RS_MIT_KP_JOINTS.map((joint) => [joint, 50])),
  effective_gripper_mit_kp: gripper,
})

function Screen({ rsMotion, error = '' }: { rsMotion: object; error?: string }) {
  return (
    <StrictMode>
      <SettingsRsMotion rsMotion={rsMotion} error={error} action={useAsyncAction()} reloadSettings={() => {}} />
    </StrictMode>
  )
}

test('saved gains stay in their fields until the stored ones are read again', async () => {
  setLanguage('en')
  const { changes } = connectBackend({ 'PUT /api/setup/rs-follower-motion': {} })
  const { rerender } = await render(<Screen rsMotion={stored(10)} />)
  const gripper = page.getByLabelText('gripper')
  const save = page.getByRole('button', { name: 'Save MIT Kp' })
  await gripper.fill('12.25')
  // A reading that arrives before the save must not wipe the typed 12.25, although it still says
  // 10.
  await rerender(<Screen rsMotion={stored(10)} />)
  await save.click()
  // A partial match: the request may carry the joint gains as well, but the gripper must be sent
  // as the number 12.25.
  await expect.poll(() => changes).toMatchObject([[expect.anything(), { gripper_mit_kp: 12.25 }]])
  await expect.element(save).toBeEnabled()
  await expect.element(gripper).toHaveValue(12.25)
  // The stored value is 13 and not 12.25, so the field can show it only if the saved draft was
  // really dropped.
  await rerender(<Screen rsMotion={stored(13)} />)
  await expect.element(gripper).toHaveValue(13)
})

test('how the arm moves is not guessed when it cannot be read', async () => {
  setLanguage('en')
  await render(<Screen rsMotion={{}} error="No answer" />)
  await expect.element(page.getByText('No answer')).toBeVisible()
  await expect.element(page.getByRole('combobox')).not.toBeInTheDocument()
})
