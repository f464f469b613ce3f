/*
 * Defines the route ids and derives from them what the shell needs: the route of a hash, the
 * active entries of a route and the tabs of a project's purpose. An unknown hash falls back to the
 * overview. Ordinary navigation is only requested, whereas enterInPlace rewrites the history entry
 * itself and then announces the change.
 */
import { requestAppNavigation } from '../shared/arms/activeTaskNavigation'
import type { TranslationKey } from '../shared/i18n'
import type { ProjectPurpose } from '../shared/project/project'

const ROUTE_IDS = [
  'overview',
  'project',
  'workspace',
  'device',
  'collection',
  'data',
  'model',
  'models',
  'run',
  'activity',
  'remote',
  'sessions',
  'settings',
] as const

export type RouteId = (typeof ROUTE_IDS)[number]

const routeAliases: Readonly<Record<string, RouteId>> = {
  home: 'overview',
  projects: 'project',
  datasets: 'data',
  training: 'model',
  actions: 'activity',
}

interface NavigationEntry {
  route: RouteId
  label: Extract<TranslationKey, `nav.${string}`>
}

export const navItems: readonly NavigationEntry[] = [
  { route: 'overview', label: 'nav.home' },
  { route: 'project', label: 'nav.projects' },
  { route: 'settings', label: 'nav.settings' },
]

const workflowTabs: readonly NavigationEntry[] = [
  { route: 'workspace', label: 'nav.workspace' },
  { route: 'device', label: 'nav.device' },
  { route: 'activity', label: 'nav.activity' },
  { route: 'remote', label: 'nav.remote' },
  { route: 'sessions', label: 'nav.sessions' },
  { route: 'data', label: 'nav.data' },
  { route: 'model', label: 'nav.model' },
  { route: 'models', label: 'nav.models' },
  { route: 'run', label: 'nav.run' },
]

/**
 * 'collection' is in none of these lists, since it has no tab and is shown under 'data'.
 */
const TABS_BY_PURPOSE: Readonly<Record<ProjectPurpose, readonly RouteId[]>> = {
  ai_training: ['workspace', 'device', 'data', 'model', 'models', 'run'],
  action_playback: ['workspace', 'device', 'activity'],
  remote_teleop: ['workspace', 'device', 'remote', 'sessions'],
}

/**
 * The purpose only selects; the order on the screen is that of workflowTabs.
 */
export function visibleWorkflowTabs(purpose: ProjectPurpose): readonly NavigationEntry[] {
  return workflowTabs.filter(({ route }) => TABS_BY_PURPOSE[purpose].includes(route))
}

/** Anything that is no route opens the overview. */
export function routeFromHash(hash = window.location.hash): RouteId {
  // '#/datasets?page=2' becomes 'datasets'. At most one slash is taken off, so '#//device' leaves
  // '/device', which matches nothing.
  const path = hash.replace(/^#?\/?/, '').split('?', 1)[0]!
  // Asks for own properties only, or 'constructor' would return an inherited function instead of a
  // route.
  if (Object.hasOwn(routeAliases, path)) return routeAliases[path]!
  return ROUTE_IDS.find((route) => route === path) ?? 'overview'
}

/**
 * For 'collection' the top entry is 'project' and the tab 'data'. For 'settings'
 * activeWorkflowRoute is still filled, so it means a tab only where isWorkflowRoute is true.
 */
export function routeState(route: RouteId) {
  return {
    route,
    activeTopRoute: route === 'overview' || route === 'settings' ? route : 'project',
    isWorkflowRoute: route === 'collection' || workflowTabs.some((tab) => tab.route === route),
    // Recording is a part of the datasets' screen.
    activeWorkflowRoute: route === 'collection' ? 'data' : route,
  } as const
}

/** Opens a screen, unless a running task holds the operator where they are. */
export function navigate(route: RouteId): void {
  requestAppNavigation(`#/${route}`)
}

/** Opens a screen in the place of the wanted one, so that Back does not lead into it again. */
export function enterInPlace(route: RouteId): void {
  if (routeFromHash() === route) return
  window.history.replaceState(null, '', `#/${route}`)
  // replaceState fires no hashchange, so without this event the router would keep the old screen.
  // The event still passes the router's interception.
  window.dispatchEvent(new HashChangeEvent('hashchange'))
}
