/**
 * Supplies the language selection texts, with separate messages for failing to read the language
 * and failing to confirm a choice.
 */
export const languageInit = {
  'languageInit.confirmError': 'Le service local n’a pas confirmé la langue choisie.',
  'languageInit.continue': 'Continuer',
  'languageInit.readError': 'Impossible de confirmer la langue. Réessayez lorsque le service local est prêt.',
  'languageInit.retry': 'Réessayer',
  'languageInit.title': 'Choisissez votre langue',
} as const
