/*
 * Turns the raw answers of the backend into the finished texts of the overview page. One exported
 * function builds three parts from the same resources: the last project, the summed counts, and
 * the cloud and account rows. It fetches nothing and takes the translator, language and current
 * time as arguments, so the result follows from its input. Fields are looked up in both snake_case
 * and camelCase, and undefined is kept apart from null or empty answers so that "loading" is not
 * mistaken for "nothing there".
 */
import { creditsText, signedNumber } from '../../shared/credits'
import { formatRobotTypeLabel } from '../../shared/device/profiles'
import type { Language, TranslationKey, Translator } from '../../shared/i18n'
import {
  type ProjectPurpose,
  projectActionCount,
  projectCount,
  projectPurpose,
  projectRobotTypeLabel,
} from '../../shared/project/project'
import { projectList, projectRecordId, projectSetupForRow } from '../../shared/project/projectList'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'
import { recordTimeText } from '../../shared/records/recordTime'

interface OverviewResources {
  /** Undefined until they are read. */
  projects: unknown
  /**
   * An answer without a project id means that none is open, and the first listed project takes its
   * place.
   */
  activeProject: unknown
  setup: unknown
  /** Undefined while it is being read. */
  account: unknown
  /** Undefined while it is being read, null when it could not be. */
  workflowStatus: unknown
}

export interface OverviewDashboardViewModel {
  /** Null when there is no project at all. */
  recentProject: OverviewRecentProjectViewModel | null
  /** Null until the projects are read. */
  stats: OverviewStatsViewModel | null
  cloudAccount: OverviewCloudAccountViewModel
}

export interface OverviewRecentProjectViewModel {
  /** Empty when the backend sent none; then there is no way to continue. */
  id: string
  name: string
  description: string
  purpose: ProjectPurpose
  /** The robot, once there is one, and what the project holds. */
  chips: string[]
  lastOpened: string
}

/**
 * The keys match those of the tiles that show the counts.
 */
export type OverviewStatsViewModel = Record<'projects' | 'datasets' | 'models', number>

export interface OverviewCloudAccountViewModel {
  services: CloudServiceViewModel[]
  accountRows: { key: string; label: string; value: string }[]
}

interface CloudServiceViewModel {
  key: string
  label: string
  detail: string
  meta: string
  statusLabel: string
  /**
   * Ends up as the data-tone attribute of the badge.
   */
  statusTone: StatusTone
}

type StatusTone = 'neutral' | 'warn' | 'bad'

/**
 * Handed down to the builders in place of a global clock or language, which lets a test fix all
 * three.
 */
interface Wording {
  t: Translator
  language: Language
  now: Date
}

export function buildOverviewDashboardViewModel(
  resources: OverviewResources,
  wording: Wording,
): OverviewDashboardViewModel {
  const projects = projectList(resources.projects)
  // The keys are spellings of one field, not fields to be added together.
  const sum = (...keys: string[]) => projects.reduce((total, project) => total + projectCount(project, keys), 0)
  return {
    recentProject: buildRecentProject(projects, resources, wording),
    stats:
      resources.projects === undefined
        ? null
        : {
            projects: projects.length,
            datasets: sum('dataset_count', 'datasetCount'),
            models: sum('model_count', 'modelCount'),
          },
    cloudAccount: {
      services: buildCloudServices(resources.workflowStatus, wording),
      accountRows: buildAccountRows(resources.account, wording.t),
    },
  }
}

/**
 * A null result cannot tell an empty list from an unread one, so the page looks at the state of
 * the read before it shows it.
 */
function buildRecentProject(
  projects: readonly JsonObject[],
  resources: OverviewResources,
  wording: Wording,
): OverviewRecentProjectViewModel | null {
  const { t } = wording
  const activeProject = asRecord(resources.activeProject)
  // The active project wins even when the list lacks it: with 'a' listed and 'b' active, 'b' is
  // shown. Without an active id the first of the list is used, so the order of the list matters.
  const project = projectRecordId(activeProject) ? activeProject : projects[0]
  if (!project) return null
  const purpose = projectPurpose(project)
  const setup = projectSetupForRow(project, asRecord(resources.setup), activeProject)
  // Holds an entry for each purpose, and only the one of this project is used. A new purpose needs
  // its own entry here, even if empty like remote_teleop.
  const counts = {
    ai_training: [
      `${t('overview.dataset')} ${projectCount(project, ['dataset_count', 'datasetCount'])}`,
      `${t('overview.model')} ${projectCount(project, ['model_count', 'modelCount'])}`,
    ],
    action_playback: [`${t('overview.action')} ${projectActionCount(project)}`],
    remote_teleop: [],
  }
  const openedAt = firstPresent(project, 'lastOpenedAt', 'last_opened_at')
  // The filter drops the robot chip when its label is empty. A missing opening time reads as a
  // dash, so the line keeps its shape.
  return {
    id: projectRecordId(project),
    name: str(project.name, ''),
    description: str(project.description, ''),
    purpose,
    chips: [projectRobotTypeLabel(project, setup), ...counts[purpose]].filter(Boolean),
    lastOpened: `${t('overview.recentlyOpened')} ${timeText(openedAt, wording, '—')}`,
  }
}

/**
 * The default fallback is empty so that callers can test the text and leave out the whole phrase
 * around it.
 */
function timeText(value: unknown, { t, language, now }: Wording, fallback = '') {
  return recordTimeText(value, (time) => t('overview.recentlyToday', { time }), { fallback, language, now })
}

/**
 * Both services are always built, since their keys and labels are needed even when the status is
 * missing. An empty object still counts as an answer and gives idle services; only a falsy status
 * blanks the details.
 */
function buildCloudServices(workflowStatus: unknown, wording: Wording): CloudServiceViewModel[] {
  const { t } = wording
  const status = asRecord(workflowStatus)
  const training = asRecord(firstPresent(status, 'cloud_training', 'cloudTraining'))
  const inference = asRecord(firstPresent(status, 'cloud_inference', 'cloudInference'))
  const services = [
    {
      key: 'training',
      label: t('overview.cloudTraining'),
      ...cloudService(training, t('overview.cloudTraining.idle'), wording),
    },
    { key: 'inference', label: t('overview.cloudInference'), ...cloudInferenceService(inference, wording) },
  ]
  if (workflowStatus) return services
  // Undefined is a read under way; null is one that failed. Calling either idle would hide a run
  // that may be going on.
  const statusLabel = t(workflowStatus === undefined ? 'common.loading' : 'status.unavailable')
  return services.map(({ key, label }) => {
    return { key, label, detail: '', meta: '', statusLabel, statusTone: 'neutral' }
  })
}

type CloudService = Omit<CloudServiceViewModel, 'key' | 'label'>

/** The latest that is known of one service. */
function cloudService(snapshot: JsonObject, idleText: string, wording: Wording): CloudService {
  const { t } = wording
  // Only a snapshot marked known: true with a text status is believed. Anything else reads as
  // idle, whatever status it carries.
  if (snapshot.known !== true || typeof snapshot.status !== 'string') {
    return { detail: idleText, meta: '', ...cloudStatus('idle', t) }
  }
  const time = timeText(firstPresent(snapshot, 'updated_at', 'updatedAt'), wording)
  const detail = time ? t('overview.cloudStatus.updated', { time }) : t('overview.cloudStatus.available')
  return { detail, meta: '', ...cloudStatus(snapshot.status, t) }
}

/**
 * Starts from the general service state and replaces its detail with model and robot, as in "m1 ·
 * SO101". The badge is kept as cloudService made it.
 */
function cloudInferenceService(snapshot: JsonObject, wording: Wording): CloudService {
  const { t } = wording
  const service = cloudService(snapshot, t('overview.cloudInference.idle'), wording)
  if (snapshot.known !== true) return service

  const model = str(
    firstPresent(snapshot, 'model_name', 'modelName', 'model_id', 'modelId'),
    t('overview.cloudInference.unknownModel'),
  )
  const robot = formatRobotTypeLabel(firstPresent(snapshot, 'robot_type', 'robotType'), '')
  // The message is read only for these two states, so one left over in a run that is 'done' is not
  // shown. When there is one, it takes the place of the last-run line.
  const failed = ['failed', 'error'].includes(str(snapshot.status, '').toLowerCase())
  const error = failed ? str(firstPresent(snapshot, 'error_message', 'errorMessage'), '') : ''
  // The end of the run comes before the last update, which serves only when no end is recorded.
  // The duration below has no such substitute and stays empty without an end.
  const time = timeText(firstPresent(snapshot, 'finished_at', 'finishedAt', 'updated_at', 'updatedAt'), wording)
  const duration = runDuration(
    firstPresent(snapshot, 'started_at', 'startedAt'),
    firstPresent(snapshot, 'finished_at', 'finishedAt'),
  )
  const lastRun = [
    time && t('overview.cloudInference.lastRun', { time }),
    duration && t('overview.cloudInference.duration', { duration }),
  ]
  return { ...service, detail: joined([model, robot]), meta: error || joined(lastRun) }
}

/**
 * Empty parts go first, so no separator is left dangling.
 */
const joined = (parts: string[]) => parts.filter(Boolean).join(' · ')

/**
 * Keys must be in the form cloudStatus makes: lower case with underscores. A key written as
 * 'damped-hold' would never match.
 */
const CLOUD_STATUSES = {
  idle: ['status.idle', 'neutral'],
  // These three hold a robot: the operator must never take them for an end.
  running: ['status.running', 'warn'],
  reconnecting: ['run.status.reconnecting', 'warn'],
  damped_hold: ['status.dampedHold', 'warn'],
  training: ['status.training', 'warn'],
  queued: ['status.pending', 'warn'],
  preparing: ['status.pending', 'warn'],
  uploading: ['status.pending', 'warn'],
  pending: ['status.pending', 'warn'],
  starting: ['status.pending', 'warn'],
  stopping: ['status.pending', 'warn'],
  paused: ['status.paused', 'neutral'],
  completed: ['status.completed', 'neutral'],
  done: ['status.completed', 'neutral'],
  succeeded: ['status.completed', 'neutral'],
  success: ['status.completed', 'neutral'],
  stopped: ['status.stopped', 'neutral'],
  cancelled: ['status.stopped', 'neutral'],
  failed: ['status.error', 'bad'],
  error: ['status.error', 'bad'],
} as const satisfies Record<string, readonly [TranslationKey, StatusTone]>

/**
 * Looks at own keys only; with the in operator 'constructor' would pass and then fail to unpack as
 * a pair.
 */
const isCloudStatus = (name: string): name is keyof typeof CLOUD_STATUSES => Object.hasOwn(CLOUD_STATUSES, name)

function cloudStatus(status: string, t: Translator): Pick<CloudService, 'statusLabel' | 'statusTone'> {
  // A blank status counts as idle. For the lookup 'Damped-Hold' becomes 'damped_hold', while the
  // trimmed original is kept for display.
  const text = status.trim() || 'idle'
  const name = text.toLowerCase().replace(/[\s-]+/g, '_')
  // A state the table does not list is shown in the backend's own words and in a neutral tone, not
  // hidden or called an error.
  if (!isCloudStatus(name)) return { statusLabel: text, statusTone: 'neutral' }
  const [label, statusTone] = CLOUD_STATUSES[name]
  return { statusLabel: t(label), statusTone }
}

/** Such as 0:59 or 1:02:05; empty when the times give none. */
function runDuration(start: unknown, finish: unknown): string {
  const ms = Date.parse(str(finish, '')) - Date.parse(str(start, ''))
  // Written as a negation because an unreadable time makes ms NaN, which fails every comparison.
  // It also stops equal times and an end before the start.
  if (!(ms > 0)) return ''
  // At least one second, so a run of 300 ms is 0:01 instead of 0:00.
  const seconds = Math.max(1, Math.round(ms / 1000))
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  // For 3725 seconds: 1 hour, 62 % 60 = 2 minutes and 05 seconds, giving 1:02:05. Minutes are
  // padded only after hours.
  const [hours, minutes, rest] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, twoDigits(seconds % 60)]
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${rest}` : `${minutes}:${rest}`
}

/**
 * Each value falls back on its own, so one missing field leaves the others readable. Undefined as
 * the whole reply makes the fallback say loading instead of unavailable.
 */
function buildAccountRows(reply: unknown, t: Translator) {
  const account = asRecord(reply)
  const unavailable = t(reply === undefined ? 'common.loading' : 'overview.accountValueUnavailable')
  // Unlike the other two, the balance may be below zero and may arrive as text: ' -68493 ' shows
  // as -100 credits.
  const remaining = signedNumber(firstPresent(account, 'creditsRemaining', 'credits_remaining'))
  const used = firstPresent(account, 'creditsUsed', 'credits_used')
  const hours = firstPresent(account, 'totalHours', 'total_hours')
  const credits = (value: number) => t('overview.creditsValue', { count: creditsText(value) })
  return [
    {
      key: 'remaining',
      label: t('overview.creditsRemaining'),
      value: remaining === null ? unavailable : credits(remaining),
    },
    { key: 'used', label: t('overview.creditsUsed'), value: isAmount(used) ? credits(used) : unavailable },
    {
      key: 'hours',
      label: t('overview.totalHours'),
      value: isAmount(hours) ? t('overview.hoursValue', { count: hours.toFixed(1) }) : unavailable,
    },
  ]
}

/**
 * Numeric strings, NaN, infinities and negative numbers are refused, while 0 is a real amount. As
 * a type guard it also lets toFixed be called on the hours.
 */
function isAmount(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0
}
