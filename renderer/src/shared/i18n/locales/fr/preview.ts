/**
 * Gives French text for the stages before live video appears. Connected cameras and a visible
 * picture are separate stages: the "Caméras connectées" title goes with a body still waiting for
 * the first frame.
 */
export const preview = {
  'preview.noPicture': 'Pas d’image',
  'preview.startup.collectionTitle': 'Démarrage de la collecte',
  'preview.startup.connectingBody': 'Établissement de la liaison vidéo en direct…',
  'preview.startup.connectingTitle': 'Connexion des caméras',
  'preview.startup.handoffBody': 'Les caméras changent de tâche. La vidéo en direct reprendra automatiquement.',
  'preview.startup.runTitle': 'Démarrage de l’exécution',
  'preview.startup.waitingBody': 'En attente de la première image en direct…',
  'preview.startup.waitingTitle': 'Caméras connectées',
} as const
