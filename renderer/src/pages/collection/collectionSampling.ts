/*
 * Decides which dataset rate suits the connected arms and whether a stored rate has to be moved to
 * it. Robot and leader names give a family, the family gives a default, and the RS lock overrides
 * that default. The migration check compares this with the state read from the preferences. An
 * intent carries the family, which the payload function writes back together with the version, so
 * that later checks need not infer it from the rate. Everything here is computed from its
 * arguments; nothing is saved.
 */
import type { SetupRecord } from '../../shared/device/setup'
import { firstPresent, type JsonObject, str } from '../../shared/records/record'

/** The arms that share a default sampling rate. */
export type CollectionSamplingRobotFamily = 'soarm' | 'polvo' | 'other'

/** Frames a second. */
export const COLLECTION_DATASET_FPS_OPTIONS: readonly number[] = [15, 30, 60, 120]

/** The present defaults; the preferences keep which ones a setup has been brought to. */
export const COLLECTION_SAMPLING_DEFAULTS_MIGRATION = 'sampling-defaults-v0.7.5'

const RS_FPS = 30

/**
 * An earlier default is replaced only while the preferences do not name the present version; after
 * that, the same number counts as the operator's choice.
 */
const FAMILIES: Record<CollectionSamplingRobotFamily, { fps: number; earlierDefaults: readonly number[] }> = {
  soarm: { fps: 30, earlierDefaults: [15, 60, 120] },
  polvo: { fps: 60, earlierDefaults: [120] },
  other: { fps: 120, earlierDefaults: [] },
}

export interface CollectionSamplingMigrationState {
  /**
   * True once the preferences name the present defaults; from then on earlier defaults are left
   * alone.
   */
  legacyMigrated: boolean
  /**
   * Null when the preferences name no known family; the current rate then has to hint at one.
   */
  lastFamily: CollectionSamplingRobotFamily | null
}

/** The setup's rate has to become `targetFps`. */
export interface CollectionSamplingMigrationIntent {
  family: CollectionSamplingRobotFamily
  /**
   * Null when the setup holds no positive whole number.
   */
  currentFps: number | null
  targetFps: number
}

/** The K330 RS follower records at one rate only. */
export function collectionRsSamplingLocked(setup: SetupRecord): boolean {
  // Matches "k330 rs", "k330rs" and "halvek_k330_rs_follower", but not "k330 rsx". Only the
  // robot's fields are read, so a leader's name cannot lock the rate.
  return robotTexts(setup).some((text) => /(k330|polvo)[\s_-]*rs([\s_-]|$)/.test(text))
}

export function collectionDatasetFpsOptions(setup: SetupRecord): readonly number[] {
  return collectionRsSamplingLocked(setup) ? [RS_FPS] : COLLECTION_DATASET_FPS_OPTIONS
}

export function collectionSamplingRobotFamily(setup: SetupRecord): CollectionSamplingRobotFamily {
  const leader = texts(setup, 'leader_type', 'leaderType', 'leader_model', 'leaderModel')
  // The follower's names are tried first; the leader counts only when they fit no family. An SO
  // follower with a polvo leader is therefore soarm.
  return familyOf(robotTexts(setup)) ?? familyOf(leader) ?? 'other'
}

export function collectionCurrentDatasetFps(setup: SetupRecord): number | null {
  // A missing rate becomes NaN and fails the integer test, so it ends as null like 0, -30 or 29.5.
  const fps = Number(firstPresent(setup ?? {}, 'fps', 'datasetFps'))
  return Number.isInteger(fps) && fps > 0 ? fps : null
}

export function collectionRecommendedDatasetFps(setup: SetupRecord): number {
  // The lock comes first because an RS arm belongs to polvo, whose default of 60 it must not get.
  return collectionRsSamplingLocked(setup) ? RS_FPS : FAMILIES[collectionSamplingRobotFamily(setup)].fps
}

/** Null when the rate stays: it fits, or the operator has chosen it. */
export function collectionSamplingMigrationIntent(
  setup: SetupRecord,
  { legacyMigrated, lastFamily }: CollectionSamplingMigrationState,
): CollectionSamplingMigrationIntent | null {
  const family = collectionSamplingRobotFamily(setup)
  const currentFps = collectionCurrentDatasetFps(setup)
  const targetFps = collectionRecommendedDatasetFps(setup)
  const intent = { family, currentFps, targetFps }
  // This must precede the checks below: an RS arm at 60 whose stored family is already polvo would
  // otherwise keep its rate.
  if (collectionRsSamplingLocked(setup) && currentFps !== targetFps) return intent
  if (currentFps === null) return intent
  // The stored family wins over the hint. Neither exists for 120 without preferences, so only the
  // earlier defaults can then ask for a change.
  const familyBefore = lastFamily ?? familyImpliedBy(currentFps)
  // The target may equal the current rate here: a setup at 60 going from soarm to polvo still
  // yields an intent, so callers must not take one as proof that the rate differs.
  if (familyBefore !== null && familyBefore !== family) return intent
  // For example, SO arms at 15 imply their own family and pass the check above, then move to 30
  // because 15 is an earlier default.
  const isEarlierDefault = !legacyMigrated && FAMILIES[family].earlierDefaults.includes(currentFps)
  return isEarlierDefault && currentFps !== targetFps ? intent : null
}

export function collectionSamplingMigrationStateFromPreferences(
  preferences: JsonObject,
): CollectionSamplingMigrationState {
  const text = (...names: string[]) => str(firstPresent(preferences, ...names), '')
  const family = text('collection_sampling_robot_family', 'collectionSamplingRobotFamily').toLowerCase()
  const version = text('collection_sampling_defaults_version', 'collectionSamplingDefaultsVersion')
  // Own keys only, so a stored text such as "constructor" is not mistaken for a family.
  return {
    legacyMigrated: version === COLLECTION_SAMPLING_DEFAULTS_MIGRATION,
    lastFamily: Object.hasOwn(FAMILIES, family) ? (family as CollectionSamplingRobotFamily) : null,
  }
}

/**
 * Both fields belong together: the version ends the replacement of earlier defaults, the family
 * lets a later change of arms be noticed.
 */
export function collectionSamplingMigrationPreferencesPayload(family: CollectionSamplingRobotFamily) {
  return {
    collection_sampling_defaults_version: COLLECTION_SAMPLING_DEFAULTS_MIGRATION,
    collection_sampling_robot_family: family,
  }
}

function robotTexts(setup: SetupRecord): string[] {
  return texts(setup, 'robot_type', 'robotType', 'robot_model', 'robotModel')
}

function texts(setup: SetupRecord, ...names: string[]): string[] {
  // Lowercased here because the patterns that read these texts are written in lower case. A
  // missing field, or no setup at all, gives empty texts that match no pattern.
  return names.map((name) => str(setup?.[name], '').toLowerCase())
}

function familyOf(names: readonly string[]): CollectionSamplingRobotFamily | null {
  // Any soarm name wins over a polvo one in the same list, whatever their order.
  if (names.some((name) => /so10[01]|^so-arm$|so arm/.test(name))) return 'soarm'
  return names.some((name) => /k330|polvo/.test(name)) ? 'polvo' : null
}

/** Before the preferences kept the family, only its default told which one it was. */
function familyImpliedBy(fps: number): CollectionSamplingRobotFamily | null {
  // No rate implies "other": its default of 120 is also an earlier default of both other families,
  // so it proves nothing.
  if (fps === 15 || fps === 30) return 'soarm'
  return fps === 60 ? 'polvo' : null
}
