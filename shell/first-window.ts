import { homedir } from 'node:os'
import { join } from 'node:path'
import { debuggingWanted, launchEarly } from './desktop-runtime/browser-process'
import { systemFolder } from './desktop-runtime/system-facts'
import { resolveStorageBases, resolveStorageLayout } from './installation/storage-layout'
import { WINDOW_SIZE } from './window/window-size'

/** Opens the start-up page of a workbench that is not installed. The shell, still to be loaded, takes the window over. */
export async function openFirstWindow() {
  const appDataRoot = systemFolder('appData', process.platform, process.env, homedir())
  const layout = resolveStorageLayout(resolveStorageBases({ appDataRoot, packaged: false, namespace: '' }))
  await launchEarly({
    ...WINDOW_SIZE,
    profile: layout.sessionRoot,
    firstPage: join(import.meta.dirname, 'pages', 'startup.html'),
    debuggingPort: debuggingWanted(process.env),
  })
}
