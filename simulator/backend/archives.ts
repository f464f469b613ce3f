import { randomUUID } from 'node:crypto'
import { createWriteStream, mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'

/**
 * Keeps whole files beside the world, under names made here. A file counts from the moment that the saved world names
 * it, so what a crash left behind is removed at the next start.
 */
export function openArchives(folder: string, named: (id: string) => boolean) {
  mkdirSync(folder, { recursive: true })
  for (const file of readdirSync(folder)) {
    if (!named(file)) rmSync(join(folder, file))
  }

  const pathOf = (id: string) => join(folder, id)

  return {
    pathOf,
    write(content: Buffer) {
      const id = randomUUID()
      writeFileSync(pathOf(id), content, { flush: true })
      return id
    },
    /** Takes the body of a request, a piece at a time. */
    async receive(request: IncomingMessage) {
      const id = randomUUID()
      try {
        await pipeline(request, createWriteStream(pathOf(id), { flush: true }))
      } catch (error) {
        rmSync(pathOf(id), { force: true })
        throw error
      }
      return id
    },
    remove: (id: string) => rmSync(pathOf(id), { force: true }),
    size: (id: string) => statSync(pathOf(id)).size,
  }
}

export type Archives = ReturnType<typeof openArchives>
