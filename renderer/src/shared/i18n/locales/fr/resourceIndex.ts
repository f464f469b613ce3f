/**
 * Holds the French texts for a first indexing pass over existing data, from running to completed.
 * The hint promises that the page resumes by itself, so it asks only for patience.
 */
export const resourceIndex = {
  'resourceIndex.bootstrap.completed': 'Indexation des données existantes terminée',
  'resourceIndex.bootstrap.hint':
    'Gardez l’application ouverte. La page reprendra automatiquement à la fin de l’indexation.',
  'resourceIndex.bootstrap.progress': 'Traitement en cours',
  'resourceIndex.bootstrap.stage': 'Création de l’index local',
  'resourceIndex.bootstrap.title': 'Indexation des données existantes',
} as const
