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
  /** Why trainings that begin now will break off half-way; empty while nothing is wrong. */
  trainingFault: string
  /** Whether a run reaches its policy in the cloud. */
  cloudNetwork: 'up' | 'down'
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
  /** What the second camera was; one at the side where it is missing. */
  second_camera?: 'side' | 'wrist'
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

/** What every kind of work with the arms remembers. */
export interface ArmsWork {
  projectId: string
  /** Where the arms are connected that it needs, the follower last; virtual arms need nothing. */
  ports: string[]
  /** The cameras that it needs, by their stable ids. */
  cameras?: string[]
  failure: { name: string; code: number; user_message: string } | null
}

export interface ActionJobData extends ArmsWork {
  actionId: string
  name: string
  homesAfterStop: boolean
}

export interface ActionPlaybackData extends ActionJobData {
  mode: 'once' | 'continuous' | 'timed'
  limitMs: number | null
  /** How long the motion takes once. */
  roundMs: number
}

export interface CalibrationData extends ArmsWork {
  mode: 'auto_feetech' | 'manual' | 'mechanical_zero'
  arms: ('leader' | 'follower')[]
}

/** Somebody far away at the arm, as the edge agent reports it. */
export interface RemoteSessionData {
  projectId: string
  robotType: string
  ports: string[]
  cameras: string[]
  /** The room's name for the session. */
  edgeSessionId: string
  deviceId: string
  operatorName: string
  operatorEmail: string
  controlMode: string
  endReason: string
  /** The agent reports all the time; silence means that it is gone. */
  heardAt: number
  /** Since when the arm follows the operator; null while it rests. */
  drivingSince: number | null
  /** For how long it has followed him before. */
  drivenMs: number
  lastCommandAt: number | null
  streamsStopped: boolean
  hardwareLoss: { at: number; event: 'arm_lost' | 'camera_lost'; detail: string } | null
}

export interface RunData extends ArmsWork {
  modelId: string
  policyType: string
  robotType: string
  taskText: string
  /** The cloud's machine that computes the policy; empty on this computer. */
  gpu: string
  /** What the cloud's machine has cost, in ledger credits; null until the run has ended. */
  usedCredits: number | null
  /** After an interruption the machine stays, until the operator stops what is left of the run. */
  machineReturned?: boolean
  robotClientMode: string
  /** For a run that is also recorded. */
  recorded: { datasetName: string; fps: number } | null
}

export interface TrainingData {
  place: 'local' | 'cloud'
  projectId: string
  datasetId: string
  datasetName: string
  taskText: string
  robotType: string
  policyType: string
  trainSteps: number
  /** Empty on this computer. */
  gpuType: string
  /** Ledger credits set aside at the start; what is not used comes back at the end. */
  heldCredits: number
  usedCredits: number | null
  modelId: string | null
  /** Why it breaks off half-way; absent for one that goes well. */
  fault?: string
}

export interface StoragePolicy {
  reserve_ratio: number
  minimum_reserve_bytes: number
  zone_warning_bytes: Record<'cache' | 'logs' | 'diagnostics' | 'temp', number>
}

export type PaymentMethod = 'wxpay' | 'braintree' | 'saved_card'

export interface Order {
  order_no: string
  /** Empty for an amount of the operator's own. */
  product_key: string
  payment_method: PaymentMethod
  currency: 'CNY' | 'USD'
  amount_minor: number
  /** In the ledger's unit. */
  credits: number
  state: 'pending_payment' | 'payment_failed' | 'paid' | 'fulfilled' | 'closed' | 'expired'
  created_at: number
  paid_at: number | null
  fulfilled_at: number | null
  credits_expire_at: string | null
  idempotency_key: string
  /** Opens the payment page. Another try gets another page, so that nobody pays on both. */
  checkout_token: string
}

/** Credits that came to the account, and until when they count. */
export interface Grant {
  id: string
  source: 'order' | 'redemption'
  /** The order, or the code. */
  reference: string
  credits: number
  granted_at: number
  expires_at: string | null
  expired: boolean
  idempotency_key: string
}

export interface Subscription {
  subscription_id: string
  product_key: string
  status: 'active' | 'cancelled'
  started_at: number
}

/** What the virtual billing service knows of the account. No number of a card is ever part of it. */
export interface Billing {
  orders: Order[]
  grants: Grant[]
  subscriptions: Subscription[]
  payment_methods: { payment_method_id: string; label: string; is_default: boolean }[]
  invoice_profile: Record<string, string>
  usage_settings: { allow_extra_usage: boolean | null; version: number }
}

/** What each kind of task has to remember. */
export interface TaskData {
  modelArchive: { modelId: string; bytesTotal: number }
  modelShare: { modelId: string; repoId: string; private: boolean }
  training: TrainingData
  modelPull: { projectId: string; jobId: string }
  gr00tPreparation: Record<string, never>
  shellUpdate: { version: string }
  recording: ArmsWork & {
    datasetName: string
    taskText: string
    episodes: number
    episodeMs: number
    restMs: number
    fps: number
    robotType: string
    datasetId: string | null
  }
  run: RunData
  actionRecording: ActionJobData
  actionPlayback: ActionPlaybackData
  calibration: CalibrationData
  sessionZero: ArmsWork & { scope: 'run' | 'verify_motion' }
  verification: ArmsWork & { fps: number; verdict: 'normal' | 'abnormal' | null }
  gravity: ArmsWork
  replay: ArmsWork & { datasetId: string; episodeIndex: number; frames: number; fps: number }
  remoteSession: RemoteSessionData
  integrityCheck: { datasetId: string }
  hubUpload: { datasetId: string; repoId: string; private: boolean }
  hubDownload: { projectId: string; repoId: string; datasetName: string; datasetId: string | null }
}

export type TaskKind = keyof TaskData

export interface Phase {
  name: string
  endsAt: number
  episode?: number
}

/**
 * Something that takes time. How far it is follows from these times and the clock alone: there is no timer to keep
 * or to lose, and polls, streams and a restart always see the same.
 */
export interface Task<Kind extends TaskKind = TaskKind> {
  id: string
  kind: Kind
  startedAt: number
  phases: Phase[]
  stopRequestedAt: number | null
  /** When the operator confirmed that the arm may let go. */
  releasedAt: number | null
  /** Its result has been made. */
  finished: boolean
  data: TaskData[Kind]
}
