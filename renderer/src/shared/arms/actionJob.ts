import { asRecord, firstPresent, type JsonObject, num, str } from '../records/record'

export type ActionJobKind = 'recording' | 'playback'

/** A recording or a playback, under way or ended. */
export interface ActionJob {
  id: string
  actionId: string
  /** How it ended, or else how far it is. */
  outcome: string
  phase: string
  name: string
  mode: 'once' | 'continuous' | 'timed'
  /** Null when the playback has no end of its own, or did not tell. */
  remainingS: number | null
  limitS: number
  rounds: number
  /** As it came, with its error. */
  record: JsonObject
}

export function readActionJob(value: unknown): ActionJob {
  const record = asRecord(value)
  const word = (field: unknown) => str(field, '').toLowerCase()
  const mode = word(record.mode)
  const remainingS = num(record.remaining_s ?? -1, -1)
  return {
    id: str(firstPresent(record, 'job_id', 'jobId', 'id'), ''),
    actionId: str(firstPresent(record, 'action_id', 'actionId', 'id'), ''),
    outcome: word(firstPresent(record, 'status', 'phase')),
    phase: word(record.phase),
    name: str(record.name, ''),
    mode: mode === 'continuous' || mode === 'timed' ? mode : 'once',
    remainingS: remainingS < 0 ? null : remainingS,
    limitS: num(firstPresent(record, 'duration_limit_s', 'time_limit_s')),
    rounds: num(firstPresent(record, 'rounds_completed', 'rounds')),
    record,
  }
}

export function actionJobIsTerminal({ outcome, phase }: ActionJob): boolean {
  // Its frames are still being saved.
  if (phase === 'awaiting_finalize') return false
  return ['completed', 'failed', 'stopped', 'released', 'interrupted'].includes(outcome)
}
