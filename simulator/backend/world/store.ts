import { existsSync, mkdirSync, readFileSync, renameSync, statSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { replaceFile } from './replace-file'
import { isKnownTask } from './tasks'
import type { World } from './world'

/**
 * Keeps the world in one file. A change counts only once it is stored: what was answered as done survives a kill at
 * any moment, and a change that could not be stored is taken back and reported as failed.
 */
export function openStore(folder: string, firstWorld: () => World, emptyWorld: () => World) {
  const file = join(folder, 'world.json')

  const lastAliveAt = existsSync(file) ? statSync(file).mtimeMs : null
  let saved = existsSync(file) ? readFileSync(file, 'utf8') : ''
  const known = saved ? readWorld(saved, emptyWorld()) : null
  const setAside = saved && !known ? `${folder}-unreadable-${Date.now()}` : null
  if (setAside) {
    // The whole folder, so that the files which this world names stay with it.
    renameSync(folder, setAside)
    saved = ''
  }
  let world = known ?? firstWorld()
  mkdirSync(folder, { recursive: true })

  function save(text = JSON.stringify(world)) {
    if (text === saved) return
    replaceFile(file, text)
    saved = text
  }
  save()
  /** As the last step left it, which a full disk may have kept from being stored. */
  let accepted = saved

  return {
    /** Where a world was put that can't be read any more; null when there was none. */
    setAside,
    /** When an earlier backend gave its last sign of life here; null when there was none. */
    lastAliveAt,
    giveSignOfLife: () => utimesSync(file, new Date(), new Date()),
    /**
     * Runs one step to its end: all of it is stored, or none of it has happened. What is `irrevocable` has happened also
     * when it cannot be stored: an arm stops although the disk is full.
     */
    transact<Result>(step: (world: World) => Result, { irrevocable = false } = {}): Result {
      try {
        const result = step(world)
        const text = JSON.stringify(world)
        try {
          save(text)
        } catch (error) {
          if (!irrevocable && text !== accepted) throw error
        }
        accepted = text
        return result
      } catch (error) {
        world = JSON.parse(accepted)
        throw error
      }
    },
    read: <Value>(question: (world: World) => Value) => question(world),
    /** Whether the stored world has this text anywhere, such as the name of a file. */
    mentions: (text: string) => saved.includes(text),
  }
}

export type Store = ReturnType<typeof openStore>

/** A world that another version may have saved; null when it is none. */
function readWorld(text: string, usual: World): World | null {
  try {
    const world = completed(JSON.parse(text), usual) as World
    // The first simulators saved datasets without them, and no screen can show those.
    if (!world.datasets.every(({ episodes }) => Array.isArray(episodes))) return null
    return { ...world, tasks: world.tasks.filter(isKnownTask) }
  } catch {
    return null
  }
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Members that a newer simulator has added are as in an empty world. */
function completed(value: unknown, usual: unknown): unknown {
  if (value === undefined) return usual
  if (Array.isArray(usual) && !Array.isArray(value)) throw new Error('This should be a list.')
  if (!isRecord(usual)) return value
  if (!isRecord(value)) throw new Error('This should be a record.')
  const members = Object.entries(usual).map(([name, member]) => [name, completed(value[name], member)])
  return { ...value, ...Object.fromEntries(members) }
}
