/*
 * Loads what a run is chosen from, each piece as a part of its own with a request and a reader
 * that shapes the answer.
 */
import { useCloudAccount } from '../../app/contexts/CloudAccountContext'
import { api } from '../../shared/api'
import { usePart } from '../../shared/hooks/usePart'
import { asRecord } from '../../shared/records/record'
import { runListItems, runModelTargetId } from './runRecords'

export type RunParts = ReturnType<typeof useRunParts>

/** All that a run is chosen from. The runs themselves are followed apart. */
export function useRunParts() {
  const { authenticated, accountRevision } = useCloudAccount()
  // All five parts share these dependencies, so a change of sign-in or account concerns each of
  // them.
  const account = [authenticated, accountRevision]
  return {
    models: usePart('models', api.getModels, readModels, account),
    computeHardware: usePart('computeHardware', api.getComputeHardware, readHardware, account),
    preferences: usePart('preferences', api.getPreferences, asRecord, account),
    setup: usePart('setup', api.getSetup, asRecord, account),
    rsMotion: usePart('rsMotion', api.getRsFollowerMotion, asRecord, account),
  }
}

/**
 * Wrapping the answer lets a bare list and an already wrapped one go through the same search.
 * Models without an id are dropped, since a choice is kept and found again by id.
 */
const readModels = (models: unknown) =>
  runListItems({ models }, 'models').filter((model) => runModelTargetId(model) !== '')

/**
 * Also reads the cloud catalogue in useRunConfiguration.
 */
export const readHardware = (computeHardware: unknown) => runListItems({ computeHardware }, 'computeHardware')
