/**
 * Labels the navigation entries; error texts quote `Paramètres` and `Configuration` literally, so
 * change those labels in both places.
 */
export const nav = {
  'nav.activity': 'Rejeu d’actions',
  'nav.data': 'Jeux de données',
  'nav.device': 'Configuration',
  'nav.home': 'Accueil',
  'nav.model': 'Entraînement',
  'nav.models': 'Modèles',
  'nav.projects': 'Projets',
  'nav.remote': 'Pilotage à distance',
  'nav.run': 'Exécution',
  'nav.sessions': 'Sessions',
  'nav.settings': 'Paramètres',
  'nav.workspace': 'Vue d’ensemble',
} as const
