import { delay } from '../../shared/api/delay'
import {
  type DataLocationSnapshot,
  type DataMigrationResult,
  parseDataLocationSnapshot,
  parseDataMigrationResult,
} from './dataLocationViewModel'

const LOOK_MS = 2000
const ANSWER_LIMIT_MS = 10_000

/** Where the shell says that the data is; null when it does not say. */
export async function readDataLocation(): Promise<DataLocationSnapshot | null> {
  const answer = Promise.resolve(window.webui?.getDataLocation?.()).catch(() => null)
  return parseDataLocationSnapshot(await Promise.race([answer, delay(ANSWER_LIMIT_MS)]))
}

/** Settles once the shell no longer speaks of a move, looked at twice since its answer may just be on the way. */
async function moveIsOver(isAnswered: () => boolean): Promise<null> {
  for (let looks = 0; looks < 2 && !isAnswered(); ) {
    await delay(LOOK_MS)
    looks = (await readDataLocation())?.migrating ? 0 : looks + 1
  }
  return null
}

/** Moves the data. Where the shell's answer does not say in which folder it is now, or never comes, the shell is asked. */
export async function moveData(target: string): Promise<DataMigrationResult> {
  const answer = await answerToMove(target)
  const result = parseDataMigrationResult(answer)
  if (result.dataRoot) return result
  const now = await readDataLocation()
  const dataRoot = now && !now.migrating ? now.dataRoot : ''
  return answer === null && dataRoot === target ? { ...result, ok: true, dataRoot } : { ...result, dataRoot }
}

async function answerToMove(target: string): Promise<unknown> {
  let answered = false
  const over = moveIsOver(() => answered)
  const move = Promise.resolve(window.webui?.startDataMigration?.({ target })).catch(() => over)
  const answer = await Promise.race([move, over])
  answered = true
  return answer
}
