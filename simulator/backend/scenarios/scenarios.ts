/*
 * Builds complete worlds that a simulator can start from, each under a name. They are layered: the
 * established workbench fills an empty world, and the other furnished scenarios change a fresh
 * copy of it. Records refer to each other by fixed ids, so an id changed in one list has to change
 * in the others too. Times are counted back from the moment of building, so the worlds keep their
 * age whenever they are made.
 */
import { ledgerPrice } from '../account/cloud-gpus'
import { guidedMotion } from '../arms/motion'
import type { Action, Camera, Setup, World } from '../world/world'
import { emptyWorld } from './empty-world'
import { pastBilling } from './scenario-billing'
import { recordedDatasets } from './scenario-datasets'
import { pastSessions } from './scenario-sessions'
import { pastTrainings } from './scenario-trainings'

/** Ready-made worlds, by name. A new data folder starts with the established workbench. */
export const SCENARIOS = {
  'first-run': emptyWorld,
  established: establishedWorkbench,
  'k330-on-can': k330OnCan,
  'signed-in': () => signedIn(establishedWorkbench(), 2000),
  'low-credits': () => signedIn(establishedWorkbench(), 3),
  'index-missing': () => ({ ...establishedWorkbench(), resourceIndex: { built: false, log: [] } }),
} satisfies Record<string, () => World>

/**
 * The table is checked with satisfies instead of being given a wide type, so this stays a union of
 * the exact names.
 */
export type ScenarioName = keyof typeof SCENARIOS

const HOUR_MS = 3600 * 1000

/**
 * Gives ISO text in UTC: at noon UTC, ago(2) is 10:00 of the same day.
 */
const ago = (hours: number) => new Date(Date.now() - hours * HOUR_MS).toISOString()

function establishedWorkbench(): World {
  const world = emptyWorld()
  world.preferences.language_configured = true
  world.projects = [
    {
      project_id: 'project_blocks',
      name: 'Blocks into the tray',
      description: 'Pick the red block and put it into the tray',
      project_type: 'ai_training',
      robot_model: 'SO101',
      created_at: ago(400),
      last_opened_at: ago(2),
    },
    {
      project_id: 'project_wave',
      name: 'Greeting at the door',
      description: 'Fixed motions for visitors',
      project_type: 'action_playback',
      robot_model: 'SO101',
      created_at: ago(250),
      last_opened_at: ago(30),
    },
    {
      project_id: 'project_sorting',
      name: 'Parts sorting from the office',
      description: 'Colleagues sort the parts that the model leaves over',
      project_type: 'remote_teleop',
      robot_model: 'SO101',
      created_at: ago(120),
      last_opened_at: ago(75),
    },
  ]
  world.activeProjectId = 'project_blocks'
  // Needs the projects from above, as each of them gets one setup. Both ports are also listed as
  // calibrated; setupRecord would otherwise report the calibration step as open.
  world.setups = world.projects.map(({ project_id }) => ({
    ...readySetup(project_id, world.cameras),
    robot_type: 'so101_follower',
    robot_model: 'SO101',
    leader_type: 'so101_leader',
    robot_port: '/dev/ttyACM0',
    leader_port: '/dev/ttyACM1',
    calibrated_ports: ['/dev/ttyACM0', '/dev/ttyACM1'],
    arm_check: { checked_at: ago(2), answered: { '/dev/ttyACM0': true, '/dev/ttyACM1': true } },
  }))
  world.datasets = recordedDatasets(ago)
  // The datasets must be in place first, because the trainings copy their names and ids from them.
  world.tasks = [...pastTrainings(world.datasets), ...pastSessions()]
  // The counterpart of the finished local training: model, dataset and job ids match those in
  // pastTrainings. That training started 23 hours ago and the model dates from 20 hours ago, so it
  // appears after the start.
  world.models = [
    {
      model_id: 'model_blocks_act',
      project_id: 'project_blocks',
      display_name: 'Blocks ACT',
      task_text: 'Put the red block into the tray',
      policy_type: 'act',
      robot_type: 'so101_follower',
      source_kind: 'local_training',
      train_steps: 20_000,
      status: 'ready',
      created_at: ago(20),
      archive_id: null,
      dataset_id: 'dataset_blocks_1',
      source_train_job_id: 'train_blocks_act',
    },
  ]
  world.actions = [
    recordedAction('action_wave', 'Wave', 'so101_follower', 6, ago(200)),
    recordedAction('action_bow', 'Bow', 'so101_follower', 4, ago(180)),
  ]
  return world
}

function k330OnCan(): World {
  const world = establishedWorkbench()
  // The sorting project is left out, so neither remaining setup is follower_only. The setups are
  // then built anew from this shorter list, not patched, which keeps one setup for each project.
  world.projects = world.projects.slice(0, 2).map((project) => ({ ...project, robot_model: 'K330 RS' }))
  world.setups = world.projects.map(({ project_id }) => ({
    ...readySetup(project_id, world.cameras),
    robot_type: 'halvek_k330_rs_follower',
    robot_model: 'K330 RS',
    leader_type: 'polvo_arm_q57_leader',
    robot_port: 'can0',
    leader_port: '/dev/ttyUSB0',
    calibrated_ports: ['can0', '/dev/ttyUSB0'],
    arm_check: null,
  }))
  // Datasets, models and actions each carry a robot type of their own, so all three are rewritten
  // to agree with the new setups.
  world.datasets = world.datasets.map((dataset) => ({ ...dataset, robot_type: 'halvek_k330_rs_follower' }))
  world.models = world.models.map((model) => ({ ...model, robot_type: 'halvek_k330_rs_follower' }))
  world.actions = world.actions.map((action) => ({ ...action, recorded_robot_type: 'halvek_k330_rs_follower' }))
  return world
}

/**
 * Changes the world it is given and returns the same object, so it needs a freshly built one. The
 * credits go through ledgerPrice because the account keeps its amounts in the ledger's unit.
 */
function signedIn(world: World, credits: number): World {
  world.signedInAt = Date.now()
  world.account.credits_remaining = ledgerPrice(credits)
  world.account.credits_used = ledgerPrice(120)
  world.account.total_hours = 3.5
  world.account.welcome_claimed_at = ago(300)
  world.billing = pastBilling()
  return world
}

/**
 * Takes the cameras by position, not by their view: the first becomes the front camera and the
 * second fills the wrist fields with the role of a side camera. With fewer than two cameras it
 * throws. Robot, ports and arm check are left for the caller to add.
 */
function readySetup(project_id: string, [front, side]: Camera[]) {
  return {
    project_id,
    fps: 30,
    previews_enabled: true,
    camera_setup_mode: 'front_side',
    camera_setup_skipped: false,
    camera_front_index: front!.index_or_path,
    camera_front_stable_id: front!.stable_id,
    camera_front_width: 640,
    camera_front_height: 480,
    camera_front_fps: 30,
    camera_wrist_index: side!.index_or_path,
    camera_wrist_stable_id: side!.stable_id,
    camera_wrist_role: 'side',
    camera_wrist_width: 640,
    camera_wrist_height: 480,
    camera_wrist_fps: 30,
    motion_confirmed: true,
    follower_only: project_id === 'project_sorting',
  } satisfies Partial<Setup>
}

function recordedAction(
  action_id: string,
  name: string,
  recorded_robot_type: string,
  seconds: number,
  created_at: string,
): Action {
  // The motion brings the timestamps and series that complete the action.
  const motion = guidedMotion(action_id, seconds)
  return { action_id, project_id: 'project_wave', name, recorded_robot_type, created_at, ...motion }
}
