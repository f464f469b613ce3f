/**
 * English texts for choosing the language; `readError` covers a setting that could not be read,
 * `confirmError` a choice that the backend did not confirm.
 */
export const languageInit = {
  'languageInit.confirmError': 'The backend did not confirm the selected language preference.',
  'languageInit.continue': 'Continue',
  'languageInit.readError': 'Unable to confirm language settings. Retry when the desktop service is ready.',
  'languageInit.retry': 'Retry',
  'languageInit.title': 'Choose your language',
} as const
