/**
 * English texts for claiming the new-user reward. `{credits}` is filled in by `find`, which first
 * drops the plural ending after a one: with credits 1 the description begins "Claim 1 free credit
 * for cloud training", with 50 it keeps "50 free credits".
 */
export const welcome = {
  'welcome.claimFailed': 'The new user reward could not be claimed. Try again later.',
  'welcome.claimNow': 'Claim now',
  'welcome.claimed': '{credits} credits have been added to your account.',
  'welcome.claiming': 'Claiming...',
  'welcome.creditsDescription': 'Claim {credits} free credits for cloud training and inference—one claim per account.',
  'welcome.entry': 'New user reward',
  'welcome.later': 'Later',
  'welcome.page.providerUnavailableDescription':
    'New user reward and credits services are not available in this version. Try again later.',
  'welcome.page.unavailableTitle': 'This reward is not available',
  'welcome.title': 'Welcome! Claim your new-user reward.',
} as const
