/**
 * French texts for the account menu, under the same keys as the English ones so that one lookup
 * serves both languages.
 */
export const accountMenu = {
  'accountMenu.contact': 'Nous contacter',
  'accountMenu.label': 'Menu du compte',
  'accountMenu.logout': 'Se déconnecter',
  'accountMenu.profile': 'Profil',
  'accountMenu.website': 'Voir le site web',
} as const
