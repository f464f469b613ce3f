/*
 * Checks how raw project records become card values: trimming, counts, fallbacks, and which
 * project shows the robot of the setup.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import { buildProjectCardViewModels } from './projectCardViewModel'

// The expected texts, such as 'Untitled project' and 'May 20', are English.
setLanguage('en')

test('a project shows what it holds, and what it lacks as missing', () => {
  const full = {
    project_id: 'a',
    name: ' Blocks ',
    description: 'Into the tray',
    project_type: ' Action_Playback ',
    dataset_count: '2',
    modelCount: 1,
    action_count: 4,
    run_count: -3,
    last_opened_at: '2025-05-20T14:05:00',
  }
  // The full record mixes both key styles and has one count as text. Its sum is 2 + 1 + 4 = 7, so
  // the negative run count takes nothing away.
  const [card, bare] = buildProjectCardViewModels([full, { slug: 'old', lastOpenedAt: 'once' }], {}, {}, t)
  expect(card).toMatchObject({
    id: 'a',
    cardKey: 'a',
    name: 'Blocks',
    purpose: 'action_playback',
    datasetCount: 2,
    modelCount: 1,
    actionCount: 4,
    resourceCount: 7,
    lastOpenedAt: expect.stringMatching(/^May 20, 02:05/),
  })
  expect(bare).toMatchObject({
    id: '',
    cardKey: 'display:old:1',
    name: 'Untitled project',
    description: '—',
    descriptionValue: '',
    purpose: 'ai_training',
    resourceCount: 0,
    lastOpenedAt: 'once',
  })
})

test('only the project that the setup belongs to has its robot', () => {
  const projects = [{ id: 'a', robot_model: 'K330 RS' }, { id: 'b', robot_model: 'K330 RS' }, {}]
  const robots = (setup: object) =>
    buildProjectCardViewModels(projects, { robot_model: 'SO101', ...setup }, { id: 'b' }, t).map(
      ({ robotModel }) => robotModel,
    )
  // The setup names a, so a shows the setup's robot although b is the active project.
  expect(robots({ project_id: 'a' })).toEqual(['SOARM', 'K330 RS', ''])
  // A setup that names no project goes with the active one, here b.
  expect(robots({})).toEqual(['K330 RS', 'SOARM', ''])
})
