import type { Route } from '../operation'
import { preferenceRoutes } from './preferences'
import { projectRoutes } from './projects'
import { systemRoutes } from './system'

/** Everything that the backend can be asked. */
export const routes: Route[] = [...systemRoutes, ...preferenceRoutes, ...projectRoutes]
