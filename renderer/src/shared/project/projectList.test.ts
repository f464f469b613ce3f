/*
 * Pins down how project records are read from replies of uncertain shape: the list, the counts on
 * a project, and the setup that belongs to it. Each table row pairs an input with the one accepted
 * result.
 */
import { expect, test } from 'vitest'
import { projectCount } from './project'
import { projectList, projectSetupForRow } from './projectList'

const list = [{ id: 'a' }]

// A filled `items` wins over an empty `projects` beside it. Entries that are no objects become
// empty records, so the length of the list stays the same.
test.each([
  { reply: list, ids: ['a'] },
  { reply: { items: list, projects: [] }, ids: ['a'] },
  { reply: { projects: list }, ids: ['a'] },
  { reply: { projects: { items: list } }, ids: ['a'] },
  { reply: [null, 'x'], ids: [undefined, undefined] },
  { reply: { projects: 'a' }, ids: [] },
  { reply: null, ids: [] },
])('$reply lists $ids', ({ reply, ids }) => {
  expect(projectList(reply).map(({ id }) => id)).toEqual(ids)
})

// Null passes the turn to the next spelling, but -1 is present and decides alone: the result is 0,
// not 3.
test.each([
  [{ dataset_count: '12' }, 12],
  [{ dataset_count: null, datasetCount: 3 }, 3],
  [{ dataset_count: -1, datasetCount: 3 }, 0],
  [{ dataset_count: 'many' }, 0],
  [{}, 0],
])('%o counts %i', (project, count) => {
  expect(projectCount(project, ['dataset_count', 'datasetCount'])).toBe(count)
})

// A named owner outranks the open project. Two empty ids do not count as a match.
test.each([
  { project: 'a', owner: 'a', active: 'b', belongs: true },
  { project: 'a', owner: 'b', active: 'a', belongs: false },
  { project: 'a', owner: undefined, active: 'a', belongs: true },
  { project: 'a', owner: undefined, active: 'b', belongs: false },
  { project: '', owner: undefined, active: '', belongs: false },
])('the setup of "$owner" is that of "$project" while "$active" is open: $belongs', (row) => {
  const setup = { projectId: row.owner }
  expect(projectSetupForRow({ id: row.project }, setup, { id: row.active }) === setup).toBe(row.belongs)
})
