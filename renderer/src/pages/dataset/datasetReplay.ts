import type { JsonObject } from '../../shared/api'
import { replayHasArm, replayId, replayStatus } from '../../shared/arms/replay'
import { firstPresent, str } from '../../shared/records/record'
import type { Episode } from './dataViewModel'

const OVER_STATUSES = ['completed', 'failed', 'stopped']

/** An unknown status counts as going on: a stop too many does no harm. */
export const replayCanStop = (replay: JsonObject | null) =>
  replayId(replay) !== '' && !OVER_STATUSES.includes(replayStatus(replay))

/** What is shown of a replay. */
export interface DatasetReplayPresentation {
  showStop: boolean
  datasetId: string
  episodeIndex: number | null
  currentFrame: number | null
  completedFrames: number | null
  totalFrames: number | null
  fps: number | null
}

export function presentReplay(replay: JsonObject | null, datasetFps: number | null = null): DatasetReplayPresentation {
  const number = (...keys: string[]) => finiteNumber(firstPresent(replay ?? {}, ...keys))
  return {
    showStop: replayCanStop(replay),
    datasetId: str(firstPresent(replay ?? {}, 'dataset_id', 'datasetId'), ''),
    episodeIndex: number('episode_index', 'episodeIndex'),
    currentFrame: number('current_frame', 'currentFrame'),
    completedFrames: number('completed_frames', 'completedFrames'),
    totalFrames: number('total_frames', 'totalFrames'),
    fps: number('fps') ?? datasetFps,
  }
}

function finiteNumber(value: unknown): number | null {
  const text = str(value, '')
  return text !== '' && typeof value !== 'boolean' && Number.isFinite(Number(text)) ? Number(text) : null
}

/**
 * The episode to show: the one that the arm replays, if it is of this dataset; else, of those that are listed, the one
 * chosen or the first. What the arm may replay next is always in sight.
 */
export function shownEpisode(
  replay: JsonObject | null,
  datasetId: string,
  episodes: readonly Episode[],
  listed: readonly Episode[],
  selectedKey: string,
): Episode | null {
  const shown = presentReplay(replay)
  const isOfDataset = datasetId !== '' && shown.datasetId === datasetId
  const replayed = isOfDataset && replayHasArm(replay) ? shown.episodeIndex : null
  return (
    episodes.find(({ episode_index }) => episode_index === replayed) ??
    listed.find(({ row_key }) => row_key === selectedKey) ??
    listed[0] ??
    null
  )
}
