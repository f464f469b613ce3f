/*
 * Checks how loosely shaped project records become purposes, counts, labels, badges, suggestions
 * and times. The tables lean on odd input, such as null, negative numbers, blank text and either
 * spelling of a field, since the functions are expected to answer with a default and not to throw.
 * One dataset and one finished training job are shared by the cases for badges, suggestions and
 * the summary.
 */
import { expect, test } from 'vitest'
import {
  projectActionCount,
  projectAssetSummary,
  projectAssetTimeText,
  projectNextSuggestion,
  projectPurpose,
  projectRobotTypeLabel,
  projectStatusBadge,
} from './project'

// Case and outer spaces do not matter, and a null under the first spelling lets the second one
// speak.
test.each([
  [{}, 'ai_training'],
  [null, 'ai_training'],
  [{ project_type: 7 }, 'ai_training'],
  [{ project_type: ' REMOTE_TELEOP ' }, 'remote_teleop'],
  [{ project_type: null, projectType: 'action_playback' }, 'action_playback'],
])('the purpose of %o is %s', (project, purpose) => {
  expect(projectPurpose(project)).toBe(purpose)
})

// A negative or unreadable count falls back to the length of a list, which is empty here, hence 0.
test.each([
  [{ action_count: -3 }, 0],
  [{ action_count: 'many' }, 0],
  [{ actionCount: '7' }, 7],
])('the action count of %o is %i', (project, count) => {
  expect(projectActionCount(project)).toBe(count)
})

// The setup wins over the project even when its type is blank, and the SO arms are renamed only
// where the label starts with their name.
test.each([
  [{ robot_type: 'so101_follower' }, {}, 'SOARM'],
  [{ robot_model: 'SO100 (Software)' }, {}, 'SOARM (Software)'],
  [{ robot_type: 'so101_follower' }, { robot_type: 'halvek_k330_rs_follower' }, 'K330 RS'],
  [{ robot_type: 'so101_follower' }, { robot_type: '' }, ''],
  [{ robot_model: 'Prototype SO100' }, {}, 'Prototype SO100'],
])('the robot of project %o with setup %o is %s', (project, setup, label) => {
  expect(projectRobotTypeLabel(project, setup)).toBe(label)
})

const dataset = { dataset_id: 'd1', task_text: 'Fold the towel', episode_count: 4 }
const trained = { status: 'Succeeded', dataset_id: 'd1', steps: 2000 }

// Two models do not help a project that is not set up, and a stated count of 0 beats a list that
// holds one model.
test.each([
  ['not set up', { model_count: 2 }, [], [], false, false, 'configurable'],
  ['playback, set up', { completed: true }, [], [], false, true, 'recordable'],
  ['with models', {}, [], [{ id: 'm1' }], true, false, 'runnable'],
  [
    'whose own count says that there are no models',
    { model_count: 0 },
    [dataset],
    [{ id: 'm1' }],
    true,
    false,
    'trainable',
  ],
  ['empty', {}, [], [], true, false, 'collectable'],
])('the badge of a project %s', (_, project, datasets, models, setUp, playback, badge) => {
  expect(projectStatusBadge(project, datasets, models, setUp, playback).key).toBe(`workspace.badge.${badge}`)
})

// Each case changes what decides the step: setup first, then the kind of project, then its
// datasets, then a model or a training.
test.each([
  ['not set up', [], [], [], false, false, true, 'workspace.suggest.setup.remoteDesc', 'device'],
  ['remote', [dataset], [], [], true, false, true, 'workspace.suggest.remote.desc', 'remote'],
  [
    'playback, whatever it holds',
    [dataset],
    [{}],
    [],
    true,
    true,
    false,
    'workspace.suggest.playback.desc',
    'activity',
  ],
  ['without datasets', [], [], [], true, false, false, 'workspace.suggest.defaultDesc', 'data'],
  [
    'trained on another dataset',
    [dataset],
    [],
    [{ ...trained, dataset_id: 'd2' }],
    true,
    false,
    false,
    'workspace.suggest.train.desc',
    'model',
  ],
  ['trained', [dataset], [], [trained], true, false, false, 'Fold the towel', 'run'],
])('the next step of a project %s', (_, datasets, models, jobs, setUp, playback, remote, desc, route) => {
  const suggestion = projectNextSuggestion({}, datasets, models, jobs, setUp, playback, remote)
  expect([suggestion.desc, suggestion.primary.route]).toEqual([desc, route])
})

test('the asset summary counts only trainings on datasets of the project', () => {
  const project = { robot_type: 'so100_follower', dataset_count: 3 }
  // Only the last job counts: the first belongs to another dataset, and the second has an object
  // for an id, which must not pair up with the dataset that has none.
  const jobs = [{ ...trained, dataset_id: 'd2' }, { ...trained, dataset_id: {} }, trained]
  // The stated count of 3 wins over the two records listed, while the episodes are summed from the
  // list, 4 and 0.
  expect(projectAssetSummary(project, [dataset, {}], [], jobs, true)).toMatchObject({
    device: 'SOARM',
    datasetCount: 3,
    episodes: 4,
    latestDatasetName: 'd1',
    trainCount: 1,
    latestTrainSteps: 2000,
    modelCount: 0,
    latestModelName: null,
  })
})

test('times of today are short, others name the day', () => {
  const t = (key: string, values?: Record<string, unknown>) => `${key} ${values?.time}`
  // Months count from zero, so this is 5 March at 18:00, local time like the times below, which
  // keeps the test independent of the time zone.
  const now = new Date(2026, 2, 5, 18, 0)
  expect(projectAssetTimeText(new Date(2026, 2, 5, 0, 5).toISOString(), t, '—', now)).toBe(
    'workspace.assets.today 00:05',
  )
  expect(projectAssetTimeText(new Date(2026, 2, 4, 9, 5).toISOString(), t, '—', now)).toMatch(/4.*09:05/)
  expect(projectAssetTimeText('soon', t, 'unknown', now)).toBe('unknown')
})
