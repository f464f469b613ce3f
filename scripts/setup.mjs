/*
 * Gets a computer ready to run the workbench or its tests. setUp checks the Node.js version, then
 * the npm packages, then the programs and fonts of the system, and each part returns early when
 * nothing is missing. Slow programs run through runPatiently, and what cannot be mended ends the
 * process through giveUp with status 1. Two marker files in node_modules remember between runs
 * which lock file was installed and when system packages were last tried.
 */
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { findBrowser, findOnPath } from './find-browser.mjs'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))

/** Ends the command with one sentence that says what to do. */
export function giveUp(sentence) {
  console.error(`\n${sentence}\n`)
  process.exit(1)
}

/**
 * Compares numbers, not text: 20.18.3 fails on its minor version, 20.19.0 passes, and 22.0.0
 * passes by its major version alone.
 */
export function nodeIsRecentEnough(version) {
  const [major, minor] = version.split('.').map(Number)
  return major > 20 || (major === 20 && minor >= 19)
}

const REMINDER_MS = 20_000
const LOCK_WAIT_S = 300
const DAY_MS = 24 * 60 * 60 * 1000

/** Runs a program that may take minutes: says so meanwhile, and ends it when this command is ended. */
function runPatiently(task, [command, ...args], { endingSignal, ...options }) {
  const started = performance.now()
  const child = spawn(command, args, { cwd: root, ...options })
  const reminder = setInterval(() => {
    console.log(`Still ${task} after ${Math.round((performance.now() - started) / 1000)} s …`)
  }, REMINDER_MS)
  const end = () => child.kill(endingSignal)
  // A signal without a listener would end this process without an 'exit' event, and the child
  // would live on. Leaving through process.exit fires that event, so the child gets its
  // endingSignal. 130 is the shell's usual status after Ctrl+C.
  const leave = () => process.exit(130)
  process.on('exit', end)
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, leave)
  let errors = ''
  // With stdio 'inherit' the child has no stderr stream here, and errors stays empty.
  child.stderr?.on('data', (text) => (errors += text))
  return new Promise((resolve) => {
    // A program that cannot be started resolves with error and no status. The promise does not
    // reject for it, so callers have to look at both.
    child.once('error', (error) => resolve({ error }))
    child.once('close', (status) => resolve({ status, errors }))
  }).finally(() => {
    // The interval would keep this process alive, and the listeners would pile up with each
    // further run.
    clearInterval(reminder)
    process.off('exit', end)
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.off(signal, leave)
  })
}

const INSTALLED = join(root, 'node_modules', '.installed-lock')

function lockFingerprint() {
  return createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex')
}

/**
 * False as soon as package-lock.json differs from the one last installed, or when node_modules is
 * gone and the marker with it.
 */
export const packagesAreInstalled = () => existsSync(INSTALLED) && readFileSync(INSTALLED, 'utf8') === lockFingerprint()

async function installPackages() {
  if (packagesAreInstalled()) return
  console.log('Installing packages. That takes half a minute, and some minutes on a slow network …')
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'
  // npm ci empties node_modules first, which removes the old marker too, so an installation that
  // breaks off does not pass for a finished one.
  const command = [npm, 'ci', '--include=dev', '--fetch-retries=1']
  const { status, error } = await runPatiently('installing packages', command, {
    endingSignal: 'SIGKILL', // It goes on for a while after any other.
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (error) giveUp(`npm could not be started (${error.message}). Install it together with Node.js.`)
  if (status !== 0) {
    giveUp(
      'The packages could not be installed: see the lines above. Check the network connection and run the command again.',
    )
  }
  writeFileSync(INSTALLED, lockFingerprint())
}

/**
 * A program that is absent gives status null, which ends the test before stdout, then null as
 * well, is read. Success with empty output counts as no: the query found no font.
 */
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
  { name: 'a Latin font', present: () => answers('fc-list', ['Inter', 'family']), package: 'fonts-inter' },
  {
    name: 'Chinese and Japanese fonts',
    present: () => answers('fc-list', [':lang=zh-cn:lang=ja', 'family']),
    package: 'fonts-noto-cjk',
  },
  {
    name: 'an emoji font',
    present: () => answers('fc-list', [':charset=1f440', 'family']),
    package: 'fonts-noto-color-emoji',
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
  // With -n sudo fails where it would otherwise ask for a password.
  return spawnSync('sudo', ['-n', 'true']).status === 0 ? ['sudo', '-n', 'apt-get'] : null
}

async function installDebianPackages(apt, task, packages) {
  const run = (args) =>
    runPatiently(task, [...apt, ...args], {
      endingSignal: 'SIGINT', // It finishes the package at hand.
      stdio: ['ignore', 'ignore', 'pipe'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    })
  const deadline = performance.now() + LOCK_WAIT_S * 1000
  let { errors } = await run(['update', '-qq'])
  // While another program brings the lists up to date, this one is refused; only the installation itself can wait.
  while (errors?.includes('Could not get lock') && performance.now() < deadline) {
    await pause(2000)
    // An update that could not even be started has no errors, which ends the loop as well.
    errors = (await run(['update', '-qq'])).errors
  }
  const wait = ['-o', `DPkg::Lock::Timeout=${LOCK_WAIT_S}`]
  const installed = await run([...wait, 'install', '-y', '-qq', '--no-install-recommends', ...packages])
  // A failure is printed but not thrown; the caller looks again at which parts are there.
  if (installed.status !== 0) console.error(installed.errors ?? installed.error.message)
}

async function installSystemParts(forTests) {
  if (process.env.WEBUI_BROWSER && !findBrowser()) {
    giveUp(`WEBUI_BROWSER names "${process.env.WEBUI_BROWSER}", which is not a program that can be run.`)
  }
  if (process.platform !== 'linux') {
    if (!findBrowser())
      giveUp('No browser was found. Install Google Chrome, Microsoft Edge or Chromium, or name one in WEBUI_BROWSER.')
    return
  }
  // Parts marked forTests count in a test run alone.
  const missing = SYSTEM_PARTS.filter((part) => (forTests || !part.forTests) && !part.present())
  if (missing.length === 0) return
  const packages = missing.map((part) => part.package)
  // In a test run whatever is missing stops the command; otherwise only the browser does.
  const indispensable = (part) => part.required || forTests
  // What the workbench can do without is tried once a day: without a network each start would wait for it again.
  const tried = join(root, 'node_modules', '.tried-packages')
  // Without the marker the last try counts as 1970, so the first start tries at once.
  const lastTry = statSync(tried, { throwIfNoEntry: false })?.mtimeMs ?? 0
  if (!missing.some(indispensable) && Date.now() - lastTry < DAY_MS) return
  const apt = unattendedApt()
  if (apt) {
    const task = `installing ${missing.map((part) => part.name).join(', ')}`
    console.log(`${task.replace('i', 'I')}. That takes some minutes on a slow network …`)
    await installDebianPackages(apt, task, packages)
    // Its time is what counts, not its content. It is also written after a failed installation,
    // which puts off the next try for optional parts by a day.
    writeFileSync(tried, '')
  }
  // Looks again, since the installation may have brought some parts. If a browser and lsof are
  // missing and apt cannot be used, an ordinary start names the browser alone, while the suggested
  // command lists chromium and lsof.
  const needed = missing.filter((part) => indispensable(part) && !part.present())
  if (needed.length > 0) {
    giveUp(
      `Missing: ${needed.map((part) => part.name).join(', ')}. Install with "sudo apt-get install ${packages.join(' ')}" or your system's package manager` +
        (needed.some((part) => part.required) ? ', or name an installed browser in WEBUI_BROWSER.' : '.'),
    )
  }
}

/** Brings what is missing; a second run only looks. */
export async function setUp({ forTests = false } = {}) {
  if (!nodeIsRecentEnough(process.versions.node)) {
    giveUp(`Node.js 20.19 or later is needed; this is ${process.versions.node}.`)
  }
  await installPackages()
  await installSystemParts(forTests)
}
