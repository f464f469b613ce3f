/*
 * Builds two finished training tasks, one local and one in the cloud, around a single dataset.
 * Both start from the same data, which the cloud one overrides in part, and both get their phases
 * from one helper.
 */
import { trainingPhases } from '../library/training'
import type { Dataset, Task, TrainingData } from '../world/world'

const HOUR_MS = 3600 * 1000

/** What the established workbench has trained, the latest first. */
export function pastTrainings(datasets: readonly Dataset[]): Task<'training'>[] {
  // The list must hold this dataset with at least one episode, or building the world throws.
  const dataset = datasets.find(({ dataset_id }) => dataset_id === 'dataset_blocks_1')!
  const usual: TrainingData = {
    place: 'local',
    projectId: dataset.project_id,
    datasetId: dataset.dataset_id,
    datasetName: dataset.dataset_name,
    taskText: dataset.episodes[0]!.task_text,
    robotType: dataset.robot_type,
    policyType: 'act',
    trainSteps: 20_000,
    gpuType: '',
    heldCredits: 0,
    usedCredits: null,
    modelId: 'model_blocks_act',
  }
  const cloud = { place: 'cloud', trainSteps: 50_000, gpuType: 'A100-80G', usedCredits: 0, modelId: null } as const
  // The cloud training was stopped 0.01 hours, or 36 seconds, after its start and has no model.
  return [
    pastTraining('train_blocks_act', 23, usual),
    {
      ...pastTraining('train_blocks_cloud', 76, { ...usual, ...cloud }),
      stopRequestedAt: Date.now() - 75.99 * HOUR_MS,
    },
  ]
}

function pastTraining(id: string, hoursAgo: number, data: TrainingData): Task<'training'> {
  const startedAt = Date.now() - hoursAgo * HOUR_MS
  const phases = trainingPhases(startedAt, data.place, data.trainSteps)
  // Already finished, so settleTasks passes over it and never calls finishTraining for it.
  return { id, kind: 'training', startedAt, phases, stopRequestedAt: null, releasedAt: null, finished: true, data }
}
