import { useEffect, useEffectEvent, useState } from 'react'
import { ApiError, api } from '../../shared/api'
import { delay } from '../../shared/api/delay'
import { findUntil, leavesDoubt } from '../../shared/api/writeOrFind'
import { analyticsErrorParams, trackAnalyticsEvent } from '../../shared/desktop/analytics'
import { useT } from '../../shared/i18n'
import { pushToast } from '../../shared/kit/toast'
import { asRecord, type JsonObject } from '../../shared/records/record'
import { useToldAction } from '../../shared/useToldAction'
import { modelDatasetId } from './modelRecord'
import { trainingStartPayload } from './trainingHardware'
import { isObservedTrainingJob, jobId, jobTotalSteps, type TrainingMode } from './trainingJob'
import { SHOW_LIMIT_MS, useStartUnderWay, whileStarting } from './trainingStart'
import type { ModelTrainingJobWorkspace } from './useModelTrainingJobWorkspace'
import type { TrainingForm } from './useTrainingForm'
import { readTrainingJobs, type TrainingJobLists } from './useTrainingJobLists'

const STARTS = { local: api.startLocalTrainJob, cloud: api.startCloudTrainJob }

interface TrainingStartOptions {
  form: TrainingForm
  jobs: ModelTrainingJobWorkspace
  lists: TrainingJobLists
  /** Other work keeps a training from being started. */
  blocked: boolean
}

/** From the press to the training at work. Nobody pays for a second one because the answer about the first was lost. */
export function useTrainingStart({ form, jobs, lists, blocked }: TrainingStartOptions) {
  const t = useT()
  const action = useToldAction('model-training-start')
  const isUnderWay = useStartUnderWay()
  const busy = blocked || action.busy || isUnderWay
  const [asked, setAsked] = useState(false)
  const { mode, dataset, datasetId, hardware, hardwareId, policy, trainSteps, price, obstacle } = form
  const isAtWork = jobs.observed !== null
  // Money is asked for only by a press: what was taken back, as by the end of a session, does not come back by itself.
  if (asked && (isAtWork || !dataset || !hardware || !trainSteps)) setAsked(false)

  const forgetError = useEffectEvent(() => action.setError(''))
  const hasFailed = action.error !== ''
  // It has begun after all, or another one has, and then the screen says so itself.
  useEffect(() => {
    if (isAtWork && hasFailed) forgetError()
  }, [isAtWork, hasFailed])

  async function send(body: JsonObject, place: TrainingMode, usedHardwareId: string) {
    const context = { datasetId, policyType: String(body.policy_type), hardwareId: usedHardwareId }
    const event = {
      training_mode: place,
      dataset_id: datasetId,
      policy_type: context.policyType,
      hardware_id: usedHardwareId,
    }
    const isActive = (job: JsonObject) => isObservedTrainingJob(job, place)
    const isThis = (job: JsonObject) =>
      isActive(job) && modelDatasetId(job) === datasetId && (jobTotalSteps(job) ?? trainSteps) === trainSteps
    let started: JsonObject = {}
    const result = await action.runResult(() =>
      whileStarting(async () => {
        // One may have begun in another window since the list was read, and two would both be paid.
        if ((await readTrainingJobs[place]()).some(isActive)) {
          void lists.reloadSilently(place)
          throw new Error(t('model.activeConflict'))
        }
        const answer = STARTS[place](body)
        const end = answer.catch(async (error) => {
          if (leavesDoubt(error)) await delay(SHOW_LIMIT_MS[place])
        })
        // The job may be at work, and wait to be stopped, long before the answer is here or without one.
        const found = await findUntil(end, async () => (await readTrainingJobs[place]()).find(isThis))
        started = found ?? asRecord(await answer)
      }),
    )
    if (!result.ok) {
      const { error } = result
      if (error instanceof ApiError && (error.code === 1202 || error.errorName === 'account.credits.insufficient')) {
        pushToast(t('model.hardware.insufficientCredits'), 'warning')
        void price.renew()
      }
      trackAnalyticsEvent('training_fail', { ...event, success: false, ...analyticsErrorParams(error) })
      return
    }
    jobs.registerStartedJob(started, place, context)
    trackAnalyticsEvent('training_start', {
      ...event,
      training_job_id: jobId(started) || undefined,
      train_steps: trainSteps ?? undefined,
      success: true,
    })
    pushToast(t(place === 'cloud' ? 'model.alert.cloudStarted' : 'model.alert.localStarted'))
    await lists.reloadSilently(place)
  }

  function start({ confirmed = false } = {}) {
    if (busy) return
    if (obstacle || !hardware || !trainSteps) {
      pushToast(obstacle, 'warning')
      return
    }
    if (mode === 'cloud') {
      if (!confirmed) {
        // Prices and balances move: what is agreed to is always the price of this moment.
        void price.renew()
        setAsked(true)
        return
      }
      if (!price.ready) {
        pushToast(t('model.hardware.budgetUnavailable'), 'warning')
        return
      }
    }
    setAsked(false)
    const { batchSize, advanced } = form
    const body = trainingStartPayload({ mode, datasetId, policy, trainSteps, hardwareId, hardware, batchSize })
    void send({ ...body, ...(mode === 'cloud' && advanced && { debug_advanced: true }) }, mode, hardwareId)
  }

  return {
    busy,
    canStart: !obstacle && !busy && !lists[mode].loading,
    confirming: asked,
    canConfirm: !obstacle && !busy && price.ready,
    cancelConfirmation: () => setAsked(false),
    start,
    /** The one training that is started from its own dialog: on this computer, whatever the form has selected. */
    startGr00t() {
      if (busy || !dataset || !trainSteps) return
      const body = { dataset_id: datasetId, policy_type: 'gr00t_n1_7', train_steps: trainSteps }
      void send({ ...body, hardware_id: 'local', gpu_type: '' }, 'local', 'local')
    },
  }
}

export type TrainingStart = ReturnType<typeof useTrainingStart>
