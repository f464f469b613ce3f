/*
 * Measures how fast and how heavy the built workbench is and prints each figure beside a bound.
 * Five rounds each time a bare browser window and then a full start; the last round keeps its
 * application running for the screen changes, the bridge, the rest period, the long lists and the
 * cameras. Times from the page, the log and the process table are all brought to milliseconds
 * since the epoch before they are subtracted from each other. A missed bound is printed and does
 * not throw.
 */
import { execFileSync, spawn } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { gzipSync } from 'node:zlib'
import { chromium, type Page } from 'playwright'
import { findBrowser } from '../scripts/find-browser.mjs'
import { createApplication, eventually, hasNetwork, untilReady } from './application.fixture'
import { serveKit } from './kit/serve-kit'

const root = join(import.meta.dirname, '..')
const ROUNDS = 5
const SECONDS_WITH_CAMERAS = 30

/**
 * Takes a value that was really measured, without averaging: of five values the third, and of an
 * even number the upper of the middle two, so [1, 2, 3, 4] gives 3. The list must not be empty.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!

/** Milliseconds until a browser in app mode, with none of our programs around it, has loaded the start-up page. */
async function bareWindow() {
  const profile = mkdtempSync(join(tmpdir(), 'vr-'))
  const started = Date.now()
  const browser = spawn(
    findBrowser()!,
    [
      `--user-data-dir=${profile}`,
      `--app=${pathToFileURL(join(root, 'dist/shell/pages/startup.html')).href}`,
      '--remote-debugging-port=0',
      '--no-first-run',
      '--no-default-browser-check',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      '--disable-extensions',
      '--ozone-platform=headless',
      '--disable-gpu',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ],
    { stdio: 'ignore' },
  )
  const port = await eventually('the bare window', () => {
    try {
      return readFileSync(join(profile, 'DevToolsActivePort'), 'utf8').split('\n')[0] || null
    } catch {
      return null // Written once the browser listens.
    }
  })
  const attached = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const page = await eventually('its page', () => attached.contexts()[0]?.pages()[0] ?? null)
  // The load event's end is 0 until it has happened, which gives false and makes the helper look
  // again. Added to the page's time origin it becomes a clock time that can be compared with the
  // start taken here.
  const loaded = await eventually('its load', () =>
    page.evaluate(() => {
      const [{ loadEventEnd }] = performance.getEntriesByType('navigation') as [PerformanceNavigationTiming]
      return loadEventEnd > 0 && performance.timeOrigin + loadEventEnd
    }),
  )
  // Listens before the browser is told to close, because an exit that came earlier would never be
  // heard.
  const exited = new Promise((resolve) => browser.once('exit', resolve))
  await (await attached.newBrowserCDPSession()).send('Browser.close')
  await exited
  // Helpers of the browser outlive it for a moment and still write.
  await rm(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
  return loaded - started
}

/** The moment in the newest run at which the main log first says this. */
function logged(log: string, message: string) {
  // The log gathers the starts of all rounds, so everything before the last start is cut off;
  // otherwise the first round's line would be found each time.
  const run = log.slice(log.lastIndexOf('main module loaded'))
  const line = run.split('\n').find((text) => text.includes(message))
  // Skips one leading character and reads the next 24, the length of an ISO time with milliseconds
  // and a Z. A message that is missing from the run makes this throw.
  return Date.parse(line!.slice(1, 25))
}

const usableScreen = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        // Looks once per frame until a page that is not inert has a screen, so the answer is at
        // most about a frame late. It is given as a clock time, to be compared with the log.
        const look = () =>
          document.querySelector('.page:not([inert]) .page__screen')
            ? resolve(performance.timeOrigin + performance.now())
            : requestAnimationFrame(look)
        look()
      }),
  )

const changeOfScreen = (page: Page, hash: string) =>
  page.evaluate((target) => {
    // The old element is remembered and compared by identity, so the new hash must lead to another
    // screen; with the hash already shown the wait would not end. One more frame is let pass after
    // the change before the time is taken.
    const shown = document.querySelector('.page__screen')
    const started = performance.now()
    location.hash = target
    return new Promise<number>((resolve) => {
      const look = () =>
        document.querySelector('.page__screen') === shown
          ? requestAnimationFrame(look)
          : requestAnimationFrame(() => resolve(performance.now() - started))
      look()
    })
  }, hash)

const bridgeAnswer = (page: Page) =>
  page.evaluate(async () => {
    const times: number[] = []
    for (let round = 0; round < 1000; round++) {
      const started = performance.now()
      await window.webui?.getBackendStartupStatus?.()
      times.push(performance.now() - started)
    }
    // Of 1000 sorted times the one at index 500 is the upper middle, as in median, which cannot be
    // called here because this function runs in the page.
    return times.sort((a, b) => a - b)[500]!
  })

const DATASETS = 1000
const EPISODES = 2000

/** Gives the backend a long list, the latest dataset with many episodes, and opens it. */
async function measureLongLists(page: Page, backend: Awaited<ReturnType<typeof createApplication>>['backend']) {
  const world = JSON.parse((await backend('GET', '/simulator/world')).body).result
  const [latest] = world.datasets
  // Dataset 0 is the newest and gets all 2000 episodes; each further one is a minute older and has
  // a single episode. The few real episodes are repeated in turn: with three of them, places 0 to
  // 5 take 0, 1, 2, 0, 1, 2.
  const datasets = Array.from({ length: DATASETS }, (_, index) => ({
    ...latest,
    dataset_id: `long_${index}`,
    dataset_name: `Demonstrations ${index}`,
    created_at: new Date(Date.now() - index * 60_000).toISOString(),
    episodes: Array.from(
      { length: index === 0 ? EPISODES : 1 },
      (_, at) => latest.episodes[at % latest.episodes.length],
    ),
  }))
  await backend('PATCH', '/simulator/world', { datasets })
  // The count is handed over as an argument, since code in the page cannot see this module's
  // constants.
  const lists = await page.evaluate(async (count) => {
    // A frame callback runs before the frame is painted; the timer set in it runs after it, so the
    // time includes layout and painting.
    const painted = () =>
      new Promise<number>((resolve) => requestAnimationFrame(() => setTimeout(() => resolve(performance.now()))))
    const plain = document.createElement('main')
    const started = performance.now()
    plain.innerHTML = Array.from(
      { length: count },
      (_, index) => `<article class="panel-card"><h2>${index}</h2><p>Text</p></article>`,
    ).join('')
    document.body.append(plain)
    // The plain cards are the yardstick for this machine, measured in the same page and removed
    // before the real list is built.
    const plainCards = (await painted()) - started
    plain.remove()

    // Empties the record of earlier requests, so that the entry found below belongs to this visit
    // to the list.
    performance.clearResourceTimings()
    location.hash = '#/data'
    while (document.querySelectorAll('.library-card').length < count) await painted()
    const shown = await painted()
    const answer = performance.getEntriesByType('resource').findLast(({ name }) => name.endsWith('/api/datasets'))
    // Both times count from the page's time origin, so the difference leaves out the backend's own
    // work and the transfer.
    return { plainCards, datasets: shown - (answer as PerformanceResourceTiming).responseEnd }
  }, DATASETS)

  await page.locator('button.dataset-card__facts').first().click()
  // Index 1999 is the last episode; it has to be in the document but need not be in view.
  await page
    .locator('.episode-list > li')
    .nth(EPISODES - 1)
    .waitFor({ state: 'attached' })
  await page.getByRole('button', { name: /Delete episodes|删除片段/ }).click()
  const marks = await page.evaluate(async () => {
    const times: number[] = []
    // The marks are collected once, before the first click, and clicked one after another, each
    // timed up to its own paint. With nine of them the median is the fifth.
    for (const mark of [...document.querySelectorAll<HTMLElement>('[data-kind="remove"]')].slice(0, 9)) {
      const started = performance.now()
      mark.click()
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
      times.push(performance.now() - started)
    }
    return times
  })
  return { ...lists, mark: median(marks) }
}

/**
 * The memory that this process holds, in megabytes, and the processor time that it has used, in seconds.
 * Of what it shares with others only its part is its own.
 */
function use(pid: number) {
  // The kernel gives these sizes in kilobytes. Rss counts shared pages in full, while Pss divides
  // them among the processes that share them.
  const memory = readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8')
  const megabytes = (kind: string) => Number(new RegExp(`^${kind}:\\s+(\\d+)`, 'm').exec(memory)?.[1]) / 1024
  // The program's name stands in brackets and may contain spaces, so counting begins behind it.
  // Field 0 is then the state, and 11 and 12 are the user and system time in hundredths of a
  // second: 150 and 50 make 2 seconds.
  const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]!.split(' ')
  return {
    megabytes: megabytes('Rss'),
    ownMegabytes: megabytes('Pss'),
    seconds: (Number(fields[11]) + Number(fields[12])) / 100,
  }
}

/** Milliseconds that Node.js itself takes until the first line of a program. */
function bootOfNode() {
  return Number(execFileSync(process.execPath, ['-p', 'performance.now()'], { encoding: 'utf8' }))
}

/** The moment at which a process began, to a hundredth of a second. */
function beginOf(pid: number) {
  // Counted from behind the name as in use, field 19 is the start of the process in hundredths of
  // a second since the machine booted.
  const ticks = Number(readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]!.split(' ')[19])
  const [uptime] = readFileSync('/proc/uptime', 'utf8').split(' ')
  // The age is the uptime less the start: with an uptime of 5000 s and 499,000 ticks it is 10 s,
  // so the process began 10,000 ms ago.
  return Date.now() - (Number(uptime) - ticks / 100) * 1000
}

/** The memory of a whole browser, in megabytes, while it shows two cameras. */
async function cameraMemory(kit: string, backendPort: number, transport: 'webrtc' | 'mjpeg') {
  const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
  try {
    const page = await browser.newPage({ ignoreHTTPSErrors: true })
    await page.goto(`${kit}cameras.html?transport=${transport}&backend=https://127.0.0.1:${backendPort}`)
    // Index 1 is the second camera, so sampling does not begin with one picture still missing.
    await page
      .locator(`${transport === 'webrtc' ? 'video' : 'canvas'}[data-ready=true]`)
      .nth(1)
      .waitFor()
    const session = await browser.newBrowserCDPSession()
    const samples: number[] = []
    // It rises and falls with each clearing of the browser's memory.
    for (let second = 0; second < SECONDS_WITH_CAMERAS; second++) {
      await new Promise((resolve) => setTimeout(resolve, 1000))
      const { processInfo } = await session.send('SystemInfo.getProcessInfo')
      // Adds up the proportional share of each browser process; with the full sizes, shared pages
      // would be counted once per process.
      samples.push(processInfo.reduce((sum, { id }) => sum + use(id).ownMegabytes, 0))
    }
    return median(samples)
  } finally {
    await browser.close()
  }
}

async function measureCameras(backendPort: number) {
  const kit = await serveKit()
  try {
    // One transport after the other, each in a browser of its own, so that neither adds to the
    // other's memory.
    const video = await cameraMemory(kit.address, backendPort, 'webrtc')
    return { video, images: await cameraMemory(kit.address, backendPort, 'mjpeg') }
  } finally {
    await kit.close()
  }
}

async function measureApplication(application: Awaited<ReturnType<typeof createApplication>>) {
  const windows: number[] = []
  const startUps: number[] = []
  const wholeStartUps: number[] = []
  const usable: number[] = []
  // The loop has no condition of its own: the last round returns from inside it.
  for (let round = 1; ; round++) {
    windows.push(await bareWindow()) // Side by side, because other work on the machine comes and goes.
    const started = Date.now()
    const run = application.start()
    const page = await run.window()
    await untilReady(page)
    const used = await usableScreen(page)
    const log = application.mainLog()
    // The command given is npm, so the id of the run belongs to npm; the process to measure and to
    // end is looked up by its command line.
    const shell = application.processes().find(({ command }) => command === 'node scripts/start.mjs')!
    const shown = logged(log, 'main window finished loading frontend')
    // Leaves out npm and the boot of Node.js: shown at 2000 ms, begun at 800 and with a boot of
    // 40, the start-up took 1160 ms.
    startUps.push(shown - beginOf(shell.pid) - bootOfNode())
    wholeStartUps.push(shown - started)
    usable.push(used - logged(log, 'backend health check succeeded'))
    if (round < ROUNDS) {
      process.kill(shell.pid, 'SIGTERM')
      // The next round uses the same port and folders, so this one has to be gone first.
      await run.exited
      continue
    }
    const changes: number[] = []
    // No two neighbours are equal, because each step waits for a different screen to appear.
    for (const hash of ['#/project', '#/settings', '#/overview', '#/project', '#/settings']) {
      changes.push(await changeOfScreen(page, hash))
    }
    const bridge = await bridgeAnswer(page)
    // The rest period comes before the long lists and the cameras, whose work would otherwise
    // count as load. Processor time of 0.1 s within the 20 s gives 0.5 percent.
    const before = use(shell.pid)
    const SECONDS_AT_REST = 20
    await new Promise((resolve) => setTimeout(resolve, SECONDS_AT_REST * 1000))
    const after = use(shell.pid)
    const lists = await measureLongLists(page, application.backend)
    return {
      ...lists,
      bareWindow: median(windows),
      startUp: median(startUps),
      wholeStartUp: median(wholeStartUps),
      usable: median(usable),
      change: median(changes),
      bridge,
      memory: after.megabytes,
      cameras: hasNetwork() ? await measureCameras(application.port) : null,
      load: ((after.seconds - before.seconds) / SECONDS_AT_REST) * 100,
    }
  }
}

function pageScript() {
  const assets = join(root, 'dist/renderer/assets')
  const scripts = readdirSync(assets).filter((name) => name.endsWith('.js'))
  // Each script is compressed by itself and the sizes are added, in units of 1000 bytes.
  return scripts.reduce((sum, name) => sum + gzipSync(readFileSync(join(assets, name))).length, 0) / 1000
}

/** Prints each figure beside its bound; the bare window is measured in the same run, because machines differ. */
export async function bench() {
  const application = await createApplication({ command: ['npm', 'start'] })
  // The processes and the folder are cleared away even when a measurement fails.
  const measured = await measureApplication(application).finally(() => application[Symbol.asyncDispose]())
  // Each row holds a name, the measured value, its upper bound and the unit. Two of these bounds
  // are multiples of a yardstick from the same run, the others are fixed.
  const rows: [string, number, number, string][] = [
    ['scripts/start.mjs to the start-up page', measured.startUp, measured.bareWindow * 1.4, 'ms'],
    ['backend healthy to a usable screen', measured.usable, 300, 'ms'],
    ['change of screen', measured.change, 50, 'ms'],
    [`${DATASETS} datasets, from the answer on`, measured.datasets, measured.plainCards * 6, 'ms'],
    [`a mark among ${EPISODES} episodes`, measured.mark, 50, 'ms'],
    ['bridge request and answer', measured.bridge, 1, 'ms'],
    ['page script, compressed', pageScript(), 450, 'KB'],
    ['shell at rest, memory', measured.memory, 80, 'MB'],
    ['shell at rest, one core', measured.load, 0.5, '%'],
  ]
  if (measured.cameras) {
    rows.push(['cameras as images, memory', measured.cameras.images, measured.cameras.video * 1.2, 'MB'])
  } else {
    console.log('The memory of the cameras is left out: it is compared with video calls, and those need a network.')
  }
  // Small values keep two decimals, so 0.5 is shown as 0.50 and 300 as 300.
  const figure = (value: number) => value.toFixed(value < 10 ? 2 : 0)
  console.log(
    `A bare browser window loads the start-up page in ${figure(measured.bareWindow)} ms; 1.4 times that is the first bound.`,
  )
  console.log(`As many plain cards as datasets take ${figure(measured.plainCards)} ms; 6 times that is their bound.`)
  console.log(`With npm before it, the start takes ${figure(measured.wholeStartUp)} ms.\n`)
  for (const [name, value, bound, unit] of rows) {
    // A value equal to its bound still holds; the comparison uses the unrounded numbers.
    const verdict = value <= bound ? 'held' : 'MISSED'
    console.log(
      `${name.padEnd(40)}${figure(value).padStart(7)} ${unit.padEnd(3)} of ${figure(bound).padStart(5)}  ${verdict}`,
    )
  }
}
