/**
 * French labels for the top bar; flat dotted keys let "topbar.help" be a label and a prefix at
 * once.
 */
export const topbar = {
  'topbar.backToProjects': 'Tous les projets',
  'topbar.help': 'Aide',
  'topbar.help.faq': 'FAQ',
  'topbar.help.hardwareSetup': 'Installation du matériel',
  'topbar.help.userManual': 'Manuel d’utilisation',
  'topbar.language': 'Langue',
  'topbar.login': 'Se connecter',
} as const
