/**
 * Japanese shutdown messages, asking users not to kill the process or detach devices.
 */
export const shutdown = {
  'shutdown.hint': 'プロセスを強制終了したり、デバイスを取り外したりしないでください。',
  'shutdown.progress': '安全な終了処理の進行状況',
  'shutdown.stage': 'ランタイムを終了しています',
  'shutdown.title': 'アプリを安全に終了しています',
} as const
