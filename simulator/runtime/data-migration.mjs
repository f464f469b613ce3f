// Plays the program that sizes a data folder and copies it to another place. Prints one JSON event a line.
import { createHash } from 'node:crypto'
import {
  createReadStream,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { copyFile } from 'node:fs/promises'
import { dirname, isAbsolute, join, relative, resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { parseArgs } from 'node:util'

/**
 * The first four entries of process.argv are skipped, so the command and its options start at the
 * fifth. An option not listed here makes parseArgs throw before any event is printed.
 */
const text = { type: 'string' }
const {
  values,
  positionals: [command],
} = parseArgs({
  args: process.argv.slice(4),
  allowPositionals: true,
  options: { source: text, staging: text, final: text, 'parent-pid': text },
})
const source = resolve(values.source ?? '')

const print = (event) => console.log(JSON.stringify(event))

/**
 * Holds its error as the plain object that an event carries. The catch blocks look for that
 * property to tell these failures from those of the system, which have code and path directly on
 * them.
 */
class Failure extends Error {
  constructor(code, message, path = null) {
    super(message)
    this.error = { code, message, path }
  }
}

/** Everything below the folder, each folder before what it holds. */
function scan() {
  // A missing folder gives undefined here instead of an exception, and a link to a folder is
  // refused too, because lstat does not follow it.
  if (!lstatSync(source, { throwIfNoEntry: false })?.isDirectory()) {
    throw new Failure('source_missing', 'The data folder does not exist.', source)
  }
  return readdirSync(source, { recursive: true, withFileTypes: true }).map((entry) => {
    const path = join(entry.parentPath, entry.name)
    if (entry.isDirectory()) return { path, size: 0, kind: 'folder' }
    if (entry.isFile()) return { path, size: lstatSync(path).size, kind: 'file' }
    if (!entry.isSymbolicLink()) throw new Failure('special_file', 'This is neither a file nor a folder.', path)
    // A relative link counts from its own folder: in /data, the link a/l to ../b gives the way
    // "b", while ../../x gives "../x" and is refused. On Windows the way to another drive is
    // absolute.
    const target = resolve(dirname(path), readlinkSync(path))
    const way = relative(source, target)
    if (way.startsWith('..') || isAbsolute(way)) {
      throw new Failure('external_link', 'This link leads out of the data folder.', path)
    }
    return { path, size: 0, kind: 'link', target: way }
  })
}

async function hashOf(path) {
  const hash = createHash('sha256')
  await pipeline(createReadStream(path), hash)
  return hash.digest('hex')
}

/**
 * Signal 0 only asks whether the process exists. Anything thrown counts as gone, also for a
 * parent-pid that is missing or not a number.
 */
function parentIsGone() {
  try {
    process.kill(Number(values['parent-pid']), 0)
    return false
  } catch {
    return true
  }
}

async function copy() {
  const staging = resolve(values.staging ?? '')
  const final = resolve(values.final ?? '')
  const at = (path) => join(staging, relative(source, path))
  print({ event: 'progress', phase: 'scanning', bytes_done: 0, bytes_total: 0, files_done: 0, files_total: 0 })
  const entries = scan()
  const bytes_total = entries.reduce((sum, { size }) => sum + size, 0)

  // Works through the entries one at a time and reports at the start, after each hundredth and at
  // the end: 250 files give 0, 100, 200 and 250. bytes_total stays that of the whole scan, while
  // files_total counts the chosen entries.
  async function forEach(phase, chosen, work) {
    let [bytes_done, files_done] = [0, 0]
    const report = () =>
      print({ event: 'progress', phase, bytes_done, bytes_total, files_done, files_total: chosen.length })
    report()
    for (const entry of chosen) {
      // Nobody would use or remove the copy of a shell that is gone.
      if (parentIsGone()) throw new Failure('cancelled', 'The application has ended.')
      await work(entry)
      bytes_done += entry.size
      files_done += 1
      if (files_done % 100 === 0) report()
    }
    report()
  }

  const [folders, files, links] = ['folder', 'file', 'link'].map((kind) =>
    entries.filter((entry) => entry.kind === kind),
  )
  mkdirSync(staging, { recursive: true })
  for (const { path } of folders) mkdirSync(at(path), { recursive: true })
  await forEach('copying', files, ({ path }) => copyFile(path, at(path)))
  // Has to come before the rewriting, which changes copies on purpose and would make their hashes
  // differ.
  await forEach('verifying', files, async ({ path }) => {
    if ((await hashOf(path)) !== (await hashOf(at(path)))) {
      throw new Failure('verify_failed', 'The copy differs from the original.', path)
    }
  })
  // The link names its target under the final place, not under staging, so it leads nowhere until
  // the data stands there.
  await forEach('linking', links, ({ path, target }) => symlinkSync(join(final, target), at(path), 'junction'))
  // Records that name the old place, in the form that JSON gives a path.
  const [before, after] = [source, final].map((path) => JSON.stringify(path).slice(1, -1))
  // Only the copies are changed; the source keeps its records.
  await forEach(
    'rewriting',
    files.filter(({ path }) => path.endsWith('.json')),
    ({ path }) => {
      const content = readFileSync(at(path), 'utf8')
      if (content.includes(before)) writeFileSync(at(path), content.replaceAll(before, after))
    },
  )
  print({ event: 'copied', result: { bytes: bytes_total, files: files.length } })
}

function measure() {
  try {
    print({ event: 'measured', bytes: scan().reduce((sum, { size }) => sum + size, 0) })
  } catch (failure) {
    // A failed measurement is still a "measured" event, with 0 bytes and the error beside it, and
    // leaves the exit code alone.
    print({ event: 'measured', bytes: 0, error: failure.error ?? { code: 'measure_failed', message: failure.message } })
  }
}

const commands = { measure, copy }
try {
  if (!Object.hasOwn(commands, command ?? '')) throw new Error(`There is no command "${command}".`)
  await commands[command]()
} catch (failure) {
  const code = failure.code === 'ENOSPC' ? 'disk_full' : 'copy_failed'
  print({ event: 'failed', error: failure.error ?? { code, message: failure.message, path: failure.path ?? null } })
  // Setting the code instead of calling exit lets output that is still pending get written.
  process.exitCode = 1
}
