import { randomUUID } from 'node:crypto'
import { createWriteStream, mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'

/** Keeps whole files beside the world, under names made here. A file counts once the saved world names it. */
export function openArchives(folder: string) {
  mkdirSync(folder, { recursive: true })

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
    /** Clears away what a crash or a deletion has left without a name in the world. */
    keepOnly(isNamed: (id: string) => boolean) {
      for (const id of readdirSync(folder)) {
        if (!isNamed(id)) rmSync(pathOf(id))
      }
    },
    remove: (id: string) => rmSync(pathOf(id), { force: true }),
    size: (id: string) => statSync(pathOf(id)).size,
  }
}

export type Archives = ReturnType<typeof openArchives>
