export const preview = {
  'preview.startup.collectionTitle': 'データ収集を開始しています',
  'preview.startup.connectingBody': 'ライブ映像に接続しています…',
  'preview.startup.connectingTitle': 'カメラに接続しています',
  'preview.startup.handoffBody': 'カメラの制御を切り替えています。ライブ映像は自動的に再開します。',
  'preview.startup.runTitle': '実行を開始しています',
  'preview.startup.waitingBody': 'ライブ映像の最初のフレームを待っています…',
  'preview.startup.waitingTitle': 'カメラに接続しました',
} as const
