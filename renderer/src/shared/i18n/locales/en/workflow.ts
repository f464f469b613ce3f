/**
 * English names of the workflow steps; `workflow.settings` reads "Device setup", unlike
 * `nav.settings`, so the two are not interchangeable.
 */
export const workflow = {
  'workflow.collection': 'Collection',
  'workflow.playback': 'Action playback',
  'workflow.run': 'Run',
  'workflow.settings': 'Device setup',
  'workflow.train': 'Training',
} as const
