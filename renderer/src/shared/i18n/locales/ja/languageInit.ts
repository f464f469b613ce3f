/**
 * Japanese texts for choosing a language, with separate errors for a setting that cannot be read
 * and a choice left unconfirmed.
 */
export const languageInit = {
  'languageInit.confirmError': '選択した言語の設定をバックエンドで確認できませんでした。',
  'languageInit.continue': '続ける',
  'languageInit.readError':
    '言語設定を確認できません。デスクトップサービスの準備ができてから、もう一度お試しください。',
  'languageInit.retry': '再試行',
  'languageInit.title': '言語を選択してください',
} as const
