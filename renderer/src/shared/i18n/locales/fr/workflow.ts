/**
 * Short French names for the workflow stages, from configuration and collection to training and
 * running.
 */
export const workflow = {
  'workflow.collection': 'Collecte',
  'workflow.playback': 'Action playback',
  'workflow.run': 'Exécution',
  'workflow.settings': 'Configuration',
  'workflow.train': 'Entraînement',
} as const
