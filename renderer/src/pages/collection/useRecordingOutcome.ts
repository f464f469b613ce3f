import { useEffect, useEffectEvent, useRef } from 'react'
import { describeTaskErrorNotice } from '../../shared/api'
import { collectionRecordingStatus } from '../../shared/arms/recording'
import { collectionDatasetId, collectionShouldAutoOpenDataset } from '../../shared/collection'
import { analyticsErrorParams, trackAnalyticsEvent } from '../../shared/desktop/analytics'
import { setupRobotHardwareId, setupRobotModel, setupRobotType } from '../../shared/device/setup'
import { cameraSetupAnalyticsParams } from '../../shared/deviceSetupFunnel'
import { useT } from '../../shared/i18n'
import { dismissToast, pushErrorToast } from '../../shared/kit/toast'
import type { JsonObject } from '../../shared/records/record'
import { collectionRecordingFrameCount } from './activeRecordingViewModel'
import { firstOptionalNumber } from './collectionRecords'
import type { RecordingWork } from './useRecordingWork'

const HANDOFF_MS = 1400
const FAILURE_TOAST_KEY = 'collection:failed'

interface RecordingOutcomeOptions {
  work: RecordingWork
  setup: JsonObject
  /** Null for a recording of which nothing is known. */
  onEnded: (recording: JsonObject | null, dataSaved: boolean) => void
  onDatasetBuilt: (datasetId: string) => void
}

export function robotAnalyticsParams(setup: JsonObject) {
  return {
    robot_id: setupRobotHardwareId(setup) || undefined,
    robot_type: setupRobotType(setup) || undefined,
    robot_model: setupRobotModel(setup, '') || undefined,
  }
}

/** Tells what became of a recording. True while a finished dataset is about to be handed over. */
export function useRecordingOutcome({ work, setup, onEnded, onDatasetBuilt }: RecordingOutcomeOptions) {
  const t = useT()
  const { activeId, startedId, lastId, state, find, look } = work
  // A recording that ended while the page or the backend was away is told, too.
  const lastActiveId = useRef(lastId)
  const lastSeen = useRef<JsonObject | null>(null)

  const tellEnd = useEffectEvent(async () => {
    const id = lastActiveId.current
    if (!id) return
    lastActiveId.current = ''
    // A stop can find the recording gone, of which the list still tells how it ended.
    if (!find(id)) await look()
    const recording = find(id)
    // The backend may have forgotten it, and its dataset can be there all the same.
    if (!recording) return onEnded(lastSeen.current, false)

    const datasetId = collectionDatasetId(recording)
    const status = collectionRecordingStatus(recording)
    const failed = ['failed', 'error', 'interrupted'].includes(status)
    const dataSaved = datasetId !== '' || (collectionRecordingFrameCount(recording) ?? 0) > 0
    const params = {
      recording_id: id,
      dataset_id: datasetId || undefined,
      ...robotAnalyticsParams(setup),
      duration_s: firstOptionalNumber(recording, 'duration_s', 'durationSec', 'duration'),
    }
    if (dataSaved) {
      trackAnalyticsEvent('data_collect_complete', {
        ...params,
        sample_count: collectionRecordingFrameCount(recording) ?? undefined,
        episode_count: firstOptionalNumber(recording, 'episode_count', 'episodeCount') ?? undefined,
        end_status: status,
        ...cameraSetupAnalyticsParams(setup),
        success: true,
      })
    } else if (failed) {
      trackAnalyticsEvent('data_collect_fail', { ...params, success: false, ...analyticsErrorParams(recording) })
    }
    // Also when some episodes were saved before: the operator must know that there will be no more.
    if (failed)
      pushErrorToast(describeTaskErrorNotice(recording, t('collection.status.failed'))!, { key: FAILURE_TOAST_KEY })
    onEnded(recording, dataSaved)
  })
  useEffect(() => {
    if (activeId) {
      lastActiveId.current = activeId
      lastSeen.current = state.active
      // What ended the one before would be read as the trouble of this one.
      dismissToast(FAILURE_TOAST_KEY)
    } else if (state.records) void tellEnd()
  }, [activeId, state.active, state.records])

  const started = find(startedId)
  const handingOver = collectionShouldAutoOpenDataset(started)
  const openDataset = () => onDatasetBuilt(collectionDatasetId(started))
  const handOver = useEffectEvent(openDataset)
  useEffect(() => {
    if (!handingOver) return
    const timer = setTimeout(() => handOver(), HANDOFF_MS)
    return () => clearTimeout(timer)
  }, [handingOver])

  return { handingOver, openDataset }
}
