import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { findBrowser, findOnPath } from './find-browser.mjs'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))

/** Ends the command with one sentence that says what to do. */
export function giveUp(sentence) {
  console.error(`\n${sentence}\n`)
  process.exit(1)
}

export function nodeIsRecentEnough(version) {
  const [major, minor] = version.split('.').map(Number)
  return major > 20 || (major === 20 && minor >= 19)
}

function installPackages() {
  const wanted = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex')
  const stamp = join(root, 'node_modules', '.installed-lock')
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return
  console.log('Installing packages …')
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'
  const { status, error } = spawnSync(npm, ['ci', '--include=dev'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (error) giveUp(`npm could not be started (${error.message}). Install it together with Node.js.`)
  if (status !== 0) {
    giveUp(
      'The packages could not be installed: see the lines above. Check the network connection and run the command again.',
    )
  }
  writeFileSync(stamp, wanted)
}

function answers(command, args) {
  const { status, stdout } = spawnSync(command, args, { encoding: 'utf8' })
  return status === 0 && stdout.trim() !== ''
}

const onPath = (program) => findOnPath([program]) !== null

/** What the system should have, how to see whether it does, and the Debian package that brings it. */
const SYSTEM_PARTS = [
  { name: 'a browser', present: () => findBrowser() !== null, package: 'chromium', required: true },
  { name: 'lsof', present: () => onPath('lsof'), package: 'lsof' },
  { name: 'a file dialog', present: () => onPath('zenity') || onPath('kdialog'), package: 'zenity' },
  {
    name: 'Chinese and Japanese fonts',
    present: () => answers('fc-list', [':lang=zh-cn:lang=ja', 'family']),
    package: 'fonts-noto-cjk',
  },
  { name: 'a virtual display', present: () => onPath('Xvfb'), package: 'xvfb', forTests: true },
  { name: 'a window manager', present: () => onPath('openbox'), package: 'openbox', forTests: true },
  { name: 'xdotool', present: () => onPath('xdotool'), package: 'xdotool', forTests: true },
  { name: 'wmctrl', present: () => onPath('wmctrl'), package: 'wmctrl', forTests: true },
]

/** The command that may install packages without asking anybody, or null. */
function unattendedApt() {
  if (!onPath('apt-get')) return null
  if (process.getuid?.() === 0) return ['apt-get']
  return spawnSync('sudo', ['-n', 'true']).status === 0 ? ['sudo', '-n', 'apt-get'] : null
}

function installSystemParts(forTests) {
  if (process.platform !== 'linux') {
    if (!findBrowser())
      giveUp('No browser was found. Install Google Chrome, Microsoft Edge or Chromium, or name one in WEBUI_BROWSER.')
    return
  }
  if (process.env.WEBUI_BROWSER && !findBrowser()) {
    giveUp(`WEBUI_BROWSER names "${process.env.WEBUI_BROWSER}", which is not a program that can be run.`)
  }
  const missing = SYSTEM_PARTS.filter((part) => (forTests || !part.forTests) && !part.present())
  if (missing.length === 0) return
  const packages = missing.map((part) => part.package)
  const apt = unattendedApt()
  if (apt) {
    console.log(`Installing ${missing.map((part) => part.name).join(', ')} …`)
    const [command, ...rest] = apt
    const environment = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    const run = (args) =>
      spawnSync(command, [...rest, ...args], { stdio: ['ignore', 'ignore', 'inherit'], env: environment })
    run(['update', '-qq'])
    run(['install', '-y', '-qq', '--no-install-recommends', ...packages])
  }
  const needed = missing.filter((part) => (part.required || forTests) && !part.present())
  if (needed.length > 0) {
    giveUp(
      `Missing: ${needed.map((part) => part.name).join(', ')}. Install with "sudo apt-get install ${packages.join(' ')}" or your system's package manager` +
        (needed.some((part) => part.required) ? ', or name an installed browser in WEBUI_BROWSER.' : '.'),
    )
  }
}

/** Brings what is missing; a second run only looks. */
export function setUp({ forTests = false } = {}) {
  if (!nodeIsRecentEnough(process.versions.node)) {
    giveUp(`Node.js 20.19 or later is needed; this is ${process.versions.node}.`)
  }
  installPackages()
  installSystemParts(forTests)
}

/** The program that listens on a TCP port of this machine, if that can be told. */
export function portOwner(port) {
  try {
    const pid = execFileSync('lsof', ['-nP', '-a', `-iTCP:${port}`, '-sTCP:LISTEN', '-t'], { encoding: 'utf8' })
      .trim()
      .split('\n')[0]
    const read = (what) => execFileSync('ps', ['-o', `${what}=`, '-p', pid], { encoding: 'utf8' }).trim()
    return { pid: Number(pid), parent: Number(read('ppid')), command: read('args') }
  } catch {
    return null // Nobody listens, or the tools are missing; the workbench itself reports a busy port.
  }
}
