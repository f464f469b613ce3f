/*
 * Turns a parsed repair diagnosis into what the screen shows: a status with its words, a short
 * summary, a plan per episode and the evidence from recording signals. Bad episodes become
 * removals and the remaining frame mismatches become trims; both meet in one map keyed by episode
 * index, from which the plan and the count in the title are drawn. The functions keep no state and
 * get their words from the translator passed in, so the same input and language give the same
 * result.
 */
import type { DatasetRepairBadEpisode, DatasetRepairDiagnosis, DatasetRepairFrameMismatch } from '../../shared/dataset'
import type { Translator } from '../../shared/i18n'

export type DatasetIntegrityStatus =
  'loading' | 'repairable' | 'healthy' | 'unsupported' | 'repaired' | 'error' | 'none'

export interface DatasetIntegrity {
  status: DatasetIntegrityStatus
  title: string
  description: string
}

/** What a repair does to one episode; null when it leaves the episode as it is. */
export interface EpisodeRepair {
  /**
   * The plan is sorted by comparing these words, so removals come first because "remove" precedes
   * "trim" in the alphabet. Renaming an action or adding one can change the order of the plan.
   */
  action: 'remove' | 'trim'
  label: string
  reason: string
}

export interface DatasetRepairPlanItem extends EpisodeRepair {
  /**
   * Action and index together, such as "remove-2". It is unique within a plan because the map
   * holds one repair for each index.
   */
  key: string
  /**
   * Counted from 1 for the reader, while the key keeps the index from 0: index 2 is shown as
   * episode 3.
   */
  episodeLabel: string
}

interface RepairInput {
  t: Translator
  diagnosis: DatasetRepairDiagnosis | null
  loading: boolean
  /** Why the diagnosis could not be read. */
  error: string
  /**
   * Null when the total is not known. The summary then says that the result is pending instead of
   * subtracting from a made-up number.
   */
  episodeTotal: number | null
}

export type DatasetRepairViewModel = ReturnType<typeof buildDatasetRepairViewModel>

export function buildDatasetRepairViewModel({ t, diagnosis, loading, error, episodeTotal }: RepairInput) {
  const removed = diagnosis?.badEpisodes ?? []
  const trimmed = remainingMismatches(diagnosis)
  // The verdict can also be null, when there is none, and that must not pass for a yes.
  const canRepair = diagnosis?.repairable === true
  const removedCount = removed.length
  const trimmedCount = trimmed.length
  const repairs = new Map<number, EpisodeRepair>()
  for (const episode of trimmed) repairs.set(episode.episodeIndex, trimRepair(episode, t))
  // Set after the trims, so that a removal would win if both named the same index.
  for (const episode of removed) repairs.set(episode.episodeIndex, removeRepair(episode, t))
  // A removed episode counts with all its recorded frames, a trimmed one only with what exceeds
  // its target. Unknown counts add 0, and so does a recording that is too short: 290 against 300
  // must not cancel out the 10 saved by 310 against 300. At a sum of 0 the summary leaves the row
  // out.
  const fewerFrames =
    removed.reduce((sum, { frameCount }) => sum + (frameCount ?? 0), 0) +
    trimmed.reduce((sum, { length, targetLength }) => sum + Math.max(0, (length ?? 0) - targetLength), 0)

  return {
    canRepair,
    /** By the episode's index. */
    repairs,
    integrity: integrityOf({ t, diagnosis, loading, error, canRepair, repairs, removedCount, trimmedCount }),
    summary: [
      {
        label: t('data.integrity.modal.result'),
        value:
          episodeTotal === null
            ? t('data.integrity.modal.resultPending')
            : t('data.integrity.modal.episodeResult', {
                source: episodeTotal,
                result: Math.max(0, episodeTotal - removedCount),
              }),
      },
      {
        label: t('data.integrity.modal.actions'),
        value: t('data.integrity.modal.actionCounts', { remove: removedCount, trim: trimmedCount }),
      },
      ...(fewerFrames > 0
        ? [
            {
              label: t('data.integrity.modal.frames'),
              value: t('data.integrity.modal.frameReduction', { count: fewerFrames }),
            },
          ]
        : []),
    ],
    // What goes comes first, each in the order of the episodes.
    plan: [...repairs]
      .sort(([one, { action }], [other, next]) => action.localeCompare(next.action) || one - other)
      .map(
        ([index, repair]): DatasetRepairPlanItem => ({
          key: `${repair.action}-${index}`,
          episodeLabel: t('data.qualityFilter.episode', { index: index + 1 }),
          ...repair,
        }),
      ),
    evidence: evidenceOf(diagnosis, t),
  }
}

/** An episode that goes altogether is not trimmed as well. */
function remainingMismatches(diagnosis: DatasetRepairDiagnosis | null): DatasetRepairFrameMismatch[] {
  // Without a diagnosis the set is built from undefined, which gives an empty set and no error.
  const removed = new Set(diagnosis?.badEpisodes.map(({ episodeIndex }) => episodeIndex))
  return diagnosis?.frameMismatches.filter(({ episodeIndex }) => !removed.has(episodeIndex)) ?? []
}

/**
 * Both numbers are needed for the reason that compares them. The test is against null, so an
 * episode with 0 frames still gets that reason and not the general one about damage.
 */
function removeRepair({ frameCount, expectedFrameCount }: DatasetRepairBadEpisode, t: Translator): EpisodeRepair {
  return {
    action: 'remove',
    label: t('data.integrity.action.remove'),
    reason:
      frameCount !== null && expectedFrameCount !== null
        ? t('data.integrity.reason.lowFrames', { actual: frameCount, expected: expectedFrameCount })
        : t('data.integrity.reason.damaged'),
  }
}

function trimRepair({ length, targetLength }: DatasetRepairFrameMismatch, t: Translator): EpisodeRepair {
  return {
    action: 'trim',
    label: t('data.integrity.action.trim'),
    reason:
      length !== null
        ? t('data.integrity.reason.frameMismatch', { actual: length, target: targetLength })
        : t('data.integrity.reason.frameMismatchGeneric', { target: targetLength }),
  }
}

/**
 * The order of the checks is the precedence: loading, error, repairable, no verdict, and only then
 * the status word. A diagnosis still held from before is thus hidden while a new one loads or
 * after reading has failed.
 */
function integrityOf({
  t,
  diagnosis,
  loading,
  error,
  canRepair,
  repairs,
  removedCount,
  trimmedCount,
}: Omit<RepairInput, 'episodeTotal'> & {
  canRepair: boolean
  repairs: ReadonlyMap<number, EpisodeRepair>
  removedCount: number
  trimmedCount: number
}): DatasetIntegrity {
  if (loading) {
    return {
      status: 'loading',
      title: t('data.integrity.checking'),
      description: t('data.integrity.checkingDescription'),
    }
  }
  // The error text is passed on as it came; only the title is translated.
  if (error) return { status: 'error', title: t('data.integrity.errorTitle'), description: error }
  if (canRepair) {
    return {
      status: 'repairable',
      title: t('data.integrity.repairableTitle', { count: repairs.size }),
      description:
        removedCount > 0 && trimmedCount > 0
          ? t('data.integrity.repairableBoth', { remove: removedCount, trim: trimmedCount })
          : removedCount > 0
            ? t('data.integrity.repairableRemove', { count: removedCount })
            : t('data.integrity.repairableTrim', { count: trimmedCount }),
    }
  }
  // Undefined without a diagnosis and empty when the status is blank. Both are falsy, which the
  // next check relies on.
  const status = diagnosis?.status.toLowerCase()
  // Without a verdict, nothing has been found sound.
  if (!diagnosis || (!status && diagnosis.repairable === null)) return { status: 'none', title: '', description: '' }
  // Narrowed to three words because the translation keys below are built from them, so a further
  // verdict needs a Title and a Description text of its own. Any other status that gets this far
  // reads as healthy.
  const verdict = status === 'unsupported' || status === 'repaired' ? status : 'healthy'
  return {
    status: verdict,
    title: t(`data.integrity.${verdict}Title`),
    description: t(`data.integrity.${verdict}Description`),
  }
}

/**
 * The order of the entries is the order in which the evidence is listed.
 */
const SIGNALS = {
  dropped_frames: 'data.integrity.signal.droppedFrames',
  encoder_queue_full_events: 'data.integrity.signal.encoderQueue',
  episode_drop_events: 'data.integrity.signal.episodeDrops',
  slow_loop_warnings: 'data.integrity.signal.slowLoop',
} as const

/**
 * A signal that is missing or 0 is dropped, so the result is an empty string when nothing was
 * reported.
 */
function evidenceOf(diagnosis: DatasetRepairDiagnosis | null, t: Translator): string {
  return Object.entries(SIGNALS)
    .map(([signal, key]) => ({ key, count: diagnosis?.signals[signal] ?? 0 }))
    .filter(({ count }) => count > 0)
    .map(({ key, count }) => t(key, { count }))
    .join(t('data.episode.issueSeparator'))
}
