/*
 * Takes one project through its whole life in the real window, from creation to permanent
 * deletion. The steps share one test because each needs what the former left behind: the rename
 * and the deletion act on the project created at the start. The screen is checked after each step,
 * and the simulator's own world at the end, so a list that merely looks empty would not pass.
 */
import { expect, test } from 'vitest'
import { createApplication, untilReady } from './application.fixture'

test('a project is created, opened, set on its way, renamed and deleted', async () => {
  await using application = await createApplication({ scenario: 'first-run' })
  const shell = application.start()
  const page = await shell.window()
  await untilReady(page)
  await application.backend('PATCH', '/api/preferences', { language: 'en' })
  await page.reload()
  // Playwright matches names by substring unless told otherwise, so 'Delete' would also match a
  // button called 'Delete permanently'.
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const heading = (name: string) => page.getByRole('heading', { name })

  await page.getByRole('link', { name: '+ New project' }).click()
  await page.getByLabel('Project name').fill('Bricks')
  await button('Create & start').click()

  await heading('Next step').waitFor()
  await page.getByText('Bricks').waitFor()
  const nextStep = page.getByRole('link', { name: 'Open device setup' }).last()
  expect(await nextStep.getAttribute('href')).toBe('#/device')

  await page.getByRole('link', { name: 'All projects' }).click()
  await button('Edit').click()
  await page.getByLabel('Project name').fill('Red bricks')
  await button('Save').click()
  await heading('Red bricks').waitFor()

  await button('Delete').click()
  await button('Continue deleting').click()
  await heading('Permanently delete project?').waitFor()
  await button('Delete permanently').click()
  await heading('My projects').waitFor()
  await page.getByText('No projects yet').waitFor()
  const { result } = JSON.parse((await application.backend('GET', '/simulator/world')).body)
  expect(result.projects).toEqual([])
})
