import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { World } from './world'

/**
 * Keeps the world in one file. A change counts only once it is stored: what was answered as done survives a kill at
 * any moment, and a change that could not be stored is taken back and reported as failed.
 */
export function openStore(folder: string, firstWorld: () => World, emptyWorld: () => World) {
  const file = join(folder, 'world.json')
  const unfinished = `${file}.new`
  mkdirSync(folder, { recursive: true })

  let saved = existsSync(file) ? readFileSync(file, 'utf8') : ''
  // Members that a newer simulator has added start empty in an older world.
  let world: World = saved ? { ...emptyWorld(), ...JSON.parse(saved) } : firstWorld()

  function save() {
    const text = JSON.stringify(world)
    if (text === saved) return
    // Renamed into place, so a crash while writing leaves the old file whole.
    writeFileSync(unfinished, text, { flush: true })
    renameSync(unfinished, file)
    saved = text
  }
  save()

  return {
    /** Runs one step to its end: all of it is stored, or none of it has happened. */
    transact<Result>(step: (world: World) => Result): Result {
      try {
        const result = step(world)
        save()
        return result
      } catch (error) {
        world = JSON.parse(saved)
        throw error
      }
    },
    read: <Value>(question: (world: World) => Value) => question(world),
    /** Whether the stored world has this text anywhere, such as the name of a file. */
    mentions: (text: string) => saved.includes(text),
  }
}

export type Store = ReturnType<typeof openStore>
