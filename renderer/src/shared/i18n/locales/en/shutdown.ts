/**
 * English texts shown while the application closes, including the warning not to force-quit or
 * disconnect devices.
 */
export const shutdown = {
  'shutdown.hint': 'Do not force-quit the process or disconnect devices.',
  'shutdown.progress': 'Safe shutdown progress',
  'shutdown.stage': 'Cleaning up the runtime',
  'shutdown.title': 'Safely closing the application',
} as const
