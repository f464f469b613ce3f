/** Everything the simulated backend knows, as plain data. No password and no access token is ever part of it. */
export interface World {
  /** How far tests have moved the clock ahead. */
  clockAheadMs: number
  projects: Project[]
  activeProjectId: string | null
  /** One device setup for each project, by the project's id. */
  setups: Setup[]
  preferences: Preferences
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
  [field: string]: unknown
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

export function emptyWorld(): World {
  return {
    clockAheadMs: 0,
    projects: [],
    activeProjectId: null,
    setups: [],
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
  }
}
