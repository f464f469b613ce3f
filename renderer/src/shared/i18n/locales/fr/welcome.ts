/**
 * French texts for the welcome credit offer, covering the invitation, the claim in progress,
 * success, failure and unavailability. {credits} appears in both the offer and the confirmation,
 * so each needs an amount: 500 gives "500 crédits ont été ajoutés à votre compte."
 */
export const welcome = {
  'welcome.claimFailed': 'Le cadeau de bienvenue n’a pas pu être attribué. Réessayez plus tard.',
  'welcome.claimNow': 'Obtenir',
  'welcome.claimed': '{credits} crédits ont été ajoutés à votre compte.',
  'welcome.claiming': 'Attribution…',
  'welcome.creditsDescription':
    'Obtenez {credits} crédits gratuits pour l’entraînement et l’inférence dans le cloud, une seule fois par compte.',
  'welcome.entry': 'Cadeau de bienvenue',
  'welcome.later': 'Plus tard',
  'welcome.page.providerUnavailableDescription':
    'Le cadeau de bienvenue et les crédits ne sont pas disponibles dans cette version. Réessayez plus tard.',
  'welcome.page.unavailableTitle': 'Ce cadeau n’est pas disponible',
  'welcome.title': 'Bienvenue ! Voici votre cadeau de bienvenue.',
} as const
