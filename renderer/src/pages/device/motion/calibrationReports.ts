/*
 * Turns calibration jobs into analytics events: one at the start, and one of two at the end. Both
 * reports build on the same job parameters, so the events of one job share its calibration id.
 */
import { type AnalyticsParams, analyticsErrorParams, trackAnalyticsEvent } from '../../../shared/desktop/analytics'
import { type SetupRecord, setupRobotModel, setupRobotType } from '../../../shared/device/setup'
import { calibrationIsCompleted, calibrationJobId, calibrationMode } from '../../../shared/device/workflowRecords'
import type { JsonObject } from '../../../shared/records/record'

function jobParams(projectId: string, job: JsonObject): AnalyticsParams {
  return {
    project_id: projectId || undefined,
    calibration_id: calibrationJobId(job),
    calibration_mode: calibrationMode(job) || undefined,
  }
}

/**
 * The mode comes after the spread and so replaces the shared one: a start without a mode counts as
 * 'manual', whereas at the end it stays undefined.
 */
export function reportCalibrationStart(projectId: string, job: JsonObject): void {
  trackAnalyticsEvent('calibration_start', {
    ...jobParams(projectId, job),
    calibration_mode: calibrationMode(job) || 'manual',
  })
}

export function reportCalibrationEnd(projectId: string, setup: SetupRecord, job: JsonObject, durationMs: number): void {
  const params = {
    ...jobParams(projectId, job),
    robot_type: setupRobotType(setup) || undefined,
    robot_model: setupRobotModel(setup, '') || undefined,
    duration_ms: Math.round(durationMs),
  }
  // Whatever is not completed counts as a failure, a stopped job included.
  if (calibrationIsCompleted(job)) trackAnalyticsEvent('calibration_success', { ...params, success: true })
  else trackAnalyticsEvent('calibration_fail', { ...params, success: false, ...analyticsErrorParams(job.error) })
}
