/*
 * Loads the models, hardware, preferences, setup, arm motion and the status of both cameras in one
 * call, each with an empty default under the same key. The results are then brought into a uniform
 * shape: lists for models and hardware, records for the rest. Models without a target id are
 * dropped, since a run could not name them.
 */
import { api } from '../../shared/api'
import { loadOptionalResources } from '../../shared/api/tolerant'
import { asRecord } from '../../shared/records/record'
import { runListItems, runModelTargetId } from './runRecords'

/**
 * Derived from the loader, so a resource added to its result reaches the users of this type
 * without a second declaration.
 */
export type RunPageData = Awaited<ReturnType<typeof loadRunPageResources>>

/** All that a run is chosen from; never fails. The runs themselves are followed apart, because their stop cannot wait. */
export async function loadRunPageResources() {
  const { models, computeHardware, preferences, setup, rsMotion, frontMediaStatus, sideMediaStatus, warnings } =
    await loadOptionalResources(
      {
        models: api.getModels,
        computeHardware: api.getComputeHardware,
        preferences: api.getPreferences,
        setup: api.getSetup,
        rsMotion: api.getRsFollowerMotion,
        // Wrapped because the getter needs an argument; calling it here would pass a promise where
        // a function is expected.
        frontMediaStatus: () => api.getMediaVideoStatus('front'),
        sideMediaStatus: () => api.getMediaVideoStatus('side'),
      },
      {
        models: [],
        computeHardware: [],
        preferences: {},
        setup: {},
        rsMotion: {},
        frontMediaStatus: {},
        sideMediaStatus: {},
      },
    )
  return {
    models: runListItems({ models }, 'models').filter((model) => runModelTargetId(model) !== ''),
    computeHardware: runListItems({ computeHardware }, 'computeHardware'),
    preferences: asRecord(preferences),
    setup: asRecord(setup),
    rsMotion: asRecord(rsMotion),
    frontMediaStatus: asRecord(frontMediaStatus),
    sideMediaStatus: asRecord(sideMediaStatus),
    warnings,
  }
}
