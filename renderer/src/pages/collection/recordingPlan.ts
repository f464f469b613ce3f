/*
 * Decides whether a recording can be started and what is sent for it. The typed draft goes through
 * `buildCollectionRecordingStartPolicy`, which yields either a request or the first error;
 * `collectionRecordingStartGate` then ranks that error below a busy page, the state of the setup
 * and the sampling rate. The functions keep no state, so the same input gives the same answer.
 */
import type { Part } from '../../shared/hooks/usePart'
import type { TranslationKey } from '../../shared/i18n'
import { asRecord, firstPresent, type JsonObject, str } from '../../shared/records/record'

/** What the operator has typed for the next recording. */
export interface RecordingDraft {
  datasetName: string
  taskText: string
  numEpisodes: string
  episodeDuration: string
  restDuration: string
}

/** The backend takes no more for one recording. */
const MOST_EPISODES = 10_000

/**
 * Taken from the translation keys, so an error without a text does not compile.
 */
type PlanError = Extract<TranslationKey, `collection.error.${string}`>
type StartHint =
  PlanError | Extract<TranslationKey, `collection.startDisabled.${string}` | 'collection.readiness.checkUnavailable'>

export type CollectionReadinessReason = 'loading' | 'ready' | 'setup_missing' | 'setup_unavailable'

export function collectionSetupReadiness({
  value: setup,
  loading,
  missing,
}: Pick<Part<JsonObject>, 'value' | 'loading' | 'missing'>): CollectionReadinessReason {
  // Loading comes first, since a value that is still being read says nothing about the setup.
  if (loading) return 'loading'
  if (missing || Object.keys(setup).length === 0) return 'setup_unavailable'
  // Both must be the boolean true; a missing field or the text `'true'` means that the setup is
  // not finished.
  return setup.configured === true && setup.completed === true ? 'ready' : 'setup_missing'
}

/** Whether a recording can be started from what was typed, and if not, why. */
export function buildCollectionRecordingStartPolicy(draft: RecordingDraft, datasets: readonly JsonObject[]) {
  const datasetName = draft.datasetName.trim()
  const taskText = draft.taskText.trim()
  const numEpisodes = positiveWholeNumber(draft.numEpisodes)
  const episodeDuration = positiveWholeNumber(draft.episodeDuration)
  const restDuration = positiveWholeNumber(draft.restDuration)
  // An empty name is left out here, or it would match a dataset without a name and be reported as
  // a duplicate.
  const duplicateDataset = datasetName !== '' && datasets.some((dataset) => isNamed(dataset, datasetName))
  // An unreadable number counts as 0 here, so it is reported as not positive and never as too
  // many. 10000 still passes, 10001 does not.
  const tooManyEpisodes = (numEpisodes ?? 0) > MOST_EPISODES

  // In the order in which the operator is told.
  const failures: [boolean, PlanError][] = [
    [duplicateDataset, 'collection.error.datasetDuplicate'],
    [datasetName === '', 'collection.error.datasetNameRequired'],
    [taskText === '', 'collection.error.taskRequired'],
    [numEpisodes === null, 'collection.error.episodesPositive'],
    [tooManyEpisodes, 'collection.error.tooManyEpisodes'],
    [episodeDuration === null, 'collection.error.durationPositive'],
    [restDuration === null, 'collection.error.restPositive'],
  ]
  // `request` depends on this alone: it is null as soon as one check fails, so its numbers cannot
  // be null when it is sent.
  const firstErrorKey = failures.find(([failed]) => failed)?.[1] ?? null
  return {
    duplicateDataset,
    numEpisodesValid: numEpisodes !== null,
    tooManyEpisodes,
    episodeDurationValid: episodeDuration !== null,
    restDurationValid: restDuration !== null,
    firstErrorKey,
    request: firstErrorKey
      ? null
      : {
          task_text: taskText,
          dataset_name: datasetName,
          num_episodes: numEpisodes,
          episode_duration_s: episodeDuration,
          rest_duration_s: restDuration,
          resume_dataset_id: null,
        },
  }
}

export type CollectionRecordingStartPolicy = ReturnType<typeof buildCollectionRecordingStartPolicy>

interface StartConditions {
  busy: boolean
  readiness: CollectionReadinessReason
  samplingReady: boolean
  /**
   * The gate needs no more of the policy than its first error.
   */
  policy: Pick<CollectionRecordingStartPolicy, 'firstErrorKey'>
}

/** Why a recording cannot be started now; null when it can. */
export function collectionRecordingStartGate(conditions: StartConditions): StartHint | null {
  const { busy, readiness, samplingReady, policy } = conditions
  if (busy) return 'collection.startDisabled.busy'
  if (readiness === 'setup_unavailable') return 'collection.readiness.checkUnavailable'
  if (readiness === 'setup_missing') return 'collection.startDisabled.setup'
  // A setup that is still loading shares the hint of a sampling rate that is not ready.
  if (readiness === 'loading' || !samplingReady) return 'collection.startDisabled.sampling'
  // A wrong number is marked where it stands.
  return policy.firstErrorKey?.endsWith('Positive') ? 'collection.startDisabled.form' : policy.firstErrorKey
}

/**
 * Gives null for whatever is not a whole number from 1 to the largest safe integer.
 */
function positiveWholeNumber(typed: string): number | null {
  const text = typed.trim()
  const number = Number(text)
  // The digits are tested as well because `Number` takes more than the form should: `''` gives 0,
  // `1e3` gives 1000 and `0x10` gives 16. `007` passes as 7.
  return /^[0-9]+$/.test(text) && Number.isSafeInteger(number) && number > 0 ? number : null
}

function isNamed(dataset: JsonObject, name: string): boolean {
  // The first name that is present decides, and the ids serve only records without one. Case is
  // ignored, so `pick-cube` collides with `Pick-Cube`.
  const known = firstPresent(asRecord(dataset), 'dataset_name', 'datasetName', 'name', 'dataset_id', 'datasetId', 'id')
  return str(known, '').toLowerCase() === name.toLowerCase()
}
