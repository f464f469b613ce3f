/**
 * French messages shown while the application closes, warning against forcing it to quit or
 * unplugging devices meanwhile.
 */
export const shutdown = {
  'shutdown.hint': 'Ne forcez pas l’arrêt de l’application et ne débranchez aucun appareil.',
  'shutdown.progress': 'Progression de l’arrêt sécurisé',
  'shutdown.stage': 'Nettoyage de l’environnement d’exécution',
  'shutdown.title': 'Fermeture sécurisée de l’application',
} as const
