/**
 * English labels for navigation; `nav.model` and `nav.models` differ by one letter but read
 * "Train" and "Models", so a mistyped key still yields a plausible label.
 */
export const nav = {
  'nav.activity': 'Action playback',
  'nav.data': 'Datasets',
  'nav.device': 'Device Setup',
  'nav.home': 'Home',
  'nav.model': 'Train',
  'nav.models': 'Models',
  'nav.projects': 'Projects',
  'nav.remote': 'Remote Teleop',
  'nav.run': 'Run',
  'nav.sessions': 'Session Records',
  'nav.settings': 'Settings',
  'nav.workspace': 'Overview',
} as const
