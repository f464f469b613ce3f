import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const NAMES = {
  linux: [
    'google-chrome-stable',
    'google-chrome',
    'microsoft-edge-stable',
    'microsoft-edge',
    'chromium',
    'chromium-browser',
  ],
  darwin: [],
  win32: ['chrome.exe', 'msedge.exe'],
}

const PLACES = {
  linux: ['/opt/google/chrome/chrome', '/opt/microsoft/msedge/msedge', '/usr/lib/chromium/chromium'],
  darwin: [
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
  ],
  win32: [process.env.PROGRAMFILES, process.env['PROGRAMFILES(X86)'], process.env.LOCALAPPDATA]
    .filter(Boolean)
    .flatMap((base) => [
      join(base, 'Google/Chrome/Application/chrome.exe'),
      join(base, 'Microsoft/Edge/Application/msedge.exe'),
    ]),
}

function runnable(file) {
  try {
    accessSync(file, constants.X_OK)
    return statSync(file).isFile() // Folders can be "executed" too.
  } catch {
    return false
  }
}

/** The first of these programs that the search path has. */
export function findOnPath(names, environment = process.env) {
  const folders = (environment.PATH ?? '').split(delimiter).filter(Boolean)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(runnable) ?? null
}

/** An installed Chrome, Edge or Chromium: the one of WEBUI_BROWSER (a path or a name), else from the search path, else from the usual places. */
export function findBrowser(environment = process.env, platform = process.platform) {
  const { WEBUI_BROWSER: chosen } = environment
  if (chosen) return findOnPath([chosen], environment) ?? (runnable(chosen) ? chosen : null)
  return findOnPath(NAMES[platform] ?? [], environment) ?? (PLACES[platform] ?? []).find(runnable) ?? null
}
