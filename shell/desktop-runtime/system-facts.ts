import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/** What is started from the Finder gets no language in its environment. */
function readAppleLocale() {
  return execFileSync('/usr/bin/defaults', ['read', '-g', 'AppleLocale'], { encoding: 'utf8', timeout: 2000 })
}

/** The operator's language as "zh-CN". */
export function systemLocale(
  environment: NodeJS.ProcessEnv,
  platform = process.platform,
  appleLocale = readAppleLocale,
) {
  if (platform === 'darwin') {
    try {
      const [name] = appleLocale().trim().split('@')
      if (name) return name.replaceAll('_', '-')
    } catch {
      // The runtime's own guess is the next best.
    }
  }
  if (platform !== 'linux') return Intl.DateTimeFormat().resolvedOptions().locale
  const setting = environment.LC_ALL || environment.LC_MESSAGES || environment.LANG || ''
  const [name] = setting.split(/[.@]/)
  return !name || name === 'C' || name === 'POSIX' ? 'en-US' : name.replace('_', '-')
}

/** Where this system keeps the operator's settings and downloads. */
export function systemFolder(
  name: 'appData' | 'downloads' | 'home',
  platform: NodeJS.Platform,
  environment: NodeJS.ProcessEnv,
  home: string,
): string {
  if (name === 'home') return home
  if (platform === 'win32') {
    return name === 'downloads' ? join(home, 'Downloads') : environment.APPDATA || join(home, 'AppData', 'Roaming')
  }
  if (platform === 'darwin') {
    return join(home, name === 'downloads' ? 'Downloads' : 'Library/Application Support')
  }
  const settings = environment.XDG_CONFIG_HOME || join(home, '.config')
  return name === 'appData' ? settings : (namedDownloads(settings, home) ?? join(home, 'Downloads'))
}

/** Linux desktops name this folder in the operator's language. */
function namedDownloads(settings: string, home: string) {
  try {
    const text = readFileSync(join(settings, 'user-dirs.dirs'), 'utf8')
    return /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(text)?.[1]?.replace('$HOME', home)
  } catch {
    return undefined // The desktop keeps no such list.
  }
}
