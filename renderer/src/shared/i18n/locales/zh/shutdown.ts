/**
 * Chinese texts for the progress shown while the application closes.
 */
export const shutdown = {
  'shutdown.hint': '请勿强制结束进程或断开设备。',
  'shutdown.progress': '安全关闭进度',
  'shutdown.stage': '正在清理运行环境',
  'shutdown.title': '正在安全关闭应用',
} as const
