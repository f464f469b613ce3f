import { build } from './build.mjs'
import { setUp } from './setup.mjs'
import { refuseBusyPort, refuseSecondStart, runWorkbench } from './workbench.mjs'

refuseSecondStart()
await setUp()
await refuseBusyPort()
await build()
await runWorkbench()
