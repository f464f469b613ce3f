/*
 * Turns loosely typed records of a project, its datasets, models and training jobs into what the
 * screens show: a purpose, a robot label, times, counts, a badge and a next step. Fields are
 * looked up under both snake_case and camelCase names, and missing or odd values end in a default.
 * Badge, suggestion and summary share one test for a finished setup. Badge and summary also share
 * the rule that a count stated by the project beats the length of a list, whereas the suggestion
 * goes by the lists alone. Nothing here keeps state or changes the records.
 */
import { formatRobotTypeLabel } from '../device/profiles'
import { getLanguage, type Translator } from '../i18n'
import { firstPresent, type JsonObject, num, str } from '../records/record'
import { timeFormat } from '../records/timeFormat'

export type ProjectRecord = JsonObject

export type ProjectPurpose = 'ai_training' | 'action_playback' | 'remote_teleop'

/** What the project is for; an unknown purpose keeps it usable. */
export function projectPurpose(project: ProjectRecord | null | undefined): ProjectPurpose {
  // Lower-cased before comparing, so "REMOTE_TELEOP" is known too; null, a number or a new purpose
  // ends as AI training.
  const purpose = str(firstPresent(project ?? {}, 'project_type', 'projectType'), '').toLowerCase()
  return purpose === 'action_playback' || purpose === 'remote_teleop' ? purpose : 'ai_training'
}

export function projectActionCount(project: ProjectRecord): number {
  // No list is passed along, so a missing or negative count gives 0.
  return projectCount(project, ['action_count', 'actionCount'])
}

/** The first id present, even when it is blank. `datasetRecordId` of `dataset` goes on to the next one. */
export function datasetRecordId(record: JsonObject): string {
  return str(firstPresent(record, 'dataset_id', 'datasetId', 'id'), '')
}

/** For a project's lists; the models' own screen has a `modelRecordId` with a fallback, in `modelRecord`. */
export function modelRecordId(record: JsonObject): string {
  return str(firstPresent(record, 'model_id', 'modelId', 'id'), '')
}

/** The first name present, even when it is blank. `modelDisplayName` of `modelRecord` goes on to the next one. */
export function modelDisplayName(model: JsonObject, fallback = ''): string {
  // The id comes last, so a model without a name still shows something that tells it apart.
  return str(firstPresent(model, 'display_name', 'displayName', 'model_name', 'name', 'model_id', 'modelId'), fallback)
}

/** Empty until the project has arms of its own. */
export function projectRobotTypeLabel(project: ProjectRecord, setup: JsonObject = {}): string {
  const keys = ['robot_model', 'robotModel', 'robot_type', 'robotType']
  // The project is asked only when the setup has none of the keys. A blank type in the setup
  // counts as an answer and gives a blank label, so the project's own arm is not shown in its
  // place.
  const robotType = firstPresent(setup, ...keys) ?? firstPresent(project, ...keys)
  // Both SO arms are sold under one name.
  return formatRobotTypeLabel(robotType, '').replace(/^SO10[01](?=$| \(Software\)$)/, 'SOARM')
}

/** When something was made: the time of day for today, else the day and the time. */
export function projectAssetTimeText(value: unknown, t: Translator, fallback = '—', now = new Date()): string {
  // Date does not throw on text that it cannot read, such as "soon"; its time becomes NaN, which
  // the next line catches.
  const time = new Date(str(value, ''))
  if (Number.isNaN(time.getTime())) return fallback
  const locale = getLanguage() === 'zh' ? 'zh-CN' : 'en-US'
  // With h23, five past midnight reads 00:05 and not 24:05.
  const clock = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const
  // Compares calendar days in local time, not a span of 24 hours: at 00:10, something made at
  // 23:50 already counts as another day.
  if (time.toDateString() === now.toDateString()) {
    return t('workspace.assets.today', { time: timeFormat(locale, clock).format(time) })
  }
  return timeFormat(locale, { month: 'short', day: 'numeric', ...clock }).format(time)
}

export function projectTrainJobSucceeded(job: JsonObject): boolean {
  // Any of these words means success, in any case; a job without a status is not counted.
  return ['succeeded', 'success', 'completed', 'done'].includes(str(job.status, '').toLowerCase())
}

export interface ProjectStatusBadge {
  key: string
  cls: 'is-ready' | 'is-active' | 'is-neutral'
}

/**
 * The first check that holds decides, so their order is the rule. A missing setup hides whatever
 * the project holds, a playback project is not asked for models or datasets, and models outrank
 * datasets. With a stated model count of 0, one listed model and one dataset, the badge is
 * "trainable", because the stated count wins.
 */
export function projectStatusBadge(
  project: ProjectRecord,
  datasets: readonly JsonObject[],
  models: readonly JsonObject[],
  setupCompleted: boolean,
  playbackProject: boolean,
): ProjectStatusBadge {
  if (!isSetUp(project, setupCompleted)) return { key: 'workspace.badge.configurable', cls: 'is-neutral' }
  if (playbackProject) return { key: 'workspace.badge.recordable', cls: 'is-ready' }
  if (modelCount(project, models) > 0) return { key: 'workspace.badge.runnable', cls: 'is-ready' }
  if (datasetCount(project, datasets) > 0) return { key: 'workspace.badge.trainable', cls: 'is-active' }
  return { key: 'workspace.badge.collectable', cls: 'is-active' }
}

export interface ProjectStep {
  label: string
  /** A route identifier of the router. */
  route: string
}

/** Texts are translation keys, or the operator's own words, which show as they are. */
export interface ProjectSuggestion {
  title: string
  desc: string
  primary: ProjectStep
  secondary?: ProjectStep
}

/**
 * Walks from setup to running and returns the first step that is still open. A remote project is
 * tested before a playback one, so it wins should both flags be set. Neither kind gets as far as
 * the datasets and models, which matter only for training projects.
 */
export function projectNextSuggestion(
  project: ProjectRecord,
  datasets: readonly JsonObject[],
  models: readonly JsonObject[],
  trainJobs: readonly JsonObject[],
  setupCompleted: boolean,
  playbackProject: boolean,
  remoteProject: boolean,
): ProjectSuggestion {
  if (!isSetUp(project, setupCompleted)) {
    const desc = remoteProject ? 'remoteDesc' : playbackProject ? 'playbackDesc' : 'desc'
    return {
      title: 'workspace.suggest.setup.title',
      desc: `workspace.suggest.setup.${desc}`,
      primary: { label: 'workspace.suggest.setup.cta', route: 'device' },
    }
  }
  if (remoteProject) {
    return {
      title: 'workspace.suggest.remote.title',
      desc: 'workspace.suggest.remote.desc',
      primary: { label: 'workspace.suggest.remote.cta', route: 'remote' },
    }
  }
  if (playbackProject) {
    return {
      title: 'workspace.suggest.playback.title',
      desc: 'workspace.suggest.playback.desc',
      primary: { label: 'workspace.suggest.playback.cta', route: 'activity' },
    }
  }
  // The task of the first dataset, else the project's description, else a translation key. A blank
  // task text also moves on to the description, hence || and not ??.
  const taskText =
    str(firstPresent(datasets[0] ?? {}, 'task_text', 'taskText'), '') ||
    str(project.description, 'workspace.suggest.defaultDesc')
  if (datasets.length === 0) {
    return {
      title: 'workspace.suggest.collect.title',
      desc: taskText,
      primary: { label: 'workspace.suggest.collect.cta', route: 'data' },
      secondary: { label: 'workspace.suggest.collect.cta2', route: 'collection' },
    }
  }
  const viewDatasets = { label: 'workspace.suggest.train.cta2', route: 'data' }
  // A succeeded training on one of these datasets is as good as a listed model. With dataset "d1"
  // alone, a job on "d2" does not count, and training is still suggested.
  if (models.length === 0 && succeededTrainings(trainJobs, datasets).length === 0) {
    return {
      title: 'workspace.suggest.train.title',
      desc: 'workspace.suggest.train.desc',
      primary: { label: 'workspace.suggest.train.cta', route: 'model' },
      secondary: viewDatasets,
    }
  }
  return {
    title: 'workspace.suggest.run.title',
    desc: taskText,
    primary: { label: 'workspace.suggest.run.cta', route: 'run' },
    secondary: viewDatasets,
  }
}

/** What a project holds; the first record of each list counts as its latest. */
export function projectAssetSummary(
  project: ProjectRecord,
  datasets: readonly JsonObject[],
  models: readonly JsonObject[],
  trainJobs: readonly JsonObject[],
  setupCompleted: boolean,
) {
  // Filtering keeps the order of the jobs, so the first training left is the latest one that
  // belongs to the project.
  const trainings = succeededTrainings(trainJobs, datasets)
  const [latestDataset] = datasets
  const [latestModel] = models
  // An empty record stands in when there is none, so that the readers below give their defaults
  // without a check of their own.
  const latestTraining = trainings[0] ?? {}
  // Counts and details may come from different sources: a project that states 3 datasets keeps
  // that number although two are listed, while the episodes are summed over those two.
  return {
    device: projectRobotTypeLabel(project),
    setupDone: isSetUp(project, setupCompleted),
    datasetCount: datasetCount(project, datasets),
    episodes: datasets.reduce((sum, dataset) => sum + episodeCount(dataset), 0),
    latestDatasetName: latestDataset
      ? str(firstPresent(latestDataset, 'dataset_name', 'datasetName', 'name', 'dataset_id', 'datasetId'))
      : null,
    latestDatasetEpisodeCount: episodeCount(latestDataset ?? {}),
    latestDatasetCreatedAt: createdAt(latestDataset ?? {}),
    trainCount: projectCount(project, ['train_count', 'trainCount'], trainings),
    latestTrainCreatedAt: createdAt(latestTraining),
    latestTrainSteps: num(firstPresent(latestTraining, 'train_steps', 'trainSteps', 'steps')),
    modelCount: modelCount(project, models),
    latestModelName: latestModel ? modelDisplayName(latestModel) : null,
  }
}

/**
 * Derived from the function, so a field added to the summary reaches its users without a second
 * declaration.
 */
export type ProjectAssetSummary = ReturnType<typeof projectAssetSummary>

function isSetUp(project: ProjectRecord, setupCompleted: boolean): boolean {
  // Either word is enough: the caller's flag, or any truthy "completed" on the project itself.
  return setupCompleted || Boolean(project.completed)
}

/** How many datasets, models and so on the project itself names; without a count, the length of the list. */
export function projectCount(project: ProjectRecord, keys: string[], records: readonly JsonObject[] = []): number {
  // The default of -1 marks a count that is missing or unreadable, so that a stated 0 still holds:
  // 0 with one record gives 0, while no count with one record gives 1.
  const count = num(firstPresent(project, ...keys), -1)
  return count >= 0 ? count : records.length
}

function datasetCount(project: ProjectRecord, datasets: readonly JsonObject[]): number {
  return projectCount(project, ['dataset_count', 'datasetCount'], datasets)
}

function modelCount(project: ProjectRecord, models: readonly JsonObject[]): number {
  return projectCount(project, ['model_count', 'modelCount'], models)
}

function succeededTrainings(trainJobs: readonly JsonObject[], datasets: readonly JsonObject[]): JsonObject[] {
  // Blank ids are left out; otherwise a job and a dataset that both lack an id would be taken for
  // a pair.
  const datasetIds = new Set(datasets.map(datasetRecordId).filter(Boolean))
  return trainJobs.filter((job) => projectTrainJobSucceeded(job) && datasetIds.has(datasetRecordId(job)))
}

function episodeCount(dataset: JsonObject): number {
  // A dataset without a count adds 0, so one bare record does not spoil the sum in the summary.
  return num(firstPresent(dataset, 'episode_count', 'episodeCount'))
}

function createdAt(record: JsonObject): string {
  // Without a time the text is empty, which projectAssetTimeText answers with its fallback.
  return str(firstPresent(record, 'created_at', 'createdAt'), '')
}
