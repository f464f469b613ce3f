/**
 * English texts that offer to rebuild the local index or to skip it for now. `skipConsequence`
 * quotes the name of an entry in Settings, so that quotation has to change together with the label
 * it refers to.
 */
export const resourceIndexRecovery = {
  'resourceIndexRecovery.description':
    'The local index is missing, damaged, or incompatible with this version. Rebuilding re-indexes existing business files without modifying models, Datasets, or calibration files.',
  'resourceIndexRecovery.eyebrow': 'Local data maintenance',
  'resourceIndexRecovery.rebuild': 'Rebuild now',
  'resourceIndexRecovery.rebuilding': 'Rebuilding…',
  'resourceIndexRecovery.skip': 'Skip for now',
  'resourceIndexRecovery.skipConsequence':
    'You can skip for now, but older data may not be visible during this session. To restore it later, open Settings and select “Rebuild local index”.',
  'resourceIndexRecovery.title': 'Rebuild the local index',
} as const
