/*
 * Refuses a second start or a busy port before anything is installed, then sets up, builds and
 * runs the workbench.
 */
import { build, programsAreBuilt } from './build.mjs'
import { packagesAreInstalled, setUp } from './setup.mjs'
import { openWindowEarly, refuseBusyPort, refuseSecondStart, runWorkbench } from './workbench.mjs'

await refuseSecondStart()
await refuseBusyPort()
if (packagesAreInstalled() && programsAreBuilt()) await openWindowEarly()
await setUp()
await build()
await runWorkbench()
