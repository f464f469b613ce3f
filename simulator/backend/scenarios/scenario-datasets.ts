/*
 * Makes up recorded datasets and one shared repository from short demonstrations. Lengths follow
 * from a formula, so the same episodes come out each time; the damage in one dataset is then
 * written into its episodes by hand. Episodes are made anew for each dataset, so changing one does
 * not touch another.
 */
import type { Dataset, Episode } from '../world/world'

const PICK = 'Put the red block into the tray'
const FPS = 30

/** Demonstrations of a few seconds each; no two take equally long. */
function demonstrations(tasks: readonly string[], count: number, seconds: number): Episode[] {
  return Array.from({ length: count }, (_, motion) => {
    // The sine moves the length by at most 1.5 seconds either way. With 10 seconds, motion 0 gives
    // 300 frames and motion 1 gives 330.
    const frame_count = Math.round(FPS * (seconds + 1.5 * Math.sin(motion * 2.4)))
    return {
      task_text: tasks[motion % tasks.length]!,
      frame_count,
      picture_count: frame_count,
      review: false,
      motion,
    }
  })
}

function recorded(dataset_id: string, dataset_name: string, created_at: string, episodes: Episode[]): Dataset {
  return {
    dataset_id,
    project_id: 'project_blocks',
    dataset_name,
    robot_type: 'so101_follower',
    fps: FPS,
    created_at,
    episodes,
    signals: {},
    made_by: 'recording',
    source_dataset_ids: [],
  }
}

/** Two good datasets, and one from a day on which the computer could not keep up. */
export function recordedDatasets(hoursAgo: (hours: number) => string): Dataset[] {
  const evening = recorded('dataset_blocks_2', 'Red block, evening light', hoursAgo(26), demonstrations([PICK], 25, 10))
  evening.episodes[6]!.review = true

  const colours = recorded(
    'dataset_colours',
    'Three colours, first attempts',
    hoursAgo(150),
    demonstrations([PICK, 'Put the blue block into the tray', 'Put the green block into the tray'], 14, 8),
  )
  // These two are far too short, but their frames and pictures agree: 41 frames last about 1.4
  // seconds.
  for (const [broken, frames] of [
    [3, 41],
    [9, 12],
  ] as const) {
    Object.assign(colours.episodes[broken]!, { frame_count: frames, picture_count: frames })
  }
  // Here only the pictures fall behind the frames. The 18 and 7 missing add up to the 25 dropped
  // frames in the signals below, so a change to one needs a change to the other.
  for (const [late, missing] of [
    [5, 18],
    [11, 7],
  ] as const)
    colours.episodes[late]!.picture_count -= missing
  colours.signals = { dropped_frames: 25, encoder_queue_full_events: 3, slow_loop_warnings: 6 }

  return [
    evening,
    recorded('dataset_blocks_1', 'Red block, morning light', hoursAgo(100), demonstrations([PICK], 40, 9)),
    colours,
  ]
}

/** What others have put on the hub, for everyone to import. */
export function sharedRepositories() {
  const dataset = { robot_type: 'so101_follower', fps: FPS, episodes: demonstrations(['Fold the towel once'], 12, 12) }
  return [{ repo_id: 'simulated-lab/towel-folding', private: false, dataset }]
}
