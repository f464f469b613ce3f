import { randomUUID } from 'node:crypto'
import { lstatSync, mkdirSync, rmdirSync, unlinkSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { MAX_PATH_CHARS, PATH_RESERVE_CHARS } from '../../contract/shared-facts'
import { runCommandCapture } from '../system/run-command'

export type LinkProbe =
  | { ok: true }
  | { ok: false; code: 'path_too_long' | 'link_unsupported' | 'link_check_failed'; debug_message: string | null }

export const directoryTooDeepForLinkProbe = (folder: string) => folder.length + PATH_RESERVE_CHARS > MAX_PATH_CHARS

/** Also in the words of a Chinese Windows. */
export function isPathTooLongMessage(text: string): boolean {
  return /too long|exceeded the|path.*limit|路径太长|文件名或扩展名太长/is.test(text)
}

/** Always quoted: in a bare word the command shell would take a "&" of the folder's name for the next command. */
export const junctionArgs = (link: string, target: string) => [
  '/c',
  // In its own code page the reason for a refusal could not be read.
  'chcp 65001>nul&',
  ...['mklink', '/J', `"${link}"`, `"${target}"`],
]

function removeLink(link: string) {
  if (!lstatSync(link, { throwIfNoEntry: false })) return
  try {
    rmdirSync(link)
  } catch {
    unlinkSync(link)
  }
}

/**
 * Makes a directory junction in the folder, as training does at each checkpoint. Removable drives and network drives
 * often cannot hold one.
 */
export async function probeDirectoryLink(
  folder: string,
  { platform = process.platform, log }: { platform?: NodeJS.Platform; log: (message: string) => void },
): Promise<LinkProbe> {
  if (platform !== 'win32') return { ok: true }
  function refuse(code: Extract<LinkProbe, { ok: false }>['code'], debug_message: string): LinkProbe {
    log(`directory link probe failed path=${folder} code=${code} ${debug_message}`)
    return { ok: false, code, debug_message }
  }
  if (directoryTooDeepForLinkProbe(folder)) return refuse('path_too_long', `parent_path_length=${folder.length}`)

  const probe = join(folder, `.vantorel-link-test-${process.pid}-${randomUUID()}`)
  const [target, link] = [join(probe, 'target'), join(probe, 'link')]
  try {
    try {
      mkdirSync(target, { recursive: true })
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException
      const tooLong = code === 'ENAMETOOLONG' || isPathTooLongMessage(message)
      return refuse(tooLong ? 'path_too_long' : 'link_check_failed', message)
    }
    const command = { windowsVerbatimArguments: true, timeout: 15_000 }
    const { code, stdout, stderr } = await runCommandCapture('cmd', junctionArgs(link, target), command)
    if (code === 0) return { ok: true }
    const reason = stderr.trim() || stdout.trim()
    return refuse(isPathTooLongMessage(reason) ? 'path_too_long' : 'link_unsupported', reason)
  } finally {
    try {
      removeLink(link) // By itself first, so that nothing behind it is touched.
      await rm(probe, { recursive: true, force: true, maxRetries: 3, retryDelay: 200 })
    } catch (error) {
      log(`directory link probe could not be removed path=${probe}: ${(error as Error).message}`)
    }
  }
}
