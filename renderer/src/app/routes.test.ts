/*
 * Pins down the pure functions behind the address and the tabs: what a hash opens, which entries
 * are active, where a key leads and how far the strip moves.
 */
import { expect, test } from 'vitest'
import { routeFromHash, routeState, visibleWorkflowTabs } from './routes'
import { tabStripOffset, workflowTabForKey } from './WorkflowTabs'

// Aliases and queries are understood, while capitals, a further segment or a second slash lead to
// the overview. 'constructor' guards against names that every object inherits.
test.each([
  { hash: '', route: 'overview' },
  { hash: '#device', route: 'device' },
  { hash: '#/datasets?page=2', route: 'data' },
  { hash: '#/settings?section=profile', route: 'settings' },
  { hash: '#/DEVICE', route: 'overview' },
  { hash: '#/device/cameras', route: 'overview' },
  { hash: '#//device', route: 'overview' },
  { hash: '#/constructor', route: 'overview' },
])('"$hash" opens $route', ({ hash, route }) => {
  expect(routeFromHash(hash)).toBe(route)
})

test('recording belongs to the datasets, and every step of a project to the projects', () => {
  expect(routeState('collection')).toMatchObject({
    activeTopRoute: 'project',
    isWorkflowRoute: true,
    activeWorkflowRoute: 'data',
  })
  expect(routeState('settings')).toMatchObject({ activeTopRoute: 'settings', isWorkflowRoute: false })
})

/**
 * The order is workspace, device, activity, so ArrowRight on the last tab wraps to the first and
 * ArrowUp on the first wraps to the last.
 */
const playback = visibleWorkflowTabs('action_playback').map(({ route }) => route)

test.each([
  { key: 'ArrowRight', from: 'activity', to: 'workspace' },
  { key: 'ArrowUp', from: 'workspace', to: 'activity' },
  { key: 'ArrowLeft', from: 'activity', to: 'device' },
  { key: 'End', from: 'workspace', to: 'activity' },
  { key: 'Enter', from: 'device', to: undefined },
] as const)('$key on the tab $from leads to $to', ({ key, from, to }) => {
  expect(workflowTabForKey(key, from, playback)).toBe(to)
})

// With 350 of 800 visible, the offset can be 450 at most, which is what the last tab gets although
// it is no stop. The middle tab spans 300 to 400 and lies within 100 to 450.
test.each([
  { tab: 'a middle one', index: 3, offset: 100 },
  { tab: 'the first', index: 0, offset: 0 },
  { tab: 'the last', index: 7, offset: 450 },
])('the strip moves to show $tab', ({ index, offset }) => {
  const stops = Array.from({ length: 8 }, (_, position) => position * 100)
  expect(tabStripOffset({ tabLeft: index * 100, tabWidth: 100, visibleWidth: 350, contentWidth: 800, stops })).toBe(
    offset,
  )
})
