/*
 * Joins the training hooks into one view and hands their results to the form, the current job, the
 * history and the dialogs. The hooks run in the order of their needs: jobs is built on lists, form
 * on parts, jobs and lists, and start on form, jobs and lists. Sections report presses back to
 * those hooks, so this component holds no state itself. The dialogs are mounted only while their
 * hook says they are open.
 */
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useT } from '../../shared/i18n'
import { dropSecondClick } from '../../shared/kit/Button'
import { useActionToastFeedback } from '../../shared/kit/toast'
import { ModelGr00tPreparationModal } from './ModelGr00tPreparationModal'
import { ModelTrainingJobConfirmModal } from './ModelTrainingJobConfirmModal'
import { ModelTrainingStartConfirmModal } from './ModelTrainingStartConfirmModal'
import { TrainingCurrentJobSection } from './TrainingCurrentJobSection'
import { TrainingFormSection } from './TrainingFormSection'
import { TrainingHistorySection } from './TrainingHistorySection'
import { TrainingLogModal } from './TrainingLogModal'
import { buildTrainingCurrentJobViewModel } from './trainingCurrentJobViewModel'
import { trainingHistoryEntries, trainingHistoryRows } from './trainingHistoryViewModel'
import { type TrainingJobTarget, trainingLossMetricsFromEvidence } from './trainingJob'
import { trainingLogModalViewModel } from './trainingLogModalViewModel'
import { useGr00tPreparation } from './useGr00tPreparation'
import { useModelTrainingJobWorkspace } from './useModelTrainingJobWorkspace'
import { useTrainingForm } from './useTrainingForm'
import { useTrainingJobLists } from './useTrainingJobLists'
import { useTrainingParts } from './useTrainingParts'
import { useTrainingStart } from './useTrainingStart'

/**
 * Trains policies on recorded datasets, on this computer or on a rented GPU. What is at work shows at once, whatever
 * the form still waits for.
 */
export function ModelTraining({ onOpenCloudAuth }: { onOpenCloudAuth: () => void }) {
  const t = useT()
  const parts = useTrainingParts()
  const lists = useTrainingJobLists()
  // One action is shared: the GR00T preparation runs through it, its outcome goes to the toast,
  // and while it is busy start is blocked.
  const action = useAsyncAction()
  useActionToastFeedback(action.errorNotice, action.message, { key: 'model-training-action-feedback' })
  const jobs = useModelTrainingJobWorkspace(lists)
  const form = useTrainingForm({ parts, jobs, lists })
  const gr00t = useGr00tPreparation(action)
  const start = useTrainingStart({ form, jobs, lists, blocked: action.busy })

  const { target, job, evidence } = jobs
  const metrics = trainingLossMetricsFromEvidence(evidence?.detail, job, evidence?.logs)
  // True until both lists are read. It does not hold back a job already known, because the current
  // job section looks at its view model before its loading flag.
  const jobsLoading = lists.local.loading || lists.cloud.loading
  const entries = trainingHistoryEntries(lists.local.jobs, lists.cloud.jobs)
  // The form section prints unread and unavailable itself, so the job card then says just
  // "unavailable" instead of repeating the text. Other obstacles are passed on in full. The test
  // for an empty obstacle comes first, since an empty one could equal an empty unread and make an
  // idle card claim that something is unavailable.
  const isToldByForm = form.obstacle !== '' && [form.unread, form.unavailable].includes(form.obstacle)
  // Empty unless both a target and its job are there; the section then draws its loading or idle
  // card. Its runHref also decides whether the form's start button is the primary one.
  const current = target && job && buildTrainingCurrentJobViewModel(job, target.mode, metrics, t)

  // The loading, idle and job cards share the class training-job, so the query does not depend on
  // the chosen job being drawn already. With "nearest" nothing moves if the header is in view.
  function open(past: TrainingJobTarget) {
    jobs.select(past)
    // In a long history it opens above what is seen, unless a training at work has that place.
    if (!jobs.observed) document.querySelector('.training-job > header')?.scrollIntoView({ block: 'nearest' })
  }

  // dropSecondClick listens in the capture phase, so it gets a click in the jobs column before the
  // button inside does. The history gets a list of read errors without empty entries: the local
  // error as it is, the cloud error as a general text.
  return (
    <div className="training">
      <h1 className="visually-hidden">{t('model.title')}</h1>
      <TrainingFormSection
        form={form}
        start={start}
        isNext={!current?.runHref}
        onOpenCloudAuth={onOpenCloudAuth}
        onPrepareGr00t={gr00t.open}
      />
      <div className="training__jobs" onClickCapture={dropSecondClick}>
        <TrainingCurrentJobSection
          viewModel={current}
          loading={jobsLoading || form.loading !== null}
          obstacle={isToldByForm ? t('common.unavailable') : form.obstacle}
          idleTrainSteps={form.trainSteps}
          refreshing={jobs.refreshing}
          stopping={jobs.stopping}
          canRefresh={jobs.canRefresh}
          canStop={jobs.canStop}
          onRefresh={jobs.refresh}
          onRequestStop={jobs.askToStop}
          onOpenLogs={() => jobs.setLogsOpen(true)}
        />
        <TrainingHistorySection
          rows={trainingHistoryRows(entries, jobs.selected, parts.datasets.value, t)}
          loading={jobsLoading}
          unread={[lists.local.error, lists.cloud.error && t('common.apiUnavailable')].filter(Boolean)}
          onSelect={open}
          onDelete={jobs.askToDelete}
        />
      </div>
      {gr00t.isOpen && (
        <ModelGr00tPreparationModal
          gr00t={gr00t}
          busy={action.busy}
          canTrain={!jobs.observed && !lists.local.error && form.dataset !== null && form.trainSteps !== null}
          onStartTraining={() => {
            // The preparation dialog is closed first, so it is gone whatever becomes of the start.
            gr00t.close()
            start.startGr00t()
          }}
        />
      )}
      {jobs.logsOpen && target && (
        <TrainingLogModal
          log={trainingLogModalViewModel(target, job, evidence, parts.datasets.value, t)}
          onClose={() => jobs.setLogsOpen(false)}
        />
      )}
      {start.confirming && <ModelTrainingStartConfirmModal form={form} start={start} />}
      {jobs.confirmation && (
        <ModelTrainingJobConfirmModal
          {...jobs.confirmation}
          onClose={jobs.closeConfirmation}
          onConfirm={jobs.confirm}
        />
      )}
    </div>
  )
}
