/**
 * Japanese navigation labels; the index recovery text quotes 「設定」 from here, so changing that
 * label means changing the instruction too.
 */
export const nav = {
  'nav.activity': 'アクション再生',
  'nav.data': 'データセット',
  'nav.device': 'デバイスセットアップ',
  'nav.home': 'ホーム',
  'nav.model': '学習',
  'nav.models': 'モデル',
  'nav.projects': 'プロジェクト',
  'nav.remote': 'リモートテレオペ',
  'nav.run': '実行',
  'nav.sessions': 'セッション履歴',
  'nav.settings': '設定',
  'nav.workspace': '概要',
} as const
