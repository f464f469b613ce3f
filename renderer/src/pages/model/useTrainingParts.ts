import { api } from '../../shared/api'
import { usePart } from '../../shared/hooks/usePart'
import { asRecord } from '../../shared/records/record'
import { modelListItems, trainingDatasetOptions } from './modelRecord'

export type TrainingParts = ReturnType<typeof useTrainingParts>

/** All that a training is chosen from. The GPUs of the cloud depend on the policy, and are read with the form. */
export function useTrainingParts() {
  return {
    datasets: usePart('datasets', api.getDatasets, readDatasets),
    computeHardware: usePart('computeHardware', api.getComputeHardware, readHardware),
    cloudModels: usePart('cloudModels', api.getCloudTrainingModels, readCloudModels),
    setup: usePart('setup', api.getSetup, asRecord),
  }
}

/** Newest first. */
const readDatasets = (datasets: unknown) => trainingDatasetOptions(modelListItems({ datasets }, 'datasets'))
const readHardware = (computeHardware: unknown) => modelListItems({ computeHardware }, 'computeHardware')
const readCloudModels = (cloudModels: unknown) => modelListItems({ cloudModels }, 'cloudModels')
