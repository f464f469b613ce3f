import { useCallback, useRef } from 'react'
import { useCloudAccount } from '../../app/contexts/CloudAccountContext'
import { api } from '../../shared/api'
import { hasResourceWarning, loadOptionalResources } from '../../shared/api/tolerant'
import { useAsyncAction } from '../../shared/hooks/useAsyncAction'
import { useResource } from '../../shared/hooks/useResource'
import { useT } from '../../shared/i18n'
import { ScreenPlaceholder } from '../../shared/kit/ScreenPlaceholder'
import { useActionToastFeedback } from '../../shared/kit/toast'
import { asRecord, type JsonObject } from '../../shared/records/record'
import { ModelGr00tPreparationModal } from './ModelGr00tPreparationModal'
import { ModelTrainingJobConfirmModal } from './ModelTrainingJobConfirmModal'
import { ModelTrainingStartConfirmModal } from './ModelTrainingStartConfirmModal'
import { modelListItems, trainingDatasetOptions } from './modelRecord'
import { TrainingCurrentJobSection } from './TrainingCurrentJobSection'
import { TrainingFormSection } from './TrainingFormSection'
import { TrainingHistorySection } from './TrainingHistorySection'
import { TrainingLogModal } from './TrainingLogModal'
import { buildTrainingCurrentJobViewModel } from './trainingCurrentJobViewModel'
import { trainingHistoryEntries, trainingHistoryRows } from './trainingHistoryViewModel'
import { trainingLossMetricsFromEvidence } from './trainingJob'
import { trainingLogModalViewModel } from './trainingLogModalViewModel'
import { useGr00tPreparation } from './useGr00tPreparation'
import { useModelTrainingJobWorkspace } from './useModelTrainingJobWorkspace'
import { type TrainingPageData, useTrainingForm } from './useTrainingForm'

/** Trains policies on recorded datasets, on this computer or on a rented GPU. */
export function ModelTraining({ onOpenCloudAuth }: { onOpenCloudAuth: () => void }) {
  const t = useT()
  const { data, error, reload } = useResource(loadTrainingPage, [])
  const lists = useTrainingJobLists()
  if (!data) return <ScreenPlaceholder title={t('model.title')} error={error} onRetry={reload} />
  return <TrainingWorkbench data={data} lists={lists} onOpenCloudAuth={onOpenCloudAuth} />
}

/** A list that is missing only takes away what needs it. */
async function loadTrainingPage(): Promise<TrainingPageData> {
  const page = await loadOptionalResources(
    {
      datasets: api.getDatasets,
      computeHardware: api.getComputeHardware,
      cloudModels: api.getCloudTrainingModels,
      setup: api.getSetup,
    },
    { datasets: [], computeHardware: [], cloudModels: [], setup: {} },
  )
  return {
    datasets: trainingDatasetOptions(modelListItems(page, 'datasets')),
    computeHardware: modelListItems(page, 'computeHardware'),
    cloudModels: modelListItems(page, 'cloudModels'),
    setup: asRecord(page.setup),
    warnings: page.warnings,
  }
}

interface TrainingWorkbenchProps {
  data: TrainingPageData
  lists: ReturnType<typeof useTrainingJobLists>
  onOpenCloudAuth: () => void
}

function TrainingWorkbench({ data, lists, onOpenCloudAuth }: TrainingWorkbenchProps) {
  const t = useT()
  const action = useAsyncAction()
  useActionToastFeedback(action.errorNotice, action.message, { key: 'model-training-action-feedback' })
  const jobs = useModelTrainingJobWorkspace({ action, ...lists })
  const form = useTrainingForm({
    data,
    jobs,
    jobsLoading: lists.loading,
    jobWarnings: lists.warnings,
    action,
    reloadTrainingJobsSilently: lists.reloadTrainingJobsSilently,
  })
  const gr00t = useGr00tPreparation(action)

  const { target, job, evidence } = jobs
  const metrics = trainingLossMetricsFromEvidence(evidence?.detail, job, evidence?.logs)
  const entries = trainingHistoryEntries(lists.localJobs, lists.cloudJobs)
  return (
    <div className="training">
      <h1 className="visually-hidden">{t('model.title')}</h1>
      <TrainingFormSection
        form={form}
        busy={action.busy && !jobs.confirmation && !form.savingHardware}
        onOpenCloudAuth={onOpenCloudAuth}
        onPrepareGr00t={gr00t.open}
      />
      <div className="training__jobs">
        <TrainingCurrentJobSection
          viewModel={target && job && buildTrainingCurrentJobViewModel(job, target.mode, metrics, t)}
          loading={lists.loading}
          idleTrainSteps={form.trainSteps}
          busy={action.busy}
          canRefresh={jobs.canRefresh}
          canStop={jobs.canStop}
          onRefresh={jobs.refresh}
          onRequestStop={jobs.askToStop}
          onOpenLogs={() => jobs.setLogsOpen(true)}
        />
        <TrainingHistorySection
          rows={trainingHistoryRows(entries, jobs.selected, data.datasets, t)}
          loading={lists.loading}
          incomplete={lists.incomplete}
          onSelect={jobs.select}
          onDelete={jobs.askToDelete}
        />
      </div>
      {gr00t.isOpen && (
        <ModelGr00tPreparationModal
          gr00t={gr00t}
          busy={action.busy}
          canTrain={!jobs.observed && !form.localJobsUnavailable && form.dataset !== null && form.trainSteps !== null}
          onStartTraining={() => {
            gr00t.close()
            form.startGr00t()
          }}
        />
      )}
      {jobs.logsOpen && target && (
        <TrainingLogModal
          log={trainingLogModalViewModel(target, job, evidence, t)}
          onClose={() => jobs.setLogsOpen(false)}
        />
      )}
      {form.confirming && <ModelTrainingStartConfirmModal form={form} />}
      {jobs.confirmation && (
        <ModelTrainingJobConfirmModal
          {...jobs.confirmation}
          busy={action.busy}
          onClose={jobs.closeConfirmation}
          onConfirm={jobs.confirm}
        />
      )}
    </div>
  )
}

/** The jobs of both places. A list that cannot be read again stays as it was: its jobs have not gone. */
function useTrainingJobLists() {
  const { authenticated, sessionStatus, accountRevision } = useCloudAccount()
  const cloudEnabled = sessionStatus === 'ready' && authenticated
  const known = useRef<{ localJobs: JsonObject[]; cloudJobs: JsonObject[] }>({ localJobs: [], cloudJobs: [] })
  const { data, status, reload } = useResource(async () => {
    const page = await loadOptionalResources(
      { localJobs: api.getLocalTrainJobs, cloudJobs: async () => (cloudEnabled ? api.getCloudTrainJobs() : []) },
      { localJobs: null, cloudJobs: null },
    )
    known.current = {
      localJobs: page.localJobs === null ? known.current.localJobs : modelListItems(page, 'localJobs'),
      cloudJobs: page.cloudJobs === null ? known.current.cloudJobs : modelListItems(page, 'cloudJobs'),
    }
    return { ...known.current, warnings: page.warnings }
  }, [cloudEnabled, accountRevision])
  const warnings = data?.warnings ?? []
  return {
    localJobs: data?.localJobs ?? [],
    cloudJobs: data?.cloudJobs ?? [],
    warnings,
    incomplete: hasResourceWarning(warnings, 'localJobs') || hasResourceWarning(warnings, 'cloudJobs'),
    loading: status === 'loading' || status === 'idle',
    reloadTrainingJobsSilently: useCallback(() => reload({ silent: true }), [reload]),
  }
}
