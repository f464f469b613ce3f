import { build } from './build.mjs'
import { setUp } from './setup.mjs'
import { refuseBusyPort, runWorkbench } from './workbench.mjs'

setUp()
await refuseBusyPort()
await build()
await runWorkbench()
