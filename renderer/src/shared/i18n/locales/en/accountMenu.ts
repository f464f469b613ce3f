/**
 * English texts for the account menu, stored flat under full dotted keys because `find` looks a
 * text up by its whole key.
 */
export const accountMenu = {
  'accountMenu.contact': 'Contact us',
  'accountMenu.label': 'Account menu',
  'accountMenu.logout': 'Log out',
  'accountMenu.profile': 'Profile',
  'accountMenu.website': 'Visit website',
} as const
