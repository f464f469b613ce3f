import { createPrivateKey, X509Certificate } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { replaceFile } from '../world/replace-file'

const WEEK_MS = 7 * 24 * 3600 * 1000

/** Null when there is none that lasts, or nobody can use it. */
function storedCertificate(file: string): string | null {
  try {
    const pem = readFileSync(file, 'utf8')
    const certificate = new X509Certificate(pem)
    const usable = certificate.checkPrivateKey(createPrivateKey(pem))
    return usable && Date.parse(certificate.validTo) > Date.now() + WEEK_MS ? pem : null
  } catch {
    return null
  }
}

/** The key and certificate of this data folder, as one text; made at the first start and again before they expire. */
export async function ownCertificate(folder: string): Promise<string> {
  const file = join(folder, 'certificate.pem')
  const stored = storedCertificate(file)
  if (stored) return stored
  // Loaded only here: later starts do without it.
  const { generate } = await import('selfsigned')
  const { private: key, cert } = await generate([{ name: 'commonName', value: 'localhost' }], {
    keyType: 'ec',
    algorithm: 'sha256',
    extensions: [
      {
        name: 'subjectAltName',
        altNames: [
          { type: 2, value: 'localhost' },
          { type: 7, ip: '127.0.0.1' },
        ],
      },
    ],
  })
  const pem = `${cert}\n${key}`
  // One file for both: a crash never leaves a key without its certificate.
  replaceFile(file, pem, { mode: 0o600 })
  return pem
}
