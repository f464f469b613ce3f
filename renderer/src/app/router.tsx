/*
 * Keeps the current route in step with the hash of the address and turns a route into its page.
 * The hook reads the hash for the first rendering; after that each hashchange passes the
 * interception of the active task before the route is set. What it returns is the route together
 * with the navigation entries that belong to it. RouteView is a separate step and depends on the
 * route id alone.
 */
import { useEffect, useState } from 'react'
import { ActivityPage } from '../pages/activity/ActivityPage'
import { CollectionPage } from '../pages/collection/CollectionPage'
import { DataPage } from '../pages/dataset/DataPage'
import { DevicePage } from '../pages/device/DevicePage'
import { ModelPage } from '../pages/model/ModelPage'
import { OverviewPage } from '../pages/overview/OverviewPage'
import { ProjectPage } from '../pages/project/ProjectPage'
import { RemoteTeleopPage } from '../pages/remote-teleop/RemoteTeleopPage'
import { RunPage } from '../pages/run/RunPage'
import { SessionRecordsPage } from '../pages/session-records/SessionRecordsPage'
import { SettingsPage } from '../pages/settings/SettingsPage'
import { WorkspacePage } from '../pages/workspace/WorkspacePage'
import { interceptExternalHashChange } from '../shared/arms/activeTaskNavigation'
import { trackAnalyticsPageView } from '../shared/desktop/analytics'
import { forgetTyped } from '../shared/hooks/useTyped'
import { navigate, type RouteId, routeFromHash, routeState } from './routes'

/** Follows the address. The application shell uses it once. */
export function useAppRouter() {
  const [route, setRoute] = useState(() => routeFromHash())

  useEffect(() => {
    const currentHash = () => window.location.hash || '#/overview'
    // The last address that was let through, handed to the interception beside the attempted one.
    // An intercepted change leaves both this and the route as they were.
    let acceptedHash = currentHash()
    const follow = () => {
      const attemptedHash = currentHash()
      if (interceptExternalHashChange(attemptedHash, acceptedHash)) return
      acceptedHash = attemptedHash
      setRoute(routeFromHash())
    }
    window.addEventListener('hashchange', follow)
    // The address may have changed since the first rendering, while nobody listened.
    setRoute(routeFromHash())
    // Without a hash the overview is shown already; this asks for the address to say so too.
    if (!window.location.hash) navigate('overview')
    return () => window.removeEventListener('hashchange', follow)
  }, [])

  // Runs for the first route as well. A change from one query to another on the same route sets an
  // equal value, so it neither scrolls nor reports a page view.
  useEffect(() => {
    window.scrollTo({ top: 0, behavior: 'instant' })
    trackAnalyticsPageView(route)
  }, [route])

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another route is a leaving; the address names more.
  useEffect(() => forgetTyped, [route])

  return routeState(route)
}

export function RouteView({ route, onOpenCloudAuth }: { route: RouteId; onOpenCloudAuth: () => void }) {
  switch (route) {
    case 'project':
      return <ProjectPage />
    case 'workspace':
      return <WorkspacePage />
    case 'device':
      return <DevicePage />
    case 'collection':
      return <CollectionPage />
    case 'data':
      return <DataPage />
    case 'model':
      return <ModelPage onOpenCloudAuth={onOpenCloudAuth} />
    // The same component in the same place as for 'model': while RouteView stays mounted, React
    // keeps the page's state between the two and changes only the props.
    case 'models':
      return <ModelPage initialSection="models" onOpenCloudAuth={onOpenCloudAuth} />
    case 'run':
      return <RunPage onOpenCloudAuth={onOpenCloudAuth} />
    case 'activity':
      return <ActivityPage />
    case 'remote':
      return <RemoteTeleopPage />
    case 'sessions':
      return <SessionRecordsPage />
    case 'settings':
      return <SettingsPage onOpenCloudAuth={onOpenCloudAuth} />
    // Serves 'overview'. A new route id without a case of its own would also end here, with no
    // type error.
    default:
      return <OverviewPage />
  }
}
