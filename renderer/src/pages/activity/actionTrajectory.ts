import { asRecord, firstPresent, num, str } from '../../shared/records/record'

/** The joints of an arm over time. */
export interface ActionTrajectory {
  actionId: string
  frameCount: number
  /** In seconds. */
  timestamps: number[]
  /** One value for each time; null where the arm told none. */
  series: { name: string; values: (number | null)[] }[]
}

/** Null for an answer that is no trajectory; one without samples is an empty trajectory. */
export function readTrajectory(value: unknown): ActionTrajectory | null {
  const record = asRecord(value)
  const times = [record.timestamps_s, record.timestampsS].find(Array.isArray)
  if (!times || !Array.isArray(record.series)) return null
  const samples = times.map((_, sample) => sample).filter((sample) => finiteNumber(times[sample]) !== null)
  const timestamps = samples.map((sample) => Number(times[sample]))
  return {
    actionId: str(firstPresent(record, 'action_id', 'actionId'), ''),
    frameCount: num(firstPresent(record, 'frame_count', 'frameCount') ?? timestamps.length, timestamps.length),
    timestamps,
    series: record.series
      .map(asRecord)
      .map(({ name, values }) => ({
        name: str(name, 'joint'),
        values: samples.map((sample) => finiteNumber(Array.isArray(values) ? values[sample] : null)),
      }))
      .filter(({ values }) => values.some((value) => value !== null)),
  }
}

function finiteNumber(value: unknown): number | null {
  const isTold = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '')
  return isTold && Number.isFinite(Number(value)) ? Number(value) : null
}
