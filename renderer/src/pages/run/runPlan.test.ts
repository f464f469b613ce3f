/*
 * Checks the three decisions made before a run starts: what stands in its way, whether the
 * operator must agree, and what the request contains. Every case is a variation of one situation
 * that can start, so a result can be traced to the few fields that the case changes. Obstacles are
 * compared as English text, which is why the language is set before the tables are used.
 */
import { expect, test } from 'vitest'
import { setLanguage, t } from '../../shared/i18n'
import {
  FIRST_DRAFT,
  type RunDraft,
  type RunSituation,
  runNeedsConfirmation,
  runStartObstacle,
  runStartRequest,
} from './runPlan'

setLanguage('en')

const act = { model_id: 'm', policy_type: 'act', supported_robot_types: ['so_follower'] }
/**
 * The upper case is deliberate input: the policy still has to be recognised as the heavy "pi0" and
 * as one that needs a task text.
 */
const pi0 = { ...act, policy_type: 'PI0' }
const so101 = { robot_type: 'so101_follower' }
/**
 * The price matches the balance of READY exactly. 100 credits are enough, and the case with 99 is
 * the first that fails.
 */
const gpu = { hardware_id: 'cloud:gpu', credits_per_hour: 100 }
const local = { hardware_id: 'local' }

/**
 * Nothing stands in the way here. Cases override single fields, so a new obstacle that this
 * situation triggers would break many of them at once.
 */
const READY: RunSituation = {
  draft: FIRST_DRAFT,
  model: act,
  setup: so101,
  hardware: gpu,
  authenticated: true,
  balance: 100,
  loading: null,
  unavailable: null,
  offersHardware: false,
  expert: false,
}
/**
 * The draft is merged over FIRST_DRAFT and spread last, so a partial draft keeps the usual values
 * for the rest, and a draft inside "others" would be overwritten.
 */
const drafted = (draft: Partial<RunDraft>, others: Partial<RunSituation> = {}): RunSituation => ({
  ...READY,
  ...others,
  draft: { ...FIRST_DRAFT, ...draft },
})
const onThisComputer = { mode: 'local' } as const

// Several cases break two things at once to pin the order of the checks: a missing model is
// reported before an unavailable device, and an incompatible robot before anything about hardware.
// The limits on chunks apply in cloud mode only, so 121 actions are refused there and pass in
// local mode.
test.each<{ situation: RunSituation; obstacle: string | null }>([
  { situation: READY, obstacle: null },
  { situation: { ...READY, model: null, unavailable: 'nav.device' }, obstacle: 'No runnable model yet' },
  {
    situation: { ...READY, setup: { robot_type: 'halvek_k330_rs_follower' } },
    obstacle: "Current robot type K330 RS does not match this model's supported range: so_follower.",
  },
  { situation: { ...READY, unavailable: 'nav.device' }, obstacle: 'Device Setup · Unavailable' },
  { situation: { ...READY, loading: 'run.model' }, obstacle: 'Model · Loading…' },
  { situation: { ...READY, model: null, loading: 'run.model' }, obstacle: 'Model · Loading…' },
  {
    situation: { ...READY, setup: {} },
    obstacle: 'Device setup is incomplete. Finish connection and verification first.',
  },
  {
    situation: { ...READY, setup: { ...READY.setup, readiness: { calibration: false } } },
    obstacle: 'Device setup is incomplete. Finish connection and verification first.',
  },
  { situation: { ...READY, model: { ...act, policy_type: '' } }, obstacle: 'Unavailable' },
  { situation: { ...READY, hardware: null }, obstacle: 'No compute hardware is available. Refresh and try again.' },
  { situation: { ...READY, hardware: null, offersHardware: true }, obstacle: 'Choose the inference hardware' },
  { situation: { ...READY, hardware: { hardware_id: 'cloud:gpu' } }, obstacle: 'Price unavailable' },
  { situation: { ...READY, authenticated: false }, obstacle: 'Sign in to your cloud account in Settings first.' },
  { situation: { ...READY, balance: 99 }, obstacle: 'Not enough credits for this training estimate.' },
  { situation: { ...READY, balance: null }, obstacle: null },
  // Nothing of the cloud counts on this computer.
  { situation: drafted(onThisComputer, { hardware: local, authenticated: false, balance: 0 }), obstacle: null },
  { situation: drafted({ localExecution: true }, { hardware: local, authenticated: false }), obstacle: null },
  { situation: drafted({ taskText: ' ' }, { model: pi0 }), obstacle: 'Task' },
  {
    situation: drafted({ actionsPerChunk: '121' }),
    obstacle: 'Actions per chunk must be between 10 and 120, and chunk threshold must be between 0 and 1.',
  },
  { situation: drafted({ ...onThisComputer, actionsPerChunk: '121' }, { hardware: local }), obstacle: null },
  {
    situation: drafted({ ...onThisComputer, purpose: 'evaluateCollect', runCount: '0' }, { hardware: local }),
    obstacle: '',
  },
])('what keeps a run from starting: $obstacle', ({ situation, obstacle }) => {
  // The exact comparison matters: null means the run can start, while an empty string still blocks
  // it and leaves the explanation to the fields. A run count of "0" gives the empty string.
  expect(runStartObstacle(situation, t)).toBe(obstacle)
})

const virtual = { robot_type: 'vantorel_virtual_so101_follower' }

// Only the first case does without consent: local mode, a virtual arm and a light policy. Each of
// the others changes one of these three, and that alone is enough to require it.
test.each([
  { situation: drafted(onThisComputer, { setup: virtual }), needed: false },
  { situation: drafted(onThisComputer, { setup: virtual, model: pi0 }), needed: true },
  { situation: drafted(onThisComputer), needed: true },
  { situation: { ...READY, setup: virtual }, needed: true },
])('case $#: the operator has to agree: $needed', ({ situation, needed }) => {
  expect(runNeedsConfirmation(situation)).toBe(needed)
})

/**
 * The rate stays "auto" as long as smoothing is off, even in the K330 case, whose draft asks for
 * "60".
 */
const SMOOTHING = { transfer_optimization_enabled: true, action_smoothing_enabled: false, action_output_hz: 'auto' }
/**
 * The draft holds these as the texts "120" and "0.9"; the request must carry numbers. A value out
 * of range becomes null, as the threshold "2" does in the recorded attempts, where local mode does
 * not refuse it.
 */
const CHUNKS = { actions_per_chunk: 120, chunk_size_threshold: 0.9 }
/**
 * Both fields are needed before the request can name the training job in place of the model id;
 * the expert switch and cloud mode must be given as well.
 */
const fromCloud = { ...act, source_kind: 'cloud_training', source_cloud_job_id: 'job' }
const k330 = { robot_type: 'halvek_k330_rs_follower' }

// Drafts are filled with more than the request may contain. In the first case the task text,
// device, watchdog and retained artifact are all set, yet none is sent: the policy takes no
// language, the run is not local and the expert switch is off. In the K330 case the unreadable
// gravity scale "x" becomes 1.
test.each<{ about: string; situation: RunSituation; request: object }>([
  {
    about: 'a light policy in the cloud',
    situation: drafted({ taskText: 'typed', policyDevice: 'cuda', rpcWatchdog: true, retainedArtifact: true }),
    request: { run_backend: 'cloud_inference', model_id: 'm', ...CHUNKS, hardware_id: 'cloud:gpu', ...SMOOTHING },
  },
  {
    about: 'attempts that are recorded',
    situation: drafted(
      { ...onThisComputer, purpose: 'evaluateCollect', taskText: ' Go ', chunkThreshold: '2', policyDevice: 'cuda' },
      { model: pi0, hardware: local },
    ),
    request: {
      run_backend: 'local_inference',
      run_purpose: 'evaluate_collect',
      run_count: 5,
      time_limit_seconds: 60,
      task_text: 'Go',
      model_id: 'm',
      actions_per_chunk: 120,
      chunk_size_threshold: null,
      hardware_id: 'local',
      ...SMOOTHING,
      policy_device: 'cuda',
    },
  },
  {
    about: 'what the cloud still has, on a K330 RS',
    situation: drafted(
      { retainedArtifact: true, gravityScale: 'x', actionOutputHz: '60' },
      { model: fromCloud, setup: k330, expert: true },
    ),
    request: {
      run_backend: 'cloud_inference',
      robot_client_mode: 'links_mit',
      gravity_feedforward_enabled: true,
      gravity_feedforward_scale: 1,
      source_job_id: 'job',
      rpc_watchdog: false,
      ...CHUNKS,
      hardware_id: 'cloud:gpu',
      ...SMOOTHING,
    },
  },
  {
    about: 'a policy without these options',
    situation: drafted({ taskText: 'Go' }, { model: { ...act, policy_type: 'gr00t_n1_7' } }),
    request: { run_backend: 'cloud_inference', task_text: 'Go', model_id: 'm', ...CHUNKS, hardware_id: 'cloud:gpu' },
  },
])('the request for $about', ({ situation, request }) => {
  // Strict equality also fails on a key that is present but undefined, so options that do not
  // apply must be left out of the request altogether.
  expect(runStartRequest(situation)).toStrictEqual(request)
})
