import { readZipEntry } from '../library/zip'
import { BackendError } from '../world/backend-error'

/** Reads what an uploaded archive says about itself, and refuses every archive that is not of this kind. */
export function readDescription(archive: string, entry: string, kind: string): Record<string, unknown> {
  try {
    const description = JSON.parse(readZipEntry(archive, entry)?.toString('utf8') ?? 'null')
    if (description?.kind === kind) return description
  } catch {
    // Whatever is wrong with the file, the operator is told the same: choose another one.
  }
  throw new BackendError(
    `${kind}.archive.invalid`,
    'The simulator cannot read this file. Choose a package that was exported from here.',
    {
      status: 422,
    },
  )
}
