/*
 * Runs a small application on the real Chromium runtime and appends its life events to events.txt
 * in the folder given as first argument. The temporary folder and the runtime's folders are set
 * before the single-instance request, and listeners are attached before the window opens, so early
 * events are noted too.
 */
import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { WebuiValues } from '../../contract/webui'
import { createChromiumRuntime } from './chromium-runtime'

/** A smallest application, for tests that need whole processes: it writes down what happens to it. */
const [folder = '', word = ''] = process.argv.slice(2)
/**
 * Written synchronously, so a line is in the file before the process can exit.
 */
const note = (line: string) => appendFileSync(join(folder, 'events.txt'), `${line}\n`)

// As the shell does, below a home folder with a long name: too long for the browser's socket.
process.env.TMPDIR = join(folder, 'temporary-files-'.repeat(6))
// The repeated part alone is 96 characters long, and setting the variable does not create the
// folder.
mkdirSync(process.env.TMPDIR, { recursive: true })

const runtime = createChromiumRuntime({ applicationFolder: folder })
runtime.setFolders({ userData: folder, session: join(folder, 'session'), logs: folder })

// A process that is not granted the single instance leaves with code 3, before it opens a window.
if (!(await runtime.requestSingleInstance((argv) => note(`second launch ${argv.at(-1)}`)))) process.exit(3)

let stopped = false
runtime.on('before-quit', (event) => {
  note('before-quit')
  if (stopped) return
  // The first quit is refused and asked for again from a timer, after this listener has returned;
  // the flag lets the second one pass.
  event.prevent()
  stopped = true
  setTimeout(runtime.quit)
})
for (const event of ['will-quit', 'window-all-closed'] as const) runtime.on(event, () => note(event))
runtime.on('quit', (exitCode) => note(`quit ${exitCode}`))

const window = await runtime.openWindow({
  width: 1300,
  height: 900,
  minWidth: 800,
  minHeight: 600,
  background: 'white',
  title: 'Fixture',
  icon: join(folder, 'icon.png'),
  bridgeValues: () => ({}) as WebuiValues,
  onRequest: () => null,
  onNotice() {},
  acceptCertificate: () => false,
  patienceMs: () => 15_000,
  openRequested() {},
})
window.on('closed', () => note('closed'))
writeFileSync(join(folder, 'page.html'), '<!doctype html><title>Fixture</title>')
await window.load({ type: 'file', value: join(folder, 'page.html') })
if (word === 'relaunch') runtime.relaunch([folder, 'relaunched'])
// Comes after the page has loaded; the word and process number tell a relaunched process from the
// first.
note(`ready ${word} ${process.pid}`)
