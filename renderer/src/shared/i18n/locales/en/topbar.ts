/**
 * English labels for the top bar; `topbar.help` is a text and also the prefix of other keys, which
 * works only because the catalog is flat and not nested.
 */
export const topbar = {
  'topbar.backToProjects': 'All projects',
  'topbar.help': 'Help',
  'topbar.help.faq': 'FAQ',
  'topbar.help.hardwareSetup': 'Hardware Setup',
  'topbar.help.userManual': 'User Manual',
  'topbar.language': 'Language',
  'topbar.login': 'Log in',
} as const
