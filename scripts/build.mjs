import { createHash } from 'node:crypto'
import {
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { root, setUp } from './setup.mjs'

// The simulated backend plays the maker's region service too; a build for customers names the real one.
process.env.VITE_REGION_SERVICE_URL ??= 'https://127.0.0.1:18100'

const SOURCES = {
  page: ['renderer', 'contract', 'vite.config.ts', 'package-lock.json'],
  programs: [
    'shell',
    'simulator',
    'contract',
    'scripts/find-browser.mjs',
    'scripts/processes.mjs',
    'vite.node.config.ts',
    'package-lock.json',
  ],
}

/** What a build leaves behind. The agent's folder is not among it: the shell writes there. */
const RESULTS = { page: ['dist/renderer'], programs: ['dist/shell', 'dist/simulator', 'dist/chunks'] }

// With a filter Node.js copies file by file. Its quick way loses folders with other than English letters on Windows.
const COPY = { recursive: true, filter: () => true }

/** Tells by names, sizes and times whether a file has changed; reading them all would hold up every start. */
function fingerprint(paths) {
  const hash = createHash('sha256')
  for (const path of paths) {
    const whole = join(root, path)
    if (!existsSync(whole)) continue
    const files = statSync(whole).isFile()
      ? [whole]
      : readdirSync(whole, { recursive: true, withFileTypes: true })
          .filter((entry) => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
          .map((entry) => join(entry.parentPath, entry.name))
          .sort()
    for (const file of files) {
      const { size, mtimeMs } = statSync(file)
      hash.update(`${file} ${size} ${mtimeMs}\n`)
    }
  }
  return hash.digest('hex')
}

const stampOf = (part) => join(root, 'dist', `.${part}`)

/** A result that was deleted or cut short since is built again, too. */
const stampText = (part, sources) => `${sources} ${fingerprint(RESULTS[part])}`

function isBuilt(part, sources = fingerprint(SOURCES[part])) {
  const stamp = stampOf(part)
  return existsSync(stamp) && readFileSync(stamp, 'utf8') === stampText(part, sources)
}

export const programsAreBuilt = () => isBuilt('programs')

async function buildPart(part, configFile, afterwards) {
  const stamp = stampOf(part)
  const sources = fingerprint(SOURCES[part])
  if (isBuilt(part, sources)) return
  rmSync(stamp, { force: true })
  const { build } = await import('vite')
  await build({
    root: part === 'page' ? join(root, 'renderer') : root,
    configFile: join(root, configFile),
    logLevel: 'warn',
  })
  afterwards?.()
  writeFileSync(stamp, stampText(part, sources))
}

/** Builds page, shell and simulator into dist/, each only when its sources have changed. */
export async function build({ page = true } = {}) {
  mkdirSync(join(root, 'dist'), { recursive: true })
  await Promise.all([
    page && buildPart('page', 'vite.config.ts'),
    buildPart('programs', 'vite.node.config.ts', () => {
      cpSync(join(root, 'shell/pages'), join(root, 'dist/shell/pages'), COPY)
      copyFileSync(join(root, 'shell/send-virtual-key.ps1'), join(root, 'dist/shell/send-virtual-key.ps1'))
      const [agent, ownAgent] = ['simulator', 'dist'].map((folder) => join(root, folder, 'edge-agent'))
      // The shell has written this installation's identity into the copy.
      cpSync(join(agent, 'config'), join(ownAgent, 'config'), { ...COPY, force: false })
      copyFileSync(join(agent, 'edge_agent'), join(ownAgent, 'edge_agent'))
    }),
  ])
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  await setUp()
  await build()
}
