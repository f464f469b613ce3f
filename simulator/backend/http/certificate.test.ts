/*
 * Checks on a real temporary folder that a usable certificate is read back unchanged and an
 * unusable one replaced.
 */
import { X509Certificate } from 'node:crypto'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { ownCertificate } from './certificate'

test('a certificate is kept for as long as it can be used, and a damaged one made anew', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'certificate-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'certificate.pem')
  const first = await ownCertificate(folder)
  expect(await ownCertificate(folder)).toBe(first)
  // Nothing at all, a text cut in half, and a sound certificate without its private key, which
  // parses but cannot serve.
  for (const damaged of ['', first.slice(0, first.length / 2), new X509Certificate(first).toString()]) {
    writeFileSync(file, damaged)
    expect(await ownCertificate(folder)).toContain('PRIVATE KEY')
    expect(readFileSync(file, 'utf8')).not.toBe(damaged)
  }
})
