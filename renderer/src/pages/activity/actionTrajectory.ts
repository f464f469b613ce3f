import { asRecord, firstPresent, num, str } from '../../shared/records/record'

/** The joints of an arm over time. */
export interface ActionTrajectory {
  actionId: string
  frameCount: number
  /** In seconds. */
  timestamps: number[]
  series: { name: string; values: number[] }[]
}

/** Null for an answer that is no trajectory; one without samples is an empty trajectory. */
export function readTrajectory(value: unknown): ActionTrajectory | null {
  const record = asRecord(value)
  const times = [record.timestamps_s, record.timestampsS].find(Array.isArray)
  if (!times || !Array.isArray(record.series)) return null
  const timestamps = finiteNumbers(times)
  return {
    actionId: str(firstPresent(record, 'action_id', 'actionId'), ''),
    frameCount: num(firstPresent(record, 'frame_count', 'frameCount') ?? timestamps.length, timestamps.length),
    timestamps,
    series: record.series
      .map(asRecord)
      .map(({ name, values }) => ({
        name: str(name, 'joint'),
        values: Array.isArray(values) ? finiteNumbers(values) : [],
      }))
      .filter(({ values }) => values.length > 0),
  }
}

const finiteNumbers = (values: unknown[]) => values.map(Number).filter(Number.isFinite)
