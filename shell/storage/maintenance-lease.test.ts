/*
 * Checks which lease files releaseLeasesOfEndedShells deletes, with real process identifiers: this
 * process stands for a running shell, a finished child for an ended one.
 */
import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../started-shell.fixture'
import { atomicWriteJson } from '../system/replace-file'
import { currentShellProcessBirth, releaseLeasesOfEndedShells } from './maintenance-lease'

test('only a lease of a shell that has ended is released', async () => {
  const folder = temporaryFolder()
  // spawnSync returns once the child has ended, so the identifier it yields is that of a finished
  // process.
  const { pid: ended } = spawnSync('true')
  const living = { owner_type: 'storage-supervisor', pid: process.pid, process_birth: await currentShellProcessBirth() }
  const leases = {
    living,
    // Another program has got its number since.
    replaced: { ...living, process_birth: 'proc-start:1' },
    ended: { ...living, pid: ended },
    foreign: { ...living, owner_type: 'backend', pid: ended },
  }
  for (const [name, lease] of Object.entries(leases)) {
    atomicWriteJson(join(folder, 'storage-leases', `${name}.json`), lease)
  }
  await releaseLeasesOfEndedShells(folder, () => {})
  // The foreign lease names the ended process too, and stays because its owner_type is not the
  // shell's.
  expect(readdirSync(join(folder, 'storage-leases')).sort()).toEqual(['foreign.json', 'living.json'])
})
