/*
 * Works out from the draft, the dataset list and the setup whether a recording can start, and
 * sends the start when it can. The policy carries the request that would be sent, and the gate
 * turns policy, readiness, sampling and busy into one hint. While that hint is set, start() does
 * nothing. The result of a start that was sent goes out as one analytics event, a start or a
 * failure.
 */
import { analyticsErrorParams, trackAnalyticsEvent } from '../../shared/desktop/analytics'
import {
  buildCollectionRecordingStartPolicy,
  collectionRecordingStartGate,
  collectionSetupReadiness,
  type RecordingDraft,
} from './recordingPlan'
import type { CollectionParts } from './useCollectionParts'
import type { CollectionSettings } from './useCollectionSettings'
import { robotAnalyticsParams } from './useRecordingOutcome'
import type { RecordingWork } from './useRecordingWork'

interface RecordingStartOptions {
  work: RecordingWork
  settings: CollectionSettings
  parts: CollectionParts
  draft: RecordingDraft
  /** The present sampling rate. */
  fps: number | null
  busy: boolean
}

/** Whether what was typed can be recorded now, and its start. */
export function useRecordingStart({ work, settings, parts, draft, fps, busy }: RecordingStartOptions) {
  const policy = buildCollectionRecordingStartPolicy(draft, parts.datasets.value)
  const readiness = collectionSetupReadiness(parts.setup)
  const startHint = collectionRecordingStartGate({
    busy,
    readiness,
    samplingReady: settings.samplingStatus === 'ready',
    policy,
  })

  async function start() {
    const { request } = policy
    // A hint blocks the start, and so does a policy that has no request to send. Neither is
    // tracked as a failure, since nothing was sent.
    if (startHint || !request) return
    const result = await work.startRecording(request)
    const params = {
      ...robotAnalyticsParams(settings.setup),
      episode_duration_s: request.episode_duration_s,
      rest_duration_s: request.rest_duration_s,
      success: result.ok,
    }
    if (!result.ok) {
      trackAnalyticsEvent('data_collect_fail', { ...params, ...analyticsErrorParams(result.error) })
      return
    }
    trackAnalyticsEvent('data_collect_start', {
      ...params,
      recording_id: result.recordingId,
      dataset_name: request.dataset_name,
      planned_episode_count: request.num_episodes,
      dataset_fps: fps ?? undefined,
    })
  }

  return { policy, readiness, startHint, start }
}
