/*
 * Builds the world as it is before anyone has used the workbench. There are cameras, ports and a
 * hub with shared repositories to find, but no projects, setups, datasets, models or tasks. The
 * account is filled in although nobody is signed in, because signedInAt is what is null.
 */
import { newBilling } from '../account/billing'
import type { World } from '../world/world'
import { sharedRepositories } from './scenario-datasets'

/**
 * Bytes in a gibibyte, 1,073,741,824. The reserve of 5 * GIB below is therefore 5,368,709,120
 * bytes.
 */
export const GIB = 1024 ** 3

/** A first run: nothing is set up and nobody is signed in. */
export function emptyWorld(): World {
  // Each call must build new objects, since the routes change the world in place, for instance the
  // credits of the account or the port of the terminal. A shared constant would carry such changes
  // from one world into the next. The empty terminal port means that none is connected, and can0
  // is the one port here that is not a device path.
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
    trainingFault: '',
    cloudNetwork: 'up',
    terminal: { port: '', mode: 'model' },
  }
}
