export const welcome = {
  'welcome.claimFailed': 'The new user reward could not be claimed. Try again later.',
  'welcome.claimNow': 'Claim now',
  'welcome.claimed': '{credits} credits have been added to your account.',
  'welcome.claiming': 'Claiming...',
  'welcome.creditsDescription': 'Claim {credits} free credits for cloud training and inference—one claim per account.',
  'welcome.entry': 'New user reward',
  'welcome.later': 'Later',
  'welcome.page.claimedDescription': '{credits} credits have been added to your account.',
  'welcome.page.claimedTitle': 'Claimed',
  'welcome.page.providerUnavailableDescription':
    'New user reward and credits services are not available in this version. Try again later.',
  'welcome.page.unavailableDescription': 'Go back, confirm your sign-in status, and try again.',
  'welcome.page.unavailableTitle': 'This reward is not available',
  'welcome.title': 'Welcome! Claim your new-user reward.',
} as const
