/*
 * Checks how long a backend may take to become healthy. Only the release that the journal names as
 * health-pending gets the longer import time, and a start timeout that is longer still wins.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { resolveManagedBackendHealthTimeoutMs } from './product-health-timeout'

const RELEASE = 'a'.repeat(64)

// Left-out fields take the defaults below, but null and NaN don't, so both reach the resolver as
// they are.
test.each([
  { what: 'a release that awaits its first healthy start', expected: 180_000 },
  { what: 'a committed release', phase: 'committed', expected: 45_000 },
  { what: 'another release', releaseDigest: 'd'.repeat(64), expected: 45_000 },
  { what: 'a development run', releaseDigest: null, expected: 45_000 },
  { what: 'a useless setting', phase: 'committed', startTimeoutMs: Number.NaN, expected: 45_000 },
  { what: 'a long start', startTimeoutMs: 200_000, expected: 200_000 },
])(
  '$what gets $expected ms',
  ({ phase = 'health-pending', releaseDigest = RELEASE, startTimeoutMs = 45_000, expected }) => {
    const storeRoot = mkdtempSync(join(tmpdir(), 'journal-'))
    onTestFinished(() => rmSync(storeRoot, { recursive: true }))
    // The schema is text here on purpose of no row: the reader converts it with Number, so '2'
    // passes.
    writeFileSync(join(storeRoot, 'journal.json'), JSON.stringify({ schema: '2', release_digest: RELEASE, phase }))
    const timeouts = { startTimeoutMs, runtimeImportTimeoutMs: 180_000 }
    expect(resolveManagedBackendHealthTimeoutMs({ storeRoot, releaseDigest, ...timeouts })).toBe(expected)
  },
)
