/*
 * Sends analytics events for the start, the deployment and the outcome of the run that was last
 * reported as started. reportStart keeps its id, parameters and start time in a ref, and each new
 * list of runs is searched for that id. The ref is cleared once the run has ended, so later lists
 * that still contain it report nothing more.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { computeHardwareTargetId } from '../../shared/computeHardware'
import { type AnalyticsParams, analyticsErrorParams, trackAnalyticsEvent } from '../../shared/desktop/analytics'
import { setupRobotHardwareId } from '../../shared/device/setup'
import type { JsonObject } from '../../shared/records/record'
import { findRun, RUN_TERMINAL_STATUSES, runStatus } from '../../shared/run'
import type { RunSituation } from './runPlan'
import { runModelTargetId, text } from './runRecords'

interface StartedRun {
  id: string
  params: AnalyticsParams
  startedAt: number
  deployed: boolean
}

/** Reports how the runs that were started here went. */
export function useRunAnalytics(runs: readonly JsonObject[] | null) {
  // A ref, because a change here need not draw the page again. It holds a single run: a new start
  // takes the place of the former one.
  const started = useRef<StartedRun | null>(null)

  const report = useEffectEvent((listed: readonly JsonObject[]) => {
    const record = started.current
    // A run that is not listed yet leaves the record in place for the next list.
    const run = record && findRun(listed, record.id)
    if (!run) return
    // Both readings come from performance.now, so a change of the computer's clock does not
    // distort the duration.
    const params = { ...record.params, duration_ms: Math.round(performance.now() - record.startedAt) }
    const deployment = text(run, 'inference_deployment_status', 'inferenceDeploymentStatus').toLowerCase()
    // Lists keep arriving while the deployment stays ready or running; the flag limits this event
    // to one per start.
    if (!record.deployed && (deployment === 'ready' || deployment === 'running')) {
      record.deployed = true
      trackAnalyticsEvent('model_deploy_success', { ...params, success: true })
    }
    // Failed and error send the failure events, and the terminal statuses other than stopped send
    // the success events. A stopped run ends without either.
    const status = runStatus(run)
    if (status === 'failed' || status === 'error') {
      const failure = { ...params, success: false, ...analyticsErrorParams(run) }
      trackAnalyticsEvent('inference_fail', failure)
      trackAnalyticsEvent('task_run_fail', failure)
    } else if (status !== 'stopped' && RUN_TERMINAL_STATUSES.includes(status)) {
      trackAnalyticsEvent('inference_success', { ...params, success: true })
      trackAnalyticsEvent('task_run_success', { ...params, success: true })
    }
    if ([...RUN_TERMINAL_STATUSES, 'cancelled', 'canceled'].includes(status)) started.current = null
  })
  useEffect(() => {
    if (runs) report(runs)
  }, [runs])

  return {
    reportStart(situation: RunSituation, startedId: string) {
      const params = { run_id: startedId || undefined, ...startParams(situation) }
      // An arm without a model of its own is known by its type once it runs.
      const robot_model = params.robot_model ?? params.robot_type
      // Without an id there is nothing to look for in later lists, so only the start events go
      // out.
      started.current = startedId
        ? { id: startedId, params: { ...params, robot_model }, startedAt: performance.now(), deployed: false }
        : null
      // These carry robot_model as the setup has it, without the fallback that the stored
      // parameters get.
      trackAnalyticsEvent('inference_start', { ...params, success: true })
      trackAnalyticsEvent('task_run_start', { ...params, success: true })
    },
    reportStartFailure(situation: RunSituation, error: unknown) {
      // The ref is left alone, so a run that is already followed still gets its outcome reported.
      const params = { ...startParams(situation), success: false, ...analyticsErrorParams(error) }
      trackAnalyticsEvent('inference_fail', params)
      trackAnalyticsEvent('task_run_fail', params)
    },
  }
}

/**
 * Empty texts become undefined here. The fallback from robot_model to robot_type depends on it,
 * since ?? would keep an empty string.
 */
const startParams = ({ draft, model, setup, hardware }: RunSituation) => ({
  model_id: runModelTargetId(model),
  inference_mode: draft.mode,
  hardware_id: computeHardwareTargetId(hardware),
  robot_type: text(setup, 'robot_type', 'robotType') || undefined,
  robot_model: text(setup, 'robot_model', 'robotModel') || undefined,
  robot_id: setupRobotHardwareId(setup) || undefined,
})
