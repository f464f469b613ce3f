/**
 * Japanese texts for indexing past data, asking the user to keep the application open until the
 * screen returns by itself.
 */
export const resourceIndex = {
  'resourceIndex.bootstrap.completed': '過去のデータのインデックス作成が完了しました',
  'resourceIndex.bootstrap.hint':
    'アプリを開いたままお待ちください。インデックスの作成が終わると、画面は自動的に元に戻ります。',
  'resourceIndex.bootstrap.progress': '処理中',
  'resourceIndex.bootstrap.stage': 'ローカルインデックスの作成',
  'resourceIndex.bootstrap.title': '過去のデータのインデックスを作成しています',
} as const
