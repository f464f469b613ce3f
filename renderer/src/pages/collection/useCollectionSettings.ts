/*
 * Holds the settings for the next recording and saves changes to them. Each reading of the
 * sampling part goes through `migrateSampling`, which ends in `ready`, `failed` or a save of the
 * rate and the preferences. Saves put the backend's answer into `confirmedSetup` and then reload,
 * so later readings replace it. `samplingStatus` ties the parts together: it blocks a change of
 * rate while another is under way and holds back the preview switch until the rate is settled.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { api, describeApiErrorNotice } from '../../shared/api'
import { rsMitKpApiPayload, rsMitKpControlValues, rsMotionCapApiPayload } from '../../shared/device/rsMotion'
import { setupRobotType } from '../../shared/device/setup'
import type { AsyncAction } from '../../shared/hooks/useAsyncAction'
import { useDraftOf } from '../../shared/hooks/useDraftOf'
import { useT } from '../../shared/i18n'
import { dismissToast, pushErrorToast } from '../../shared/kit/toast'
import type { JsonObject } from '../../shared/records/record'
import {
  collectionRsSamplingLocked,
  collectionSamplingMigrationIntent,
  collectionSamplingMigrationPreferencesPayload,
  collectionSamplingMigrationStateFromPreferences,
  collectionSamplingRobotFamily,
} from './collectionSampling'
import {
  type CollectionRecordingEncoderSettings,
  collectionRecordingEncoderSettings,
  saveCollectionDatasetFpsSetup,
  saveCollectionPreviewPreference,
  saveCollectionRecordingEncoderSettings,
} from './collectionSettings'
import type { CollectionParts } from './useCollectionParts'

/**
 * One key for this toast, so that a later success or leaving the page can take it away.
 */
const SAMPLING_TOAST_KEY = 'collection:sampling'
const MIGRATION_RETRY_MS = 5000

/** Whether the sampling rate is known to fit the arms; no recording starts before it is "ready". */
export type CollectionSamplingMigrationStatus = 'pending' | 'saving' | 'ready' | 'failed'

interface CollectionSettingsOptions {
  action: AsyncAction
  parts: CollectionParts
  /** The next recording can be planned. */
  planning: boolean
}

/** What shapes the next recording. The screen shows only what the backend has confirmed. */
export function useCollectionSettings({ action, parts, planning }: CollectionSettingsOptions) {
  const t = useT()
  const { rsMotion, sampling } = parts
  // Null until a setup was read without a warning or a save was answered; until then the plain
  // reading is shown.
  const [confirmedSetup, setConfirmedSetup] = useState<JsonObject | null>(null)
  const [samplingStatus, setSamplingStatus] = useState<CollectionSamplingMigrationStatus>('pending')
  const [rsMitKpDraft, setRsMitKpDraft] = useDraftOf(
    rsMitKpControlValues(rsMotion.value),
    planning && !rsMotion.loading && !rsMotion.missing,
  )
  // The migration tried last, as text. It keeps the same attempt from running twice and tells a
  // late answer whether it still counts; empty means that no attempt is on record.
  const lastMigration = useRef('')

  const { value: readSetup, loading: setupLoading, missing: setupMissing } = parts.setup
  const setup = confirmedSetup ?? readSetup
  // Both are needed, since the sampling part carries a setup of its own, read together with the
  // preferences.
  const refresh = () => Promise.all([parts.setup.reload(), sampling.reload()])

  useEffect(() => {
    // A reading that is under way or incomplete leaves the last confirmed setup in place.
    if (!setupLoading && !setupMissing) setConfirmedSetup(readSetup)
  }, [readSetup, setupLoading, setupMissing])

  // As an effect event it sees the values of the latest render, without making the effect below
  // run for each of them.
  const migrate = useEffectEvent(() => void migrateSampling())
  const samplingRead = planning && !sampling.loading
  // biome-ignore lint/correctness/useExhaustiveDependencies: every reading is looked at once.
  useEffect(() => {
    if (samplingRead) migrate()
  }, [samplingRead, sampling.value, sampling.missing])

  // No recording can start without it, so a migration that failed is tried again.
  const retry = useEffectEvent(() => {
    // Without this, an unchanged reading would give the same text as before and `migrateSampling`
    // would return without trying.
    lastMigration.current = ''
    // What was read anew is looked at: the answer may only have been lost, or the operator has chosen since.
    void sampling.reload()
  })
  useEffect(() => {
    if (samplingStatus === 'ready') dismissToast(SAMPLING_TOAST_KEY)
    // With no attempt on record, as after a first reading that was unusable, there is nothing to
    // repeat and no timer is set.
    if (samplingStatus !== 'failed' || !lastMigration.current) return
    const timer = setTimeout(() => retry(), MIGRATION_RETRY_MS)
    return () => clearTimeout(timer)
  }, [samplingStatus])
  useEffect(() => () => dismissToast(SAMPLING_TOAST_KEY), [])

  /** Brings the rate to the present default of these arms, unless the operator has chosen it. */
  async function migrateSampling() {
    // This `setup` hides the outer one on purpose of the comparison: it belongs to the same
    // reading as `preferences`, while the confirmed one may be newer.
    const { setup, preferences } = sampling.value
    const isReadable = [setup, preferences].every((record) => Object.keys(record).length > 0)
    if (!isReadable || sampling.missing) {
      setSamplingStatus('failed')
      return
    }
    // The form says already that the arms come first.
    if (!setupRobotType(setup)) {
      setSamplingStatus('failed')
      return
    }
    const family = collectionSamplingRobotFamily(setup)
    const state = collectionSamplingMigrationStateFromPreferences(preferences)
    const intent = collectionSamplingMigrationIntent(setup, state)
    // Nothing is left to do only if no rate has to change and the preferences already name this
    // family of arms as migrated.
    if (!intent && state.legacyMigrated && state.lastFamily === family) {
      setSamplingStatus('ready')
      return
    }
    // One reading after the other may ask for the same.
    const migration = JSON.stringify([family, intent, state])
    // The status stays as the first attempt has set it or will set it.
    if (migration === lastMigration.current) return
    lastMigration.current = migration
    setSamplingStatus('saving')
    let rateSaved = false
    try {
      if (intent) {
        // The rate goes before the preferences: if saving it fails, they do not yet record the
        // migration as done, and a retry finds it still open.
        setConfirmedSetup(await saveCollectionDatasetFpsSetup(intent.targetFps))
        rateSaved = true
      }
      await api.updatePreferences(collectionSamplingMigrationPreferencesPayload(family))
      // During the wait a retry or another reading may have begun anew; the status then belongs to
      // that one.
      if (lastMigration.current !== migration) return
      setSamplingStatus('ready')
      void refresh()
    } catch (error) {
      if (lastMigration.current !== migration) return
      setSamplingStatus('failed')
      pushErrorToast(describeApiErrorNotice(error), { key: SAMPLING_TOAST_KEY })
      // The rate has changed although the preferences failed, so what was read before no longer
      // holds.
      if (rateSaved) void refresh()
    }
  }

  async function setDatasetFps(fps: number) {
    // While the status is `pending` or `saving`, a second save could cross the first. `failed` is
    // let through, so the operator can choose a rate even when the migration did not succeed.
    const settled = samplingStatus === 'ready' || samplingStatus === 'failed'
    if (!settled || collectionRsSamplingLocked(setup)) return
    // Taken before the save, so the preferences name the arms for which the rate was chosen.
    const family = collectionSamplingRobotFamily(setup)
    setSamplingStatus('saving')
    const saved = await action.run(
      async () => {
        // The preferences follow only once the rate is saved; an error in either step rejects the
        // whole action.
        setConfirmedSetup(await saveCollectionDatasetFpsSetup(fps))
        await api.updatePreferences(collectionSamplingMigrationPreferencesPayload(family))
      },
      t('collection.alert.fpsUpdated', { fps }),
    )
    setSamplingStatus(saved ? 'ready' : 'failed')
    // After a refusal, too: the rate from before may be as good as ever.
    void refresh()
  }

  async function changePreviewEnabled(enabled: boolean) {
    if (!planning || samplingStatus !== 'ready') return
    await action.run(
      async () => setConfirmedSetup(await saveCollectionPreviewPreference(enabled)),
      t(enabled ? 'collection.preview.updatedOn' : 'collection.preview.updatedOff'),
    )
    void refresh()
  }

  async function changeRecordingEncoderSettings(change: Partial<CollectionRecordingEncoderSettings>) {
    if (!planning) return
    // The change may hold a single field, so it is laid over the current settings and the full set
    // is saved.
    const settings = { ...collectionRecordingEncoderSettings(setup), ...change }
    await action.run(
      async () => setConfirmedSetup(await saveCollectionRecordingEncoderSettings(settings)),
      t('collection.encoder.updated'),
    )
    void refresh()
  }

  // Takes a function so that the payload is built inside the action: an error in building it goes
  // the same way as a failed request. The motion is read again only after a success.
  async function updateRsMotion(motion: () => JsonObject) {
    const saved = await action.run(async () => api.updateRsFollowerMotion(motion()), t('collection.rsMotion.updated'))
    if (saved) void rsMotion.reload()
  }

  return {
    setup,
    samplingStatus,
    rsMitKpDraft,
    setRsMitKpDraft,
    setDatasetFps,
    changePreviewEnabled,
    changeRecordingEncoderSettings,
    setRsMotionCap: (choice: string) => updateRsMotion(() => rsMotionCapApiPayload(choice)),
    saveRsMitKp: () => updateRsMotion(() => rsMitKpApiPayload(rsMitKpDraft)),
  }
}

export type CollectionSettings = ReturnType<typeof useCollectionSettings>
