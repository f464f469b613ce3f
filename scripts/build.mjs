import { createHash } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { root, setUp } from './setup.mjs'

const SOURCES = {
  page: ['renderer', 'contract', 'vite.config.ts', 'package-lock.json'],
  programs: ['shell', 'simulator', 'contract', 'scripts/find-browser.mjs', 'vite.node.config.ts', 'package-lock.json'],
}

function digest(paths) {
  const hash = createHash('sha256')
  const add = (path) => {
    hash.update(path).update(readFileSync(join(root, path)))
  }
  for (const path of paths) {
    if (path.includes('.')) add(path)
    else {
      const files = readdirSync(join(root, path), { recursive: true, withFileTypes: true })
      for (const file of files
        .filter((entry) => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
        .map((entry) => join(entry.parentPath ?? entry.path, entry.name))
        .sort()) {
        add(file.slice(root.length + 1))
      }
    }
  }
  return hash.digest('hex')
}

async function buildPart(part, configFile, afterwards) {
  const stamp = join(root, 'dist', `.${part}`)
  const wanted = digest(SOURCES[part])
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return
  rmSync(stamp, { force: true })
  const { build } = await import('vite')
  await build({
    root: part === 'page' ? join(root, 'renderer') : root,
    configFile: join(root, configFile),
    logLevel: 'warn',
  })
  afterwards?.()
  writeFileSync(stamp, wanted)
}

/** Builds page, shell and simulator into dist/, each only when its sources have changed. */
export async function build({ page = true } = {}) {
  mkdirSync(join(root, 'dist'), { recursive: true })
  await Promise.all([
    page && buildPart('page', 'vite.config.ts'),
    buildPart('programs', 'vite.node.config.ts', () => {
      cpSync(join(root, 'shell/pages'), join(root, 'dist/shell/pages'), { recursive: true })
      cpSync(join(root, 'shell/send-virtual-key.ps1'), join(root, 'dist/shell/send-virtual-key.ps1'))
    }),
  ])
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  setUp()
  await build()
}
