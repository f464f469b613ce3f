/*
 * Turns raw project, dataset, model, training and setup records into the texts, links and flags
 * that the workspace dashboard shows. The exported builder derives the purpose, the asset summary
 * and the robot's name once and hands them to one builder per card, so the cards agree with each
 * other. The arm card is built before the workflow, whose readiness depends on it. Everything is
 * computed from the input without stored state, and translation and time formatting come in as
 * functions.
 */
import { formatRobotTypeLabel } from '../../shared/device/profiles'
import type { Translator } from '../../shared/i18n'
import {
  datasetRecordId,
  modelDisplayName,
  modelRecordId,
  type ProjectAssetSummary,
  type ProjectPurpose,
  projectActionCount,
  projectAssetSummary,
  projectNextSuggestion,
  projectPurpose,
  projectStatusBadge,
  projectTrainJobSucceeded,
} from '../../shared/project/project'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'
import type { WorkspaceStep } from './WorkspaceSteps'

/**
 * Records keep the backend's loose shape, with snake_case or camelCase keys, so fields are read
 * through helpers that tolerate missing values.
 */
export interface WorkspaceDashboardInput {
  project: JsonObject
  /**
   * Newest first: the entry at index 0 is taken for the latest, here and in models.
   */
  datasets: readonly JsonObject[]
  models: readonly JsonObject[]
  trainJobs: readonly JsonObject[]
  /**
   * Its values win over those in armConnection; its completed flag drives the workflow steps.
   */
  setup: JsonObject
  /**
   * Besides status and check time it may hold setup and actual records, which fill gaps in setup.
   */
  armConnection: JsonObject
  /** Nobody knows yet whether they are there. */
  lookingForArms?: boolean
  t: Translator
  /** Gives the empty text for no time. */
  formatCheckedTime: (value: unknown) => string
  /**
   * Supplies its own text for a missing time, since the result goes into the asset texts
   * unchecked.
   */
  formatAssetTime: (value: unknown) => string
}

/**
 * configRows decides between two views: rows when both ports are known, otherwise the empty lead
 * and steps, which are filled in either way.
 */
export interface WorkspaceArmViewModel {
  status: ArmStatus
  statusTitle: string
  statusDescription: string
  checkedAt: string
  /** What the arms were last set up with; null before that. */
  configRows: { key: string; label: string; value: string }[] | null
  emptyLead: string
  emptySteps: { key: string; title: string; description: string }[]
  configure: WorkspaceLink
}

export interface WorkspaceWorkflowViewModel {
  purpose: ProjectPurpose
  badgeLabel: string
  badgeTone: 'good' | 'warn' | 'neutral'
  /**
   * Title, description and both links come from one suggestion and belong together.
   */
  nextTitle: string
  nextDescription: string
  primary: WorkspaceLink
  /** False while the arms have to be found first: they are then what to press. */
  ready: boolean
  secondary: WorkspaceLink | null
  steps: WorkspaceStep[]
}

/**
 * The label is already translated and the href is a hash route, with a query where a record is
 * preselected.
 */
interface WorkspaceLink {
  label: string
  href: string
}

export interface WorkspaceAssetsViewModel {
  items: { key: string; label: string; value: string; meta: string }[]
}

export interface WorkspaceCloudCardViewModel {
  trainLine: string
  trainHref: string
  runLine: string
  runHref: string
}

/**
 * These words are also part of translation keys such as arm.connected.title, so a new status needs
 * its own title and description texts.
 */
type ArmStatus = 'connected' | 'disconnected' | 'unknown'

/** What the project's own screen shows of it, from the records as the backend sent them. */
export function buildWorkspaceDashboardViewModel(input: WorkspaceDashboardInput) {
  // The name lookingForArms is left out here because it is read from input at the workflow call
  // below, where it keeps arms from counting as missing during a search.
  const { project, datasets, models, trainJobs, setup, t } = input
  const purpose = projectPurpose(project)
  const setupCompleted = Boolean(setup.completed)
  const assets = projectAssetSummary(project, datasets, models, trainJobs, setupCompleted)
  // Shared by the arm card and the setup asset, so both name the same robot.
  const robotModel = setupModelLabel(input, assets.device)
  // Any succeeded job in the list is enough, even one whose dataset is gone; the asset summary's
  // trainCount is stricter, so the two can differ.
  const trainLine = trainJobs.some(projectTrainJobSucceeded)
    ? t('workspace.trainLine.ready', { name: str(project.name) })
    : t('workspace.trainLine.empty')
  const runLine = models[0]
    ? t('workspace.inferLine.ready', { name: modelDisplayName(models[0]) })
    : t('workspace.inferLine.empty')
  // Must come before the workflow: arms count as missing when both ports are known, no search is
  // running and the status is not "connected". Arms that were never set up do not count as
  // missing, because then the setup itself is the next step.
  const arm = buildArmViewModel(input, purpose, robotModel)
  return {
    purpose,
    arm,
    workflow: buildWorkflowViewModel(
      input,
      purpose,
      assets,
      !input.lookingForArms && arm.configRows !== null && arm.status !== 'connected',
    ),
    assets: buildAssetsViewModel(input, purpose, assets, robotModel, runLine),
    cloud: { trainLine, trainHref: routeHref('model', input), runLine, runHref: routeHref('run', input) },
  }
}

/** Training opens with the latest dataset and running with the latest model, where there is one. */
function routeHref(route: string, { datasets, models }: WorkspaceDashboardInput): string {
  // The empty record stands in when the list is empty; without an id the plain route is returned.
  // Ids are encoded, so "d/1" gives #/model?dataset_id=d%2F1 and its slash can't be read as part
  // of the route.
  const datasetId = datasetRecordId(datasets[0] ?? {})
  const modelId = modelRecordId(models[0] ?? {})
  if (route === 'model' && datasetId) return `#/model?dataset_id=${encodeURIComponent(datasetId)}`
  if (route === 'run' && modelId) return `#/run?model_id=${encodeURIComponent(modelId)}`
  return `#/${route}`
}

/** The first value that says something: from the setup, else from what the arms' check knows. */
function configValue({ setup, armConnection }: WorkspaceDashboardInput, ...keys: string[]): unknown {
  // The order is the precedence: the saved setup, then the check's copy of it, then what the check
  // found.
  const sources = [setup, asRecord(armConnection.setup), asRecord(armConnection.actual)]
  // All keys of one source are tried before the next source, so a robot_type in setup beats a
  // robot_model in the check. Blank strings, null and undefined are passed over, but false and 0
  // count as answers: camera_setup_skipped false in setup hides a true further down.
  return sources
    .flatMap((source) => keys.map((key) => source[key]))
    .find((value) => (typeof value === 'string' ? value.trim() !== '' : value !== undefined && value !== null))
}

/**
 * A model name beats a type within the same source, and the device from the project summary is
 * used when no source names either.
 */
function setupModelLabel(input: WorkspaceDashboardInput, projectDevice: string): string {
  const model = configValue(input, 'robot_model', 'robotModel', 'robot_type', 'robotType')
  return formatRobotTypeLabel(model ?? projectDevice)
}

/**
 * Goes from the most certain answer to the least: skipped, wrist role, mode, then a label stored
 * as free text. A skipped setup with the role "side" thus reads as not configured.
 */
function cameraLayoutLabel(input: WorkspaceDashboardInput): string {
  const { t } = input
  // The empty fallback matches none of the cases below; lower case lets "FRONT_SIDE" match
  // front_side.
  const role = str(configValue(input, 'camera_wrist_role', 'cameraWristRole'), '').toLowerCase()
  const mode = str(configValue(input, 'camera_setup_mode', 'cameraSetupMode'), '').toLowerCase()
  if (configValue(input, 'camera_setup_skipped', 'cameraSetupSkipped') === true) {
    return t('workspace.cameraLayout.skipped')
  }
  // The role is asked before the mode, so a gripper camera keeps its title even when the mode says
  // front_side.
  if (role === 'gripper' || role === 'wrist') return t('device.camera.layoutFrontWristTitle')
  if (role === 'side' || mode === 'front_side') return t('device.camera.layoutFrontSideTitle')
  if (mode === 'front_only') return t('workspace.cameraLayout.frontOnly')
  // With no fallback given, str yields a dash when there is no label at all.
  return str(configValue(input, 'camera_layout_label', 'cameraLayoutLabel', 'camera_layout', 'cameraLayout'))
}

/**
 * Spellings of one setting, in order of preference within a source.
 */
const LEADER_PORT = ['leader_port', 'leaderPort', 'leader_arm_port', 'leaderArmPort']
/**
 * The robot's port is the follower's, so its spellings are accepted last.
 */
const FOLLOWER_PORT = [
  'follower_port',
  'followerPort',
  'follower_arm_port',
  'followerArmPort',
  'robot_port',
  'robotPort',
]

/**
 * Ports decide whether the arms are configured and the check decides their status; the two are
 * independent, so configured arms may be disconnected and connected arms may lack a setup.
 */
function buildArmViewModel(
  input: WorkspaceDashboardInput,
  purpose: ProjectPurpose,
  robotModel: string,
): WorkspaceArmViewModel {
  const { armConnection, lookingForArms, t, formatCheckedTime } = input
  // The empty fallback matters: the default dash would be truthy and make missing ports look
  // configured.
  const leaderPort = str(configValue(input, ...LEADER_PORT), '')
  const followerPort = str(configValue(input, ...FOLLOWER_PORT), '')
  const configured = Boolean(leaderPort && followerPort)
  // Exact words only, so "Connected" or a missing status becomes "unknown" and the translation
  // keys below stay within three known variants.
  const status = (['connected', 'disconnected'] as const).find((known) => known === armConnection.status) ?? 'unknown'
  // Of arms that are set up and that nobody has looked for, there is nothing more to tell.
  const isUntold = lookingForArms || (status === 'unknown' && configured)
  // Empty text means no check has taken place, and the card then says so.
  const checkedAt = formatCheckedTime(firstPresent(armConnection, 'checked_at', 'checkedAt'))
  const usesCameras = purpose !== 'action_playback'
  const emptySteps = [
    { key: 'power', title: t('arm.empty.step1.title'), description: t('arm.empty.step1.desc') },
    { key: 'connect', title: t('arm.empty.step2.title'), description: t('arm.empty.step2.desc') },
    { key: 'setup', title: t('arm.empty.step3.title'), description: t('arm.empty.step3.desc') },
  ]
  // Built in any case, but handed out only when both ports are known; the filter below drops the
  // camera row for playback.
  const configRows = [
    { key: 'model', label: t('arm.config.model'), value: robotModel },
    { key: 'leader', label: t('arm.config.leaderPort'), value: leaderPort },
    { key: 'follower', label: t('arm.config.followerPort'), value: followerPort },
    { key: 'camera', label: t('arm.config.cameraLayout'), value: cameraLayoutLabel(input) },
  ]
  // A running search replaces the title and empties the description, while status keeps the last
  // known word.
  return {
    status,
    statusTitle: t(lookingForArms ? 'device.servoCheck.running' : `arm.${status}.title`),
    statusDescription: isUntold ? '' : t(`arm.${status}.desc`),
    checkedAt: checkedAt ? t('arm.checkedAt', { time: checkedAt }) : t('common.notChecked'),
    configRows: configured ? configRows.filter(({ key }) => usesCameras || key !== 'camera') : null,
    emptyLead: t(usesCameras ? 'arm.empty.lead' : 'arm.empty.lead.playback'),
    emptySteps: emptySteps.filter(({ key }) => usesCameras || key !== 'connect'),
    configure: configured
      ? { label: t('arm.reconnect'), href: '#/device?step=ports' }
      : { label: t('arm.gotoSetup'), href: '#/device' },
  }
}

/**
 * Maps the badge classes of the project helpers to tones; each class they can return needs an
 * entry here.
 */
const BADGE_TONES = { 'is-ready': 'good', 'is-active': 'warn', 'is-neutral': 'neutral' } as const

/**
 * armsMissing affects readiness alone. The suggestion, badge and steps stay the same whether the
 * arms are there or not.
 */
function buildWorkflowViewModel(
  input: WorkspaceDashboardInput,
  purpose: ProjectPurpose,
  assets: ProjectAssetSummary,
  armsMissing: boolean,
): WorkspaceWorkflowViewModel {
  const { project, datasets, models, trainJobs, setup, t } = input
  const setupCompleted = Boolean(setup.completed)
  const playback = purpose === 'action_playback'
  const badge = projectStatusBadge(project, datasets, models, setupCompleted, playback)
  const suggestion = projectNextSuggestion(project, datasets, models, trainJobs, setupCompleted, playback, false)
  // Suggestions carry translation keys and bare routes; this turns them into text and an address
  // that preselects the latest dataset or model.
  const link = ({ label, route }: { label: string; route: string }) => ({
    label: t(label),
    href: routeHref(route, input),
  })
  return {
    purpose,
    badgeLabel: t(badge.key),
    badgeTone: BADGE_TONES[badge.cls],
    nextTitle: t(suggestion.title),
    nextDescription: t(suggestion.desc),
    primary: link(suggestion.primary),
    // A training is all that does without them.
    ready: !armsMissing || suggestion.primary.route === 'model',
    secondary: suggestion.secondary ? link(suggestion.secondary) : null,
    steps: playback ? playbackSteps(input, setupCompleted) : trainingSteps(input, setupCompleted, assets),
  }
}

/**
 * For steps whose state is simply done or pending. The flag current is separate and does not
 * change the text.
 */
function step(t: Translator, key: string, label: string, done: boolean, current: boolean): WorkspaceStep {
  return { key, label, state: t(done ? 'status.done' : 'status.pending'), done, current }
}

/**
 * Playback can be repeated, so its step is never done: it becomes current once the setup is
 * complete and tells the number of saved actions, or "pending" for none.
 */
function playbackSteps({ project, t }: WorkspaceDashboardInput, setupCompleted: boolean): WorkspaceStep[] {
  const actions = projectActionCount(project)
  return [
    step(t, 'settings', t('workflow.settings'), setupCompleted, !setupCompleted),
    {
      key: 'playback',
      label: t('workflow.playback'),
      state: actions > 0 ? t('workspace.assets.actionCount', { actions }) : t('status.pending'),
      done: false,
      current: setupCompleted,
    },
  ]
}

function trainingSteps(
  { models, t }: WorkspaceDashboardInput,
  setupCompleted: boolean,
  assets: ProjectAssetSummary,
): WorkspaceStep[] {
  // These counts come from the asset summary, which ignores training on a dataset that is gone, so
  // such a run does not tick off the training step.
  const collected = assets.datasetCount > 0
  const trained = assets.trainCount > 0
  // A model in the list is enough to run, whether or not a training of this project produced it.
  // The last step is then done and current at once.
  const runnable = models.length > 0
  return [
    step(t, 'settings', t('workflow.settings'), setupCompleted, !setupCompleted),
    step(t, 'collection', t('workflow.collection'), collected, setupCompleted && !collected),
    step(t, 'training', t('workflow.train'), trained, collected && !trained),
    {
      key: 'run',
      label: t('workflow.run'),
      state: t(runnable ? 'status.ready' : 'status.pending'),
      done: runnable,
      current: runnable,
    },
  ]
}

/**
 * The setup card leads for both purposes. Playback ends early with the action count, since
 * datasets, training and models play no part in it.
 */
function buildAssetsViewModel(
  { project, t, formatAssetTime }: WorkspaceDashboardInput,
  purpose: ProjectPurpose,
  assets: ProjectAssetSummary,
  robotModel: string,
  runLine: string,
): WorkspaceAssetsViewModel {
  const setup = {
    key: 'setup',
    label: t('workflow.settings'),
    value: robotModel,
    meta: t(assets.setupDone ? 'workspace.assets.setupDone' : 'workspace.assets.setupPending'),
  }
  if (purpose === 'action_playback') {
    const value = t('workspace.assets.actionCount', { actions: projectActionCount(project) })
    return { items: [setup, { key: 'actions', label: t('workspace.assets.actionCountLabel'), value, meta: '' }] }
  }
  // Two parts that are joined with a dot below: name and details, or two texts for no dataset.
  // Null alone means there is none.
  const latestDataset =
    assets.latestDatasetName === null
      ? [t('workspace.assets.noDataset'), t('workspace.assets.noDatasetMeta')]
      : [
          assets.latestDatasetName,
          t('workspace.assets.datasetMeta', {
            count: assets.latestDatasetEpisodeCount,
            time: formatAssetTime(assets.latestDatasetCreatedAt),
          }),
        ]
  // Guarded by the count, so time and steps are filled in only when a run was counted; 500 steps
  // created at "one" read "one · 500 steps".
  const latestTraining =
    assets.trainCount > 0
      ? t('workspace.assets.trainMeta', {
          time: formatAssetTime(assets.latestTrainCreatedAt),
          steps: assets.latestTrainSteps,
        })
      : t('workspace.assets.noTrain')
  return {
    items: [
      setup,
      {
        key: 'datasets',
        label: t('nav.data'),
        value: t('workspace.assets.datasetCount', { datasets: assets.datasetCount, episodes: assets.episodes }),
        meta: latestDataset.join(' · '),
      },
      {
        key: 'training',
        label: t('workflow.train'),
        value: t('workspace.assets.trainCount', { count: assets.trainCount }),
        meta: latestTraining,
      },
      {
        key: 'models',
        label: t('nav.models'),
        value: t('workspace.assets.modelCount', { count: assets.modelCount }),
        meta: `${assets.latestModelName || t('workspace.assets.noModel')} · ${runLine}`,
      },
    ],
  }
}
