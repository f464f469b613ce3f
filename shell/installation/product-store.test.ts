/*
 * Builds a small product store on disk before each test and checks which folders a release
 * resolves to, and how damage is reported. The store lies one level below the temporary folder,
 * because the runtime's slot is looked up beside it. Each failing case starts from the intact
 * store and spoils one piece.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { resolveProductRelease } from './product-store'

/**
 * Any letter from a to f, repeated 64 times, has the form of a SHA-256 digest.
 */
const digest = (letter: string) => letter.repeat(64)
const RELEASE = digest('a')
let installRoot: string
let storeRoot: string

function write(path: string, content: unknown) {
  mkdirSync(dirname(join(storeRoot, path)), { recursive: true })
  // Text is written as it stands, which lets a test put in content that plain JSON would not
  // produce.
  writeFileSync(join(storeRoot, path), typeof content === 'string' ? content : JSON.stringify(content))
}

beforeEach(() => {
  installRoot = mkdtempSync(join(tmpdir(), 'store-'))
  storeRoot = join(installRoot, 'product-store')
  // The byte order mark in front makes each successful lookup prove that the state is read in
  // spite of it.
  write('state.json', `\uFEFF${JSON.stringify({ schema: 2, active_release: RELEASE, previous_release: null })}`)
  write(`releases/${RELEASE}/release.json`, {
    schema: 3,
    product_version: '2.1.0',
    payloads: { frontend: { sha256: digest('f') }, backend: { sha256: digest('b') }, runtime: { sha256: digest('c') } },
  })
  // Empty files will do, since the resolver only asks whether they exist. The runtime gets no
  // files at all.
  write(`blobs/${digest('f')}/expanded/frontend/index.html`, '')
  write(`blobs/${digest('b')}/expanded/backend/__init__.py`, '')
})
afterEach(() => rmSync(installRoot, { recursive: true }))

test('a release names its page, its backend and its runtime, which moves into its slot when that is there', () => {
  // A function, so that each call reads the disk again and the second one notices the slot.
  const release = () => resolveProductRelease({ storeRoot })
  expect(release()).toMatchObject({
    digest: RELEASE,
    release: { product_version: '2.1.0' },
    frontendEntry: join(storeRoot, 'blobs', digest('f'), 'expanded/frontend/index.html'),
    backendPackageRoot: join(storeRoot, 'blobs', digest('b'), 'expanded/backend'),
    runtimeRoot: join(storeRoot, 'blobs', digest('c'), 'expanded'),
  })
  // The slot is named by the first 16 characters of the runtime's digest.
  const slot = join(installRoot, 'r', 'c'.repeat(16), 'runtime')
  mkdirSync(slot, { recursive: true })
  expect(release()?.runtimeRoot).toBe(slot)
  // The state has null as its previous release, which is an answer and not an error.
  expect(resolveProductRelease({ storeRoot, which: 'previous' })).toBeNull()
})

test.each([
  { file: 'state.json', content: { schema: 3 }, message: 'Product Store state schema must equal 2' },
  {
    file: 'state.json',
    content: { schema: 2, active_release: '../x' },
    message: 'active Product Release is unavailable',
  },
  {
    file: `releases/${RELEASE}/release.json`,
    content: { schema: 2 },
    message: 'Product Release schema must equal 2 or 3',
  },
])('a damaged store says "$message"', ({ file, content, message }) => {
  // Replaces one file and leaves the rest of the store intact. "../x" is no digest, so it is
  // refused before a path is made of it.
  write(file, content)
  expect(() => resolveProductRelease({ storeRoot })).toThrow(message)
})

test('a payload without its marker is no release', () => {
  rmSync(join(storeRoot, 'blobs', digest('f')), { recursive: true })
  expect(() => resolveProductRelease({ storeRoot })).toThrow('active Product Release payload markers are missing')
})
