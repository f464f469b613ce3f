/**
 * Chinese texts for choosing a language, with both failure messages and a retry.
 */
export const languageInit = {
  'languageInit.confirmError': '后端未确认所选的语言偏好。',
  'languageInit.continue': '继续',
  'languageInit.readError': '无法确认语言设置，请在桌面服务就绪后重试。',
  'languageInit.retry': '重试',
  'languageInit.title': '选择语言',
} as const
