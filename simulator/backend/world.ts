import { type Billing, newBilling } from './billing'
import { sharedRepositories } from './scenario-datasets'
import type { StoragePolicy } from './storage'
import type { Task } from './tasks'

/**
 * Everything the simulated backend knows, as plain data. No password and no access token is ever part of it as it was typed.
 * Records that the page receives as they stand have its names.
 * What a later version adds to the records of a list has to be optional: worlds that were saved before lack it.
 */
export interface World {
  /** How far tests have moved the clock ahead. */
  clockAheadMs: number
  tasks: Task[]
  projects: Project[]
  activeProjectId: string | null
  /** One device setup for each project, by the project's id. */
  setups: Setup[]
  cameras: Camera[]
  /** Where arms can be plugged in. */
  ports: Port[]
  /** Whether the operating system lets the backend use arms and cameras. */
  deviceAccess: 'granted' | 'denied'
  canDriver: 'loaded' | 'missing'
  rsMotion: RsMotion
  /** What the diagnoses of the gravity compensation found, a line each. */
  gravityLog: string[]
  datasets: Dataset[]
  hub: Hub
  models: Model[]
  actions: Action[]
  preferences: Preferences
  account: Account
  billing: Billing
  /** When the operator signed in to the cloud; null when signed out. */
  signedInAt: number | null
  deviceFlows: DeviceFlow[]
  /** The version of the desktop application that the update channel offers. */
  offeredShellVersion: string | null
  resourceIndex: { built: boolean; log: string[] }
  storagePolicy: StoragePolicy
  /** The handheld terminal; the port is empty while it is not connected. */
  terminal: { port: string; mode: string }
}

export interface Project {
  project_id: string
  name: string
  description: string
  project_type: 'ai_training' | 'action_playback' | 'remote_teleop'
  robot_model: string
  created_at: string
  last_opened_at: string | null
}

export interface Setup {
  project_id: string
  robot_type: string
  robot_model: string
  leader_type: string
  robot_port: string
  leader_port: string
  fps: number
  previews_enabled: boolean
  camera_setup_mode: 'front_only' | 'front_side'
  camera_setup_skipped: boolean
  camera_front_index: string | null
  camera_front_stable_id: string | null
  camera_front_width: number | null
  camera_front_height: number | null
  camera_front_fps: number | null
  camera_wrist_index: string | null
  camera_wrist_stable_id: string | null
  camera_wrist_role: string | null
  camera_wrist_width: number | null
  camera_wrist_height: number | null
  camera_wrist_fps: number | null
  /** The ports whose arms were calibrated; other ports need a calibration of their own. */
  calibrated_ports: string[]
  motion_confirmed: boolean
  /** What the operator said of the last teleoperation test with these arms. */
  teleop_result?: 'normal' | 'abnormal' | null
  /** The last look at the arms: which ports were asked, and whether an arm answered there. */
  arm_check: { checked_at: string; answered: Record<string, boolean> } | null
  leader_servo_check?: ServoCheck | null
  follower_servo_check?: ServoCheck | null
  /** The operator finished the setup of a follower that is controlled from elsewhere. */
  follower_only?: boolean
  recording_encoder_vcodec?: string
  /** Null leaves it to the backend. */
  recording_encoder_queue_maxsize?: number | null
  recording_encoder_threads?: number | null
}

export interface ServoCheck {
  checked_at: string
  servos: { id: number; name: string; responded: boolean }[]
}

/** How a K330 RS follower moves; null stands for the product's own value. */
export interface RsMotion {
  max_relative_target_deg: number | null
  mit_kp: Record<string, number> | null
  gripper_mit_kp: number | null
  native_gripper_speed_deg_s: number | null
}

export interface Port {
  path: string
  connected: boolean
  /** Servos that do not answer, as without power or with a loose cable. */
  silent_servos?: number[]
}

export interface Camera {
  index_or_path: string
  stable_id: string
  name: string
  view: 'front' | 'side'
  connected: boolean
}

export interface Dataset {
  dataset_id: string
  project_id: string
  dataset_name: string
  robot_type: string
  fps: number
  created_at: string
  episodes: Episode[]
  /** What the log of the recording complains about, by the name of the trouble. */
  signals: Record<string, number>
  made_by: 'recording' | 'merge' | 'repair' | 'copy' | 'import'
  source_dataset_ids: string[]
}

export interface Episode {
  task_text: string
  /** How many states of the arm it has. */
  frame_count: number
  /** How many pictures each camera has of it: as many, unless something went wrong. */
  picture_count: number
  review: boolean
  /** Which of the virtual arm's motions it shows. */
  motion: number
}

/** The hub of datasets, as a virtual account sees it. */
export interface Hub {
  /** The token itself is never kept. */
  connected: boolean
  namespace: string
  repositories: HubRepository[]
}

export interface HubRepository {
  repo_id: string
  private: boolean
  dataset: Pick<Dataset, 'robot_type' | 'fps' | 'episodes'>
}

export interface Model {
  model_id: string
  project_id: string | null
  display_name: string
  task_text: string
  policy_type: string
  robot_type: string
  source_kind: 'cloud_training' | 'local_training' | 'imported'
  train_steps: number | null
  status: 'ready'
  created_at: string
  archive_id: string | null
  dataset_id?: string
  dataset_name?: string
  source_train_job_id?: string
}

export interface Action {
  action_id: string
  project_id: string | null
  name: string
  recorded_robot_type: string
  created_at: string
  timestamps_s: number[]
  series: { name: string; values: number[] }[]
}

export interface Preferences {
  language: string
  language_configured: boolean
  auto_download_cloud_assets: boolean
  training_hardware_id: string
  run_hardware_id: string
  cloud_environment: string
  collection_sampling_defaults_version: string
  collection_sampling_robot_family: string
}

export interface Account {
  username: string
  email: string
  occupation: string
  workplace: string
  country: string
  region: string
  locality: string
  website: string
  created_at: string
  /** In the ledger's unit, of which 68493 make one yuan. */
  credits_remaining: number
  credits_used: number
  total_hours: number
  welcome_claimed_at: string | null
  /** Salt and hash; null until the operator has chosen a password of this virtual account. */
  password_hash: string | null
}

export interface DeviceFlow {
  flow_id: string
  user_code: string
  started_at: number
  decision: 'approved' | 'denied' | null
}

const GIB = 1024 ** 3

/** A first run: nothing is set up and nobody is signed in. */
export function emptyWorld(): World {
  return {
    clockAheadMs: 0,
    tasks: [],
    projects: [],
    activeProjectId: null,
    setups: [],
    cameras: [
      {
        index_or_path: '/dev/video0',
        stable_id: 'simulated-top',
        name: 'Simulated top camera',
        view: 'front',
        connected: true,
      },
      {
        index_or_path: '/dev/video2',
        stable_id: 'simulated-side',
        name: 'Simulated side camera',
        view: 'side',
        connected: true,
      },
    ],
    ports: [
      { path: '/dev/ttyACM0', connected: true },
      { path: '/dev/ttyACM1', connected: true },
      { path: '/dev/ttyUSB0', connected: true },
      { path: '/dev/ttyUSB1', connected: true },
      { path: 'can0', connected: true },
    ],
    deviceAccess: 'granted',
    canDriver: 'loaded',
    gravityLog: [],
    rsMotion: {
      max_relative_target_deg: null,
      mit_kp: null,
      gripper_mit_kp: null,
      native_gripper_speed_deg_s: null,
    },
    datasets: [],
    hub: { connected: false, namespace: 'simulated-operator', repositories: sharedRepositories() },
    models: [],
    actions: [],
    preferences: {
      language: 'en',
      language_configured: false,
      auto_download_cloud_assets: true,
      training_hardware_id: '',
      run_hardware_id: '',
      cloud_environment: 'production',
      collection_sampling_defaults_version: '',
      collection_sampling_robot_family: '',
    },
    account: {
      username: 'Simulated operator',
      email: 'operator@simulated.example',
      occupation: '',
      workplace: '',
      country: 'US',
      region: '',
      locality: '',
      website: '',
      created_at: '2026-01-05T09:00:00.000Z',
      credits_remaining: 0,
      credits_used: 0,
      total_hours: 0,
      welcome_claimed_at: null,
      password_hash: null,
    },
    billing: newBilling(),
    signedInAt: null,
    deviceFlows: [],
    offeredShellVersion: null,
    resourceIndex: { built: true, log: [] },
    storagePolicy: {
      reserve_ratio: 0.05,
      minimum_reserve_bytes: 5 * GIB,
      zone_warning_bytes: { cache: 20 * GIB, logs: GIB / 2, diagnostics: GIB, temp: 10 * GIB },
    },
    terminal: { port: '', mode: 'model' },
  }
}
